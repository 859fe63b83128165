// What more than one page, or a page and the frame, must know.
#pragma once

#include "engine/runtime/text/engine_string.h"
#include "platform/scheduling.h"

#include <array>
#include <atomic>
#include <cstdint>
#include <vector>

namespace vorlan
{
// Where the list pages stand in the library's tree of categories.
struct CategoryChoice
{
    bool hasLevelBelow() const { return depth < int (selectedAbove.size()); }

    void openLevel()
    {
        selectedAbove[std::size_t (depth++)] = selected;
        selected = firstShown = 0;
    }

    void closeLevel()
    {
        selected = selectedAbove[std::size_t (--depth)];
        firstShown = 0;
    }

    int depth = 0;
    int selected = 0, firstShown = 0; // of that level
    std::array<int, 2> selectedAbove {};
};

// Under the page lock.
struct SharedPageState
{
    static constexpr int kProgramsPerBank = 100;

    void splitProgramNumber (std::int32_t number)
    {
        bank = number / kProgramsPerBank;
        programInBank = number % kProgramsPerBank;
    }

    std::int32_t bank = 0, programInBank = 0; // of the current program, from the start of each cycle
    std::int32_t scrollerTop = 0;             // the location in the first row of the program page's list
    std::int32_t listPosition = 0;            // the location from which the list page is filled
    int selectedControl = 0;                  // the slot of the PRM that the edit pages work on; -1 for none

    CategoryChoice categories {};

    bool menusPending = true;    // the library's menu has to be built
    bool slotsPublished = false; // a program page has shown the menus, so a choice from the library's counts

    std::vector<CoreString> addonFiles {}; // what the add-on menus use, as `normalizePath` gives it

    platform::ThreadPriority batchPriority = platform::ThreadPriority::belowNormal;

    // Set once the boot has succeeded. A choice from a menu reads this without the lock.
    std::atomic<bool> selectionReady { false };
};
} // namespace vorlan
