// The parameter page: the PRM that was selected on the parameter list page.
#pragma once

#include "engine/panel/pages/common/field_table.h"
#include "engine/panel/pages/page.h"

#include <array>

namespace vorlan
{
class ParameterPage final : public Page
{
public:
    void setUp (PageContext& context) override;
    void handle (PageContext& context) override;

private:
    void setUpEntries (PageContext& context);
    void handleTexts (PageContext& context) const;
    void handleLimits (PageContext& context);

    int slot = -1; // none
    FieldTable fields;
    std::array<double, 4> limits {}; // of value and bar, in full precision: the fields show six digits
};
} // namespace vorlan
