// The engine's debug log: one file and one level for the whole process.
#pragma once

#include <initializer_list>
#include <string_view>

// Any thread but the audio thread may call these. A line that cannot be written is lost silently.
// Levels: 1 errors, 2 statistics and coarse progress, 3 configuration and events, 5 loaders, 7 lifecycle.
// Errors of a list's programs are the exception: 2 for a file that holds none, 3 for one that can't be read.
namespace vorlan
{
// The folder brings its own trailing separator. A folder or a name that is "" or "0" switches the file off.
void engineLogSetFolder (std::string_view folder);
void engineLogSetFileName (std::string_view name);

// Cut to 16 bits. It starts at -1: off.
void engineLogSetLevel (int level) noexcept;

// Ask before building a text that costs something.
bool engineLogWants (int level) noexcept;

// A text in pieces, joined only when the line is written: engineLog ({ "loading ", name }, 1, 5).
using LogPieces = std::initializer_list<std::string_view>;

// ">--text<" for an indent of 2.
void engineLog (std::string_view text, int indent, int level) noexcept;
void engineLog (LogPieces text, int indent, int level) noexcept;

void engineLogError (std::string_view text, int level) noexcept;
void engineLogError (LogPieces text, int level) noexcept;
void engineLogTagError (std::string_view text) noexcept;
void engineLogFileError (std::string_view text, int level) noexcept;

// Appends "<process id>-<thread id> <line>", whatever the level.
void engineLogWrite (std::string_view line) noexcept;
} // namespace vorlan
