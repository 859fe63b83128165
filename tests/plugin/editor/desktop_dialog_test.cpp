// The save dialog of a Linux desktop, which is another program. The framework looks for one only once, so
// these tests have a process of their own.
#include "tests/plugin/editor/support/editor_fixture.h"

#include <gtest/gtest.h>

namespace
{
struct DesktopDialog : testing::Test, test::EditorFixture
{
    DesktopDialog()
    {
        const juce::File dialog (folder.write ("bin/zenity", "#!/bin/sh\necho /elsewhere/Typed\n"));
        dialog.setExecutePermission (true);
        setenv ("PATH", (folder.path ("bin:") + std::getenv ("PATH")).c_str(), 1);
        unsetenv ("KDE_FULL_SESSION");
    }
};

TEST_F (DesktopDialog, savesUnderItsAnswerAndLeavesTheHostsCurrentFolderAlone)
{
    const auto before = juce::File::getCurrentWorkingDirectory();
    editor->rightSide.presetMenu.handleResult (orvanthelium::PresetMenuItems::saveAs);
    EXPECT_EQ (juce::File::getCurrentWorkingDirectory(), before);

    EXPECT_TRUE (test::runMessagesUntil ([&] { return processor.presetManager.hasUserPreset ("Typed"); }));
    EXPECT_EQ (juce::File::getCurrentWorkingDirectory(), before);
}

TEST_F (DesktopDialog, givesWayToOursWhereAWindowThatIsAlwaysOnTopWouldHideIt)
{
    juce::Component window;
    window.setAlwaysOnTop (true);
    window.addToDesktop (0);
    editor->rightSide.presetMenu.handleResult (orvanthelium::PresetMenuItems::saveAs);
    EXPECT_NE (test::modalWindow(), nullptr);
}
} // namespace
