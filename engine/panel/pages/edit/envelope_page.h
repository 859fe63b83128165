// The envelope page: one of the two ENVs at a time.
#pragma once

#include "engine/panel/pages/common/field_table.h"
#include "engine/panel/pages/page.h"

namespace vorlan
{
class EnvelopePage final : public Page
{
public:
    void setUp (PageContext& context) override;
    void handle (PageContext& context) override;

private:
    FieldTable fields;
    int envelopeIndex = 0;
};
} // namespace vorlan
