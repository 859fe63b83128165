// The page rig, with the ways to the edit pages and a view of what they change.
#pragma once

#include "engine/panel/widgets/value_field.h"
#include "tests/engine/panel/pages/page_rig.h"

#include <gtest/gtest.h>

#include <map>

namespace test
{
struct EditRig : PageRig, testing::Test
{
    // Before the boot: Studio becomes a program whose modulators hold much that no field can show.
    void useAwkwardProgram() const;

    // Opens a page by its button, from the program page or an edit page. "PARM" opens the first PRM.
    void open (std::string_view button);

    // Selects a field and turns a control slot to a position from 0 to 1, as a controller's knob would.
    void turn (int column, int row, double position, int slot = control_slot::value);

    // Replaces all of an edit field's text.
    void enter (int column, int row, std::string_view keys);

    // What has changed in the program's text since the last call: "EVF1/EXP=2 NAME=Hall".
    std::string takeChanges();

private:
    std::map<std::string, std::string> lastKeys;
};
} // namespace test
