// A rack's graph, resolved into the flat list of steps that one block takes.
#include "engine/instance/rack/rack_plan.h"

#include <algorithm>
#include <map>
#include <optional>

namespace vorlan
{
namespace
{
using Action = RackPlan::Action;
using Channels = RackPlan::Channels;
using Step = RackPlan::Step;
using Write = RackPlan::Write;
using Stage = std::span<const RackEntry>;

constexpr int kFewestChannels = 4; // the main pair and the side pair

bool writesItsOutput (const Step& step)
{
    return step.action == Action::process || step.action == Action::copy;
}

class Planner
{
public:
    explicit Planner (std::span<const RackEntry> allEntries) : entries (allEntries) {}

    RackPlan plan() &&
    {
        Stage previous;
        for (auto rest = entries; ! rest.empty(); rest = rest.subspan (previous.size()))
        {
            const auto end = std::ranges::upper_bound (rest, rest.front().stage, {}, &RackEntry::stage);
            const Stage stage (rest.begin(), end);
            const bool follows = ! previous.empty() && previous.front().stage + 1 == stage.front().stage;
            planStage (stage, follows ? previous : Stage(), end == rest.end());
            previous = stage;
        }
        clearWhatLinksAddTo();
        return std::move (result);
    }

private:
    using Key = std::pair<int, int>; // column and index

    void planStage (Stage stage, Stage previous, bool isLast)
    {
        const int number = stage.front().stage;
        if (number == 0)
            planRackInputs (stage);

        if (isLast)
            for (const auto& entry : stage)
                places[outputKey (entry)] = RackPlan::kCallerOutputs;
        else if (! stage.front().inPlaceBarrier && (number > 0 || stage.size() == 1))
            places[{ number + 1, 0 }] = RackPlan::kCallerInputs;

        std::vector<Step> steps;
        std::vector<Key> written;
        for (const auto& entry : stage)
        {
            if (entry.blockLengthOnly)
            {
                steps.push_back ({ .action = Action::advance, .processor = entry.processor });
                continue;
            }

            for (const auto& link : entry.links)
                if (const auto source = sourceOf (link, stage, previous))
                    steps.push_back (
                        { .action = Action::route,
                          .from = *source,
                          .to = inputOf (entry),
                          .channels = privateCopy && number == 0 ? Channels::asCalled : channelsIn (number),
                          .link = &link });

            const bool adds = std::ranges::count (written, outputKey (entry)) > 0;
            const auto firstWrite = isLast && written.empty() ? Write::asCalled : Write::replace;
            written.push_back (outputKey (entry));
            steps.push_back ({ .action = entry.mixing ? Action::copy : Action::process,
                               .from = inputOf (entry),
                               .to = outputOf (entry),
                               .channels = entry.mixing ? Channels::two : channelsIn (number),
                               .write = adds ? Write::add : firstWrite,
                               .processor = entry.processor });
        }

        if (overwritesWhatItStillNeeds (steps))
            moveOffCallerInputs (steps);
        result.steps.insert (result.steps.end(), steps.begin(), steps.end());
    }

    void planRackInputs (Stage stage)
    {
        for (const auto& entry : stage)
            if (! entry.privateCopy && entry.channels <= 0)
                places[inputKey (entry)] = RackPlan::kCallerInputs;

        if (const auto& first = stage.front(); first.privateCopy)
        {
            privateCopy = addBuffer (std::max (first.privateCopyChannels, RackPlan::kMostCallerChannels));
            copyCallerInputs (*privateCopy, Channels::inputCount);
        }
        else if (inputOf (first) != RackPlan::kCallerInputs)
            copyCallerInputs (inputOf (first), Channels::asCalled);
    }

