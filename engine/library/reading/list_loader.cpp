// Lists: which programs fill which locations.
#include "engine/library/reading/list_loader.h"

#include "engine/documents/formats/xml_text.h"
#include "engine/documents/keywords/constant_texts.h"
#include "engine/library/library_names.h"
#include "engine/runtime/files/text_files.h"
#include "engine/runtime/log/engine_log.h"
#include "engine/runtime/text/text_editing.h"
#include "engine/storage/extraction.h"

namespace vorlan
{
namespace
{
constexpr int kProgressLevel = 2, kFailureLevel = 3;

struct Section
{
    int sequence;
    const CoreNode* node;
};

// Not stable, and must stay so: the locations of entries with equal numbers are stored in projects.
void sortByExchange (std::vector<Section>& sections)
{
    if (std::ranges::is_sorted (sections, {}, &Section::sequence))
        return;

    for (auto first = sections.begin(); first != sections.end(); ++first)
        for (auto later = first + 1; later != sections.end(); ++later)
            if (later->sequence < first->sequence)
                std::iter_swap (first, later);
}

CoreString patchTextOf (const CoreNode& section)
{
    if (! section.hasValue (keyword::patch))
        return texts::none;
    return writeXmlElement (*section.findChild (keyword::patch));
}

bool mayBeReplacedByAList (const CoreString& path)
{
    const auto place = FileFinder().placeToWrite (path);
    if (! place || ! place->exists)
        return place.has_value();

    const auto text = readFileText (place->path);
    const auto root = readTreeOrNull (text);
    return text.isEmpty() || (root != nullptr && root->findChild (keyword::setup) != nullptr);
}
} // namespace

std::optional<std::vector<ListEntry>> readListEntries (std::string_view text)
{
    const auto root = readTreeOrNull (text);
    if (root == nullptr && text != texts::none)
        engineLogTagError (keyword::setup);
    if (root == nullptr || ! root->hasValue (keyword::setup))
        return {};

    std::vector<Section> sections;
    for (const auto& child : root->findChild (keyword::setup)->children())
        if (child->isCalled (keyword::program) && ! child->isValue()
            && std::ssize (sections) < ProgramEntryList::kMostLocations)
            sections.push_back ({ child->getInt (keyword::sequence), child.get() });
    sortByExchange (sections);

    std::vector<ListEntry> entries;
    entries.reserve (sections.size());
    for (const auto& [sequence, node] : sections)
        entries.push_back ({ .program = { .fileName = node->getText (keyword::fileName),
                                          .setup = node->getTextOr (keyword::vectorSubPath, texts::none),
                                          .patch = patchTextOf (*node) },
                             .sequence = sequence,
                             .load = node->getFlag (keyword::load) });
    return entries;
}

void appendListEntry (CoreXml_& list, const ListEntry& entry)
{
    const auto& program = entry.program;
    auto& section = list.root()->firstChild()->addChild (keyword::program);
    section.addChild (keyword::sequence).addChild (CoreNode::fromInt (entry.sequence));
    section.addChild (keyword::fileName).addChild (program.fileName);
    if (entry.load)
        section.addChild (keyword::load).addChild ("1");
    if (program.setup != texts::none && ! program.setup.isEmpty())
        section.addChild (keyword::vectorSubPath).addChild (program.setup);
    if (const auto patch = readTreeOrNull (program.patch))
        section.moveChildFrom (*patch, keyword::patch);
}

void ListLoader::placeBySequence (std::span<const ListEntry> entries)
{
    for (std::size_t position = 0; position < entries.size(); ++position)
    {
        const auto index = entries[position].sequence;
        if (! ProgramEntryList::isLocation (index))
            return;
        fill (index, entries, position);
    }
}

void ListLoader::fillFrom (int index, std::span<const ListEntry> entries)
{
    for (std::size_t position = 0; position < entries.size(); ++position)
    {
        index = locations.firstFreeFrom (index);
        if (index < 0)
            return;
        fill (index, entries, position);
    }
}

void ListLoader::fill (int index, std::span<const ListEntry> entries, std::size_t position)
{
    auto listed = entries[position].program;
    if (options.isBootList && entries[position].load)
        selectedLocation = index;

    auto& entry = *locations.entryAt (index);
    entry = {};
    entry.load = entries[position].load;
    if (options.rateKhz > 0 && listed.fileName.find (texts::rateMacro) != 0)
    {
        if (! options.keepRateName)
            entry.originalAlternativeFileName = listed.fileName;
        listed.fileName = replaceAllRescan (listed.fileName, texts::rateMacro, intToText (options.rateKhz));
    }

    if (caches.readLocationCache (entry, listed, options.bracketCategory))
        return;

    if (engineLogWants (kProgressLevel))
        engineLog ({ "caching file ", intToText (int (position + 1)), "/", intToText (int (entries.size())),
                     ": ", listed.fileName },
                   0, kProgressLevel);

    // Location 0 plays whenever another fails, so it must be known to be there.
    if (options.deferred && index != 0)
        ProgramReader::registerLazyLocation (entry, listed);
    else if (! reader.readProgramFile (entry, listed, options.bracketCategory))
    {
        engineLogError (listed.fileName, kFailureLevel);
        entry = {};
    }
}

bool writeListFile (const ProgramEntryList& locations, int selectedLocation, int bank,
                    const CoreString& folder, std::string_view name)
{
    if (! ProgramEntryList::isBank (bank) || name == texts::none || ! staysInFolder (name))
        return false;

    CoreXml_ list;
    list.resetToElement (keyword::setup);

    const auto first = bank * ProgramEntryList::kBankSize;
    for (int index = first; index < first + ProgramEntryList::kBankSize; ++index)
        if (const auto* entry = locations.peek (index))
        {
            // A program with a file for each rate keeps the name that stands for them all.
            const auto& forAllRates = entry->originalAlternativeFileName;
            const auto& file = forAllRates != texts::none ? forAllRates : entry->originalFileName;

            // The text has no escape for it, so the entry would name another file.
            if (file.find (texts::tagOpen) != 0 || entry->setup.find (texts::tagOpen) != 0)
                return false;
            appendListEntry (list, { .program = { file, entry->setup, entry->patch },
                                     .sequence = index,
                                     .load = bank == 0 ? index == selectedLocation : entry->load });
        }

    const auto path = CoreString::concat (folder, name);
    return mayBeReplacedByAList (path) && list.saveFile (path, true, false, false);
}
} // namespace vorlan
