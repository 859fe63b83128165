// Display texts by section and key.
#include "engine/documents/section_dictionary.h"

#include "engine/documents/keyword_document.h"
#include "engine/documents/keywords/keywords.h"
#include "engine/runtime/files/text_files.h"

namespace vorlan
{
namespace
{
std::string keyOf (const CoreNode& element)
{
    return element.name().trimmed().toUpper().text();
}
} // namespace

SectionDictionary::SectionDictionary (std::string_view path)
{
    const auto root = readTreeOrNull (readFileText (path));
    const auto* dictionary = root != nullptr ? root->findChild (keyword::dictionary) : nullptr;
    if (dictionary == nullptr)
        return;

    for (const auto& section : dictionary->children())
        for (const auto& entry : section->children())
        {
            const auto text = entry->isValue() ? "" : entry->firstChild()->name().trimmed();
            if (! text.isEmpty() && text != texts::none)
                orOutOfMemory ([&] { sections[keyOf (*section)].try_emplace (keyOf (*entry), text); });
        }
}

CoreString SectionDictionary::lookup (std::string_view section, std::string_view key) const
{
    const auto entries = sections.find (section);
    if (entries == sections.end() || section == texts::none || key == texts::none)
        return key;

    const auto entry = entries->second.find (key);
    return entry != entries->second.end() ? entry->second.view() : key;
}
} // namespace vorlan
