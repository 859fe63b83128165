// What a cache knows of one program, and its two text forms.
#include "engine/library/caches/cache_record.h"

#include "engine/documents/formats/xml_text.h"
#include "engine/documents/keyword_document.h"
#include "engine/documents/keywords/constant_texts.h"
#include "engine/documents/keywords/keywords.h"
#include "engine/library/caches/text_lines.h"

#include <algorithm>

namespace vorlan
{
namespace
{
struct Field
{
    std::string_view key;
    std::size_t placeInLine;
    CoreString CacheRecord::*member;
    bool leftOutWhenEmpty = false;
};

// In the document's order. The last one shows that a record is whole.
constexpr Field kFields[] = { { keyword::originalFileName, 0, &CacheRecord::originalFileName },
                              { keyword::virelFile, 1, &CacheRecord::containerPath, true },
                              { keyword::name, 2, &CacheRecord::name },
                              { keyword::vendor, 4, &CacheRecord::vendor, true },
                              { keyword::category, 3, &CacheRecord::category },
                              { keyword::subcategory1, 5, &CacheRecord::subcategory1, true },
                              { keyword::subcategory2, 6, &CacheRecord::subcategory2, true },
                              { keyword::description, 7, &CacheRecord::description },
                              { keyword::wasCrypted, 8, &CacheRecord::packed },
                              { keyword::cachedFile, 10, &CacheRecord::programPath } };

// Field 9 is reserved, and written as "0".
constexpr std::size_t kFieldsInLine = 11;

std::string elementOf (const CacheRecord& record)
{
    CoreNode element (keyword::cache);
    for (const auto& field : kFields)
        if (const auto& text = record.*field.member; ! (field.leftOutWhenEmpty && text.isEmpty()))
            element.addChild (field.key).addChild (text);
    return writeXmlElement (element).text();
}

std::string lineOf (const CacheRecord& record)
{
    const auto isSeparator = [] (char byte)
    { return byte == kCacheFieldEnd || byte == kJournalFieldEnd || byte == kJournalRecordEnd; };

    std::vector fields (kFieldsInLine, std::string (texts::none));
    for (const auto& field : kFields)
    {
        fields[field.placeInLine] = (record.*field.member).view();
        std::ranges::replace_if (fields[field.placeInLine], isSeparator, ' ');
    }
    return TextLineList { { fields.begin(), fields.end() } }.join (kCacheFieldEnd);
}

std::optional<CacheRecord> fromLine (std::string_view line)
{
    const auto fields = TextLineList::split (line, kCacheFieldEnd);
    if (fields.lines.size() < kFieldsInLine)
        return {};

    CacheRecord record;
    for (const auto& field : kFields)
        record.*field.member = fields.lineAt (field.placeInLine);
    return record;
}
} // namespace

CacheRecord CacheRecord::of (const ProgramEntry& entry)
{
    return { .originalFileName = entry.originalFileName,
             .containerPath = entry.containerPath,
             .name = entry.name,
             .vendor = entry.vendor,
             .category = entry.category[0],
             .subcategory1 = entry.category[1],
             .subcategory2 = entry.category[2],
             .description = entry.description,
             .packed = CoreString::constructFromInt (entry.isPacked()),
             .programPath = entry.programPath };
}

std::optional<CacheRecord> CacheRecord::fromText (std::string_view text, CacheForm form)
{
    if (form == CacheForm::line)
        return fromLine (text);

    const auto root = readTreeOrNull (text);
    const auto* element = root != nullptr ? root->findChild (keyword::cache) : nullptr;
    return element != nullptr ? fromElement (*element) : std::nullopt;
}

std::optional<CacheRecord> CacheRecord::fromElement (const CoreNode& element)
{
    if (! element.hasValue (keyword::originalFileName) || ! element.hasValue (keyword::cachedFile))
        return {};

    CacheRecord record;
    for (const auto& field : kFields)
        record.*field.member = element.getText (field.key);
    return record;
}

std::string CacheRecord::toText (CacheForm form) const
{
    return form == CacheForm::line ? lineOf (*this) : elementOf (*this);
}

bool CacheRecord::fits (CacheForm form) const
{
    const auto holdsTag = [this] (const Field& field)
    { return (this->*field.member).find (texts::tagOpen) != 0; };
    return form == CacheForm::line || std::ranges::none_of (kFields, holdsTag);
}
} // namespace vorlan
