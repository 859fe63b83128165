// The scrambled dialects 2 to 8, in which other tools write tables of contents. They can only be read.
#pragma once

#include "engine/documents/formats/level_reader.h"
#include "engine/documents/formats/tag_reader.h"
#include "engine/documents/keyword_document.h"

namespace vorlan
{
// The dialects' own marks are bytes that never occur in UTF-8.
inline constexpr TagSyntax kTagFormSyntax { .tagStart = '\xF8',
                                            .tagEnd = '\xF9',
                                            .closing = '\xF8',
                                            .firstSkip = '\xFA',
                                            .secondSkip = '\xFB',
                                            .valuePrefix = "" };
inline constexpr std::string_view kTagFormCommentStart = "\xFC\xFC\xFC", kTagFormCommentEnd = "\xFD\xFD\xFD";

// For dialects 3 to 8.
LevelSyntax levelFormSyntax (std::uint32_t dialect);

class DialectDocument : public TreeDocument
{
public:
    CoreNode* parse (std::string_view text) override;

    // Names and values are shifted back by the key, unless it is "0".
    void setKey (std::string_view newKey) override { key = newKey; }

    // Unlike CoreXml_'s, the element holds no value.
    void resetToElement (std::string_view name) override;

protected:
    DialectDocument (std::uint32_t dialect, std::string_view firstKey)
        : TreeDocument (dialect), key (firstKey)
    {
    }

private:
    CoreString key;
};

template <std::uint32_t dialect>
requires (dialect >= 2 && dialect <= 8) struct NumberedDialect final : DialectDocument
{
    explicit NumberedDialect (std::string_view firstKey) : DialectDocument (dialect, firstKey) {}
};

using CoreXml2 = NumberedDialect<2>; // the tag form; the others share the level form
using CoreXml3 = NumberedDialect<3>;
using CoreXml4 = NumberedDialect<4>;
using CoreXml5 = NumberedDialect<5>;
using CoreXml6 = NumberedDialect<6>;
using CoreXml7 = NumberedDialect<7>;
using CoreXml8 = NumberedDialect<8>;
} // namespace vorlan
