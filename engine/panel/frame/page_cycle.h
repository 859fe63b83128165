// One cycle of the panel: all that is the same for every page.
#pragma once

#include "engine/panel/frame/button_row.h"
#include "engine/panel/frame/input_takers.h"
#include "engine/panel/frame/page_flow.h"
#include "engine/panel/pages/page_list.h"

#include <functional>

namespace vorlan
{
// Both calls take the page lock, and neither throws.
class PageCycle
{
public:
    PageCycle (const PageParts& parts, PageFlow& pageFlow, PanelEventQueue& events);

    void update (bool stripOff);
    void restoreState (const std::function<void()>& restore);

private:
    void setUpPage (PageNumber number, const PageEntry& entry);
    void handleCommon (CommonHandling handling, bool isNewPage, bool stripOff);
    void followPointer();
    void takePressAndKeys();
    void servePress (const PressEvent& press);
    void drawStrip (bool stripOff);
    void leavePage (PageNumber number);
    void reportBatch();
    void returnHome();

    PageFlow& flow;
    PageContext context;
    InputTakers inputs;
    ButtonRow buttonRow;
    const std::array<PageEntry, kPageCount> pages;

    bool isSetUp = true;    // the boot page needs no set-up
    bool isFailing = false; // of failing cycles in a row, only the first is logged
};
} // namespace vorlan
