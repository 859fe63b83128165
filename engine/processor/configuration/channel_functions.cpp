// The channel functions, and the routing document.
#include "engine/processor/configuration/channel_functions.h"

#include "engine/documents/keywords/keywords.h"
#include "engine/runtime/text/text_editing.h"

#include <utility>

namespace vorlan
{
namespace
{
const CoreNode* numberedChild (const CoreNode& node, std::string_view key, int number)
{
    return node.findChild (CoreString::concat (key, intToText (number)));
}

int childCount (const CoreNode& node)
{
    return int (node.children().size());
}

ChannelFunction readFunction (const CoreNode& section)
{
    const auto text = [&] (std::string_view key) { return section.getTextOr (key, texts::nullKeyword); };
    ChannelFunction record { text (keyword::fun), text (keyword::a), text (keyword::b),
                             text (keyword::c),   text (keyword::d), {} };

    for (const auto& child : section.children())
        if (! child->isValue())
            record.keys[normalizeName (child->name()).text()] = child->firstChild()->name().trimmed();
    return record;
}

CoreString chanfunValue (const ChannelFunction& record, std::string_view key, std::int16_t configuration)
{
    auto found = record.keys.end();
    if (configuration >= 0)
        found = record.keys.find (
            CoreString::concat (keyword::config, key).append (intToText (configuration)).view());
    if (found == record.keys.end())
        found = record.keys.find (key);
    return found != record.keys.end() ? found->second : "";
}
} // namespace

void ChannelFunctions::readChannelFunctions (const CoreNode& section)
{
    input = std::int16_t (section.getIntOr (keyword::input, input));
    output = std::int16_t (section.getIntOr (keyword::output, output));

    for (int i = 0; i < kCount; ++i)
        if (const auto* function = numberedChild (section, keyword::chanFun, i + 1))
            records[std::size_t (i)] = readFunction (*function);
}

ChannelFunctions::Cell ChannelFunctions::applyRouting (const CoreNode& root, std::int32_t setupNumber)
{
    const auto* routing = root.findChild (keyword::routing);
    if (routing == nullptr)
        return {};

    resetChannelFunctions();
    int number = 0;
    for (int i = 0; i < childCount (*routing); ++i)
    {
        const auto* row = numberedChild (*routing, keyword::row, i);
        for (int j = 0; row != nullptr && j < childCount (*row); ++j)
        {
            const auto* cell = numberedChild (*row, keyword::col, j);
            if (cell != nullptr && cell->getIntOr (keyword::setup, -1) == setupNumber)
            {
                readChannelFunctions (*cell);
                return { std::int16_t (number), std::int16_t (i), std::int16_t (j) };
            }
            number += cell != nullptr;
        }
    }
    return {};
}

void ChannelFunctions::selectVariants (std::int16_t configuration)
{
    variantsChanged = std::exchange (chanfunConfig, configuration) != configuration;
    for (auto& record : records)
        if (record.isUsed())
        {
            record.b = chanfunValue (record, keyword::b, configuration);
            record.c = chanfunValue (record, keyword::c, configuration);
        }
}

void ChannelFunctions::resetChannelFunctions()
{
    input = output = 0;
    for (auto& record : records)
        record.fun = texts::nullKeyword;
}
} // namespace vorlan
