// The global page: a program's pads, rate, smoothing, feedback, look-ahead, dry level and mix values.
#pragma once

#include "engine/panel/pages/common/field_table.h"
#include "engine/panel/pages/page.h"

namespace vorlan
{
class GlobalPage final : public Page
{
public:
    void setUp (PageContext& context) override;
    void handle (PageContext& context) override;

private:
    void handleRate (PageContext& context);
    void handleSmoothing (PageContext& context);
    void handleMix (PageContext& context, int mix);

    FieldTable fields;
};
} // namespace vorlan
