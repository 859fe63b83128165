// Names the engine and its version.
#pragma once

#include "engine/documents/keywords/constant_texts.h"
#include "engine/panel/pages/common/page_texts.h"
#include "engine/panel/pages/page.h"

namespace vorlan
{
class AboutPage final : public Page
{
public:
    void setUp (PageContext& context) override { context.valueFields.create (0); }

    void handle (PageContext& context) override
    {
        drawTitle (context, joined ({ "  AboutPage      ", texts::engineName, " ", texts::engineVersion }),
                   48);
        if (context.hotSpot (50, 0, "  EXIT  "))
            context.leave (page_word::master);
    }
};
} // namespace vorlan
