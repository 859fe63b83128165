// The kernel page: how many of a program's kernels play, in time or frequency domain, and how long they are.
#pragma once

#include "engine/panel/pages/common/field_table.h"
#include "engine/panel/pages/page.h"

namespace vorlan
{
class KernelPage final : public Page
{
public:
    void setUp (PageContext& context) override;
    void handle (PageContext& context) override;

private:
    FieldTable fields;
};
} // namespace vorlan
