// Patches: documents that are merged into other documents at load.
#include "engine/documents/merging/patch_list.h"

#include "engine/documents/formats/xml_text.h"
#include "engine/documents/keywords/keywords.h"
#include "engine/documents/merging/sorted_search.h"
#include "engine/documents/merging/tree_merge.h"
#include "engine/runtime/engine_error.h"
#include "engine/runtime/text/text_editing.h"

namespace vorlan
{
namespace
{
// A replacement may contain later placeholders, so a few dozen replacements could each double the text.
constexpr std::size_t kMostAddedBytes = 1 << 20;

bool isNothing (std::string_view text)
{
    return text.empty() || text == texts::none;
}

CoreRef<CoreXml_> parsed (std::string_view text)
{
    auto document = CoreRef<CoreXml_>::make();
    document->parse (text);
    return document;
}

CoreString rawValueOf (const CoreNode* element)
{
    return element != nullptr && ! element->isValue() ? element->firstChild()->name() : "";
}

std::size_t sizeOnceReplaced (std::string_view text, std::string_view placeholder, std::string_view value)
{
    auto size = text.size();
    for (std::size_t at = 0; (at = text.find (placeholder, at)) != text.npos; at += placeholder.size())
        size = size - placeholder.size() + value.size();
    return size;
}

void apply (const PatchEntry& patch, CoreXmlb& document)
{
    if (auto* root = document.root())
        mergeKeywordTree (patch.content->root(), *root);
}
} // namespace

PatchList::PatchList (std::string_view text)
{
    if (! isNothing (text))
        load (text);
}

void PatchList::load (std::string_view text, std::string_view key)
{
    source = text;
    const auto document = parsed (source);
    if (key != texts::none)
    {
        patches.insert (key).content = document;
        return;
    }

    const auto* root = document->root();
    if (const auto* list = root != nullptr ? root->findChild (keyword::patchList) : nullptr)
        for (const auto& child : list->children())
            if (child->name() == keyword::patch)
                addListed (*child);
}

void PatchList::addListed (const CoreNode& patch)
{
    // An empty key would apply to every document, since every name contains it.
    auto key = rawValueOf (patch.findChild (keyword::key)).trimmed().toUpper();
    if (key.isEmpty())
        return;

    // The copy goes through text, so raw values come out with blanks at both ends.
    const auto* content = patch.findChild (keyword::content);
    auto document = parsed (content != nullptr ? writeXmlText (content) : "");
    patches.insert (std::move (key)).content = std::move (document);
}

const PatchEntry* PatchList::find (std::string_view name) const
{
    if (isNothing (name))
        return nullptr;

    const auto key = normalizeName (name);
    const auto* candidate = patches.at (findSorted (patches, key).position - 1);
    return candidate != nullptr && key.find (candidate->name) > 0 ? candidate : nullptr;
}

void PatchList::applyToDocument (CoreXmlb& document, std::string_view name) const
{
    if (const auto* patch = find (name))
        apply (*patch, document);
}

void PatchList::applyToText (CoreString& text, std::string_view name) const
{
    const auto* patch = find (name);
    if (patch == nullptr || isNothing (text))
        return;

    const auto document = parsed (text);
    apply (*patch, *document);
    text = document->toText (false, false);
}

CoreString applyPatchReplacements (std::string_view text, const CoreNode& node)
{
    CoreString result = text;
    if (! node.hasValue (keyword::patch))
        return result;

    for (const auto& child : node.findChild (keyword::patch)->children())
    {
        if (! child->name().view().starts_with (keyword::replace))
            continue;

        const auto placeholder = CoreString::concat ("$", child->name());
        const auto value = rawValueOf (child.get());
        if (sizeOnceReplaced (result, placeholder, value) > text.size() + kMostAddedBytes)
            throw CoreAnsx (CoreString::concat ("The patch makes the text too long at ", placeholder));
        result = replaceAllRescan (result, placeholder, value);
    }
    return result;
}
} // namespace vorlan
