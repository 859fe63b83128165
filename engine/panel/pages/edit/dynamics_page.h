// The dynamics page: the two DNMs, side by side.
#pragma once

#include "engine/panel/pages/common/field_table.h"
#include "engine/panel/pages/page.h"

namespace vorlan
{
class DynamicsPage final : public Page
{
public:
    void setUp (PageContext& context) override;
    void handle (PageContext& context) override;

private:
    FieldTable fields;
};
} // namespace vorlan
