// The library in columns of programs, beside a list of its categories. One press loads a program.
#pragma once

#include "engine/panel/pages/page.h"

namespace vorlan
{
// The full set's can open sub-categories, or drop the categories for a third column. The simple set's keeps
// to the top level. Both start their columns at the shared `listPosition`.
class ListPage final : public Page
{
public:
    explicit ListPage (PageNumber number) : isFull (number == PageNumber::list) {}

    void setUp (PageContext& context) override;
    void handle (PageContext& context) override;

private:
    void handleLevelSpot (PageContext& context);

    // Gives the selected category's name, or "0", which lets every program pass, when there is none.
    CoreString handleCategories (PageContext& context) const;
    void pressCategory (PageContext& context, int category) const;
    std::vector<CoreString> readCategories (CoreHandle& handle) const;

    int programColumns() const { return allCategories ? 3 : 2; }
    void pickProgram (PageContext& context) const;
    void turnPage (PageContext& context, int step) const;
    void drawPrograms (PageContext& context);

    const bool isFull;
    bool allCategories = false;
    std::vector<std::int32_t> rowMaps; // the programs on the screen, column after column
};
} // namespace vorlan
