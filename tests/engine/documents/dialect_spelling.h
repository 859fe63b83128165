// Legible texts in the scrambled dialects, whose marks can't be typed.
#pragma once

#include "engine/documents/dialect_document.h"

#include <string>

namespace test
{
// Dialect 2: < > ? ! are the tag marks, so << closes; ### and %%% enclose a comment.
// Dialects 3 to 8: ( and ) enclose a value, and { starts a group.
inline std::string inDialect (std::uint32_t dialect, std::string_view legible)
{
    std::string typed = "<>?!#%";
    const auto& tags = vorlan::kTagFormSyntax;
    std::string marks { tags.tagStart,
                        tags.tagEnd,
                        tags.firstSkip,
                        tags.secondSkip,
                        vorlan::kTagFormCommentStart[0],
                        vorlan::kTagFormCommentEnd[0] };
    if (dialect != 2)
    {
        const auto levels = vorlan::levelFormSyntax (dialect);
        typed = "(){";
        marks = { levels.valueStart, levels.valueEnd, levels.groupStart };
    }

    std::string text (legible);
    for (auto& character : text)
        if (const auto index = typed.find (character); index != typed.npos)
            character = marks[index];
    return text;
}
} // namespace test
