// Builds a program's elements from their sections and files.
#include "engine/program/elements/element_builders.h"

#include "engine/program/elements/kernel_file.h"
#include "engine/program/times.h"
#include "engine/runtime/log/engine_log.h"
#include "engine/stages/vectors/raw_vector_file.h"

namespace vorlan
{
namespace
{
constexpr int kSides = 2;
constexpr int kDefaultLongestKernelMicroseconds = 1000000;

template <typename Action>
auto readFile (std::string_view path, Action read)
{
    try
    {
        return read();
    }
    catch (const OutOfMemory&)
    {
        throw;
    }
    catch (const CoreAnsx&)
    {
        engineLogFileError (CoreString ("\"").append (path).append ("\""), 1);
        throw;
    }
}

RawElement buildRawElement (const ElementSection& section, const ReadingContext& context,
                            MemoryBudget& budget)
{
    const auto tree = section.rawTree (context);
    const auto channels = kSides * (std::ssize (tree.files) + tree.nodeCount);

    EngineVector<RawVectorFile> files;
    int length = 1;
    for (const auto& file : tree.files)
    {
        readFile (file.path, [&] { files.emplace_back (context.pool, context.files).load (file.path); });
        length = std::max (length, files.back().count());
        budget.checkRoomFor (length, channels);
    }

    budget.take (length, channels);
    tree.root->setValueCount (length);
    for (std::size_t i = 0; i < files.size(); ++i)
        fillRawInput (*tree.files[i].leaf, tree.files[i].input, files[i].values(), length);

    const auto name = section.keys().text (keyword::name);
    return { name.isEmpty() ? section.name() : name, tree.root };
}

class ImpulseBuilder
{
public:
    ImpulseBuilder (const ReadingContext& readingContext, ElementRoles elementRoles, MemoryBudget& memory,
                    ImpulseElements& target)
        : context (readingContext), roles (elementRoles), budget (memory), elements (target)
    {
    }

    void build (const Section& program)
    {
        EngineVector<Plan> plans;
        for (int index = 0; index < elements.lastElement(); ++index)
            if (const ElementSection section (program, keyword::h, index); section.isLoaded())
                plans.push_back (planFor (index, section));

        // The elements' outputs are summed, so one pre-delay serves them all.
        for (const auto& plan : plans)
            preDelay = std::max (preDelay, std::min (plan.leadIn, context.settings.lookAheadSamples));

        for (const auto& plan : plans)
            buildElement (plan);

        elements.latency = preDelay;
        elements.firstVectorRate = firstFileRate.value_or (context.rate);
    }

private:
    using Tree = VectorTree<VectorNode>;

    struct Plan
    {
        int index;
        ElementSection section;
        int leadIn; // OFFSET: how long its files are before their attack
        Tree tree;
        std::optional<Tree> tail = {};
    };

    Plan planFor (int index, const ElementSection& section) const
    {
        const auto leadIn = std::max (section.rootKeys().time (keyword::offset, context.rate), 0);
        Plan plan { index, section, leadIn, section.kernelTree (context, true) };
        if (index == 0 && roles.isHybrid)
            plan.tail = section.kernelTree (context, false);
        return plan;
    }

    int longestKernel() const
    {
        const auto microseconds = context.settings.longestKernelMicroseconds;
        return timeToSamples (microseconds >= 1 ? microseconds : kDefaultLongestKernelMicroseconds,
                              context.rate);
    }

    bool hasSecondSet (const Plan& plan) const
    {
        return plan.index == 0 && context.header.smooth >= 0 && ! plan.tail;
    }

    // How many arrays of its greatest length the element takes.
    std::int64_t channelsOf (const Plan& plan) const
    {
        const auto inputs = std::ssize (plan.tree.files);
        const auto pairsOfTree = inputs + plan.tree.nodeCount + 1;
        const auto pairsOfStretch = plan.index == roles.stretched ? 2 * inputs : 0;
        return kSides
               * (pairsOfTree * (plan.tail ? 2 : 1) + hasSecondSet (plan) + pairsOfStretch
                  + plan.tree.syncWriterCount);
    }

