// Which MIDI controller moves each of the eight mix parameters.
#include "engine/panel/pages/settings/midi_page.h"

#include "engine/panel/pages/common/page_texts.h"
#include "engine/panel/pages/common/prm_lines.h"
#include "engine/runtime/text/text_editing.h"

namespace vorlan
{
namespace
{
constexpr std::int16_t kSlots = control_slot::count;
constexpr int kHeadRow = 1, kFirstRow = 2;
constexpr int kControllerColumn = 8, kChannelColumn = 16, kValueColumn = 24, kNumberWidth = 3;

// The label of the first shown PRM that is assigned to the slot.
std::string controlName (CoreHandle& handle, int slot)
{
    for (int prm = 0; prm < kPrmSlots; ++prm)
        if (handle.getbb (BoolId::prmShown, element (prm))
            && handle.getbs (TextId::prmPreLabel, element (prm)) == intToText (slot + 1))
            return cutTo (handle.getbs (TextId::prmLabel, element (prm)), 10);
    return "(-)";
}

// The slot keeps its status byte, and with it its channel.
void assignController (CoreHandle& handle, std::int16_t slot, std::int32_t controller)
{
    handle.setbh (ShortId::selectMidiSlot, slot);
    handle.setbh (ShortId::midiMapEntry, slot, element (handle.getbi (IntId::midiSlotStatus), controller));
}

void handleSlot (PageContext& context, std::int16_t slot)
{
    auto& handle = context.handle;
    auto& controller = context.editFields[slot];
    const auto row = kFirstRow + slot;

    if (controller.takeCommit())
        assignController (handle, slot, controller.intValue());

    handle.setbh (ShortId::selectMidiSlot, slot);
    controller.setInt (handle.getbi (IntId::midiSlotController));
    context.screen.writeAt (fitted (intToText (handle.getbi (IntId::midiSlotSource)), kNumberWidth),
                            kChannelColumn, row);
    context.screen.writeAt (fitted (intToText (handle.getbi (IntId::midiSlotRawValue)), kNumberWidth),
                            kValueColumn, row);

    const auto isLearning = handle.getbb (BoolId::midiSlotLearning);
    context.screen.writeAt (isLearning ? "->" : "   ", 4, row);

    // Without a controller, the write switches learning on or off.
    if (context.choiceSpot (32, row, "<", " ", isLearning))
        handle.setbh (ShortId::midiMapEntry, slot, element (-1, -1));
}
} // namespace

void MidiPage::setUp (PageContext& context)
{
    auto& screen = context.screen;
    context.valueFields.create (0);
    context.editFields.create (kSlots);

    screen.writeAt ("Ctr:", kControllerColumn, kHeadRow);
    screen.writeAt ("Ch:", kChannelColumn, kHeadRow);
    screen.writeAt ("Val:", kValueColumn, kHeadRow);

    for (std::int16_t slot = 0; slot < kSlots; ++slot)
    {
        const auto row = kFirstRow + slot;
        screen.writeAt (intToText (slot + 1).append (":"), 0, row);
        screen.writeAt (controlName (context.handle, slot), 38, row);

        context.handle.setbh (ShortId::selectMidiSlot, slot);
        context.editFields[slot].place (kControllerColumn, row, kNumberWidth, true, EditField::Kind::integer);
        context.editFields[slot].setInt (context.handle.getbi (IntId::midiSlotController));
    }
}

void MidiPage::handle (PageContext& context)
{
    drawTitle (context, "  MidiMode");
    drawInHeader (
        context,
        "BPM: " + cutTo (CoreString::constructFromDouble (context.handle.getbd (DoubleId::tempo)), 5), 35);
    context.evaluatePrms();
    context.updateEditFields();

    const auto hasInput = context.handle.getbb (BoolId::midiReceived);
    context.screen.writeAt (hasInput ? "IN" : "  ", 0, kHeadRow, fontFor (hasInput));

    for (std::int16_t slot = 0; slot < kSlots; ++slot)
        handleSlot (context, slot);

    if (context.hotSpot (50, 1, "  SAVE  "))
        context.saveSetup();
}
} // namespace vorlan
