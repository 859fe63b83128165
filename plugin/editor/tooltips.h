// The tooltips: what the window says about a control when the mouse rests on it, and after how long.
#pragma once

namespace orvanthelium::tooltips
{
inline constexpr int delayMilliseconds = 1600;

inline constexpr const char* mainGain =
    "A one-knob gain control with a range -12dB to +12dB. Double left click for keyboard typing, double "
    "right click for restoring default, CTRL + click for fine tuning.";

inline constexpr const char* gainMatch =
    "This button Gain-matches the input with the output. If you press it repeatedly the value can change "
    "by +/-1dB, this is because it compensates based on the last transients.";

inline constexpr const char* bandGain =
    "A one-knob gain control with range -6dB to +6dB accompanied by an on and off button. Double left "
    "click for keyboard typing, double right click for restoring default, CTRL + click for fine tuning.";

inline constexpr const char* spread =
    "Spread Section: Use this section for adding new SIDE informations to your track. 3 modes available: "
    "Mode 1 is a derivation from the Haas effect(between LEFT and RIGHT cannels). Mode 2 creates stereo "
    "from the mid signal. Mode 3 mixes combination of both previous functions. With the knob you will "
    "choose the time difference to creating stereo informations. With the Vertical slider you can control "
    "the amount of generated material in the current band. Double left click for keyboard typing, double "
    "right click for restoring default, CTRL + click for fine tuning.";

inline constexpr const char* width =
    "Width Knob: Default Value is 100 and corresponds to no change. 0 will delete any SIDE content. 200 "
    "will double your existing Side.You can switch the multiplier to 2x: the behaviour from 0 to 100 will "
    "be the same as 1x, but from 101 to 200 you will quadruple your existing side content. Double left "
    "click for keyboard typing, double right click for restoring default, CTRL + click for fine tuning.";

inline constexpr const char* depth =
    "Depth: Use this control for giving to your track a sense of depth in a stereo and mono compatible "
    "result. ";

inline constexpr const char* limiter =
    "Phase limiter Section: A limiter applied on side signal with the purpose of controlling the "
    "correlation. The analyzer will be outlined in RED if the correlation is negative in the current band. "
    "2 modes available (S or C): S is the SAFE MODE, the limiter will react in the hardest and safest way. "
    "C is the CONTINUOS MODE, the limiter will react in the smoothest way. Behaviors are not comparable, "
    "50 in safe mode is not 50 in continuous mode. The LIMIT button will engage or turn off the Phase "
    "limiter. With the knob (from 0 to 100) you can control the limiter force(somehow like a ratio). "
    "Double left click for keyboard typing, double right click for restoring default, CTRL + click for "
    "fine tuning. ";

inline constexpr const char* linearPhase =
    "The Crossover will switch to linear Phase. In nonlinear phase mode is a Linkwitz Riley 24db/Oct, this "
    "means that you will have a flat frequency response but with a phase Shift at each crossover point. "
    "This can increase the difference between RMS and Peak value. In a mastering chain it is an unwanted "
    "effect. Linear Phase is implemented for avoiding phase shift derived by the LR24 crossover splitting.";

inline constexpr const char* truePhase =
    "Great when the spread is introducing phase distortions, balance changes and unwanted behaviors from "
    "the HAAS Effect. This mode will avoid any phase or balance change, trying to move antiphase material "
    "where it can sum correctly. Also, this mode can be a flavour. Try it. Be aware that this effect can "
    "cancel any panning or autopan effect on your track.";

inline constexpr const char* bandButtons =
    "Central Section Controls: LEFT CLICK on the central grid at a given frequency will add a band, RIGHT "
    "CLICK in any point inside of the grid will remove the last band. Crossover sliders are in magenta."
    "\t\t\t\t\t\t\t\t\t\t\t\t\t\t\t\t\t\t\t"
    "X, S, M buttons : S and M buttons are solo and mute. X is the Band bypass, pressing the X will remove "
    "any Gain, Spread, Width, Depth, Limiting from the current band. ";
} // namespace orvanthelium::tooltips
