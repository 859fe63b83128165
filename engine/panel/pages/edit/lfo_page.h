// The LFO page: the four LFOs, a row each.
#pragma once

#include "engine/panel/pages/common/field_table.h"
#include "engine/panel/pages/page.h"

namespace vorlan
{
class LfoPage final : public Page
{
public:
    void setUp (PageContext& context) override;
    void handle (PageContext& context) override;

private:
    FieldTable fields;
};
} // namespace vorlan
