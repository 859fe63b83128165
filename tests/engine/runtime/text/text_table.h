// A table of texts, each beside what it should be.
#pragma once

#include "engine/runtime/text/engine_string.h"

#include <gtest/gtest.h>

namespace vorlan
{
struct TextRow
{
    CoreString actual;
    std::string_view expected;
};

inline void expectAll (std::initializer_list<TextRow> rows)
{
    for (int number = 1; const auto& row : rows)
    {
        EXPECT_EQ (row.actual.view(), row.expected) << "row " << number;
        ++number;
    }
}
} // namespace vorlan
