// The present values of one program's signals, and those at a load.
#include "engine/stages/controls/signal_table.h"

namespace vorlan
{
namespace
{
// The value at a load, for the members `first` to `last` of a family of signals.
struct StartValue
{
    std::string_view family;
    int first, last;
    double value;
};

constexpr StartValue startValues[] = {
    { "FUN", 1, 24, 0 },    { "BUS", 1, 8, -1 }, { "EVF", 1, 6, -1 },    { "EVF", 7, 12, 0 },
    { "EAT", 1, 5, -1 },    { "ERT", 1, 5, -1 }, { "ECT", 1, 5, -1 },    { "LFO", 1, 4, -1 },
    { "RATELFO", 1, 4, 0 }, { "ENV", 1, 4, -1 }, { "RAWFUN", 1, 5, -1 }, { "RAWFUN", 6, 8, 0 },
    { "PRM", 1, 16, -1 },   { "AMC", 1, 2, -1 }, { "DNM", 1, 2, -1 },    { "DELAYER", 1, 1, 0 },
};
} // namespace

ModulationNameTable::ModulationNameTable()
{
    values[int (Signal::off)] = -1;
    values[int (Signal::on)] = 1;
}

void ModulationNameTable::resetValues()
{
    for (const auto& start : startValues)
        for (int number = start.first; number <= start.last; ++number)
            publish (numberedSignal (start.family, number), start.value);

    for (const auto meter : { Signal::inLeft, Signal::inRight, Signal::outLeft, Signal::outRight })
        publish (meter, -1);
}

bool ModulationNameTable::isNameOrEmpty (std::string_view text)
{
    return text.empty() || entryOf (findSignal (text)).key == text;
}

const ModulationNameEntry& ModulationNameTable::entryRef (int index)
{
    return entryOf (index >= 0 && index < count ? Signal (index) : Signal::off);
}

void ModulationNameTable::copyNames (std::span<CoreString> labels, std::span<CoreString> names)
{
    for (int i = 0; i < count; ++i)
    {
        if (i < std::ssize (labels))
            labels[i] = entryRef (i).label();
        if (i < std::ssize (names))
            names[i] = entryRef (i).key;
    }
}
} // namespace vorlan
