// The parameters as hosts, projects and presets know them.
#include "tests/plugin/support/processor_fixture.h"

#include <gtest/gtest.h>

namespace orvanthelium
{
namespace
{
// "Gain*" stands for the four bands' IDs, from Low to High.
juce::StringArray expand (const juce::String& pattern)
{
    if (! pattern.endsWithChar ('*'))
        return { pattern };

    juce::StringArray ids;
    for (const auto* band : { "Low", "Mid", "MidHigh", "High" })
        ids.add (pattern.replace ("*", band).replace ("WidthMid", band == std::string ("Mid") ? "WidthdMid"
                                                                                              : "WidthMid"));
    return ids;
}

TEST (Parameters, theHostSeesThemInTheirOrderWithTheirRangesAndDefaults)
{
    struct Row
    {
        const char *pattern, *initial, *lowest = "Off", *highest = "On";
    };

    const Row rows[] {
        { "Power_On", "On" },
        { "Side_View", "Off" },
        { "MS_View", "On" },
        { "PreAmp_On", "Off" },
        { "PreAmpHQ_On", "Off" },
        { "True_Phase", "Off" },
        { "Gain_In", "0.0", "-12.0", "12.0" },
        { "Gain*", "0.0", "-6.0", "6.0" },
        { "Width*", "100", "0", "200" },
        { "Depth*", "0.0", "0.0", "100.0" },
        { "Bypass_*", "Off" },
        { "Mute_*", "Off" },
        { "Solo_*", "Off" },
        { "Multiply*", "Off" },
        { "OffMultiply*", "On" },
        { "LowMid_CrossoverFreq", "200", "20", "20000" },
        { "MidHigh_CrossoverFreq", "1000", "20", "20000" },
        { "High_CrossoverFreq", "10000", "20", "20000" },
        { "Spread*", "0.00", "0.00", "40.00" },
        { "DryWetSpread_*", "100.0", "0.0", "100.0" },
        { "CorrelationTarget_*", "50.0", "00.0", "100" },
        { "Gain_Out", "0.0", "-12.0", "12.0" },
        { "Bands", "3.0", "1.0", "4.0" },
        { "Limit*", "Off" },
        { "Balance_*", "0.0 dB ", "-6.0 dB ", "6.0 dB " },
        { "Mid_Solo", "Off" },
        { "Side_Solo", "Off" },
        { "Lookahead", "Off" },
        { "Mode1_*", "Off" },
        { "Mode2_*", "On" },
        { "Mode3_*", "Off" },
        { "ModeS_*", "On" },
        { "ModeC_*", "Off" },
        { "LinearPhase", "Off" },
        { "GainOn*", "Off" },
    };

    test::ProcessorFixture host;
    const auto& listed = host.processor.getParameters();
    ASSERT_EQ (listed.size(), 92);

    int position = 0;
    for (const auto& row : rows)
    {
        for (const auto& id : expand (row.pattern))
        {
            SCOPED_TRACE (id);
            const auto* parameter = listed[position++];
            ASSERT_EQ (parameter, host.processor.parameters.getParameter (id));
            EXPECT_EQ (parameter->getName (100), id);
            EXPECT_EQ (parameter->getCurrentValueAsText(), row.initial);
            EXPECT_EQ (parameter->getText (0, 100), row.lowest);
            EXPECT_EQ (parameter->getText (1, 100), row.highest);
            EXPECT_EQ (parameter->getValueForText (row.lowest), 0);
            EXPECT_EQ (parameter->getValueForText (row.highest), 1);
        }
    }
}

TEST (Parameters, theCorrelationTargetShowsTwoDigitsBeforeThePoint)
{
    test::ProcessorFixture host;
    for (const auto& [value, text] :
         { std::pair { 5.0f, "05.0" }, { 9.9f, "09.9" }, { 10.0f, "10.0" }, { 99.9f, "99.9" } })
    {
        host.set ("CorrelationTarget_Low", value);
        EXPECT_EQ (host.processor.parameters.getParameter ("CorrelationTarget_Low")->getCurrentValueAsText(),
                   text);
    }
}

TEST (Parameters, takeTextsAsPeopleTypeThem)
{
    struct Case
    {
        const char *id, *typed, *understood;
    };

    test::ProcessorFixture host;
    for (const auto& c : { Case { "Bands", "4", "4.0" },
                           { "Bands", "2,0", "2.0" },
                           { "Bands", "9", "4.0" },
                           { "Bands", "many", "1.0" },
                           { "Gain_In", "3,5", "3.5" },
                           { "Gain_In", "-3.5dB", "-3.5" },
                           { "Gain_In", "3 takes", "3.0" },
                           { "Gain_In", "3 kicks", "3.0" },
                           { "Gain_In", "\u22122.5", "-2.5" },
                           { "Gain_In", "1e300", "12.0" },
                           { "Gain_In", "nan", "0.0" },
                           { "Gain_In", "0E6984", "0.0" },
                           { "LowMid_CrossoverFreq", "500 Hz", "500" },
                           { "LowMid_CrossoverFreq", "2k", "2000" },
                           { "MidHigh_CrossoverFreq", "1.5 kHz", "1500" },
                           { "High_CrossoverFreq", "1,5KHz", "1500" },
                           { "High_CrossoverFreq", "1.5\u00a0kHz", "1500" },
                           { "Balance_Low", "-1,5 dB", "-1.5 dB " },
                           { "CorrelationTarget_Low", "7,5 %", "07.5" },
                           { "LinearPhase", "1", "On" } })
    {
        const auto& parameter = *host.processor.parameters.getParameter (c.id);
        const auto value = parameter.getValueForText (juce::String::fromUTF8 (c.typed));
        EXPECT_EQ (parameter.getText (value, 100), c.understood) << c.id << " " << c.typed;
    }
}

TEST (Parameters, keepTheirNumbersAlsoWhereHighComesBeforeMidHigh)
{
    EXPECT_EQ (getParameterIdMap().size(), 104u);
    for (const auto& [number, id] : { std::pair { 7, "WidthdMid" },
                                      { 18, "Attack_Low" },
                                      { 36, "Bypass_High" },
                                      { 45, "Mute_MidHigh" },
                                      { 48, "LimitMidHigh" },
                                      { 103, "True_Phase" } })
        EXPECT_EQ (parameterId (ParameterIndex (number)), id);
}
} // namespace
} // namespace orvanthelium
