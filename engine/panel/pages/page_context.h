// All that a page may see and do.
#pragma once

#include "engine/panel/batch_request.h"
#include "engine/panel/frame/host_reports.h"
#include "engine/panel/pages/shared_page_state.h"
#include "engine/panel/panel_settings.h"
#include "engine/panel/widgets/field_sets.h"
#include "engine/panel/widgets/popup_menus.h"

namespace vorlan
{
class BatchThread;
class PageFlow;

// The parts of the panel that pages work with.
struct PageParts
{
    const PanelSettings& settings;
    const SkinDescription& skin;
    PanelScreen& screen;
    CoreHandle& handle;
    ValueFieldSet& valueFields;
    EditFieldSet& editFields;
    PopupMenuList& menus;
    SharedPageState& shared;
    HostReports& reports;

    // For the boot and batch pages.
    PanelHost& host;
    BatchThread& batchThread;
    const PageFlow& flow;
};

// What the cycle has found before it calls a page's `handle`.
struct CycleInput
{
    int pressColumn = 0, pressRow = 0; // both 0 in a cycle without a press
    bool pointerHeld = false;          // from a press until the pointer is released
    std::int32_t pointerX = 0, pointerY = 0;
    std::int32_t currentProgram = 0;

    // What was typed. In a cycle without a press, all of it is in keysBeforePress.
    std::string keysBeforePress {}, keysAfterPress {};
};

class PageContext : public PageParts
{
public:
    explicit PageContext (const PageParts& parts) : PageParts (parts) {}

    CycleInput input;

    // These take effect with the next cycle. The word must be a constant. After `post`, `leave` does nothing.
    void leave (std::string_view word);
    void post (const BatchRequest& request);
    void redraw() { redrawWanted = true; }

    // Hot spots draw a word, and tell whether this cycle's press lies on it.
    bool hotSpot (int column, int row, std::string_view label);
    bool choiceSpot (int column, int row, std::string_view offLabel, std::string_view onLabel, bool state);

    // With a blank on either side, of which the first blinks while the state is on.
    bool toggleSpot (int column, int row, std::string_view offLabel, std::string_view onLabel, bool state);

    // Give the fields this cycle's press and what the engine or the keyboard has changed, and draw them.
    void updateValueFields();
    void updateEditFields();

    // Moves a normalised value (0 to 1) by the pointer's drag since the press, or since the last call.
    double dragValue (double value);

    // Without a sample rate these pass their argument through.
    double samplesToMicroseconds (std::int32_t samples);
    std::int32_t microsecondsToSamples (double microseconds);

    void evaluatePrms() { handle.setbv (CommandId::evaluateAllPrms); }
    void saveSetup();

private:
    friend class PageCycle;

    bool isPressed (int column, int row, std::size_t width) const;

    std::string_view transitionWord;
    bool redrawWanted = false;
    std::int32_t pressX = 0, pressY = 0; // the pointer, at the press or at the last step of its drag
};
} // namespace vorlan
