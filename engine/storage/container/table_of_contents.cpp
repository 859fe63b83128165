// A container's table of contents.
#include "engine/storage/container/table_of_contents.h"

#include "engine/documents/document_factory.h"
#include "engine/documents/keywords/constant_texts.h"
#include "engine/storage/container/encoding.h"
#include "platform/ascii.h"

#include <charconv>

namespace vorlan
{
namespace
{
// Unlike the documents' own reads this tells an absent key from a 0, in every dialect.
std::optional<std::string_view> valueOf (const CoreNode& item, std::string_view key)
{
    const auto* element = item.findChild (key);
    // Has to be tested before firstChild() is dereferenced below.
    if (element == nullptr || element->isValue())
        return {};
    // Values are written with blanks around them, as in " 24 ", and parseNumber accepts none.
    return platform::trimAscii (element->firstChild()->name());
}

// Nothing but digits, and no more than the limit.
std::optional<std::uint64_t> parseNumber (std::optional<std::string_view> text, std::uint64_t limit)
{
    if (! text)
        return {};

    std::uint64_t number = 0;
    const auto [end, error] = std::from_chars (text->data(), text->data() + text->size(), number);
    // from_chars stops at the first character that is no digit, so "24x" gives 24 without an error
    // and only the end pointer tells. An empty text or a number too large for 64 bits is reported
    // as an error.
    if (error != std::errc() || end != text->data() + text->size() || number > limit)
        return {};
    return number;
}

std::optional<TocEntry> parseEntry (const CoreNode& item, std::uint64_t imageSize)
{
    const auto name = valueOf (item, texts::tocEntry), compressedSize = valueOf (item, texts::tocCompDim);
    const auto address = parseNumber (valueOf (item, texts::tocAddress), imageSize);
    const auto plainSize = parseNumber (valueOf (item, texts::tocDim), INT32_MAX);
    // Without COMPDIM the item is stored as it is, so its plain size counts for both. A COMPDIM
    // that is there but is no valid number spoils the entry, instead of falling back to DIM.
    const auto storedSize = compressedSize ? parseNumber (compressedSize, INT32_MAX) : plainSize;
    if (! name || ! address || ! plainSize || ! storedSize)
        return {};

    // The presence of COMPDIM alone makes an item compressed, even if both sizes are equal. The
    // limits above let the sizes fit into 32 bits. An absent crypt mark counts as "0", and any
    // other text means enciphered.
    const RecordLayout layout { .address = *address,
                                .storedSize = std::uint32_t (*storedSize),
                                .plainSize = std::uint32_t (*plainSize),
                                .compressed = compressedSize.has_value(),
                                .enciphered = valueOf (item, texts::tocCrypted).value_or ("0") != "0" };
    // The size includes the checksum: address 24 and stored size 6 need an image of at least 34
    // bytes.
    if (! liesWithin (layout.address, layout.recordSize(), imageSize))
        return {};
    return TocEntry { *name, layout };
}

// Turns the parser's exception into an unset reference, so that parseTable treats bad text like
// any other damaged table.
CoreRef<CoreXmlb> parseOrNothing (std::string_view text)
{
    try
    {
        return parseTocText (text);
    }
    catch (const CoreAnsx&)
    {
        return {};
    }
}

std::optional<TableOfContents> parseTable (std::string_view text, std::uint64_t imageSize)
{
    const auto document = parseOrNothing (text);
    const auto* root = document.isSet() ? document->root() : nullptr;
    const auto* toc = root != nullptr ? root->findChild (texts::toc) : nullptr;
    if (toc == nullptr)
        return {};

    TableOfContents table;
    table.reserve (toc->children().size());
    std::uint64_t recordBytes = 0;
    for (const auto& child : toc->children())
    {
        // Other elements are passed over, and don't count towards the number of items that the
        // header gives.
        if (! child->isCalled (texts::tocItem))
            continue;

        // One bad entry discards the whole table, so callers never get a partial one.
        auto entry = parseEntry (*child, imageSize);
        if (! entry)
            return {};

        // Records that overlap would each be copied in full when the container is saved.
        recordBytes += entry->layout.recordSize();
        // Two entries that share one record of 60 bytes in an image of 100 come to 120 and are
        // refused. As the sum is checked after each entry, it cannot wrap around.
        if (recordBytes > imageSize)
            return {};
        table.push_back (std::move (*entry));
    }
    return table;
}

void addEntry (CoreNode& toc, const TocEntry& entry)
{
    auto& item = toc.addChild (texts::tocItem);
    item.addChild (texts::tocEntry).addChild (entry.name);
    item.addChild (texts::tocAddress).addChild (std::to_string (entry.layout.address));
    item.addChild (texts::tocDim).addChild (std::to_string (entry.layout.plainSize));
    // Written only when compressed, because parseEntry takes the element's mere presence as the
    // mark.
    if (entry.layout.compressed)
        item.addChild (texts::tocCompDim).addChild (std::to_string (entry.layout.storedSize));
}
} // namespace

std::optional<TableOfContents> readTableOfContents (const CoreRef<CorePool>& pool, ByteSource& source,
                                                    const ContainerHeader& header)
{
    auto text = source.read (header.tocAddress, header.tocStoredSize);
    // The checksum covers the table as stored, so it is compared before anything is uncompressed.
    if (! text || checksumOf (text->view()) != header.tocChecksum)
        return {};
    // As with records, different sizes are the only sign of compression.
    if (header.tocPlainSize != header.tocStoredSize)
        text = uncompress (pool, text->view(), header.tocPlainSize);

    auto table = text ? parseTable (text->view(), header.imageSize) : std::nullopt;
    // The number of items can be compared only when the header carries totals.
    if (table && header.hasTotals() && table->size() != header.itemCount)
        return {};
    return table;
}

std::optional<CoreString> tableOfContentsText (const TableOfContents& table)
{
    CoreXml_ document;
    document.resetToElement (texts::toc);
    auto& toc = *document.root()->firstChild();

    for (const auto& entry : table)
    {
        if (entry.name.view().find_first_of ("<>") != std::string_view::npos)
            return {};
        addEntry (toc, entry);
    }
    return documentToTocText (document);
}
} // namespace vorlan
