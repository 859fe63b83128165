// The save dialog of a Linux desktop, which is another program. The framework looks for one only once, so
// this test has a process of its own.
#include "tests/plugin/editor/support/editor_fixture.h"

#include <gtest/gtest.h>

namespace
{
TEST (DesktopDialog, savesUnderItsAnswerAndLeavesTheHostsCurrentFolderAlone)
{
    test::EditorFixture fixture;
    const juce::File dialog (fixture.folder.write ("bin/zenity", "#!/bin/sh\necho /elsewhere/Typed\n"));
    ASSERT_TRUE (dialog.setExecutePermission (true));
    setenv ("PATH", (fixture.folder.path ("bin:") + std::getenv ("PATH")).c_str(), 1);
    unsetenv ("KDE_FULL_SESSION");

    const auto before = juce::File::getCurrentWorkingDirectory();
    fixture.editor->rightSide.handlePresetMenuResult (orvanthelium::PresetMenu::saveAs);
    EXPECT_EQ (juce::File::getCurrentWorkingDirectory(), before);

    EXPECT_TRUE (
        test::runMessagesUntil ([&] { return fixture.processor.presetManager.hasUserPreset ("Typed"); }));
    EXPECT_EQ (juce::File::getCurrentWorkingDirectory(), before);
}
} // namespace
