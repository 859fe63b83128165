// Where the host's request for an instance arrives: here the processor gets its editor.
#include "plugin/editor/editor_window.h"
#include "plugin/processor/audio_processor.h"

juce::AudioProcessor* JUCE_CALLTYPE createPluginFilter()
{
    using namespace orvanthelium;
    return std::make_unique<OrvantheliumAudioProcessor> (Surroundings { .editorFactory = makeEditorWindow })
        .release();
}
