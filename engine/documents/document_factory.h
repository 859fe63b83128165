// Documents by dialect number, and the stored text of a container's table of contents.
#pragma once

#include "engine/documents/keyword_document.h"
#include "engine/runtime/containers/counted_handle.h"

namespace vorlan
{
// 1 is CoreXml_, 2 to 8 are the scrambled dialects, which use the key; any other is a bare CoreXmlb.
CoreRef<CoreXmlb> createKeywordDocument (std::uint32_t dialect = kPlainDialect,
                                         std::string_view key = texts::none);

// The plain dialect is stored as its text, a scrambled one as "$", its number in two digits, a key, "@" and
// its text. But scrambled documents can't be written, so their text is always "0": a table of contents that
// is to be stored must be built in kPlainDialect.
CoreString documentToTocText (CoreXmlb& document);

// The handle is never empty, but its document may have no tree. Throws CoreAnsx when the text can't be read.
CoreRef<CoreXmlb> parseTocText (std::string_view text);
} // namespace vorlan
