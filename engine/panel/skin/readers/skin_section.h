// A section of a skin's documents, and the rules by which its keys are read.
#pragma once

#include "engine/documents/keyword_tree.h"

#include <string>
#include <variant>
#include <vector>

namespace vorlan
{
// A row of a table of keys. A text's default is always "NULL"; an int16 keeps the number's low bits.
template <typename Record>
struct SkinKey
{
    std::string_view name;
    std::variant<std::int32_t Record::*, std::int16_t Record::*, bool Record::*, double Record::*,
                 CoreString Record::*>
        member;
    double fallback = 0;
};

// "ADDON" and 1 give "ADDON1".
inline std::string numberedKey (std::string_view key, int number)
{
    return std::string (key) + std::to_string (number);
}

// A key or a section that is missing or empty is absent, and takes its default. A written 0 is present.
// An absent section has only absent keys. It is a view: the tree must outlive it.
class SkinSection
{
public:
    explicit SkinSection (const CoreNode* element = nullptr);

    explicit operator bool() const { return node != nullptr; }

    SkinSection section (std::string_view key) const;
    SkinSection section (std::string_view key, int number) const
    {
        return section (numberedKey (key, number));
    }

    // The children with exactly that name, in their order; one that is empty is an absent section.
    std::vector<SkinSection> sectionsNamed (std::string_view name) const;

    bool has (std::string_view key) const;
    CoreString text (std::string_view key, std::string_view fallback = texts::nullKeyword) const;
    double number (std::string_view key, double fallback = 0) const;
    std::int32_t integer (std::string_view key, std::int32_t fallback = 0) const;
    std::int16_t shortInteger (std::string_view key, std::int32_t fallback = 0) const;

    // Documents count controls from 1, records from 0. An absent one is -1.
    std::int16_t index (std::string_view key) const { return std::int16_t (shortInteger (key) - 1); }

    // The section's own value, read as such an index.
    std::int16_t ownIndex() const;

    std::span<const CoreNode::Owned> children() const;

    template <typename Record, std::size_t count>
    void read (Record& record, const SkinKey<Record> (&keys)[count]) const
    {
        for (const auto& key : keys)
            std::visit ([&] (auto member) { readKey (key.name, record.*member, key.fallback); }, key.member);
    }

private:
    void readKey (std::string_view key, std::int32_t& value, double fallback) const;
    void readKey (std::string_view key, std::int16_t& value, double fallback) const;
    void readKey (std::string_view key, bool& value, double fallback) const;
    void readKey (std::string_view key, double& value, double fallback) const;
    void readKey (std::string_view key, CoreString& value, double) const;

    const CoreNode* node;
};

inline bool isNamed (const CoreString& imageOrFont)
{
    return imageOrFont != texts::nullKeyword;
}
} // namespace vorlan
