// A location as a self-contained document and back.
#include "engine/library/browsing/location_documents.h"

#include "engine/documents/formats/xml_text.h"
#include "engine/documents/keywords/constant_texts.h"
#include "engine/documents/merging/tree_merge.h"
#include "engine/library/library_names.h"
#include "engine/library/searches.h"
#include "engine/runtime/text/text_editing.h"

namespace vorlan
{
namespace
{
constexpr std::string_view kNamelessFile = "dummy.xml";

void removeAll (CoreNode& section, std::string_view key)
{
    while (section.takeChild (key) != nullptr)
    {
    }
}

void setValue (CoreNode& section, std::string_view key, std::string_view text)
{
    removeAll (section, key);
    section.addChild (key).addChild (text);
}

CoreNode::Owned takeSection (CoreNode& parent, std::string_view key)
{
    return parent.removeChild (parent.findChild (key));
}

CoreNode::Owned programSectionOf (int index, const ProgramEntry& entry, CoreNode& document)
{
    auto section = takeSection (document, keyword::program);
    if (section == nullptr)
        section = CoreNode::fromText (keyword::program);

    setValue (*section, keyword::sequence, intToText (index));
    setValue (*section, keyword::originalFileName, entry.originalFileName);
    removeAll (*section, keyword::originalAlternativeFileName);
    if (entry.originalAlternativeFileName != texts::none)
        setValue (*section, keyword::originalAlternativeFileName, entry.originalAlternativeFileName);
    setValue (*section, keyword::vectorFileName, entry.vectorFileName);
    setValue (*section, keyword::wasCrypted, intToText (entry.isPacked()));
    return section;
}

CoreNode::Owned pluginSectionOf (const ProgramEntry& entry, CoreNode* document)
{
    auto section = CoreNode::fromText (keyword::virelPlugin);
    setValue (*section, keyword::name, entry.name);
    setValue (*section, keyword::vendor, entry.vendor);
    setValue (*section, keyword::virelFile, entry.containerPath);
    for (std::size_t level = 0; level < entry.category.size(); ++level)
        if (! entry.category[level].isEmpty())
            setValue (*section, kCategoryKeys[level], entry.category[level]);

    auto* stored = document != nullptr ? document->findChild (keyword::virelPlugin) : nullptr;
    if (stored != nullptr && stored->hasValue (keyword::virelInception))
        section->addChild (takeSection (*stored, keyword::virelInception));
    return section;
}

void fillProgram (ProgramEntry& entry, const CoreNode& section, const LibrarySettings& settings)
{
    entry.originalFileName = section.getTextOr (keyword::originalFileName, kNamelessFile);
    entry.originalAlternativeFileName = section.getTextOr (keyword::originalAlternativeFileName, texts::none);
    entry.vectorFileName = section.getTextOr (keyword::vectorFileName, entry.originalFileName);
    entry.category = categoriesOf (settings, section);
}

void fillPlugin (ProgramEntry& entry, const CoreNode& section)
{
    entry.pluginProgram = true;
    entry.containerPath = section.getText (keyword::virelFile);
    entry.category = { section.getText (keyword::name), section.getText (keyword::subcategory1),
                       section.getText (keyword::subcategory2) };
}

CoreRef<CoreXml_> patchDocumentOf (const CoreNode& setup)
{
    if (! setup.hasValue (keyword::patch))
        return {};

    auto patch = CoreRef<CoreXml_>::make();
    patch->setRoot (CoreNode::fromText (texts::root));
    copyKeywordTree (*setup.findChild (keyword::patch), *patch->root());
    return patch;
}
} // namespace

CoreString writeLocationDocument (int index, const ProgramEntry* entry, bool ownSetup,
                                  const CoreNode* patchRoot)
{
    const bool isPlugin = entry != nullptr && entry->pluginProgram;
    const auto document = entry != nullptr ? entry->document() : nullptr;
    if (ownSetup && ! isPlugin && document != nullptr && document->hasValue (keyword::setup))
        return *entry->programText;

    CoreNode root (texts::root);
    auto& setup = root.addChild (keyword::setup);
    setup.addChild (keyword::selectedProgram).addChild (CoreNode::fromDouble (index));
    if (patchRoot != nullptr && ! patchRoot->isValue())
        copyKeywordTree (*patchRoot, setup.addChild (keyword::patch));

    if (isPlugin)
        setup.addChild (pluginSectionOf (*entry, document.get()));
    else if (document != nullptr)
        setup.addChild (programSectionOf (index, *entry, *document));
    return writeXmlText (&root);
}

LocationImport::LocationImport (const LibrarySettings& settingsToUse, ProgramEntryList& locationsToFill,
                                ProgramReader& readerToUse, const ImportOptions& optionsToUse)
    : settings (settingsToUse), locations (locationsToFill), reader (readerToUse), options (optionsToUse)
{
    locations.forEachUsed ([this] (int index, const ProgramEntry& entry)
                           { byName.emplace (entry.name.view(), index); });
}

ImportResult LocationImport::read (std::string_view text)
{
    const auto root = readTreeOrNull (text);
    const auto* setup = root != nullptr ? root->findChild (keyword::setup) : nullptr;
    if (setup == nullptr)
        return {};
    if (setup->getTextOr (keyword::chunkIgnore, texts::none) != texts::none)
        return { .location = 0, .ignored = true };

    ImportResult result { .patch = patchDocumentOf (*setup) };
    if (result.patch.isSet() && options.stopAtPatch)
        return result;

    const auto selected = setup->getIntOr (keyword::selectedProgram, -1);
    if (ProgramEntryList::isLocation (selected))
        result.location = selected;

    // In reverse order, so that the first section wins.
    const auto sections = setup->children();
    for (auto section = sections.rbegin(); section != sections.rend(); ++section)
    {
        result.lazyFound |= (*section)->isCalled (keyword::programLazy);
        if (const auto index = importSection (**section, selected); index >= 0)
            result.location = index;
    }

    if (result.lazyFound && options.resolveLazy)
    {
        const auto file = setup->getText (keyword::originalFileName);
        if (const auto index = findLocationByFile (locations, file, settings.programSubPath, result.location);
            index >= 0)
            result.location = index;
    }
    return result;
}

int LocationImport::importSection (const CoreNode& section, int selected)
{
    const bool isPlugin = section.isCalled (keyword::virelPlugin);
    if (section.isValue() || ! (isPlugin || section.isCalled (keyword::program)))
        return -1;

    // A plug-in's section is written without a SEQUENCE. It then fills the selected location, not location 0,
    // which plays whenever another fails.
    const auto index = isPlugin                   ? locationFor (section, std::max (selected, 0))
                       : options.forcedIndex >= 0 ? options.forcedIndex
                                                  : locationFor (section, 0);
    auto* entry = locations.entryAt (index);
    if (entry == nullptr)
        return -1;

    byName.erase ({ std::string (entry->name.view()), index });

    entry->clear();
    entry->used = true;
    entry->name = section.getText (keyword::name);
    entry->vendor = section.getText (keyword::vendor);
    if (isPlugin)
        fillPlugin (*entry, section);
    else
    {
        fillProgram (*entry, section, settings);

        // The document doesn't name the setup container, which may hold the program's vectors.
        reader.findContainer (*entry);
    }
    entry->setDocument (writeXmlElement (section));
    byName.emplace (entry->name.view(), index);
    return index;
}

int LocationImport::locationFor (const CoreNode& section, int withoutSequence) const
{
    const auto sequence = section.getIntOr (keyword::sequence, withoutSequence);
    const std::string name (section.getText (keyword::name).view());
    if (options.keepSequence || name == texts::none || byName.contains ({ name, sequence }))
        return sequence;

    const auto lowest = byName.lower_bound ({ name, 0 });
    return lowest != byName.end() && lowest->first == name ? lowest->second : sequence;
}
} // namespace vorlan