    std::optional<int> sourceOf (const RouteLink& link, Stage stage, Stage previous)
    {
        const bool isFirstStage = stage.front().stage == 0;
        if (link.operation == nullptr)
            return {};
        if (isFirstStage && privateCopy)
            return privateCopy;

        const auto sources = isFirstStage ? stage : previous;
        if (link.sourceEntry < 0 || link.sourceEntry >= std::ssize (sources))
            return {};
        return isFirstStage ? inputOf (sources[link.sourceEntry]) : outputOf (sources[link.sourceEntry]);
    }

    // When the host processes in place, a step that writes the outputs overwrites the inputs of later steps.
    static bool overwritesWhatItStillNeeds (std::span<const Step> steps)
    {
        bool overwritten = false;
        for (const auto& step : steps)
        {
            const bool routesIntoInputs = step.action == Action::route && step.to == RackPlan::kCallerInputs;
            const bool readsInputs = step.action != Action::advance && step.from == RackPlan::kCallerInputs;
            if (overwritten && (readsInputs || routesIntoInputs))
                return true;
            overwritten = overwritten || (writesItsOutput (step) && step.to < 0);
        }
        return false;
    }

    void moveOffCallerInputs (std::span<Step> steps)
    {
        const int kept = addBuffer (RackPlan::kMostCallerChannels);
        copyCallerInputs (kept, Channels::all);
        for (auto& step : steps)
        {
            if (step.from == RackPlan::kCallerInputs)
                step.from = kept;
            if (step.to == RackPlan::kCallerInputs && ! writesItsOutput (step))
                step.to = kept;
        }
    }

    void copyCallerInputs (int buffer, Channels channels)
    {
        result.steps.push_back ({ .action = Action::copy, .to = buffer, .channels = channels });
    }

    // A link may add to every channel of its entry's input, of which a processor writes only the main pair.
    // So that nothing stays from the last block, such a buffer is cleared before the first write to it.
    void clearWhatLinksAddTo()
    {
        auto& steps = result.steps;
        for (int buffer = 0; buffer < std::ssize (result.bufferChannels); ++buffer)
        {
            const auto isLinked = [buffer] (const Step& step)
            { return step.action == Action::route && step.to == buffer; };
            if (std::ranges::any_of (steps, isLinked))
                steps.insert (std::ranges::find (steps, buffer, &Step::to),
                              { .action = Action::clear, .to = buffer });
        }
    }

    static Channels channelsIn (int stage) { return stage == 0 ? Channels::inputCount : Channels::asCalled; }

    // An unshared buffer gets a negative index that only this end of this entry has.
    Key keyOf (const RackEntry& entry, int column, int index) const
    {
        const int position = int (&entry - entries.data());
        return { column, index == RackEntry::kUnsharedBuffer ? -1 - position : std::max (index, 0) };
    }

    Key inputKey (const RackEntry& entry) const { return keyOf (entry, entry.stage, entry.inputIndex); }
    Key outputKey (const RackEntry& entry) const { return keyOf (entry, entry.stage + 1, entry.outputIndex); }
    int inputOf (const RackEntry& entry) { return placeOf (inputKey (entry), entry.channels); }
    int outputOf (const RackEntry& entry) { return placeOf (outputKey (entry), entry.channels); }

    // A buffer is as wide as the widest entry that uses it.
    int placeOf (Key key, int channels)
    {
        if (! places.contains (key))
            places[key] = addBuffer (kFewestChannels);

        const int place = places[key];
        if (place >= 0)
            result.bufferChannels[place] =
                std::clamp (channels, result.bufferChannels[place], RackPlan::kMostBufferChannels);
        return place;
    }

    int addBuffer (int channels)
    {
        result.bufferChannels.push_back (std::min (channels, RackPlan::kMostBufferChannels));
        return int (result.bufferChannels.size()) - 1;
    }

    const std::span<const RackEntry> entries;
    std::map<Key, int> places;
    std::optional<int> privateCopy;
    RackPlan result;
};
} // namespace

RackPlan planRack (std::span<const RackEntry> entries)
{
    return Planner (entries).plan();
}
} // namespace vorlan
