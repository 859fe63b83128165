// A processor with its window open on a simulated screen.
#include "tests/plugin/editor/support/editor_fixture.h"

#include <thread>

namespace test
{
using orvanthelium::Surroundings;

EditorFixture::EditorFixture (const Adjustment& adjust)
    : ProcessorFixture (
        [&adjust] (Surroundings& surroundings)
        {
            surroundings.editorFactory = orvanthelium::makeEditorWindow;
            if (adjust)
                adjust (surroundings);
        })
{
    runWaitingMessages(); // which delete the menus that an earlier test has left
    processor.setPlayConfigDetails (2, 2, 48000, 512);
    openWindow();
}

void EditorFixture::openWindow()
{
    closeWindow();
    editor.reset (&dynamic_cast<orvanthelium::OrvantheliumAudioProcessorEditor&> (*processor.createEditor()));
    editor->stopTimer();
    screen.show (*editor);
}

void EditorFixture::tick (int times)
{
    for (int i = 0; i < times; ++i)
        editor->timerCallback();
}

void EditorFixture::playMusic()
{
    const int end = musicPosition + int (processor.getSampleRate() / 20),
              blockSize = processor.getBlockSize();
    const int firstBlock = musicPosition / blockSize, numBlocks = end / blockSize - firstBlock;
    render (music (firstBlock * blockSize, numBlocks * blockSize));
    musicPosition = end;
}

void EditorFixture::playAndWatch (int ticks)
{
    for (int i = 0; i < ticks; ++i)
    {
        playMusic();
        tick();
        screen.picture();
    }
}

void EditorFixture::automate (const juce::String& id, float value)
{
    std::thread ([&] { set (id, value); }).join();
    runWaitingMessages();
}

void EditorFixture::toggle (Way way, juce::Button& button, const juce::String& id)
{
    if (way == Way::mouse)
        return screen.click (button);
    if (way == Way::automation)
        return automate (id, 1 - get (id));

    closeWindow();
    set (id, 1 - get (id));
    openWindow();
}

void removeConfiguration (Surroundings& surroundings)
{
    surroundings.configurationFile().deleteFile();
}

juce::AudioBuffer<float> music (int start, int length)
{
    // Each octave's random value is held twice as long as the one above it.
    const auto pinkNoise = [] (int position, int voice)
    {
        float sum = 0;
        for (int octave = 0; octave < 9; ++octave)
        {
            auto hash = juce::uint32 ((position >> octave) * 32 + octave * 3 + voice) * 0x9e3779b9u;
            hash = (hash ^ (hash >> 15)) * 0x85ebca6bu;
            sum += float ((hash ^ (hash >> 13)) * 0xc2b2ae35u) / 0x1p32f - 0.5f;
        }
        return sum;
    };
    const auto note = [] (int position, double hertz)
    {
        const double phase = juce::MathConstants<double>::twoPi * hertz * position / 48000;
        return float (std::sin (phase) + std::sin (2 * phase) / 2 + std::sin (3 * phase) / 3);
    };

    juce::AudioBuffer<float> audio (2, length);
    for (int i = 0; i < length; ++i)
    {
        const int position = start + i;
        const float mid =
            0.2f * note (position, 55) + 0.05f * note (position, 330) + 0.2f * pinkNoise (position, 0);
        const float side =
            0.03f * (note (position, 262) + note (position, 880)) + 0.1f * pinkNoise (position, 1);
        audio.setSample (0, i, mid + side);
        audio.setSample (1, i, mid - side);
    }
    return audio;
}

juce::Component* modalWindow()
{
    return juce::Component::getCurrentlyModalComponent();
}

int numSystemWindows()
{
    return juce::Desktop::getInstance().getNumComponents();
}

int difference (const juce::Image& one, const juce::Image& other, juce::Rectangle<int> area)
{
    const juce::Image::BitmapData a (one, juce::Image::BitmapData::readOnly);
    const juce::Image::BitmapData b (other, juce::Image::BitmapData::readOnly);

    int count = 0;
    for (int y = area.getY(); y < area.getBottom(); ++y)
        for (int x = area.getX(); x < area.getRight(); ++x)
            count += a.getPixelColour (x, y).withAlpha (1.0f) != b.getPixelColour (x, y).withAlpha (1.0f);
    return count;
}
} // namespace test
