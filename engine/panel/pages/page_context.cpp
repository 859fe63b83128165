// All that a page may see and do.
#include "engine/panel/pages/page_context.h"

#include "engine/panel/widgets/knob_drag.h"
#include "engine/runtime/numbers/integers.h"
#include "platform/number_text.h"

namespace vorlan
{
namespace
{
// Turns the cycle's input into what pages work with: spots that draw themselves and report a
// press, fields fed with presses and keys, and times converted at the engine's sample rate.
// Leaving a page and posting a batch both go through one transition word, in which a posted batch
// outranks a page. The spots only draw and report; acting on a press is left to the caller.
Font spotFont (bool isHit)
{
    return isHit ? Font::normal : Font::inverse;
}
} // namespace

// Once a batch is posted, a later call in the same cycle can't replace it. Otherwise the last word
// given counts.
void PageContext::leave (std::string_view word)
{
    if (transitionWord != page_word::batch)
        transitionWord = word;
}

// Replaces any word set before, even that of an earlier batch.
void PageContext::post (const BatchRequest& request)
{
    transitionWord = {}; // should the sending fail, half a batch must not run
    sendBatch (handle, request);
    leave (page_word::batch);
}

bool PageContext::isPressed (int column, int row, std::size_t width) const
{
    // The end is exclusive: a label of 8 cells at column 40 is hit from 40 to 47.
    return input.pressRow == row && input.pressColumn >= column && input.pressColumn < column + int (width);
}

bool PageContext::hotSpot (int column, int row, std::string_view label)
{
    const auto isHit = isPressed (column, row, label.size());
    screen.writeAt (label, column, row, spotFont (isHit));
    return isHit;
}

// The state only picks the label. It isn't changed by a press.
bool PageContext::choiceSpot (int column, int row, std::string_view offLabel, std::string_view onLabel,
                              bool state)
{
    return hotSpot (column, row, state ? onLabel : offLabel);
}

bool PageContext::toggleSpot (int column, int row, std::string_view offLabel, std::string_view onLabel,
                              bool state)
{
    const auto label = state ? onLabel : offLabel;
    // The spot has a blank on either side of its label, so "STEREO" can be pressed on 8 cells. The
    // first blank is the one that blinks with the state.
    const auto isHit = isPressed (column, row, label.size() + 2);
    const auto font = spotFont (isHit);

    screen.writeAt (" ", column, row, blinking (font, state));
    screen.writeText (label, font);
    screen.writeText (" ", font);
    return isHit;
}

void PageContext::updateValueFields()
{
    valueFields.press (input.pressColumn, input.pressRow, input.pointerHeld);
    valueFields.update();
}

// What was typed before the press belongs to the field that was being edited until then.
void PageContext::updateEditFields()
{
    editFields.type (input.keysBeforePress);
    editFields.press (input.pressColumn, input.pressRow, input.pointerHeld);
    editFields.type (input.keysAfterPress);
    editFields.draw();
}

double PageContext::dragValue (double value)
{
    return dragKnobValue (value, pressX, pressY, input.pointerX, input.pointerY);
}

// At 48000 Hz, 480 samples are 10000 microseconds. Without a rate the number is returned as it is.
// The factor is a double, so large counts don't overflow an integer.
double PageContext::samplesToMicroseconds (std::int32_t samples)
{
    const auto rate = handle.getbi (IntId::sampleRate);
    return rate > 0 ? samples * 1e6 / rate : samples;
}

std::int32_t PageContext::microsecondsToSamples (double microseconds)
{
    const auto rate = handle.getbi (IntId::sampleRate);
    const auto whole = platform::truncateToInt (microseconds);
    // The namespace is needed, as the bare name would find this method instead of the function.
    // The fraction of a microsecond is already cut off here.
    return rate > 0 ? vorlan::microsecondsToSamples (rate, whole) : whole;
}

void PageContext::saveSetup()
{
    // With a remote handle the command is given twice, to the handle and to the core's variables.
    handle.setbv (CommandId::saveSetup);
    if (handle.isRemote())
        handle.coreVariables().setbv (CommandId::saveSetup);
}
} // namespace vorlan
