// The log's settings and the forms of its lines.
#include "engine/runtime/log/engine_log.h"

#include "engine/runtime/text/engine_string.h"
#include "engine/runtime/text/runtime_texts.h"
#include "platform/files.h"
#include "platform/scheduling.h"

#include <algorithm>
#include <atomic>
#include <cstdint>
#include <cstdio>
#include <mutex>
#include <string>

namespace vorlan
{
namespace
{
// Builds log lines from pieces and appends them to one file. The levelled functions compare their
// level with this atomic first, without a lock, so a line that is not wanted costs almost nothing.
// A wanted line is joined in writeLine and goes through appendRecord, which holds the file's mutex
// while it opens, writes and closes. The folder and name setters share that mutex.
constinit std::atomic<std::int16_t> logLevel { -1 };

// The folder starts empty, so isNamed is false and records are dropped until a folder has been
// set.
struct LogFile
{
    // Static objects that die later may still log.
    ~LogFile() { logLevel = -1; }

    bool isNamed() const
    {
        return ! folder.empty() && folder != texts::none && ! name.empty() && name != texts::none;
    }

    std::mutex mutex;
    std::string folder, name { texts::defaultLogFileName };
};

LogFile& logFile()
{
    // Built on first use, so objects constructed during static initialisation can log whatever
    // their order.
    static LogFile file;
    return file;
}

// The file is closed after every record, so the log survives a crash up to its last line.
void appendRecord (std::string_view record)
{
    auto& file = logFile();
    // Held from the name check to the end of the write: a setter cannot change the path halfway,
    // and records of two threads do not mix.
    const std::scoped_lock hold (file.mutex);
    if (! file.isNamed())
        return;

    if (const auto stream = platform::openFile (file.folder + file.name, texts::appendMode))
        std::fwrite (record.data(), record.size(), 1, stream.get());
}

// Process 12 and thread 34 logging "load" with an indent of 2 through engineLog get "12-34
// >--load<".
void writeLine (LogPieces head, int indent, LogPieces text, std::string_view tail) noexcept
{
    try
    {
        auto record =
            std::to_string (platform::processId()) + '-' + std::to_string (platform::currentThreadId()) + ' ';
        for (const auto piece : head)
            record += piece;
        // A negative indent would turn into a huge unsigned count, hence the lower bound of 0.
        record.append (std::size_t (std::max (indent, 0)), '-');
        for (const auto piece : text)
            record += upToZero (piece);
        appendRecord (record.append (tail).append ("\n"));
    }
    catch (const std::exception&)
    {
        // Destructors log too, and so does whoever runs out of memory: a failure here only loses the line.
    }
}

void writeError (std::string_view kind, LogPieces text, int level) noexcept
{
    if (engineLogWants (level))
        writeLine ({ "***ERROR***>", kind, " " }, 0, text, {});
}
} // namespace

void engineLogSetFolder (std::string_view folder)
{
    const std::scoped_lock hold (logFile().mutex);
    logFile().folder = folder;
}

void engineLogSetFileName (std::string_view name)
{
    const std::scoped_lock hold (logFile().mutex);
    logFile().name = name;
}

void engineLogSetLevel (int level) noexcept
{
    // The cut wraps: 40000 is stored as -25536, which switches the usual levels off.
    logLevel = std::int16_t (level);
}

bool engineLogWants (int level) noexcept
{
    // With level 3 set, 2 passes and 5 does not. Relaxed order is enough, because the level
    // publishes no other data.
    return logLevel.load (std::memory_order_relaxed) >= std::int16_t (level);
}

void engineLog (std::string_view text, int indent, int level) noexcept
{
    engineLog (LogPieces { text }, indent, level);
}

void engineLog (LogPieces text, int indent, int level) noexcept
{
    if (engineLogWants (level))
        writeLine ({ ">" }, indent, text, "<");
}

void engineLogError (std::string_view text, int level) noexcept
{
    writeError ({}, { text }, level);
}

void engineLogError (LogPieces text, int level) noexcept
{
    writeError ({}, text, level);
}

void engineLogTagError (std::string_view text) noexcept
{
    writeError ("Error in tag", { text }, 1);
}

void engineLogFileError (std::string_view text, int level) noexcept
{
    writeError ("Error in file", { text }, level);
}

void engineLogWrite (std::string_view line) noexcept
{
    writeLine ({}, 0, { line }, {});
}
} // namespace vorlan
