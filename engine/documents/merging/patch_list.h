// Patches: documents that are merged into other documents at load. Each document's name picks its patch.
#pragma once

#include "engine/documents/keyword_document.h"
#include "engine/runtime/containers/counted_handle.h"
#include "engine/runtime/containers/named_list.h"

namespace vorlan
{
struct PatchEntry
{
    CoreString name; // the key of the documents that it applies to
    CoreRef<CoreXml_> content;
};

// Once its owner has loaded it, any thread may find and apply patches. A text that can't be read throws
// CoreAnsx.
class PatchList
{
public:
    PatchList() = default;

    // Loads the text, unless it is "0" or empty.
    explicit PatchList (std::string_view text);

    // With the key "0", adds the CONTENT of each PATCH in the text's PATCHLIST under its KEY; one without a
    // key is left out. With any other, adds the whole text under that key as it is.
    void load (std::string_view text, std::string_view key = texts::none);

    // Only the last key that sorts before or equal to the name is tried; it applies when the name contains
    // it. Among SKIN and SKIN_RED, SKIN_BLUE finds SKIN, and SKIN_X finds nothing.
    const PatchEntry* find (std::string_view name) const;

    void applyToDocument (CoreXmlb& document, std::string_view name) const;

    // A patched text comes out as unformatted XML-like text, whatever its form was.
    void applyToText (CoreString& text, std::string_view name) const;

    const CoreString& sourceText() const { return source; }

private:
    void addListed (const CoreNode& patch);

    CoreNodeList<PatchEntry> patches;
    CoreString source = "";
};

// For each child of the node's PATCH whose name begins with REPLACE, in their order: replaces "$" and that
// name by its raw value. So "$REPLACE1" also takes the head of "$REPLACE10". Throws CoreAnsx when the text
// would grow by more than a mebibyte.
CoreString applyPatchReplacements (std::string_view text, const CoreNode& node);
} // namespace vorlan
