// Layout by shares of a length, always rounded down. The background picture is drawn to fit the results.
#pragma once

#include <juce_gui_basics/juce_gui_basics.h>

namespace orvanthelium
{
using Area = juce::Rectangle<int>;

inline int share (int length, float fraction)
{
    return int (float (length) * fraction);
}

// These cut a share of what is left off an area, and return it.
inline Area cutTop (Area& area, float fraction)
{
    return area.removeFromTop (share (area.getHeight(), fraction));
}

inline Area cutBottom (Area& area, float fraction)
{
    return area.removeFromBottom (share (area.getHeight(), fraction));
}

inline Area cutLeft (Area& area, float fraction)
{
    return area.removeFromLeft (share (area.getWidth(), fraction));
}

inline Area cutRight (Area& area, float fraction)
{
    return area.removeFromRight (share (area.getWidth(), fraction));
}

// Takes a share of the width away on either side.
inline Area narrowed (Area area, float fraction)
{
    return area.reduced (share (area.getWidth(), fraction), 0);
}

inline void addAndShow (juce::Component& parent, std::initializer_list<juce::Component*> backToFront)
{
    for (auto* child : backToFront)
        parent.addAndMakeVisible (child);
}
} // namespace orvanthelium
