// Taking paths apart and building new ones. Nothing here looks at the disk.
#pragma once

#include "engine/runtime/text/engine_string.h"

namespace vorlan
{
// Views into a path, which together make it up.
struct PathParts
{
    std::string_view drive;  // up to the first ':', wherever that stands
    std::string_view folder; // with its trailing "/" or "\"
    std::string_view name;
    std::string_view extension; // from the last '.' behind the folder
};

// A dot that begins the path, or directly follows its drive, starts no extension.
PathParts splitPath (std::string_view path);

// Upper-cased, with its dot. Unlike all others here it also takes a dot in a folder's name for the start:
// "a.dir/readme" gives ".DIR/README".
CoreString fileExtension (std::string_view path);

// The new extension brings its own dot and is lower-cased; the empty one removes the old.
CoreString replaceExtension (std::string_view path, std::string_view extension);

CoreString fileName (std::string_view path, bool stripExtension = false);
CoreString fileFolder (std::string_view path);
CoreString insertBeforeExtension (std::string_view path, std::string_view text);

// "take.WAV" gives "take_01.wav", and that "take_02.wav"; 00 follows 99. The file may well exist.
CoreString nextNumberedPath (std::string_view path);

CoreString forwardSlashes (std::string_view path);

// The key under which a path is looked up: forward slashes, ASCII letters in upper case, trimmed.
CoreString normalizePath (std::string_view path);
} // namespace vorlan
