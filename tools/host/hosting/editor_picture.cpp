// Shows the editor on the display and photographs its window.
#include "tools/host/hosting/editor_picture.h"

#include "tools/host/failure.h"
#include "tools/host/wave_file.h"

namespace host
{
namespace
{
// Long enough for the meters and the analyser to settle.
constexpr int showMilliseconds = 2500;
constexpr int stepMilliseconds = 10;

// Audio and messages take turns, so that the editor sees the sound go by at about its true pace.
void show (HostedModule& module, const std::optional<juce::File>& sound)
{
    auto input = sound ? std::make_optional<WaveInput> (*sound) : std::nullopt;
    juce::AudioBuffer<float> block (2, module.plugin().getBlockSize());
    juce::int64 played = 0;

    for (int now = 0; now < showMilliseconds; now += stepMilliseconds)
    {
        for (; input && double (played) < input->sampleRate() * now / 1000; played += block.getNumSamples())
        {
            input->read (block, played);
            module.process (block);
        }
        juce::MessageManager::getInstance()->runDispatchLoopUntil (stepMilliseconds);
    }
}

void writePng (const juce::Image& image, const juce::File& file)
{
    juce::FileOutputStream stream (file);
    if (! stream.openedOk() || ! stream.setPosition (0) || stream.truncate().failed()
        || ! juce::PNGImageFormat().writeImageToStream (image, stream))
        throw Failure (file, "cannot write the picture");
}
} // namespace

void writeEditorPicture (HostedModule& module, const std::optional<juce::File>& sound, const juce::File& file)
{
    if (juce::Desktop::getInstance().isHeadless())
        throw Failure ("--picture needs a display; scripts/with-display makes one");

    const std::unique_ptr<juce::AudioProcessorEditor> editor (module.plugin().createEditorIfNeeded());
    if (editor == nullptr)
        throw Failure ("the module has no editor");

    editor->setTopLeftPosition (0, 0);
    editor->addToDesktop (0);
    editor->setVisible (true);

    // A mouse that rests on a control would light it up.
    juce::Desktop::setMousePosition (editor->getScreenBounds().getBottomRight().translated (8, 8));
    show (module, sound);

    // The module draws in a native child window, which createComponentSnapshot() does not see.
    const auto image = juce::createSnapshotOfNativeWindow (editor->getWindowHandle());
    if (image.isNull())
        throw Failure ("the editor's window cannot be photographed");
    writePng (image, file);
}
} // namespace host
