// The panel's home page.
#include "engine/panel/pages/programs/program_page.h"

#include "engine/panel/pages/common/loaded_program.h"
#include "engine/panel/pages/common/page_texts.h"
#include "engine/panel/pages/common/prm_lines.h"
#include "engine/panel/pages/programs/library_menu.h"
#include "engine/panel/pages/programs/program_texts.h"
#include "engine/panel/pages/programs/program_walk.h"
#include "engine/panel/texts/display_texts.h"
#include "engine/runtime/text/text_editing.h"

namespace vorlan
{
namespace
{
constexpr std::string_view kTitle = "  ProgMode";
constexpr int kNumberWidth = 4, kNameBlockColumns = 35, kInfoColumns = 36, kGainLabelColumns = 12;
constexpr int kPrmRows = 4;

constexpr std::string_view kReloadStep = "READPROGRAM_2"; // without keeping the edits first

int nameRow (const PageContext& context)
{
    return context.settings.compact ? 0 : 2;
}

int firstPrmRow (const PageContext& context)
{
    return context.settings.displayRows - 1 - kPrmRows;
}

void loadUnlessCurrent (PageContext& context, std::int32_t program)
{
    if (program == context.input.currentProgram)
        return;

    context.shared.listPosition = program;
    changeProgram (context, program, page_word::program);
}

// The name in the large font. Its number follows it directly, above the flags.
void handleNameBlock (PageContext& context)
{
    auto& screen = context.screen;
    const auto top = nameRow (context);
    const auto name = programNameText (context.handle);
    const auto end = 2 * int (name.size());

    screen.blankArea (Font::blank, 0, top, kNameBlockColumns, 2);
    screen.writeAt (name, 0, top / 2, Font::large);
    screen.blankArea (Font::normal, end, top, kNameBlockColumns + 2 - end, 1);
    screen.writeAt (fitted (programFlagsText (context.handle), kNameBlockColumns - end), end, top + 1);

    auto& number = context.editFields[0];
    number.setArea (end, top);
    number.setColumn (end);
    number.setInt (context.input.currentProgram);
    context.updateEditFields();

    if (number.takeCommit())
        loadUnlessCurrent (context, number.intValue());
}

void drawDescriptionAndRates (PageContext& context, std::string_view descriptionLabel,
                              std::string_view ratesLabel)
{
    auto& screen = context.screen;
    const auto row = nameRow (context) + 3;
    const auto rates = joined ({ ratesLabel, fileRatesText (context.handle) });

    screen.blankArea (Font::normal, 0, row, kInfoColumns, 2);
    screen.writeAt (joined ({ descriptionLabel, descriptionText (context.handle) }), 0, row);
    screen.writeAt (rates, 0, row + 1);
    if (playsAtAnotherRate (context.handle))
        screen.writeAt ("<-", int (rates.size()) + 1, row + 1, blinking (Font::normal));
}

void drawGain (PageContext& context, std::string_view label, DoubleId gain, int column)
{
    const auto head = fitted (label, label.empty() ? 0 : kGainLabelColumns);
    context.screen.writeAt (head + gainText (context.handle, gain), column, firstPrmRow (context) - 1);
}

// The pointer moves the host parameter that the selected line's PRM is assigned to.
void dragSelectedPrm (PageContext& context, int& selectedLine)
{
    const auto parameter = prmSlot (context.handle, selectedLine);
    if (parameter < 0)
        selectedLine = -1;
    if (parameter < 0 || ! context.input.pointerHeld)
        return;

    const auto from = context.handle.getbd (DoubleId::parameterBaseQuiet, element (parameter));
    if (const auto to = context.dragValue (from); to != from)
        context.handle.setbd (DoubleId::parameterBaseQuiet, to, element (parameter));
}

// In columns of four lines. Presses count to the left of `endColumn`.
void handlePrmLines (PageContext& context, int& selectedLine, const PrmLineForm& lineForm, int lineCount,
                     int endColumn)
{
    const auto& input = context.input;
    const auto top = firstPrmRow (context);
    const auto isInside = input.pressColumn < endColumn;

    // A drag moves only the line on which it began. The release before it may have come and gone unseen.
    if (! input.pointerHeld || input.pressRow != 0)
        selectedLine = -1;
    if (const auto line = input.pressRow - top; isInside && line >= 0 && line < kPrmRows)
    {
        const auto isRight = lineCount > kPrmRows && input.pressColumn >= prm_line::columns;
        selectedLine = line + (isRight ? kPrmRows : 0);
    }

    dragSelectedPrm (context, selectedLine);
    context.evaluatePrms();

    const auto held = input.pointerHeld && isInside ? selectedLine : -1;
    for (int line = 0; line < lineCount; ++line)
        drawPrmLine (context, line / kPrmRows * prm_line::columns, top + line % kPrmRows, line, lineForm,
                     line == held);
}

// Like every two-state spot it names what a press will do.
void handleBypassSpot (PageContext& context, int row)
{
    const auto isOn = context.handle.getbb (BoolId::bypass);
    if (context.toggleSpot (50, row, "BYPASS", "PROCSS", isOn))
        context.handle.setbb (BoolId::bypass, ! isOn);
}

void handleInstanceSpots (PageContext& context)
{
    auto& handle = context.handle;
    const auto step = int (context.hotSpot (47, 3, ">")) - int (context.hotSpot (40, 3, "<"));
    if (step != 0)
        handle.setbh (ShortId::shownInstance, std::int16_t (handle.instance() + step));

    context.screen.writeAt (joined ({ "  ", padLeft (intToText (handle.instance() + 1), 2, '0'), "  " }), 41,
                            3);
}

void handleEditingSpots (PageContext& context)
{
    if (context.hotSpot (50, 3, " EDIT   ") && ! context.handle.getbb (BoolId::programNoEdit))
        context.leave (page_word::edit);

    handleSaveSpot (context, 40, 1, page_word::program);
    handleEconomySpot (context, 40, 2);
}
} // namespace

ProgramPage::ProgramPage (PageNumber number) : form (number == PageNumber::program ? kFull : kSimple) {}

void ProgramPage::setUp (PageContext& context)
{
    context.valueFields.create (0);
    context.editFields.create (1);
    context.editFields[0].place (0, nameRow (context), kNumberWidth, true, EditField::Kind::integer);
    context.menus.libraryMenu().setAnchor (nameRow (context),
                                           2 * int (programNameText (context.handle).size()) - 1);

    if (givesWay (context))
    {
        context.leave (page_word::loneProgram);
        return context.redraw();
    }

    buildLibraryMenu (context);
    publishMenus (context);

    if (form.isFull)
    {
        context.shared.selectionReady = true;
        context.reports.notifyHost (EngineOpcode::bootedProgram);
    }
    context.shared.slotsPublished = true;
    context.shared.selectedControl = selectedLine = -1;
}

bool ProgramPage::givesWay (PageContext& context) const
{
    return form.isFull && context.handle.getbb (BoolId::libraryReload);
}

void ProgramPage::buildLibraryMenu (PageContext& context) const
{
    auto& handle = context.handle;
    const auto& settings = context.settings;
    const auto comesAsDocument = handle.getbb (BoolId::coreH);

    // The library's category tree has other readers too, who rely on a fresh one. So the tree is rebuilt even
    // when the menu needn't be.
    if (! comesAsDocument && settings.presetsMenu)
        handle.coreVariables().setbv (CommandId::rebuildPresetTree);
    else if (! comesAsDocument)
        handle.setbv (CommandId::rebuildProgramTree);

    if (! context.shared.menusPending)
        return;

    auto& menu = context.menus.libraryMenu();
    menu.reset();
    if (comesAsDocument)
        buildSetupMenu (handle.getbs (form.isFull && settings.presetsMenu ? TextId::presetCategoryTree
                                                                          : TextId::categoryTree),
                        menu.menuRoot());
    else if (! settings.presetMenuOff && ! settings.skinEdit)
        buildBrowserMenu (handle, settings.presetsMenu ? kPresetBrowser : kProgramBrowser, menu.menuRoot());

    context.shared.menusPending = false;
}

void ProgramPage::publishMenus (PageContext& context) const
{
    if (context.settings.skinEdit || context.settings.browser)
        return;

    auto& handle = context.handle;
    const auto value = handle.getbh (ShortId::forColumn);
    const auto heading = handle.getbs (TextId::categoryLabel);

    for (int index = 0; index < (form.isFull ? context.menus.size() : 1); ++index)
        context.menus.show (index, value, heading, handle.getbs (TextId::popupMenu, element (index)));
}

void ProgramPage::handle (PageContext& context)
{
    // An add-on list or a restore may change the library while this page stays.
    if (context.shared.menusPending && ! givesWay (context))
    {
        buildLibraryMenu (context);
        publishMenus (context);
    }

    if (progPanelView)
        handlePanelView (context);
    else
        handleListView (context);
}

void ProgramPage::handlePanelView (PageContext& context)
{
    if (! context.settings.compact)
        drawPanelHeader (context);

    handleNameBlock (context);
    drawDescriptionAndRates (context, "DSC: ", "FRT: ");

    if (form.isFull && context.hotSpot (50, 1, " RELOAD "))
        context.post (loadRequest (context.input.currentProgram, kReloadStep));

    if (context.settings.compact)
        return;

    handleBypassSpot (context, form.bypassRow);
    drawGain (context, "GAIN IN:", DoubleId::gainIn, 0);
    drawGain (context, "GAIN OUT:", DoubleId::gainOut, prm_line::columns);
    handlePrmLines (context, selectedLine, prm_line::halfPage, 2 * kPrmRows, std::numeric_limits<int>::max());

    if (form.isFull)
    {
        handleInstanceSpots (context);
        handleEditingSpots (context);
        handleViewSpot (context);
    }
}

void ProgramPage::drawPanelHeader (PageContext& context) const
{
    auto& handle = context.handle;
    drawTitle (context, kTitle, form.titleWidth);
    drawInHeader (context, "SMP: " + cutTo (intToText (handle.getbl (LongId::programSampleRate)), 5), 16);
    drawInHeader (context, "KRN: " + kernelCountText (handle), 31);
    drawInHeader (context, "PRF:" + loadText (handle, 0), form.loadColumn);

    if (form.isFull && handle.getbb (BoolId::sideChainActive))
        context.screen.writeAt ("Q", 12, 0, blinking (Font::inverse));
}

void ProgramPage::handleListView (PageContext& context)
{
    auto& handle = context.handle;
    drawTitle (context, kTitle, form.titleWidth);
    drawInHeader (context, programRateText (handle), 12);
    drawInHeader (context, programMemoryText (handle), 28);
    drawInHeader (context, sampleRateText (handle), 44);

    handleNameBlock (context);
    drawDescriptionAndRates (context, "", "");
    drawGain (context, "GAINS:", DoubleId::gainIn, 0);
    drawGain (context, "", DoubleId::gainOut, 25);
    handlePrmLines (context, selectedLine, prm_line::besideList, kPrmRows, 32);

    if (const auto pressed = scroller.handle (context))
        loadUnlessCurrent (context, *pressed);
    handleViewSpot (context);
}

void ProgramPage::handleViewSpot (PageContext& context)
{
    if (! context.choiceSpot (55, 0, " V ", " L ", progPanelView))
        return;

    progPanelView = ! progPanelView;
    context.redraw();
}
} // namespace vorlan
