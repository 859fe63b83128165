// One cycle of the panel: all that is the same for every page.
#include "engine/panel/frame/page_cycle.h"

#include "engine/panel/frame/control_strip.h"
#include "engine/panel/frame/panel_log.h"
#include "engine/runtime/numbers/integers.h"
#include "engine/runtime/text/text_editing.h"

namespace vorlan
{
namespace
{
void logPage (std::string_view text, PageNumber number)
{
    if (engineLogWants (kPanelLogLevel))
        logPanelStep ({ text, intToText (int (number)) });
}

// The batch step that loads the program. It decides which values of the present program the new one keeps.
std::string_view stepFor (const ProgramRequestEvent& request)
{
    if (request.program == ProgramRequestEvent::kNextProgram)
        return request.memory != 0 ? "READPROGRAMSKIPINIT" : "READPROGRAMSKIPINITNOMEMORY";
    if (request.memory == 0)
        return "READPROGRAMNOMEMORY";
    return request.gain != 0 ? "READPROGRAMGAINNOMEMORY" : batch_step::readProgram;
}

// A setup item loads the program of its own number or, when the skin gives the item a SHIFT, changes that bit
// of the current program's number.
std::int32_t programOfItem (PageContext& context, std::int32_t item)
{
    const auto& slot = context.skin.slotMap.slots[item];
    if (slot.shift < 0)
        return item + 1;

    const auto current = std::int16_t (context.handle.getbi (IntId::currentLocation, element (item)));
    return updateBitFlag (current, std::int16_t (slot.preOffset + slot.sequence), slot.shift, slot.postOffset,
                          slot.logic);
}

void serveRequest (PageContext& context, const ProgramRequestEvent& request)
{
    if (request.program == ProgramRequestEvent::kNextProgram)
        context.post (
            loadRequest (request.program, stepFor (request), page_word::list, element (request.index)));

    if (request.program < 1)
        return;

    if (request.userPreset != 0)
    {
        context.handle.setbh (ShortId::requestSlot, request.userPreset);
        context.handle.setbh (ShortId::requestGate, request.userPresetAction);
    }

    if (const auto item = request.program - 1; request.userPresetAction == 0)
        context.post (
            loadRequest (programOfItem (context, item), stepFor (request), page_word::list, element (item)));
}
} // namespace

PageCycle::PageCycle (const PageParts& parts, PageFlow& pageFlow, PanelEventQueue& events)
    : flow (pageFlow), context (parts), inputs (events, parts.reports), buttonRow (parts.settings),
      pages (makePages())
{
    context.screen.clear();
}

void PageCycle::update (bool stripOff)
{
    const CoreLock::Hold hold (flow.pageLock);
    const auto isNewPage = flow.enterNextPage();
    const auto number = flow.currentPage();
    const auto& entry = pages[std::size_t (number)];

    context.transitionWord = {};
    context.input.pressColumn = context.input.pressRow = 0;
    context.input.keysBeforePress = context.input.keysAfterPress = {};

    // A step that fails doesn't keep the later ones from running: the buttons still lead away from a page
    // that cannot be set up, and a batch is reported whatever happens.
    auto hasFailed = false;
    const auto step = [&] (auto&& work) { hasFailed |= ! attempt ("update", work, isFailing || hasFailed); };

    if (std::exchange (context.redrawWanted, false) || isNewPage || ! isSetUp)
        step ([&] { setUpPage (number, entry); });
    if (entry.handling != CommonHandling::none)
        step ([&] { handleCommon (entry.handling, isNewPage, stripOff); });
    if (isSetUp)
        step ([&] { entry.page->handle (context); });

    step ([&] { leavePage (number); });
    step ([&] { reportBatch(); });
    step ([&] { logPage ("CoreDsif update ends: ", number); });
    isFailing = hasFailed;
}

void PageCycle::setUpPage (PageNumber number, const PageEntry& entry)
{
    isSetUp = false;
    logPage ("CoreDsif update starts: ", number);
    buttonRow.activateGroupOf (number);

    if (number != PageNumber::error)
        context.screen.blankArea (Font::normal, 0, 0, kPageColumns, buttonRow.row);

    context.editFields.create (0);
    entry.page->setUp (context);
    context.valueFields.endSetUp();
    isSetUp = true;
}

void PageCycle::handleCommon (CommonHandling handling, bool isNewPage, bool stripOff)
{
    auto& handle = context.handle;
    const auto takesInput = handling == CommonHandling::full;

    context.input.currentProgram = handle.getbi (IntId::currentLocation);
    context.shared.splitProgramNumber (context.input.currentProgram);

    if (inputs.takeToggle())
        handle.setbb (BoolId::bypass, ! handle.getbb (BoolId::bypass));

    if (const auto request = takesInput ? inputs.takeProgramRequest() : std::nullopt)
        serveRequest (context, *request);

    if (const auto steps = inputs.takeIncrements(); steps != 0)
        handle.setbi (IntId::turnWheel, steps);

    followPointer();
    if (takesInput)
        takePressAndKeys();
    if (! context.input.pointerHeld)
        context.valueFields.endDrag();

    buttonRow.draw (context.screen, isNewPage);
    drawStrip (stripOff);
}

void PageCycle::followPointer()
{
    const auto pointer = context.host.pointerState();
    context.input.pointerX = pointer.x;
    context.input.pointerY = pointer.y;
    context.input.pointerHeld &= pointer.down;
}

void PageCycle::takePressAndKeys()
{
    context.input.keysBeforePress = inputs.takeKeys();
    if (const auto press = context.settings.compact ? std::nullopt : inputs.takePress())
        servePress (*press);
    context.input.keysAfterPress = inputs.takeKeys();
}

// A press counts as held for its own cycle, however short it was.
void PageCycle::servePress (const PressEvent& press)
{
    context.input.pressColumn = press.column;
    context.input.pressRow = press.row;
    context.input.pointerHeld = true;
    context.pressX = press.x;
    context.pressY = press.y;

    if (press.row == buttonRow.row)
        if (const auto word = buttonRow.press (press.column); ! word.empty())
            context.leave (word);
}

void PageCycle::drawStrip (bool stripOff)
{
    if (stripOff)
        return context.evaluatePrms();

    blankControlStrip (context.screen, context.settings);
    if (! context.valueFields.isActive())
        drawControlStrip (context.screen, context.settings, context.handle);
}

void PageCycle::leavePage (PageNumber number)
{
    flow.goTo (CoreStte::step (number, context.transitionWord));

    const auto& settings = context.settings;
    if (flow.nextPage() == number || settings.presetsMenu)
        return;

    context.shared.slotsPublished = false;
    if (! settings.skinEdit && ! settings.browser)
        context.menus.hideAll();
}

// The panel is busy until the host has heard of the batch.
void PageCycle::reportBatch()
{
    if (! flow.isBatchDone())
        return;

    attempt ("report", [&] { context.reports.notifyHost (EngineOpcode::batchExecuted); });
    flow.batchWasReported();
}

void PageCycle::restoreState (const std::function<void()>& restore)
{
    const CoreLock::Hold hold (flow.pageLock);
    attempt ("state restore",
             [&]
             {
                 context.shared.menusPending = true;
                 restore();
                 if (context.reports.notifyEnabled)
                     context.handle.setbv (CommandId::showLastSlot);
                 returnHome();
             });
}

// A boot or a load that is under way must still come to its report, and a failed boot stays failed.
void PageCycle::returnHome()
{
    if (flow.isBusy() || flow.currentPage() == PageNumber::error)
        return;

    // A page that was about to be left has hidden its menus. A new set-up publishes them again.
    if (flow.nextPage() != flow.currentPage())
        context.redraw();

    context.screen.clear();
    flow.goTo (CoreStte::step (flow.currentPage(), page_word::program));
}
} // namespace vorlan
