// The panel's home page.
#pragma once

#include "engine/panel/pages/page.h"

namespace vorlan
{
class ProgramPage final : public Page
{
public:
    void setUp (PageContext& context) override
    {
        context.shared.selectionReady = true;
        context.reports.notifyHost (EngineOpcode::bootedProgram);
        context.shared.slotsPublished = true;
        context.shared.selectedControl = -1;
    }

    void handle (PageContext&) override {}
};
} // namespace vorlan
