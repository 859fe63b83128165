// The stereo tools: what each does to a frame, and the law of its coefficients.
#include "engine/stages/blending/stereo_tools.h"

#include "engine/stages/blending/stereo_mappings.h"
#include "engine/stages/controls/named_table.h"

namespace vorlan
{
namespace
{
using namespace mappings;

struct Frame
{
    double left, right;
};

using Form = Frame (*) (Gains, Frame);

// clang-format off
Frame gain (Gains c, Frame in)          { return { c.c0 * in.left, c.c1 * in.right }; }
Frame equalGain (Gains c, Frame in)     { return { c.c0 * in.left, c.c0 * in.right }; }

double mix (Gains c, Frame in)          { return c.c0 * in.left + c.c1 * in.right; }
Frame mixToBoth (Gains c, Frame in)     { return { mix (c, in), mix (c, in) }; }
Frame mixToLeft (Gains c, Frame in)     { return { mix (c, in), 0 }; }
Frame mixToRight (Gains c, Frame in)    { return { 0, mix (c, in) }; }
Frame crossMix (Gains c, Frame in)      { return { mix (c, in), mix (c, { in.right, in.left }) }; }

Frame silenceLeft (Gains, Frame in)     { return { 0, in.right }; }
Frame silenceRight (Gains, Frame in)    { return { in.left, 0 }; }
Frame leftToRight (Gains, Frame in)     { return { 0, in.left }; }
Frame rightToLeft (Gains, Frame in)     { return { in.right, 0 }; }
Frame copyLeft (Gains, Frame in)        { return { in.left, in.left }; }
Frame copyRight (Gains, Frame in)       { return { in.right, in.right }; }
Frame swapped (Gains, Frame in)         { return { in.right, in.left }; }

Frame sumToBoth (Gains, Frame in)       { return { in.left + in.right, in.left + in.right }; }
Frame encode (Gains, Frame in)          { return { in.left + in.right, in.left - in.right }; }
Frame decode (Gains, Frame in)          { return { (in.left + in.right) / 2, (in.left - in.right) / 2 }; }
Frame encodeSwapped (Gains c, Frame in) { return swapped (c, encode (c, in)); }
Frame decodeSwapped (Gains c, Frame in) { return decode (c, swapped (c, in)); }
// clang-format on

Frame matrix (Gains c, Frame in)
{
    return { c.c0 * in.left + c.c2 * in.right, c.c1 * in.left + c.c3 * in.right };
}

template <Form form>
void onStereo (Gains gains, double* left, double* right, std::size_t frames)
{
    for (std::size_t i = 0; i < frames; ++i)
    {
        const auto out = form (gains, { left[i], right[i] });
        left[i] = out.left;
        right[i] = out.right;
    }
}

template <Form form>
Frame betweenCodings (Gains gains, Frame in)
{
    return decode (gains, form (gains, encode (gains, in)));
}

template <Form form>
constexpr auto onMidSide = onStereo<betweenCodings<form>>;

constexpr StereoTool tools[] = {
    { "dynamiceq", threshold, onStereo<mixToBoth> },
    { "stereo link", mappings::link, onStereo<crossMix> },
    { "simple compressor", threshold, onStereo<equalGain> },
    { "mute left", none, onStereo<silenceLeft> },
    { "mute right", none, onStereo<silenceRight> },
    { "cross mute left", none, onStereo<leftToRight> },
    { "cross mute right", none, onStereo<rightToLeft> },
    { "mono left", none, onStereo<copyLeft> },
    { "mono right", none, onStereo<copyRight> },
    { "dynamiceq mute left", threshold, onStereo<mixToRight> },
    { "dynamiceq mute right", threshold, onStereo<mixToLeft> },
    { "stereo phase flip", phase, onStereo<gain> },
    { "stereo gain", direct, onStereo<gain> },
    { "stereo gain pad", doubled, onStereo<gain> },
    { "stereo pan", rotate, onStereo<matrix> },
    { "pan", pan, onStereo<gain> },
    { "spread", spread, onMidSide<gain> },
    { "gain+", onBoth<inverseGain>, onStereo<gain> },
    { "mono", none, onStereo<sumToBoth> },
    { "pexora stereo pad", pad, onStereo<gain> },
    { "ms stereo pan", rotate, onMidSide<matrix> },
    { "ms pan", pan, onMidSide<gain> },
    { "hold gain pad", hold, onStereo<gain> },
    { "ms hold gain pad", hold, onMidSide<gain> },
    { "ms encoding", none, onStereo<encode> },
    { "ms decoding", none, onStereo<decode> },
    { "ms swap encoding", none, onStereo<encodeSwapped> },
    { "ms swap decoding", none, onStereo<decodeSwapped> },
    { "ms hold gain pad trim", holdTrim, onMidSide<gain> },
    { "ms bx", onSecond<widthGain>, onMidSide<gain> },
    { "swap", none, onStereo<swapped> },
    { "s bx", onSecond<wideningGain>, onMidSide<gain> },
    { "m gain", onFirst<trimGain>, onMidSide<gain> },
    { "s gain", onSecond<trimGain>, onMidSide<gain> },
    { "gain bipolar left", onFirst<trimGain>, onStereo<gain> },
    { "gain bipolar right", onSecond<trimGain>, onStereo<gain> },
    { "gain unipolar left", onFirst<boostGain>, onStereo<gain> },
    { "gain unipolar right", onSecond<boostGain>, onStereo<gain> },
    { "-gain unipolar left", onFirst<cutGain>, onStereo<gain> },
    { "-gain unipolar right", onSecond<cutGain>, onStereo<gain> },
    { "gain bipolar", split, onStereo<gain> },
    { "-gain bipolar", negativeSplit, onStereo<gain> },
    { "ms encoding compensated", none, onStereo<decode> },
    { "ms decoding compensated", none, onStereo<encode> },
    { "gain bipolar b", onBoth<trimGain>, onStereo<gain> },
    { "gain bipolar lo b", onBoth<trimLowGain>, onStereo<gain> },
    { "gain bipolar hi b", onBoth<trimHighGain>, onStereo<gain> },
    { "gain bipolar 0 b", onBoth<gateGain>, onStereo<gain> },
    { "gain bipolar lo log", onBoth<rampLowGain>, onStereo<gain> },
};
} // namespace

std::span<const StereoTool> StereoToolTable::entries()
{
    return tools;
}

const StereoTool& StereoToolTable::find (std::string_view key)
{
    return findByKey (tools, key);
}
} // namespace vorlan
