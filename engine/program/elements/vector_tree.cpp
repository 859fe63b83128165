// Reads the tree of an element's section into vector nodes.
#include "engine/program/elements/vector_tree.h"

namespace vorlan
{
namespace
{
constexpr int kDefaultTickMicroseconds = 3000;

int dividerFor (int microseconds, const ProgramHeader& header)
{
    const auto tick = header.programRate > 0 ? header.programRate : kDefaultTickMicroseconds;
    return microseconds > 0 ? std::max (microseconds / tick, 1) : -1;
}

// What raw nodes and kernel nodes both have.
void readAxis (const Section& common, const ProgramHeader& header, VectorNodeSettings& node)
{
    node.source = common.findText (keyword::source);
    node.minimum = common.findNumber (keyword::minValue);
    node.maximum = common.findNumber (keyword::maxValue);
    node.switchMode = SwitchMode (common.integer (keyword::switchMode));

    node.busSource = common.findText (keyword::busSource);
    node.busMinimum = common.number (keyword::busMinValue, 0);
    node.busMaximum = common.number (keyword::busMaxValue, 1);

    node.liquidFactor = common.number (keyword::liquidFactor) / 100;
    node.liquidSource = common.text (keyword::liquidSource, kFullSource);

    node.divider = dividerFor (common.integer (keyword::vectorProgramRate), header);
    node.childDivider =
        dividerFor (common.integer (keyword::vectorSpotOffProgramRate, header.spotOffProgramRate), header);
}

void readGains (const Section& common, VectorNodeSettings& node)
{
    node.gainPadFactor = common.gain (keyword::gainPadFactor);
    node.gainPadSource = common.text (keyword::gainPadSource, kFullSource);
    node.gainSource = common.findText (keyword::gainSource);
    node.panFactor = common.number (keyword::panFactor) / 90;
    node.panSource = common.text (keyword::panSource);
    node.limiterMix = common.findNumber (keyword::gainLimiter);
    node.gainHandle = common.findNumber (keyword::gainHandle);
}

void readLengths (const Section& common, int rate, VectorNodeSettings& node)
{
    const std::array sets { common.child (keyword::ot, 0), common.child (keyword::ot, 1) };
    for (std::size_t set = 0; set < sets.size(); ++set)
    {
        const auto& keys = sets[set] ? sets[set] : sets[1 - set] ? sets[1 - set] : common;
        node.lengths[set] = keys.savedTime (keyword::length, rate, -1);
        node.fadeOuts[set] = keys.savedTime (keyword::fadeOut, rate, -1);
    }

    node.fadeInCurve = common.shortInteger (keyword::fadeInCurve, -1);
    node.fadeOutCurve = common.shortInteger (keyword::fadeOutCurve, -1);
}

void readSync (const Section& common, VectorNodeSettings& node)
{
    node.syncBus = common.integer (keyword::sync, -1);
    node.syncChannel = common.integer (keyword::syncChan, -1);
    node.forcePositive = common.flag (keyword::syncForcePositive);
}

// The ELEMENT's VECTOR, unless it names a file.
std::optional<Section> vectorOf (const Section& element, const CoreString& sectionName)
{
    const auto vectors = element.children (keyword::vector);
    const auto namesFile = element.has (keyword::fileName);
    if (vectors.size() != (namesFile ? 0 : 1))
        throw WrongShape (sectionName);
    return namesFile ? std::nullopt : std::optional (vectors.front());
}

struct TreeReader
{
    enum class Kind
    {
        values,
        kernels,
        kernelsWithSync
    };

    template <typename Root, typename... RootArguments>
    VectorTree<Root> read (const Section& vector, const RootArguments&... arguments)
    {
        auto root = CoreRef<Root>::wrap (makeNode<Root> (vector, arguments...));
        return { std::move (root), std::move (files), nodeCount, syncWriterCount };
    }

    template <typename Node, typename... Arguments>
    std::unique_ptr<Node> makeNode (const Section& vector, const Arguments&... arguments)
    {
        auto settings = settingsOf (vector.child (keyword::common));
        VectorNode::Children children;
        EngineVector<CoreString> paths;
        for (const auto& element : vector.children (keyword::element))
        {
            settings.inputs.push_back (
                { element.number (keyword::weight), element.number (keyword::busWeight) });
            if (const auto inner = vectorOf (element, sectionName))
                children.push_back (makeNode<VectorNode> (*inner));
            else
                paths.push_back (element.filePath (context.settings.vectorSubPath, keyword::fileName));
        }

        if (children.empty() == paths.empty())
            throw WrongShape (sectionName);

        ++nodeCount;
        syncWriterCount += settings.syncBus >= 0;
        auto node =
            std::make_unique<Node> (nodeContext, std::move (settings), std::move (children), arguments...);
        for (int input = 0; auto& path : paths)
            files.push_back ({ node.get(), input++, std::move (path) });
        return node;
    }

    VectorNodeSettings settingsOf (const Section& common) const
    {
        VectorNodeSettings settings;
        readAxis (common, context.header, settings);
        if (kind != Kind::values)
        {
            readGains (common, settings);
            readLengths (common, context.rate, settings);
        }
        if (kind == Kind::kernelsWithSync)
            readSync (common, settings);
        return settings;
    }

    const ReadingContext& context;
    const CoreString& sectionName;
    Kind kind;
    NodeContext nodeContext;

    EngineVector<LeafFile> files = {};
    int nodeCount = 0, syncWriterCount = 0;
};
} // namespace

ElementSection::ElementSection (const Section& program, std::string_view kind, int index)
    : sectionName (numberedKey (kind, index)), section (program.child (sectionName)),
      elements (section.children (keyword::element))
{
}

Section ElementSection::rootVector() const
{
    const auto vector = elements.size() == 1 ? vectorOf (elements.front(), sectionName) : std::nullopt;
    if (! vector)
        throw WrongShape (sectionName);
    return *vector;
}

VectorTree<VectorNode> ElementSection::kernelTree (const ReadingContext& context, bool withSync) const
{
    const auto& settings = context.settings;
    const NodeContext nodeContext { .pool = context.pool,
                                    .signals = context.signals,
                                    .bank = context.bank,
                                    .rate = context.rate,
                                    .stretch = { .fadeMicroseconds = settings.stretchFadeMicroseconds,
                                                 .fadeCurve = settings.stretchFadeCurve,
                                                 .tailMicroseconds = settings.stretchTailMicroseconds } };

    const auto kind = withSync ? TreeReader::Kind::kernelsWithSync : TreeReader::Kind::kernels;
    return TreeReader { context, sectionName, kind, nodeContext }.read<VectorNode> (rootVector());
}

VectorTree<RawVectorNode> ElementSection::rawTree (const ReadingContext& context) const
{
    std::optional<RawTarget> target;
    if (section.has (keyword::target))
        target = { .signal = section.text (keyword::target), .kind = section.text (keyword::fun) };

    const NodeContext nodeContext { .pool = context.pool, .signals = context.signals };
    return TreeReader { context, sectionName, TreeReader::Kind::values, nodeContext }.read<RawVectorNode> (
        rootVector(), target);
}
} // namespace vorlan
