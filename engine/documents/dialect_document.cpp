// The scrambled dialects 2 to 8.
#include "engine/documents/dialect_document.h"

#include <array>

namespace vorlan
{
namespace
{
constexpr std::uint32_t kTagFormDialect = 2, kFirstLevelFormDialect = 3;

struct LevelMarks
{
    char valueStart, valueEnd, groupStart;
};

constexpr std::array kLevelMarks {
    LevelMarks { '\xF5', '\xF6', '\xF7' }, LevelMarks { '\xF5', '\xF7', '\xF6' },
    LevelMarks { '\xF6', '\xF5', '\xF7' }, LevelMarks { '\xF6', '\xF7', '\xF5' },
    LevelMarks { '\xF7', '\xF5', '\xF6' }, LevelMarks { '\xF7', '\xF6', '\xF5' }
};

void readDialect (std::uint32_t dialect, std::string_view text, std::string_view key, CoreNode& root)
{
    if (dialect == kTagFormDialect)
        readTags (withoutComments (text, kTagFormCommentStart, kTagFormCommentEnd), kTagFormSyntax, key,
                  root);
    else
        readLevels (text, levelFormSyntax (dialect), key, root);
}
} // namespace

LevelSyntax levelFormSyntax (std::uint32_t dialect)
{
    const auto& marks = kLevelMarks.at (dialect - kFirstLevelFormDialect);
    return { .quote = '~',
             .groupStart = marks.groupStart,
             .groupEnd = '@',
             .valueStart = marks.valueStart,
             .valueEnd = marks.valueEnd,
             .quotesHideBrackets = false,
             .groupEndJoinsValues = true };
}

CoreNode* DialectDocument::parse (std::string_view text)
{
    if (isAbsent (text))
    {
        detachRoot();
        return nullptr;
    }
    return readTree (text,
                     [this] (auto body, auto& newRoot) { readDialect (documentType(), body, key, newRoot); });
}

void DialectDocument::resetToElement (std::string_view name)
{
    auto element = CoreNode::fromText (name);
    setRoot (nullptr);
    root()->addChild (std::move (element));
}
} // namespace vorlan
