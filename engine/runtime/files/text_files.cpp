// Reading and writing a whole file as one text.
#include "engine/runtime/files/text_files.h"

#include "engine/runtime/files/open_file.h"
#include "engine/runtime/text/runtime_texts.h"
#include "engine/runtime/text/text_editing.h"

#include <limits>

namespace vorlan
{
namespace
{
EngineBytes bytesOrNone (std::string_view path)
{
    // A string's length counts its terminator and has 32 bits.
    constexpr std::int64_t longestText = std::numeric_limits<std::int32_t>::max() - 1;

    OpenFile file (path, texts::readMode);
    const auto size = file.size();
    if (size < 0 || size > longestText)
        return EngineBytes (texts::none);

    EngineBytes bytes (std::size_t (size), '\0');
    if (file.read (bytes.data(), size) != size)
        return EngineBytes (texts::none);
    return bytes;
}
} // namespace

CoreString readWholeFile (std::string_view path)
{
    return std::string_view (bytesOrNone (path));
}

CoreString readFileText (std::string_view path)
{
    return withoutZeroBytes (bytesOrNone (path));
}

bool writeTextFile (std::string_view path, std::string_view text)
{
    return platform::replaceFile (path, upToZero (text));
}

bool writeDocumentFile (std::string_view path, std::string_view text, bool raw)
{
    if (raw)
        return writeTextFile (path, text);
    return writeTextFile (path,
                          CoreString (texts::xmlDeclaration).append (texts::generatorLine).append (text));
}
} // namespace vorlan
