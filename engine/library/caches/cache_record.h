// What a cache knows of one program, and its two text forms: a CACHE element, or a line of tabbed fields.
#pragma once

#include "engine/library/program_entry.h"

#include <optional>

namespace vorlan
{
enum class CacheForm
{
    document,
    line
};

struct CacheRecord
{
    CoreString originalFileName, containerPath, name, vendor, category, subcategory1, subcategory2;
    CoreString description, packed, programPath;

    static CacheRecord of (const ProgramEntry& entry);

    // Nothing for one that is broken or was cut short.
    static std::optional<CacheRecord> fromText (std::string_view text, CacheForm form);
    static std::optional<CacheRecord> fromElement (const CoreNode& element);

    // In a line, separators within a text become blanks. A document cannot hold a "<", so a record with one
    // doesn't fit.
    std::string toText (CacheForm form) const;
    bool fits (CacheForm form) const;
};
} // namespace vorlan