    void buildElement (const Plan& plan)
    {
        const auto lengths = lengthsOf (plan, readInputs (plan));
        budget.take (lengths.greatest, channelsOf (plan));

        const auto& keys = plan.section.keys();
        const auto syncBegin = keys.integer (keyword::syncBegin, -1);
        const auto forceOt2 = keys.flag (keyword::forceOt2);
        put (plan.index, { .active = true,
                           .node = plan.tree.root,
                           .lengths = lengths,
                           .syncBegin = syncBegin,
                           .syncEnd = keys.integer (keyword::syncEnd, syncBegin),
                           .forceOt2 = forceOt2 });

        if (hasSecondSet (plan))
            plan.tree.root->allocSwapBuffers();
        if (plan.tail)
            put (elements.lastElement(),
                 { .active = true, .node = plan.tail->root, .lengths = lengths, .forceOt2 = forceOt2 });
    }

    // Reads one file at a time, so that each can reuse the memory of the one before. Returns the length of
    // the longest.
    int readInputs (const Plan& plan)
    {
        const auto room = ElementLengths::roomFor (longestKernel(), preDelay);
        int longest = 0;
        for (std::size_t i = 0; i < plan.tree.files.size(); ++i)
        {
            const auto& path = plan.tree.files[i].path;
            const auto file =
                readFile (path, [&] { return KernelFile (path, preDelay - plan.leadIn, context, budget); });
            firstFileRate = firstFileRate.value_or (file.fileRate());
            longest = std::max (longest, file.length());

            budget.checkRoomFor (std::min (longest, room), channelsOf (plan));
            registerInput (plan.tree.files[i], file, room, plan.index);
            if (plan.tail)
                registerInput (plan.tail->files[i], file, room, plan.index);
        }
        return longest;
    }

    void registerInput (const LeafFile& place, const KernelFile& file, int room, int elementIndex) const
    {
        if (context.settings.forceDirac)
        {
            const std::array dirac { elementIndex == 0 ? 1.0 : 0.0 };
            return place.leaf->registerInput (place.input, dirac, dirac, preDelay);
        }

        const auto count = std::size_t (std::min (file.length(), room) - file.leadingZeros());
        place.leaf->registerInput (place.input, file.side (0).first (count), file.side (1).first (count),
                                   file.leadingZeros());
    }

    ElementLengths lengthsOf (const Plan& plan, int longestInput) const
    {
        const auto& root = *plan.tree.root;
        const auto time = [this] (int samples) { return SampledTime (samples, context.rate); };
        auto lengths =
            ElementLengths::derive ({ time (root.maxLengthTime (0)), time (root.maxLengthTime (1)) },
                                    { time (root.fadeOutTimeOf (0)), time (root.fadeOutTimeOf (1)) },
                                    time (longestInput), preDelay, longestKernel());
        lengths.fadeInLength =
            std::clamp (plan.section.rootKeys().time (keyword::fadeIn, context.rate), 0, preDelay);
        return lengths;
    }

    void put (int index, const Element& element)
    {
        const auto& lengths = element.lengths;
        element.node->resize (lengths.length[0], lengths.length[1], lengths.greatest);
        element.node->normaliseGains (context.header.gainIr);
        element.node->setSyncPosition (preDelay);
        elements.put (index, element);
    }

    const ReadingContext& context;
    const ElementRoles roles;
    MemoryBudget& budget;
    ImpulseElements& elements;
    int preDelay = 0;
    std::optional<int> firstFileRate;
};
} // namespace

RawElements buildRawElements (const Section& program, const ReadingContext& context, MemoryBudget& budget)
{
    RawElements elements;
    for (int index = 0; auto& element : elements)
        if (const ElementSection section (program, keyword::raw, index++); section.isLoaded())
            element = buildRawElement (section, context, budget);
    return elements;
}

void buildImpulseElements (const Section& program, const ReadingContext& context, ElementRoles roles,
                           MemoryBudget& budget, ImpulseElements& elements)
{
    ImpulseBuilder (context, roles, budget, elements).build (program);
}
} // namespace vorlan
