// Where the installed product keeps its files.
#include "plugin/processor/surroundings.h"

#include "platform/module_location.h"

namespace orvanthelium
{
namespace
{
juce::File productFolderIn (const juce::File& parent)
{
    return parent.getChildFile ("Studio QRV").getChildFile ("ORVANTHELIUM");
}
} // namespace

juce::File defaultModuleFolder()
{
    return juce::File (juce::String (platform::moduleFolder()));
}

juce::File defaultUserPresetFolder()
{
#if JUCE_WINDOWS
    const auto documents = juce::File::commonDocumentsDirectory;
#else
    const auto documents = juce::File::userDocumentsDirectory; // users may not write to the common one
#endif
    return productFolderIn (juce::File::getSpecialLocation (documents));
}

juce::File Surroundings::configurationFile() const
{
    return moduleFolder.getChildFile (vorlan::kConfigurationName);
}

juce::File Surroundings::factoryPresetFolder() const
{
    return productFolderIn (moduleFolder);
}
} // namespace orvanthelium
