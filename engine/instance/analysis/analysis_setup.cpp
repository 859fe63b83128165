// What an analysis container says: how to listen, which programs there are, and how values become a program.
#include "engine/instance/analysis/analysis_setup.h"

#include "engine/documents/keywords/constant_texts.h"
#include "engine/documents/keywords/keywords.h"
#include "engine/runtime/engine_error.h"
#include "engine/runtime/files/paths.h"
#include "engine/runtime/text/text_editing.h"

#include <algorithm>

namespace vorlan
{
namespace
{
constexpr double kMostMicroseconds = 60e6;
constexpr int kMostPixels = 1024, kMostChannels = 3;
constexpr int kSortKeyWidth = 5;

// A document of the container. One that is missing or unreadable has no sections.
class ItemDocument
{
public:
    ItemDocument (const CoreFsys& container, std::string_view itemName)
    {
        try
        {
            if (! itemName.empty() && itemName != texts::none)
                container.loadItemDocument (document, itemName);
        }
        catch (const CoreAnsx&)
        {
            document.freeTree();
        }
    }

    bool exists() const { return document.root() != nullptr; }

    const CoreNode* section (std::string_view key) const
    {
        return exists() ? document.root()->findChild (key) : nullptr;
    }

private:
    CoreXml_ document;
};

// By their numbers: MIX2 comes before MIX10.
std::vector<std::string> mixNames (const CoreNode* program)
{
    std::vector<std::string> names;
    if (program == nullptr)
        return names;

    for (const auto& child : program->children())
        if (child->name().view().starts_with (keyword::mix))
            names.emplace_back (child->name().view());

    const auto sortKey = [] (std::string_view name)
    { return std::string (padLeft (name.substr (keyword::mix.size()), kSortKeyWidth, '0').view()); };
    std::ranges::stable_sort (names, {}, sortKey);
    return names;
}

std::optional<TemplateTable> readFixedValues (const CoreFsys& container, const CoreNode& owner)
{
    const ItemDocument document (container, owner.getText (keyword::dlTemplateOverride));
    if (! document.exists())
        return {};

    TemplateTable table;
    const auto* program = document.section (keyword::program);
    for (const auto& name : mixNames (program))
        table[name] = program->getDouble (name);
    return table;
}

void readRouting (const CoreFsys& container, const CoreNode& settings, AnalysisSetup& setup)
{
    const ItemDocument document (container, settings.getText (keyword::dlTemplateRouting));
    const auto* program = document.section (keyword::program);
    for (const auto& name : mixNames (program))
        setup.routing[name] = program->getText (name).view();
}

void readPrograms (const CoreFsys& container, const CoreNode& settings, AnalysisSetup& setup)
{
    const auto commonValues = readFixedValues (container, settings).value_or (TemplateTable());

    for (const auto& entry : settings.findChild (keyword::setup)->children())
    {
        if (! entry->isCalled (keyword::program))
            continue;

        const auto key = normalizeName (replaceExtension (entry->getText (keyword::fileName), {}));
        setup.programs[std::string (key.view())] = {
            entry->getTextOr (keyword::originalFileName, texts::none),
            readFixedValues (container, *entry).value_or (commonValues)
        };
    }
}

bool readSizes (const CoreNode& settings, AnalysisSetup& setup)
{
    const double captureMicroseconds = settings.getDouble (keyword::dlVrTime) * 1e6;
    const ImageGeometry geometry { .rows = settings.getIntOr (keyword::dlFreqPx, 0),
                                   .columns = settings.getIntOr (keyword::dlTimePx, 0),
                                   .channels = settings.getIntOr (keyword::dlChInPx, 0),
                                   .windowMicroseconds = settings.getIntOr (keyword::dlFftSize, 0),
                                   .floorDb = settings.getIntOr (keyword::dlDbMin, 1) };

    const auto upTo = [] (double value, double most) { return value >= 1 && value <= most; };
    if (! upTo (captureMicroseconds, kMostMicroseconds)
        || ! upTo (geometry.windowMicroseconds, kMostMicroseconds) || ! upTo (geometry.rows, kMostPixels)
        || ! upTo (geometry.columns, kMostPixels) || ! upTo (geometry.channels, kMostChannels)
        || geometry.floorDb == 0)
        return false;

    setup.captureMicroseconds = std::int32_t (captureMicroseconds);
    setup.geometry = geometry;
    return true;
}
} // namespace

std::optional<AnalysisSetup> AnalysisSetup::readFrom (const CoreFsys& container)
{
    AnalysisSetup setup;
    const ItemDocument description (container, texts::skinDescriptionFile);
    const auto* settings = description.section (keyword::dlSetup);
    if (settings == nullptr || ! settings->hasValue (keyword::setup) || ! readSizes (*settings, setup))
        return {};

    const ItemDocument templateProgram (container, settings->getText (keyword::dlTemplate));
    if (! templateProgram.exists())
        return {};

    setup.outputNames = mixNames (templateProgram.section (keyword::program));
    readRouting (container, *settings, setup);
    readPrograms (container, *settings, setup);
    return setup;
}

const AnalysisProgram* AnalysisSetup::findProgram (std::string_view name) const
{
    const auto found = programs.find (normalizeName (name).view());
    return found != programs.end() ? &found->second : nullptr;
}

CoreString AnalysisSetup::buildProgramDocument (const AnalysisProgram& program,
                                                std::span<const float> outputs) const
{
    CoreXml_ document;
    document.resetToElement (keyword::program);
    const auto add = [&] (std::string_view name, double value) {
        document.setAtPath ({ keyword::program, name }, CoreNode::fromDouble (value), false);
    };

    for (std::size_t i = 0; i < outputNames.size(); ++i)
        if (! program.fixedValues.contains (outputNames[i]) && ! routing.contains (outputNames[i]))
            add (outputNames[i], outputs[i]);

    for (const auto& [name, value] : program.fixedValues)
        add (name, value);

    for (const auto& [name, followed] : routing)
        for (std::size_t i = 0; i < outputNames.size(); ++i)
            if (outputNames[i] == followed)
                add (name, outputs[i]);

    return document.toText (false, false);
}
} // namespace vorlan
