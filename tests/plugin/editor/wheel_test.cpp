// The wheel of a mouse and a touchpad over a real window, as Windows reports them.
#include "plugin/editor/editor_window.h"
#include "tests/plugin/editor/support/simulated_screen.h"
#include "tests/plugin/support/processor_fixture.h"

#include <gtest/gtest.h>

#include <windows.h>

namespace
{
TEST (Wheel, movesAKnobByOneStepANotchInHoweverManyPartsItComes)
{
    test::ProcessorFixture fixture ([] (auto& surroundings)
                                    { surroundings.editorFactory = orvanthelium::makeEditorWindow; });
    fixture.start();
    const std::unique_ptr<juce::AudioProcessorEditor> editor (fixture.processor.createEditor());
    editor->addToDesktop (juce::ComponentPeer::windowIsTemporary);
    editor->setVisible (true);
    const auto& knob =
        dynamic_cast<orvanthelium::OrvantheliumAudioProcessorEditor&> (*editor).leftSide.inputGainKnob;

    for (const int parts : { 1, 4, 10, 120 })
    {
        juce::MessageManager::getInstance()->runDispatchLoopUntil (
            300); // the system may still move the window
        const auto place = knob.getScreenBounds().getCentre();
        SetCursorPos (place.x, place.y);
        fixture.set ("Gain_In", 0);
        for (int part = 0; part < parts; ++part)
        {
            EXPECT_EQ (fixture.get ("Gain_In"), 0) << part << " of " << parts;
            PostMessageW (static_cast<HWND> (editor->getWindowHandle()), WM_MOUSEWHEEL,
                          MAKEWPARAM (0, WHEEL_DELTA / parts), MAKELPARAM (place.x, place.y));
            test::runWaitingMessages();
        }
        EXPECT_NEAR (fixture.get ("Gain_In"), 0.2f, 1e-4f) << parts;
    }
}
} // namespace
