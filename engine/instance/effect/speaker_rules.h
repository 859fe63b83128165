// Which speaker arrangements an instance takes, and what they say about its side chain.
#pragma once

#include <algorithm>
#include <optional>

namespace vorlan
{
struct SpeakerArrangement
{
    static constexpr int kUserDefined = -2, kMono = 0, kStereo = 1;
    static constexpr int kFirstMultiChannel = 8, kLastMultiChannel = 28;

    int type = kUserDefined;
    int channels = 0;

    bool operator== (const SpeakerArrangement&) const = default;
};

struct SpeakerVerdict
{
    bool accepted = true;
    bool hasSideChain = false;
    std::optional<int> inputsInUse = {}; // nothing: as before
};

// With flexible channels any arrangement will do, and its count decides. Otherwise its type does: the
// output must be mono or stereo.
constexpr SpeakerVerdict judgeSpeakers (const SpeakerArrangement& input, const SpeakerArrangement& output,
                                        int declaredInputs, bool flexibleChannels)
{
    constexpr int kWithSideChain = 4;
    if (flexibleChannels)
        return { .hasSideChain = input.channels >= kWithSideChain,
                 .inputsInUse = std::clamp (input.channels, 0, declaredInputs) };

    SpeakerVerdict verdict;
    const auto judge = [&] (int type, bool mayBeWide)
    {
        const bool isMultiChannel =
            type >= SpeakerArrangement::kFirstMultiChannel && type <= SpeakerArrangement::kLastMultiChannel;
        const bool isWide = isMultiChannel || type == SpeakerArrangement::kUserDefined;
        const bool isPlain = type == SpeakerArrangement::kMono || type == SpeakerArrangement::kStereo;

        if (isWide)
            verdict.hasSideChain = isMultiChannel || declaredInputs == kWithSideChain;
        verdict.accepted = verdict.accepted && (isPlain || (isWide && mayBeWide));
    };

    judge (input.type, true);
    judge (output.type, false);
    return verdict;
}
} // namespace vorlan
