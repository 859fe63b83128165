// The panel's home page: the loaded program, its number to type over, and its PRMs to drag.
#pragma once

#include "engine/panel/pages/page.h"
#include "engine/panel/pages/programs/program_scroller.h"

namespace vorlan
{
// The full set's has a second view, with a list of programs. The simple set's and the lone one keep only the
// bypass of its switches.
class ProgramPage final : public Page
{
public:
    explicit ProgramPage (PageNumber number);

    void setUp (PageContext& context) override;
    void handle (PageContext& context) override;

private:
    struct Form
    {
        bool isFull;
        int titleWidth, loadColumn, bypassRow;
    };

    static constexpr Form kFull { true, 54, 44, 2 }, kSimple { false, kPageColumns, 48, 1 };

    // The lone program page takes the place of the full set's, and builds its own menu.
    bool givesWay (PageContext& context) const;
    void buildLibraryMenu (PageContext& context) const;
    void publishMenus (PageContext& context) const;

    void handlePanelView (PageContext& context);
    void handleListView (PageContext& context);
    void drawPanelHeader (PageContext& context) const;
    void handleViewSpot (PageContext& context);

    const Form form;
    bool progPanelView = true;
    int selectedLine = -1; // the PRM line that was pressed; -1 for none
    ProgramScroller scroller;
};
} // namespace vorlan
