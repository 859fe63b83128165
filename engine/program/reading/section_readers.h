// The readers of all that a program document holds beside its elements.
#pragma once

#include "engine/program/elements/raw_elements.h"
#include "engine/program/program_components.h"
#include "engine/program/program_header.h"
#include "engine/program/reading/section.h"

namespace vorlan
{
class CoreFsys;

// What the readers need beside the document.
struct ReadingContext
{
    const ProgramSettings& settings;
    const ProgramHeader& header;
    const CoreRef<CorePool>& pool;
    const CoreRef<CoreFsys>& files;
    const CoreRef<SyncBusBank>& bank;
    const CoreRef<ModulationNameTable>& signals;
    int rate;
};

ProgramHeader readProgramHeader (const Section& program);

// With keepValues, a parameter that is active and stays so keeps its value.
void readHostParameters (const Section& program, const ProgramSettings&, bool keepValues, ProgramComponents&);

// These start from components that have been reset, and note what is in use.
void readModulators (const Section& program, const ReadingContext&, const RawElements&, ProgramComponents&);
void readStages (const Section& program, const ReadingContext&, const RawElements&, ProgramComponents&);
} // namespace vorlan
