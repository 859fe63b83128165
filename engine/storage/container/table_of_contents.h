// A container's table of contents: a keyword document that names the items and says where their records lie.
//
//   <TOC><ITEM><ENTRY> A.TXT </ENTRY><ADDRESS> 24 </ADDRESS><DIM> 40 </DIM>
//   <COMPDIM> 6 </COMPDIM></ITEM></TOC>
//
// DIM is the plain size. COMPDIM is the stored size, and is there only for a compressed item.
#pragma once

#include "engine/storage/container/header.h"
#include "engine/storage/container/records.h"

namespace vorlan
{
struct TocEntry
{
    CoreString name;
    RecordLayout layout;
};

using TableOfContents = EngineVector<TocEntry>;

// Nothing when it is damaged, or when its records don't fit into the image, singly or together.
std::optional<TableOfContents> readTableOfContents (const CoreRef<CorePool>& pool, ByteSource& source,
                                                    const ContainerHeader& header);

// Nothing when a name holds "<" or ">", for which the text has no escape.
std::optional<CoreString> tableOfContentsText (const TableOfContents& table);
} // namespace vorlan
