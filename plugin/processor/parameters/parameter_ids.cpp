// The parameters' ID texts.
#include "plugin/processor/parameters/parameter_ids.h"

namespace orvanthelium
{
namespace
{
// In the order of ParameterIndex. "WidthdMid" is how projects and presets know that parameter.
// clang-format off
constexpr const char* kIds[] {
    "Power_On", "Bands", "LinearPhase",
    "LowMid_CrossoverFreq", "MidHigh_CrossoverFreq", "High_CrossoverFreq",
    "WidthLow", "WidthdMid", "WidthMidHigh", "WidthHigh",
    "MultiplyLow", "MultiplyMid", "MultiplyMidHigh", "MultiplyHigh",
    "OffMultiplyLow", "OffMultiplyMid", "OffMultiplyMidHigh", "OffMultiplyHigh",
    "Attack_Low", "Attack_Mid", "Attack_High", "Attack_MidHigh",
    "Release_Low", "Release_Mid", "Release_High", "Release_MidHigh",
    "Ratio_Low", "Ratio_Mid", "Ratio_High", "Ratio_MidHigh",
    "CorrelationTarget_Low", "CorrelationTarget_Mid", "CorrelationTarget_High", "CorrelationTarget_MidHigh",
    "Bypass_Low", "Bypass_Mid", "Bypass_High", "Bypass_MidHigh",
    "Solo_Low", "Solo_Mid", "Solo_High", "Solo_MidHigh",
    "Mute_Low", "Mute_Mid", "Mute_High", "Mute_MidHigh",
    "LimitLow", "LimitMid", "LimitMidHigh", "LimitHigh",
    "DryWetSpread_Low", "DryWetSpread_Mid", "DryWetSpread_MidHigh", "DryWetSpread_High",
    "Balance_Low", "Balance_Mid", "Balance_MidHigh", "Balance_High",
    "Gain_In", "Gain_Out", "Mid_Solo", "Side_Solo", "Lookahead",
    "GainLow", "GainMid", "GainMidHigh", "GainHigh",
    "GainOnLow", "GainOnMid", "GainOnMidHigh", "GainOnHigh",
    "SpreadLow", "SpreadMid", "SpreadMidHigh", "SpreadHigh",
    "DepthLow", "DepthMid", "DepthMidHigh", "DepthHigh",
    "Mode1_Low", "Mode1_Mid", "Mode1_MidHigh", "Mode1_High",
    "Mode2_Low", "Mode2_Mid", "Mode2_MidHigh", "Mode2_High",
    "Mode3_Low", "Mode3_Mid", "Mode3_MidHigh", "Mode3_High",
    "ModeS_Low", "ModeS_Mid", "ModeS_MidHigh", "ModeS_High",
    "ModeC_Low", "ModeC_Mid", "ModeC_MidHigh", "ModeC_High",
    "Side_View", "MS_View", "PreAmp_On", "PreAmpHQ_On", "True_Phase",
};
// clang-format on

static_assert (std::size (kIds) == kNumParameterIndices);
} // namespace

const std::map<ParameterIndex, juce::String>& getParameterIdMap()
{
    static const auto ids = []
    {
        std::map<ParameterIndex, juce::String> table;
        for (const auto* id : kIds)
            table.emplace (ParameterIndex (table.size()), id);
        return table;
    }();
    return ids;
}
} // namespace orvanthelium
