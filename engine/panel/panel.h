// The engine's panel: a small device of text pages, through which the engine also boots and loads programs.
#pragma once

#include "engine/panel/batch_request.h"
#include "engine/panel/event_queue.h"
#include "engine/panel/page_table.h"
#include "engine/panel/panel_core.h"
#include "engine/panel/panel_host.h"
#include "engine/panel/skin/skin.h"
#include "engine/panel/variable_handle.h"
#include "engine/panel/widgets/cell_grid.h"

#include <functional>
#include <memory>

namespace vorlan
{
// It starts on the boot page, whose cycles step the engine's boot and report `booted`. A load then goes:
//
//     an action       waits until the panel is at rest, posts the batch, asks for the reload page
//     a cycle         reload page
//     a cycle         batch page; wakes the batch thread
//     batch thread    runs the batch, while further cycles show its progress
//     a cycle         program page; reports `batchExecuted`
//
// Every posted batch ends in exactly one such report, also when the load fails; only `close` cuts that short.
// Any thread but the audio thread may call anything, and only the constructor throws.
class CoreDsif
{
public:
    // Menu 0 is the library's; the others belong to the skin's add-on slots.
    static constexpr int kMenuCount = 1 + SkinDescription::kAddonSlots;

    // Core and host outlive the panel. With notifyEnabled it reports even before a bridge is attached.
    CoreDsif (PanelCore& core, PanelHost& host, CoreRef<Skin> skin, BlinkTiming blinkTiming,
              bool notifyEnabled);
    ~CoreDsif();

    // One cycle. With stripOff the control strip is left out, and the PRMs are evaluated in its place.
    void update (bool stripOff);

    // During the boot, and from the posting of a batch to its report. The panel then wants frequent cycles.
    bool isBusy() const;

    // The page of the last cycle.
    PageNumber currentPage() const;

    // The load actions wait while the panel is busy, so the thread that runs the cycles must not call them
    // then. They do nothing before the boot has succeeded. True: a batch was posted.
    //
    // loadProgram takes the number of a library location; selectProgram does what a user's choice from a menu
    // does.
    bool loadProgram (std::int32_t number, std::int16_t midiChannel = -1);
    bool reloadProgram (std::string_view step); // a batch step that needs no program number

    // The text is an entry of menu `slot`. For the library's menu, and beyond the last one, the answer is
    // also true when nothing happened. CoreCtrl::loadProgram calls this one.
    bool selectProgram (std::string_view text, int slot);

    // Runs the action that restores the engine's state between two cycles, and returns to the program page.
    // What the action throws is logged.
    void restoreState (const std::function<void()>& restore);

    // Ends every wait at once, and refuses all later actions. A boot or a batch stops after its current step.
    void close();

    // False, and nothing is reported, unless notifyEnabled or bridgeAttached is set.
    bool notifyHost (EngineOpcode opcode);
    void setBridgeAttached (bool attached);

    PanelEventQueue& eventQueue();
    CoreHandle& handle();

    // The screen for the host to read, without waiting for a cycle. Times are platform::millisecondClock's.
    DisplayCellGrid buildCellGrid() const;
    void fillCellGrid (DisplayCellGrid& grid, std::int64_t milliseconds) const;
    const BlinkTiming& blinkTiming() const;

private:
    struct Parts;
    const std::unique_ptr<Parts> parts;
};
} // namespace vorlan
