// The editor's pictures and typefaces, which are embedded in the module.
#pragma once

#include <juce_graphics/juce_graphics.h>

namespace orvanthelium::artwork
{
// One for each file in pictures/, which draw_pictures.py makes.
enum class Picture
{
    backgroundOn,
    backgroundOff,
    noticeBackground,
    gainGlow,
    gainStrip,
    smallGlow,
    smallBody,
    smallStrip,
    faderTrack,
    faderStrip,
    litS,
    litM,
    litBottom,
    gainMatch,
    gainOnOff,
    gainOnOn,
    mode1Off,
    mode1On,
    mode2Off,
    mode2On,
    mode3Off,
    mode3On,
    times1Off,
    times1On,
    times2Off,
    times2On,
    safeOff,
    safeOn,
    limitOff,
    limitOn,
    continuousOff,
    continuousOn,
    iconX,
    iconS,
    iconM,
    iconPlus
};

// Lato, under the SIL Open Font License 1.1. A font must ask for them by the styles "Regular" and "Light":
// under any other style name the framework drops the typeface for one of the system's.
enum class Face
{
    regular,
    light
};

// Keep the result as a member: the framework's cache forgets a picture that nobody has held for 5 s.
juce::Image picture (Picture);

// Has the same size on every system. Loads the face anew, so keep this result too.
juce::Typeface::Ptr typeface (Face);
} // namespace orvanthelium::artwork
