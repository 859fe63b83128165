// Builds vector trees as a program's load does, and moves their sources.
#pragma once

#include "engine/stages/vectors/raw_vector_node.h"
#include "tests/bridges/signals.h"

namespace test
{
struct NodeRig
{
    using Settings = vorlan::VectorNodeSettings;
    using Node = vorlan::CoreRef<vorlan::VectorNode>;

    // Without inputs of their own, the settings get them at 0, 1, 2 and so on.
    static Settings withInputs (Settings settings, std::size_t count)
    {
        for (auto index = settings.inputs.size(); index < count; ++index)
            settings.inputs.push_back ({ .position = double (index) });
        return settings;
    }

    // The right side of each input is minus half its left.
    std::unique_ptr<vorlan::VectorNode> leaf (const std::vector<Samples>& kernels,
                                              Settings settings = {}) const
    {
        auto node =
            std::make_unique<vorlan::VectorNode> (context, withInputs (std::move (settings), kernels.size()));
        for (int index = 0; const auto& left : kernels)
        {
            auto right = left;
            for (auto& sample : right)
                sample *= -0.5;
            node->registerInput (index++, left, right);
        }
        return node;
    }

    template <typename... Nodes>
    std::unique_ptr<vorlan::VectorNode> inner (Settings settings, Nodes... nodes) const
    {
        vorlan::VectorNode::Children children;
        (children.push_back (std::move (nodes)), ...);
        return std::make_unique<vorlan::VectorNode> (
            context, withInputs (std::move (settings), sizeof...(nodes)), std::move (children));
    }

    static Node root (std::unique_ptr<vorlan::VectorNode> node, int length)
    {
        node->resize (length);
        return Node::wrap (std::move (node));
    }

    Node root (const std::vector<Samples>& kernels, Settings settings = {}) const
    {
        return root (leaf (kernels, std::move (settings)), int (kernels.front().size()));
    }

    vorlan::CoreRef<vorlan::RawVectorNode> raw (const std::vector<Samples>& values, int length,
                                                Settings settings = {},
                                                const std::optional<vorlan::RawTarget>& target = {}) const
    {
        settings.liquidSource = "OFF";
        auto node = vorlan::CoreRef<vorlan::RawVectorNode>::make (
            context, withInputs (std::move (settings), values.size()), vorlan::VectorNode::Children(),
            target);
        for (int index = 0; const auto& list : values)
            fillRawInput (*node, index++, list, length);
        node->setValueCount (length);
        return node;
    }

    // "MIX1" is the source that the tests move.
    void move (double value) const { signals->publish (vorlan::Signal::mix1, value); }

    vorlan::CoreRef<vorlan::CorePool> pool = vorlan::CoreRef<vorlan::CorePool>::make();
    vorlan::SignalTableRef signals = vorlan::SignalTableRef::make();
    vorlan::NodeContext context { pool, signals };
};

inline Samples kernelOf (const vorlan::KernelSource& node, int side = 0)
{
    const auto* samples = node.sets[node.currentSet].kernels[side];
    return { samples, samples + node.currentLength };
}

inline void step (vorlan::VectorNode& node)
{
    node.tick (true, false);
    node.finish();
    node.publishToSyncBus();
}

inline Samples settled (vorlan::VectorNode& node, int side = 0)
{
    node.settle();
    node.finish();
    return kernelOf (node, side);
}
} // namespace test
