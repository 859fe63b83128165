// The gain computer of a compressor or expander. It publishes a gain g as DNMn = 2 g - 1.
#pragma once

#include "engine/stages/controls/control.h"

namespace vorlan
{
struct DnmSettings
{
    CoreString thresholdSource = {}, inputSource = {}; // amplitudes: -1 is silence, 1 is full scale
    CoreString ratioSource = {};                       // the slope above the threshold: 0.25 is 4 to 1
    bool compression = true;                           // else the slope is the ratio's reciprocal
    bool curveEnabled = false;                         // the ratio sets in gradually, over `rangeLimit`
    std::int16_t curveOrder = -1;                      // kept as 8 at most
    double rangeLimit = 0;                             // dB: a greater overshoot counts as this one
    double gainPad = 0;                                // dB, added above the threshold only
};

// Its owner keeps every change away from `tick`, which is for the audio thread.
class DnmModulator
{
public:
    enum class Source
    {
        threshold,
        input,
        ratio
    };

    // Numbers start at 1.
    DnmModulator (const SignalTableRef& signals, int number);

    // An input source that is a signal enables it, until the next `reset`. While disabled its gain is 0.
    void configure (const DnmSettings& newSettings);
    void reset();
    const DnmSettings& settings() const { return current; }
    const Control& sourceControl (Source source) const { return controls[int (source)]; }
    const CoreString& sourceText (Source source) const { return sourceControl (source).sourceText(); }

    // A copy of the settings that may be changed bit by bit, without effect until it is applied.
    DnmSettings& edits() { return edited; }
    void applyEdits() { configure (edited); }

    void tick();

private:
    double gain() const;
    double slopeAt (double overshootDb) const;

    SignalTableRef signals;
    Signal output;
    DnmSettings current, edited;
    std::array<Control, 3> controls;
    bool enabled = false;
};
} // namespace vorlan
