// Shows the editor on the display and photographs its window.
#include "tools/host/hosting/editor_picture.h"

#include "platform/files.h"
#include "tools/files/interrupt_delay.h"
#include "tools/host/failure.h"
#include "tools/host/wave_file.h"

#if JUCE_LINUX
#include <X11/Xutil.h>
#endif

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

// The module draws in a native child window, which createComponentSnapshot() does not see.
juce::Image photograph (const juce::Component& editor)
{
#if JUCE_LINUX
    // JUCE's createSnapshotOfNativeWindow() crashes when JUCE is built to share its images with the X server.
    const auto window = ::Window (editor.getWindowHandle());
    const std::unique_ptr<Display, decltype (&XCloseDisplay)> display (XOpenDisplay (nullptr), XCloseDisplay);
    XWindowAttributes size;
    if (display == nullptr || ! XGetWindowAttributes (display.get(), window, &size))
        return {};

    auto* pixels = XGetImage (display.get(), window, 0, 0, unsigned (size.width), unsigned (size.height),
                              AllPlanes, ZPixmap);
    if (pixels == nullptr)
        return {};

    juce::Image image (juce::Image::RGB, size.width, size.height, false);
    for (int y = 0; y < size.height; ++y)
        for (int x = 0; x < size.width; ++x)
            image.setPixelAt (x, y, juce::Colour (0xff000000 | juce::uint32 (XGetPixel (pixels, x, y))));
    XDestroyImage (pixels);
    return image.rescaled (editor.getWidth(), editor.getHeight());
#else
    return juce::createSnapshotOfNativeWindow (editor.getWindowHandle());
#endif
}

void writePng (const juce::Image& image, const juce::File& file)
{
    const tools::InterruptDelay untilTheDraftIsGone;
    juce::MemoryOutputStream png;
    if (! juce::PNGImageFormat().writeImageToStream (image, png)
        || ! platform::replaceFileAsSpelled (file.getFullPathName().toStdString(),
                                             { static_cast<const char*> (png.getData()), png.getDataSize() }))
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

    const auto image = photograph (*editor);
    if (image.isNull())
        throw Failure ("the editor's window cannot be photographed");
    writePng (image, file);
}
} // namespace host
