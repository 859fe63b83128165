// Writes the sections of the modulators that can be edited. Each is rebuilt whole.
#pragma once

#include "engine/program/program_components.h"
#include "engine/program/writing/section_writer.h"

namespace vorlan
{
// An LFO without a shape is left as it stands in the document; of the other kinds all are written.
void saveLfos (SectionWriter& program, const ProgramComponents&);
void saveFuns (SectionWriter& program, const ProgramComponents&);
void saveEvfs (SectionWriter& program, const ProgramComponents&);
void saveEnvs (SectionWriter& program, const ProgramComponents&);
void saveDnms (SectionWriter& program, const ProgramComponents&);
void savePrms (SectionWriter& display, const ProgramComponents&);
} // namespace vorlan
