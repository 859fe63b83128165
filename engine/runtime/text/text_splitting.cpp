// Splitting a text into pieces.
#include "engine/runtime/text/text_splitting.h"

#include "platform/ascii.h"

namespace vorlan
{
namespace
{
// Removes the first piece, with the character that ends it, and returns it. Empty when no separator is left.
std::string_view takePiece (std::string_view& rest, std::string_view separator)
{
    const auto position = separator.empty() ? rest.npos : rest.find (separator);
    const auto piece = rest.substr (0, position == rest.npos ? 0 : position + 1);
    rest.remove_prefix (piece.size());
    return piece;
}
} // namespace

void split (std::string_view text, std::string_view separator, CoreNodeList<CoreString>& pieces)
{
    const CoreString whole (text);
    auto rest = whole.view();
    for (std::string_view piece; ! (piece = takePiece (rest, separator)).empty();)
        pieces.append (piece.substr (0, piece.size() - 1));
    pieces.append (rest);
}

void splitTrimmed (std::string_view text, std::string_view separator, CoreNodeList<CoreString>& pieces)
{
    const auto whole = CoreString::concat (text, " ");
    auto rest = whole.view();
    for (std::string_view piece; ! (piece = platform::trimAscii (takePiece (rest, separator))).empty();)
        pieces.append (piece);
}
} // namespace vorlan
