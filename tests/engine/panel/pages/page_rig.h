// A real engine on a copy of the folder `fixture`, and its panel in the test's hands.
#pragma once

#include "tests/support/temporary_folder.h"
#include "tools/engine/panel_operator.h"

namespace test
{
using namespace vorlan;
using ScreenLines = std::vector<std::string>;

// Its list A.xml has 0 Init, 1 Studio (AMP/TUB), 2 Crunch (AMP/FET), 3 Hall (REV) and 4 Plate (REV, not to be
// edited). Studio has three kernels and a modulator of each kind, and is loaded at the boot.
inline constexpr const char* kPageFixture = REPOSITORY_FOLDER "tests/engine/panel/pages/fixture/";

class PageRig
{
public:
    PageRig();

    // Before the boot: further keys, which win over the configuration's or the skin's own.
    void configure (std::string_view keys) const;
    void extendSkin (std::string_view keys) const;

    // Before the boot: A.xml lists P0, P1 ... instead, each in a category of its own: C00, C01 ...
    void listManyPrograms (int count) const;

    // Also to boot again, from what the folder then holds.
    void boot();

    // Presses the first cell of that text, at its first place on the screen. It throws when there is none.
    void pressOn (std::string_view text);

    // The same for a page button, which is scrolled into view first.
    void pressButton (std::string_view name);

    // The text of that row's inverse cells, with a "_" for every other cell and without those at the end.
    std::string highlighted (int index);

    // The page area and the buttons, without the strip.
    ScreenLines screen() const;
    std::string row (int index) const { return panel->screen().at (std::size_t (index)); }

    // The same as one text, with a line feed in front of each row and behind the last, as a raw string
    // literal has them. Where `expected` has a "~", so has the answer: for figures that vary.
    std::string screenLike (std::string_view expected) const;

    EngineCore& core() { return engine->core(); }
    std::string text (TextId id, VariableAddress address = {}) { return core().getbs (id, address).text(); }

    // The opcodes since the last call, a digit each.
    std::string takeReports();

    TemporaryFolder folder;
    std::optional<RunningEngine> engine;
    std::optional<PanelOperator> panel;
};
} // namespace test

// Compares a PageRig's screen, from a test whose fixture is one.
#define EXPECT_SCREEN(expected) EXPECT_EQ (screenLike (expected), std::string (expected))
