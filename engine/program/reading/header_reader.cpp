// Reads the keys that stand directly below PROGRAM: the header and the host parameters.
#include "engine/program/header_keys.h"
#include "engine/program/reading/section_readers.h"
#include "engine/stages/modulators/host_parameter.h"

namespace vorlan
{
namespace
{
using enum HeaderKey::Conversion;

// Each leaves the default where the key is absent.
void readKey (const Section& program, const HeaderKey& row, CoreString& text)
{
    text = program.text (row.key, text);
}

void readKey (const Section& program, const HeaderKey& row, bool& flag)
{
    flag = program.flag (row.key);
}

void readKey (const Section& program, const HeaderKey& row, int& integer)
{
    integer = row.conversion == int16 ? program.shortInteger (row.key, integer)
                                      : program.integer (row.key, integer);
    if (row.conversion == lowByte)
        integer = std::uint8_t (integer);
}

void readKey (const Section& program, const HeaderKey& row, double& number)
{
    if (const auto found =
            row.conversion == decibels ? program.findGain (row.key) : program.findNumber (row.key))
        number = row.conversion == percent ? *found / 100 : *found;
}

// Empty for a parameter that the program doesn't use. The two gains, given in dB, become half their linear
// value.
std::optional<double> plainValueOf (const Section& program, int index, const ProgramSettings& settings)
{
    constexpr double unityGain = 0.5;
    if (index == ProgramComponents::kGainIn && ! settings.mix9)
        return unityGain * program.gain (keyword::gainIn);
    if (index == ProgramComponents::kGainOut && ! settings.mix10)
        return unityGain * program.gain (keyword::gainOut);
    return program.findNumber (numberedKey (keyword::mix, index));
}
} // namespace

ProgramHeader readProgramHeader (const Section& program)
{
    ProgramHeader header;
    for (const auto& row : headerKeys())
        std::visit ([&] (auto member) { readKey (program, row, header.*member); }, row.member);

    header.syncInitEnd = program.integer (keyword::syncInitEnd, header.syncInitBegin);
    return header;
}

void readHostParameters (const Section& program, const ProgramSettings& settings, bool keepValues,
                         ProgramComponents& parts)
{
    for (int index = 0; const auto& parameter : parts.hostParameters)
    {
        const auto value = plainValueOf (program, index++, settings);
        if (! (keepValues && value && parameter->isActive()))
            parameter->setPlain (value.value_or (-1), value.has_value());
    }
}
} // namespace vorlan
