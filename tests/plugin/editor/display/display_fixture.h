// A band display of the window's size over a processor, with a mouse and a way to look at it.
#pragma once

#include "plugin/editor/display/band_visualiser.h"
#include "tests/plugin/support/processor_fixture.h"

#include <gtest/gtest.h>

namespace orvanthelium
{
// At the default parameters there are three bands, with lines at y 361 and 241.5. The drawing area spans
// x 33 to 184 and y 19 to 532.
struct BandDisplay : testing::Test, test::ProcessorFixture
{
    static constexpr int kLeft = juce::ModifierKeys::leftButtonModifier,
                         kRight = juce::ModifierKeys::rightButtonModifier;

    BandDisplay()
    {
        display->setSize (217, 541);
        settle();
    }

    // Over transparency, so that a pixel's alpha shows whether anything was drawn there.
    juce::Image paint()
    {
        juce::Image image (juce::Image::ARGB, display->getWidth(), display->getHeight(), true,
                           juce::SoftwareImageType());
        juce::Graphics g (image);
        display->paint (g);
        return image;
    }

    void tick (const std::array<float, 8>& levelsDb = {}) { display->refresh (levelsDb); }

    // Lets pending messages and two frames pass.
    void settle()
    {
        auto delivered = false;
        juce::MessageManager::callAsync ([&] { delivered = true; });
        ASSERT_TRUE (test::runMessagesUntil ([&] { return delivered; }));
        for (int frame = 0; frame < 2; ++frame)
        {
            paint();
            tick();
        }
    }

    void showBands (int count)
    {
        setBandCount (count);
        settle();
    }

    int bandCount() const { return juce::roundToInt (get ("Bands")) + 1; }

    juce::MouseEvent eventAt (float x, float y, int buttons = 0) const
    {
        const juce::Point position (x, y);
        return { juce::Desktop::getInstance().getMainMouseSource(),
                 position,
                 buttons,
                 0.0f,
                 0.0f,
                 0.0f,
                 0.0f,
                 0.0f,
                 display.get(),
                 display.get(),
                 {},
                 position,
                 {},
                 1,
                 false };
    }

    void hover (int x, int y)
    {
        display->mouseMove (eventAt (x, y));
        settle();
    }

    void click (int x, int y, int buttons)
    {
        hover (x, y);
        display->mouseDown (eventAt (x, y, buttons));
        settle();
    }

    std::unique_ptr<OrvanVisualizer> display = std::make_unique<OrvanVisualizer> (processor);
};
} // namespace orvanthelium
