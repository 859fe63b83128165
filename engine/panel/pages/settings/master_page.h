// The engine's master settings. Each acts at once or, when its label has a "*", at the next boot after SAVE.
// RATE CNV has no effect.
#pragma once

#include "engine/panel/pages/common/field_table.h"
#include "engine/panel/pages/page.h"

namespace vorlan
{
// The simple set's page has only the first three settings. The first one, MODE, switches between the sets.
class MasterPage final : public Page
{
public:
    explicit MasterPage (PageNumber number) : isFull (number == PageNumber::master) {}

    void setUp (PageContext& context) override;
    void handle (PageContext& context) override;

private:
    const bool isFull;
    FieldTable table;
};
} // namespace vorlan
