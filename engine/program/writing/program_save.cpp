// The save of a program: its steps, and the keys that stand directly below PROGRAM.
#include "engine/documents/keyword_document.h"
#include "engine/program/header_keys.h"
#include "engine/program/program_chain.h"
#include "engine/program/writing/modulator_writers.h"
#include "engine/stages/modulators/host_parameter.h"

namespace vorlan
{
namespace
{
constexpr int kSavedParameters = 10;

void saveHostParameters (SectionWriter& program, const ProgramSettings& settings,
                         const ProgramComponents& parts)
{
    for (int index = 0; index < kSavedParameters; ++index)
    {
        if ((index == ProgramComponents::kGainIn && ! settings.mix9)
            || (index == ProgramComponents::kGainOut && ! settings.mix10))
            continue;

        const auto key = numberedKey (keyword::mix, index);
        if (const auto& parameter = *parts.hostParameters[std::size_t (index)]; parameter.isActive())
            program.number (key, parameter.plain());
        else
            program.remove (key);
    }

    const auto gainOf = [&] (std::size_t index)
    {
        return 2
               * parts.hostParameters[index]->normalized (HostParameter::Slot::first,
                                                          HostParameter::Freeze::respect);
    };
    program.level (keyword::gainIn, gainOf (ProgramComponents::kGainIn));
    program.level (keyword::gainOut, gainOf (ProgramComponents::kGainOut));
}

void writeKey (SectionWriter& program, const HeaderKey& row, const CoreString& text)
{
    if (row.key != keyword::vectorFileName || text != texts::none)
        program.text (row.key, text);
}

void writeKey (SectionWriter& program, const HeaderKey& row, int integerOrFlag)
{
    program.integer (row.key, integerOrFlag);
}

void writeKey (SectionWriter& program, const HeaderKey& row, double number)
{
    if (row.conversion == HeaderKey::Conversion::decibels)
        program.level (row.key, number);
    else
        program.number (row.key, row.conversion == HeaderKey::Conversion::percent ? number * 100 : number);
}

// FORCERATE gets the rate that the program runs at.
void saveHeader (SectionWriter& program, ProgramHeader header, int rate)
{
    header.forceRate = rate;
    for (const auto& row : headerKeys())
        if (row.isSaved)
            std::visit ([&] (auto member) { writeKey (program, row, header.*member); }, row.member);
}

void saveLengths (SectionWriter section, bool forceOt2, std::array<const ElementLengths*, 2> ownersOfSets)
{
    section.remove (keyword::forceOt2);
    if (forceOt2)
        section.flag (keyword::forceOt2, true);

    auto common = section.open (keyword::element).open (keyword::vector).open (keyword::common);
    common.remove (keyword::fadeOut);
    common.remove (keyword::length);
    for (std::size_t set = 0; set < ownersOfSets.size(); ++set)
        common.section (numberedKey (keyword::ot, int (set)),
                        [&] (SectionWriter& out)
                        {
                            out.time (keyword::length, ownersOfSets[set]->length[set]);
                            out.time (keyword::fadeOut, ownersOfSets[set]->fadeOutLength[set]);
                        });
}

void saveEditedElements (SectionWriter& program, const ImpulseElements& elements, bool isHybrid)
{
    for (int index = 0; index < elements.count(); ++index)
        if (const auto& element = *elements.find (index); element.active && element.lengthsEdited)
        {
            const auto& second = index == 0 && isHybrid && elements.tail().active ? elements.tail() : element;
            saveLengths (program.open (numberedKey (keyword::h, index)), element.forceOt2,
                         { &element.lengths, &second.lengths });
        }
}

void saveProgramRate (SectionWriter& program, std::optional<int> microseconds)
{
    if (microseconds > 0)
        program.integer (keyword::programRate, *microseconds);
    else
        program.remove (keyword::programRate);
}

void savePexoraElement (SectionWriter& program, const SaveOptions& options)
{
    if (options.elementIndex < -1)
        return;

    if (options.elementIndex >= 0)
        program.integer (keyword::pexoraElement, options.elementIndex);
    if (! options.elementName.isEmpty())
        program.text (keyword::pexoraElementName, options.elementName);
    if (! options.elementGroup.isEmpty())
        program.text (keyword::pexoraGroup, options.elementGroup);
}
} // namespace

// Refreshed keys move to the end in this order, so a second save gives the same text as the first.
void ProgramChain::saveTo (CoreXml_& document, const SaveOptions& options) const
{
    if (document.root() == nullptr)
        document.setRoot (nullptr);

    auto program = SectionWriter (*document.root()).open (keyword::program);
    auto display = program.open (keyword::display); // never moves, so it must be there before the others do

    saveHostParameters (program, settings, parts);
    saveHeader (program, header, sampleRate);
    saveEditedElements (program, elements, header.forceHybrid);
    saveLfos (program, parts);
    saveProgramRate (program, options.programRate);
    saveFuns (program, parts);
    saveEvfs (program, parts);
    saveEnvs (program, parts);
    saveDnms (program, parts);
    savePrms (display, parts);
    savePexoraElement (program, options);
}
} // namespace vorlan
