// Documents by dialect number, and the stored text of a container's table of contents.
#pragma once

#include "engine/documents/keyword_document.h"
#include "engine/runtime/containers/counted_handle.h"

namespace vorlan
{
// 1 is CoreXml_, 2 to 8 are the scrambled dialects, which use the key; any other is a bare CoreXmlb.
CoreRef<CoreXmlb> createKeywordDocument (std::uint32_t dialect = kPlainDialect,
                                         std::string_view key = texts::none);

// The plain dialect is stored as its text, any other as "$", two digits, a key, "@" and its text. But the
// text of any other is "0": whoever stores a table of contents must build it in kPlainDialect.
CoreString documentToTocText (CoreXmlb& document);

// Never an empty handle, but its document may have no tree. A reader's CoreAnsx passes through.
CoreRef<CoreXmlb> parseTocText (std::string_view text);
} // namespace vorlan
