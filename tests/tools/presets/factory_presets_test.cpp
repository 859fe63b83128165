// The presets that ship in content/.
#include "plugin/processor/parameters/parameter_handles.h"
#include "tests/plugin/support/processor_fixture.h"
#include "tools/presets/factory_presets.h"

#include <gtest/gtest.h>

namespace
{
struct FactoryPresets : testing::Test, test::ProcessorFixture
{
    std::vector<float> values() const
    {
        std::vector<float> all;
        for (const auto* parameter : processor.getParameters())
            all.push_back (parameter->getValue());
        return all;
    }

    orvanthelium::Services::PresetManager& manager = processor.presetManager;
};

TEST_F (FactoryPresets, areWhatTheirTableSays)
{
    const juce::File fresh (folder.path ("fresh"));
    ASSERT_TRUE (orvanthelium::writeFactoryPresets (fresh).wasOk());

    const auto files = fresh.findChildFiles (juce::File::findFiles, false);
    EXPECT_EQ (files.size(), manager.factoryPresetFolder.getNumberOfChildFiles (juce::File::findFiles));
    for (const auto& file : files)
    {
        const auto shipped = manager.factoryPresetFolder.getChildFile (file.getFileName());
        const auto linesOf = [] (const juce::File& text)
        { return juce::StringArray::fromLines (text.loadFileAsString()); };
        EXPECT_TRUE (linesOf (shipped) == linesOf (file))
            << file.getFileName() << ": build the target factory-presets";
    }
}

TEST_F (FactoryPresets, defaultBringsBackAFreshInstance)
{
    const auto defaults = values();
    for (auto* parameter : processor.getParameters())
        parameter->setValueNotifyingHost (parameter->getValue() < 0.5f ? 1.0f : 0.0f);

    ASSERT_TRUE (manager.loadPreset ("Default"));
    EXPECT_EQ (values(), defaults);
}

TEST_F (FactoryPresets, eachLoadsIsListedAndKeepsTheLevelOfTheMonoSum)
{
    constexpr int length = 24000;
    const auto names = manager.getFactoryPresets();
    ASSERT_GE (names.size(), 7);
    ASSERT_EQ (manager.getCategories(), juce::StringArray ("Factory presets"));
    start();

    for (const auto& name : names)
    {
        SCOPED_TRACE (name);
        EXPECT_TRUE (name == "Default" || name.startsWith ("Factory presets "));
        ASSERT_TRUE (manager.loadPreset (name));
        const orvanthelium::ParameterHandles handles (processor.parameters);
        for (std::size_t i = 0; i < 3; ++i)
            EXPECT_EQ (handles.splitSettings().frequencies[i],
                       handles.valueOf (orvanthelium::family::crossover[i]))
                << "the crossovers lie too close to be heard where they are";

        const auto input = test::noise (length), output = render (input);

        const auto midLevelDb = [] (juce::AudioBuffer<float> audio)
        {
            audio.addFrom (0, 0, audio, 1, 0, length);
            return juce::Decibels::gainToDecibels (audio.getRMSLevel (0, length / 2, length / 2));
        };
        EXPECT_NEAR (midLevelDb (output), midLevelDb (input), 0.2f);
    }
}
} // namespace
