#include "engine/stages/controls/signal_table.h"

namespace vorlan
{
namespace
{
// For the members 1 to `last` of a family.
struct StartValue
{
    std::string_view family;
    int last;
    double value;
};

constexpr StartValue startValues[] = {
    { "FUN", 12, 0 },    { "BUS", 8, -1 },  { "EVF", 6, -1 }, { "EAT", 5, -1 },
    { "ERT", 5, -1 },    { "ECT", 5, -1 },  { "LFO", 4, -1 }, { "ENV", 4, -1 },
    { "RAWFUN", 5, -1 }, { "PRM", 16, -1 }, { "AMC", 2, -1 }, { "DNM", 2, -1 },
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
        for (int number = 1; number <= start.last; ++number)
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
