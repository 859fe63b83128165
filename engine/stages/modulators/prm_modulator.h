// A user parameter: the signal PRMn, made of two operands, and how it is shown.
#pragma once

#include "engine/stages/controls/control.h"
#include "engine/stages/functions/function_table.h"

namespace vorlan
{
struct PrmDisplay
{
    CoreString label = {}, preLabel = {}, unit = {}, preUnit = {}, postUnit = {};
    double minValue = 0, maxValue = 0; // what is shown at -1 and at 1
    double barMin = 0, barMax = 0;     // the shown values of an empty and of a full bar

    double barLow() const { return std::min (barMin, barMax); }
    bool barReversed() const { return barMin > barMax; }
    double invBarRange() const { return barMax == barMin ? 1 : 1 / (barMax - barMin); }
};

struct PrmSettings
{
    CoreString a = {}, b = {};
    CoreString function = {}; // an operator's short name
    PrmDisplay display = {};
    bool visible = true;
    bool teskII = false; // its section is called TESKIIPRMn
};

// Belongs to one thread at a time. It shares only signals with the tick, so `evaluate` may run beside that.
class PrmModulator
{
public:
    // Numbers start at 1. It is inactive.
    PrmModulator (const SignalTableRef& signals, int number);

    // Active from now on, and shown if it has a label.
    void configure (const PrmSettings& settings);

    // Empty and inactive. The signal keeps its value.
    void reset();

    void selectFunction (std::string_view shortName);

    // Showing also activates it, and calls it "NULL" if it has no label. A hidden one is still evaluated.
    void setShown (bool show);

    // Publishes, while it is active.
    void evaluate();

    // Of the signal as it stands; 0 unless it is active and shown.
    double displayValue() const;

    // How full the bar is, 1 at most.
    double barPosition() const;

    int number() const { return ownNumber; }
    std::string_view functionName() const { return function->key; }
    bool isActive() const { return active; }
    bool isShown() const { return shown; }
    bool isVisible() const { return visible; }
    bool isOnDisplay() const { return active && shown && visible; }
    bool isTeskII() const { return teskII; }

    // These may be changed singly.
    Control a, b; // over -1 to 1
    PrmDisplay display;

private:
    SignalTableRef signals;
    int ownNumber;
    Signal output;
    const FunctionEntry* function = nullptr;
    bool active = false, shown = false, visible = false, teskII = false;
};
} // namespace vorlan
