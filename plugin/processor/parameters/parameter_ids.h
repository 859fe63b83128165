// The parameters' numbers and ID texts, shared by the processor and the editor.
#pragma once

#include <juce_core/juce_core.h>

#include <array>
#include <map>

namespace orvanthelium
{
// Numbered from 0 to 103. Some families run Low, Mid, High, MidHigh, so never count from a base number: use
// the families below. Attack, release and ratio have a number and an ID, but no parameter.
// clang-format off
enum class ParameterIndex
{
    powerOn, bands, linearPhase,
    lowMidCrossoverFreq, midHighCrossoverFreq, highCrossoverFreq,
    widthLow, widthMid, widthMidHigh, widthHigh,
    multiplyLow, multiplyMid, multiplyMidHigh, multiplyHigh,
    offMultiplyLow, offMultiplyMid, offMultiplyMidHigh, offMultiplyHigh,
    attackLow, attackMid, attackHigh, attackMidHigh,
    releaseLow, releaseMid, releaseHigh, releaseMidHigh,
    ratioLow, ratioMid, ratioHigh, ratioMidHigh,
    correlationTargetLow, correlationTargetMid, correlationTargetHigh, correlationTargetMidHigh,
    bypassLow, bypassMid, bypassHigh, bypassMidHigh,
    soloLow, soloMid, soloHigh, soloMidHigh,
    muteLow, muteMid, muteHigh, muteMidHigh,
    limitLow, limitMid, limitMidHigh, limitHigh,
    dryWetSpreadLow, dryWetSpreadMid, dryWetSpreadMidHigh, dryWetSpreadHigh,
    balanceLow, balanceMid, balanceMidHigh, balanceHigh,
    gainIn, gainOut, midSolo, sideSolo, lookahead,
    gainLow, gainMid, gainMidHigh, gainHigh,
    gainOnLow, gainOnMid, gainOnMidHigh, gainOnHigh,
    spreadLow, spreadMid, spreadMidHigh, spreadHigh,
    depthLow, depthMid, depthMidHigh, depthHigh,
    mode1Low, mode1Mid, mode1MidHigh, mode1High,
    mode2Low, mode2Mid, mode2MidHigh, mode2High,
    mode3Low, mode3Mid, mode3MidHigh, mode3High,
    modeSLow, modeSMid, modeSMidHigh, modeSHigh,
    modeCLow, modeCMid, modeCMidHigh, modeCHigh,
    sideView, msView, preAmpOn, preAmpHQOn, truePhase,
};
// clang-format on

inline constexpr std::size_t kNumParameterIndices = std::size_t (ParameterIndex::truePhase) + 1;

// An ID is also the parameter's name. Hosts and presets store it, so its spelling is fixed.
const std::map<ParameterIndex, juce::String>& getParameterIdMap();

inline const juce::String& parameterId (ParameterIndex index)
{
    return getParameterIdMap().at (index);
}

// One control of every band, always in the order Low, Mid, MidHigh, High.
using BandFamily = std::array<ParameterIndex, 4>;

namespace family
{
using enum ParameterIndex;

inline constexpr BandFamily width { widthLow, widthMid, widthMidHigh, widthHigh };
inline constexpr BandFamily multiply { multiplyLow, multiplyMid, multiplyMidHigh, multiplyHigh };
inline constexpr BandFamily offMultiply { offMultiplyLow, offMultiplyMid, offMultiplyMidHigh,
                                          offMultiplyHigh };
inline constexpr BandFamily correlationTarget { correlationTargetLow, correlationTargetMid,
                                                correlationTargetMidHigh, correlationTargetHigh };
inline constexpr BandFamily bypass { bypassLow, bypassMid, bypassMidHigh, bypassHigh };
inline constexpr BandFamily solo { soloLow, soloMid, soloMidHigh, soloHigh };
inline constexpr BandFamily mute { muteLow, muteMid, muteMidHigh, muteHigh };
inline constexpr BandFamily limit { limitLow, limitMid, limitMidHigh, limitHigh };
inline constexpr BandFamily dryWetSpread { dryWetSpreadLow, dryWetSpreadMid, dryWetSpreadMidHigh,
                                           dryWetSpreadHigh };
inline constexpr BandFamily balance { balanceLow, balanceMid, balanceMidHigh, balanceHigh };
inline constexpr BandFamily gain { gainLow, gainMid, gainMidHigh, gainHigh };
inline constexpr BandFamily gainOn { gainOnLow, gainOnMid, gainOnMidHigh, gainOnHigh };
inline constexpr BandFamily spread { spreadLow, spreadMid, spreadMidHigh, spreadHigh };
inline constexpr BandFamily depth { depthLow, depthMid, depthMidHigh, depthHigh };
inline constexpr BandFamily mode1 { mode1Low, mode1Mid, mode1MidHigh, mode1High };
inline constexpr BandFamily mode2 { mode2Low, mode2Mid, mode2MidHigh, mode2High };
inline constexpr BandFamily mode3 { mode3Low, mode3Mid, mode3MidHigh, mode3High };
inline constexpr BandFamily modeS { modeSLow, modeSMid, modeSMidHigh, modeSHigh };
inline constexpr BandFamily modeC { modeCLow, modeCMid, modeCMidHigh, modeCHigh };

// From the lowest to the highest.
inline constexpr std::array crossover { lowMidCrossoverFreq, midHighCrossoverFreq, highCrossoverFreq };
} // namespace family
} // namespace orvanthelium
