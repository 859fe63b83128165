// Works the panel of a running engine as a user at the host's editor would.
#include "tools/engine/panel_operator.h"

namespace vorlan
{
namespace
{
// One for a page to be left, one for the next to be set up, and one for what that has changed to show.
constexpr int kCyclesToSettle = 3;

template <typename Record>
void setRecord (CorePpwr& port, PortCode code, const Record& record)
{
    port.setPropertyLocked (code, 0, std::as_bytes (std::span (&record, 1)));
}
} // namespace

PanelOperator::PanelOperator (RunningEngine& runningEngine)
    : engine (runningEngine), noOtherCycles (engine.controller().lock())
{
    settle();
}

void PanelOperator::press (int column, int row)
{
    pressDown (column, row);
    setPointer (0, 0, false);
    settle();
}

void PanelOperator::drag (int column, int row, std::int32_t x, std::int32_t y)
{
    pressDown (column, row);
    setPointer (x, y, true);
    cycle();
    setPointer (x, y, false);
    settle();
}

void PanelOperator::pressDown (int column, int row)
{
    setPointer (0, 0, true);
    send (PanelEvent::of (PressEvent { std::int16_t (column), std::int16_t (row) }));
    cycle();
}

void PanelOperator::type (std::string_view keys)
{
    for (const auto key : keys)
        send (PanelEvent::of (KeyEvent { key }));
    settle();
}

void PanelOperator::request (std::int32_t program)
{
    send (PanelEvent::of (ProgramRequestEvent { .program = program, .memory = 1 }));
    settle();
}

// `selectProgram` waits while the panel is busy, and no other thread runs its cycles.
bool PanelOperator::choose (int menu, std::string_view text)
{
    cycleWhileBusy();
    const auto answer = engine.panel().selectProgram (text, menu);
    settle();
    return answer;
}

void PanelOperator::settle()
{
    cycle(); // an event that is still in the queue hasn't made the panel busy yet
    cycleWhileBusy();
    cycle (kCyclesToSettle);
}

void PanelOperator::cycleWhileBusy()
{
    for (const platform::Deadline deadline (RunningEngine::kPatienceMilliseconds); engine.panel().isBusy();
         cycle())
    {
        if (deadline.millisecondsLeft() == 0)
            throw CoreAnsx ("the panel stays busy");
        if (isBatchPage (engine.panel().currentPage()))
            platform::sleepMilliseconds (1);
    }
}

void PanelOperator::cycle (int count)
{
    for (int i = 0; i < count; ++i)
        engine.controller().updatePanel();
}

void PanelOperator::send (const PanelEvent& event)
{
    setRecord (engine.effect(), PortCode::panelEvent, event);
}

void PanelOperator::setPointer (std::int32_t x, std::int32_t y, bool down)
{
    setRecord (engine.effect(), PortCode::pointer, PointerRecord { x, y, down });
}

std::vector<std::string> PanelOperator::screen() const
{
    const auto& panel = engine.panel();
    auto grid = panel.buildCellGrid();
    panel.fillCellGrid (grid, panel.blinkTiming().startMilliseconds);
    return cellGridText (grid);
}

std::vector<std::string> PanelOperator::menu (int index) const
{
    if (index < 0 || index >= CoreDsif::kMenuCount)
        throw CoreAnsx ("there is no menu " + std::to_string (index));

    const auto code = PortCode::firstMenuEntries + index;
    std::int32_t size = 0;
    engine.effect().getPropertySize (code, 0, size);

    std::vector<MenuTableEntry> entries (std::size_t (size) / sizeof (MenuTableEntry));
    engine.effect().getPropertyLocked (code, 0, std::as_writable_bytes (std::span (entries)), size);

    std::vector<std::string> lines;
    for (const auto& entry : entries)
        lines.push_back (std::to_string (lines.size()) + " " + std::to_string (entry.parent) + " "
                         + std::string (entry.textView()));
    return lines;
}
} // namespace vorlan
