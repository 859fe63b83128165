// All the panel's pages.
#pragma once

#include "engine/panel/pages/page.h"

#include <array>
#include <memory>

namespace vorlan
{
// How much the cycle does for a page before it calls `handle`.
enum class CommonHandling
{
    none,
    withoutInput, // presses and program requests stay in the queue, for a later page
    full          // events, button row and control strip
};

struct PageEntry
{
    std::unique_ptr<Page> page;
    CommonHandling handling = CommonHandling::full;
};

// In the order of their numbers.
std::array<PageEntry, kPageCount> makePages();
} // namespace vorlan
