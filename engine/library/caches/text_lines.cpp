// A text as pieces that each end with a separator byte.
#include "engine/library/caches/text_lines.h"

namespace vorlan
{
TextLineList TextLineList::split (std::string_view text, char separator)
{
    TextLineList list;
    for (std::size_t end; (end = text.find (separator)) != text.npos; text.remove_prefix (end + 1))
        list.lines.push_back (text.substr (0, end));
    list.stump = text;
    return list;
}

std::string TextLineList::join (char separator) const
{
    std::string text;
    for (const auto line : lines)
        text.append (line).push_back (separator);
    return text;
}
} // namespace vorlan
