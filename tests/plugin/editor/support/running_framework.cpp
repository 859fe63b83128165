// Keeps the framework up between tests, which would otherwise spend most of their time decoding pictures.
#include <gtest/gtest.h>
#include <juce_events/juce_events.h>

#include <optional>

namespace
{
struct Framework : testing::Environment
{
    void SetUp() override { running.emplace(); }
    void TearDown() override { running.reset(); }

    std::optional<juce::ScopedJuceInitialiser_GUI> running;
};

const auto* const framework = testing::AddGlobalTestEnvironment (std::make_unique<Framework>().release());
} // namespace
