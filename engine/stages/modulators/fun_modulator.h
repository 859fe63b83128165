// Makes the signal FUNn of two operands and an operator.
#pragma once

#include "engine/stages/controls/change_watch.h"
#include "engine/stages/controls/control.h"
#include "engine/stages/functions/function_table.h"

namespace vorlan
{
struct FunSettings
{
    CoreString a = {}, b = {};
    CoreString function = {}; // an operator's short name
    bool disableBounds = false;
};

// Its owner keeps every change away from `update`, which is for the audio thread.
class FunModulator
{
public:
    // Numbers start at 1.
    FunModulator (const SignalTableRef& signals, int number);

    void configure (const FunSettings& settings);
    void selectFunction (std::string_view shortName);

    // Evaluates only when an operand or the function has changed.
    void update();

    std::string_view functionName() const { return function->key; }
    bool boundsDisabled() const { return unbounded; }

    Control a, b; // over -1 to 1; they may be assigned singly

private:
    SignalTableRef signals;
    Signal output;
    const FunctionEntry* function = nullptr;
    bool unbounded = false;
    ChangeWatch<2> operands;
};
} // namespace vorlan
