// What an analysis container says: how to listen, which programs there are, and how values become a program.
#pragma once

#include "engine/instance/analysis/feature_image.h"
#include "engine/storage/file_system.h"

#include <map>

namespace vorlan
{
// Parameters with fixed values, by name.
using TemplateTable = std::map<std::string, double, std::less<>>;

struct AnalysisProgram
{
    CoreString modelItem;
    TemplateTable fixedValues;
};

struct AnalysisSetup
{
    // Nothing when the container lacks its description or template, or when a size is out of bounds.
    static std::optional<AnalysisSetup> readFrom (const CoreFsys& container);

    // Without regard to case and surrounding blanks. Null when there is none.
    const AnalysisProgram* findProgram (std::string_view name) const;

    // The text of the suggested program, from one value for each output.
    CoreString buildProgramDocument (const AnalysisProgram& program, std::span<const float> outputs) const;

    std::int32_t captureMicroseconds = 0;
    ImageGeometry geometry;
    std::vector<std::string> outputNames;
    std::map<std::string, std::string, std::less<>> routing; // a parameter, and the output that it follows
    std::map<std::string, AnalysisProgram, std::less<>> programs;
};
} // namespace vorlan
