// A processor with its window open on a simulated screen.
#pragma once

#include "plugin/editor/editor_window.h"
#include "tests/plugin/editor/support/simulated_screen.h"
#include "tests/plugin/support/processor_fixture.h"

namespace test
{
// How a switch gets its new state. A window that was closed for it is opened again.
enum class Way
{
    mouse,
    automation,
    whileClosed
};
inline constexpr std::array allWays { Way::mouse, Way::automation, Way::whileClosed };

class EditorFixture : public ProcessorFixture
{
public:
    // Stereo, with the window open.
    explicit EditorFixture (const Adjustment& adjust = {});

    // The window's timer stands still: call `tick`.
    void openWindow();
    void closeWindow() { editor.reset(); }
    void tick (int times = 1);

    // Processes the next 50 ms of `music`: what arrives between two ticks.
    void playMusic();

    // Music, a tick and its repaint, so many times.
    void playAndWatch (int ticks);

    // From another thread, as a host's automation comes, and with the window's reactions delivered.
    void automate (const juce::String& id, float value);

    void toggle (Way, juce::Button&, const juce::String& id);

    // Without the mouse, whose next event would dismiss the menu of a program that is not in the foreground.
    // For the same reason, work the menu by its keys before any message runs.
    void openPresetMenu() { editor->rightSide.presetMenuButton.onClick(); }

    SimulatedScreen screen;
    std::unique_ptr<orvanthelium::OrvantheliumAudioProcessorEditor> editor;

private:
    int musicPosition = 0;
};

// For a fixture whose product is not installed whole.
void removeConfiguration (orvanthelium::Surroundings&);

// Has a spectrum like music at 48 kHz: a bass in the middle, a wide chord, and pink noise that is less wide.
juce::AudioBuffer<float> music (int start, int length);

// The menu, dialog or value box that is open, if any.
juce::Component* modalWindow();

int numSystemWindows();

// How many pixels of the area differ in colour.
int difference (const juce::Image& one, const juce::Image& other, juce::Rectangle<int> area);
} // namespace test
