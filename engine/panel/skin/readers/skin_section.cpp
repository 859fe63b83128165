// A section of a skin's documents, and the rules by which its keys are read.
#include "engine/panel/skin/readers/skin_section.h"

#include "platform/ascii.h"

#include <algorithm>

namespace vorlan
{
namespace
{
bool isBlank (const CoreString& value)
{
    return value == texts::none || platform::trimAscii (value).empty();
}

bool holdsAnything (const CoreNode* element)
{
    return element != nullptr
           && std::ranges::any_of (element->children(),
                                   [] (auto& child) { return ! isBlank (child->name()); });
}
} // namespace

SkinSection::SkinSection (const CoreNode* element) : node (holdsAnything (element) ? element : nullptr) {}

std::span<const CoreNode::Owned> SkinSection::children() const
{
    return node != nullptr ? node->children() : std::span<const CoreNode::Owned>();
}

SkinSection SkinSection::section (std::string_view key) const
{
    return SkinSection (node != nullptr ? node->findChild (key) : nullptr);
}

std::vector<SkinSection> SkinSection::sectionsNamed (std::string_view name) const
{
    std::vector<SkinSection> sections;
    for (const auto& child : children())
        if (child->name() == name && ! child->isValue())
            sections.emplace_back (child.get());
    return sections;
}

bool SkinSection::has (std::string_view key) const
{
    return node != nullptr && ! isBlank (node->getValue (key));
}

CoreString SkinSection::text (std::string_view key, std::string_view fallback) const
{
    return has (key) ? node->getText (key) : CoreString (fallback);
}

double SkinSection::number (std::string_view key, double fallback) const
{
    return has (key) ? node->getDouble (key) : fallback;
}

std::int32_t SkinSection::integer (std::string_view key, std::int32_t fallback) const
{
    return has (key) ? node->getIntOr (key, fallback) : fallback;
}

std::int16_t SkinSection::shortInteger (std::string_view key, std::int32_t fallback) const
{
    return std::int16_t (integer (key, fallback));
}

std::int16_t SkinSection::ownIndex() const
{
    const auto written = std::int16_t (node != nullptr ? node->firstChild()->name().toInt() : 0);
    return std::int16_t (written - 1);
}

void SkinSection::readKey (std::string_view key, std::int32_t& value, double fallback) const
{
    value = integer (key, std::int32_t (fallback));
}

void SkinSection::readKey (std::string_view key, std::int16_t& value, double fallback) const
{
    value = shortInteger (key, std::int32_t (fallback));
}

void SkinSection::readKey (std::string_view key, bool& value, double fallback) const
{
    value = integer (key, std::int32_t (fallback)) != 0;
}

void SkinSection::readKey (std::string_view key, double& value, double fallback) const
{
    value = number (key, fallback);
}

void SkinSection::readKey (std::string_view key, CoreString& value, double) const
{
    value = text (key);
}
} // namespace vorlan
