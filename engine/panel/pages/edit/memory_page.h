// The memory page: the loaded program's texts, and moving, deleting and saving under a new name.
#pragma once

#include "engine/panel/pages/page.h"

namespace vorlan
{
class MemoryPage final : public Page
{
public:
    void setUp (PageContext& context) override;
    void handle (PageContext& context) override;
};
} // namespace vorlan
