// Clicks into a real window, through the X server, while the message thread repaints the band display.
#include "plugin/editor/editor_window.h"
#include "tests/plugin/support/processor_fixture.h"

#include <gtest/gtest.h>

#include <X11/extensions/XTest.h>

#include <thread>

namespace
{
using namespace std::chrono_literals;

TEST (Clicks, eachActsBeforeTheNextWhileTheMouseRestsAndTheDisplayIsRepainted)
{
    test::ProcessorFixture fixture ([] (auto& surroundings)
                                    { surroundings.editorFactory = orvanthelium::makeEditorWindow; });
    fixture.start();
    const std::unique_ptr<juce::AudioProcessorEditor> editor (fixture.processor.createEditor());
    editor->addToDesktop (0);
    editor->setVisible (true);

    auto& button =
        dynamic_cast<orvanthelium::OrvantheliumAudioProcessorEditor&> (*editor).bottomBar.truePhaseButton;
    // Moves the pointer to another place each time, or the X server would report no movement.
    for (int tries = 0; tries < 100 && ! button.isMouseOver(); ++tries)
    {
        juce::Desktop::setMousePosition (button.getScreenBounds().getCentre().translated (tries % 2, 0));
        juce::MessageManager::getInstance()->runDispatchLoopUntil (100);
    }
    ASSERT_TRUE (button.isMouseOver());

    constexpr int numClicks = 40;
    std::atomic<int> arrived = 0;
    std::atomic<bool> finished = false;

    const std::jthread hand (
        [&]
        {
            const std::unique_ptr<Display, decltype (&XCloseDisplay)> display (XOpenDisplay (nullptr),
                                                                               XCloseDisplay);
            const auto setButton = [&] (bool down)
            {
                XTestFakeButtonEvent (display.get(), Button1, down, CurrentTime);
                XFlush (display.get());
            };

            for (bool acts = true; acts && arrived < numClicks; arrived += acts)
            {
                const auto before = fixture.get ("True_Phase");
                setButton (true);
                std::this_thread::sleep_for (80ms);
                setButton (false);

                acts = false;
                for (int wait = 0; ! acts && wait < 5000; ++wait)
                {
                    std::this_thread::sleep_for (1ms);
                    acts = fixture.get ("True_Phase") != before;
                }
            }
            finished = true;
        });
    test::runMessagesUntil ([&] { return finished.load(); });
    EXPECT_EQ (arrived, numClicks);
}
} // namespace
