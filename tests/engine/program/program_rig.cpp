// A program with its files in memory, and a short notation for its documents.
#include "tests/engine/program/program_rig.h"

#include "engine/convolution/audio_files/wave_image.h"
#include "engine/program/times.h"
#include "platform/number_text.h"

namespace test
{
using namespace vorlan;

std::string programText (std::string_view notation)
{
    const auto takeUpTo = [&] (std::string_view ends)
    {
        const auto taken = notation.substr (0, notation.find_first_of (ends));
        notation.remove_prefix (taken.size());
        return std::string (taken);
    };
    const auto takeIf = [&] (char mark)
    { return notation.starts_with (mark) && (notation.remove_prefix (1), true); };

    std::string text = "<PROGRAM>";
    std::vector<std::string> openSections;
    while (! notation.empty())
    {
        if (takeIf (' ') || takeIf ('\n'))
            continue;

        if (takeIf ('}'))
        {
            text += "</" + openSections.back() + ">";
            openSections.pop_back();
            continue;
        }

        const auto key = takeUpTo ("={");
        text += "<" + key + ">";
        if (takeIf ('{'))
            openSections.push_back (key);
        else if (takeIf ('='))
        {
            text += takeUpTo (takeIf ('\'') ? "'" : " \n}") + "</" + key + ">";
            takeIf ('\'');
        }
    }
    return text + "</PROGRAM>";
}

std::string leafElement (std::string_view name, std::string_view common,
                         const std::vector<std::string>& files, std::string_view ownKeys)
{
    auto text = std::string (name)
                    .append ("{ ")
                    .append (ownKeys)
                    .append (" ELEMENT{ VECTOR{ COMMON{ ")
                    .append (common)
                    .append (" }");
    for (int weight = 0; const auto& file : files)
        text += " ELEMENT{ WEIGHT=" + std::to_string (weight++) + " FILENAME=" + file + " }";
    return text + " }}} ";
}

std::string timeOf (int samples)
{
    return platform::formatDouble ("%.0f", std::ceil (samplesToTime (samples, 44100)));
}

const std::string exampleProgram = R"(
    NAME=Example MIX1=-0.5
    H1{ ELEMENT{ VECTOR{
        COMMON{ SOURCE=MIX1 OFFSET=50 LENGTH=190 FADEOUT=70 }
        ELEMENT{ WEIGHT=0 FILENAME=soft.wav }
        ELEMENT{ WEIGHT=10 FILEPATH=More/ FILENAME=hard.wav } }}}
    H2{ ELEMENT{ VECTOR{ COMMON{ GAINPADFACTOR=-20 } ELEMENT{ FILENAME=unit.wav } }}}
)";

const std::string everySectionProgram = R"(
    NAME='All of it' CATEGORY=Test VENDOR=Us UNKNOWN=kept MIX1=0.25 MIX2=-1 MIX3=0 GAININ=-6.0206 GAINPADOUT=3
    SMOOTH=1 KERNELPROGRAMRATE=9000 LOOKAHEAD=1000 FEEDBACKFACTOR=35 GAINDRYSOURCE=MIX1 FUNSEXTENSION=4
    GAINPADINTRIMSOURCE=DNM1 GAINPADOUTTRIMLEFTSOURCE=EVF1 GAINPADTRIMRAISESTEP=2 SYNCINITBEGIN=1 SYNCINITEND=3
    AUX{ AUX2=LFO1 }
    LFO1{ MINRATE=1 MAXRATE=5 SHAPE=Sine PHASEFACTOR=45 }
    LFO2{ MINRATE=2 MAXRATE=8 SOURCE=0 SHAPE=Triang PHASEFACTOR=90 PHASESOURCE=0 RATEQUANTIZE=0.5 }
    FUN1{ A=LFO1 B=0.25 FUN=a*b } FUN14{ A=LFO2 B=MIX1 FUN=a+b DISABLEBOUNDS=1 }
    EVF1{ EXP=0 MINATTACK=2267.57 MAXATTACK=5000 ATTACKSOURCE=MIX1 MINRELEASE=10000 MAXRELEASE=10000 ENABLEEATERT=1
          FILTERSOURCE=ON FILTERFREQUENCY=80 FILTERORDER=2 ADJUST=-3 BUSBALANCESOURCE=BUS3 STEREOBALANCE=0.25 }
    EVF2{ EXP=33 ORDER=3 OVERSHOOT=1.5 SMOOTH=0.1 MINATTACK=1000 MAXATTACK=1000 MINRELEASE=3000 MAXRELEASE=3000
          SIDECHAIN=1 MINCHARGERELEASE=700 OUTPUTBALANCE=0.5 INPUTADJUST=2 }
    EVF3{ EXP=1 SOURCE=LFO1 DATTACKSOURCE=RAWFUN1 MINRELEASE=20000 MAXRELEASE=20000 }
    ENV1{ CONTROL{ ACTIVSOURCE=LFO1 DEACTIVSOURCE=LFO2 } LEVEL{ ATTACK=1 BREAK=0.5 SUSTAIN=0.25 }
          TIME{ ATTACK=22676 DECAY=11338 SLOPE=11338 RELEASE=30000 COMMON{ MODFACTOR=2 } } CURVE{ DECAY=3 } }
    DNM1{ THRESHOLDSOURCE=-0.9 INPUTSOURCE=EVF1 RATIOCOMSOURCE=-0.5 RATIOCURVE=2 RANGELIMIT=24 }
    DNM2{ THRESHOLDSOURCE=-0.9 INPUTSOURCE=EVF2 RATIOEXPSOURCE=0.5 RANGELIMIT=12 GAINPADFACTOR=-1 }
    DISPLAY{ PRM1{ A=MIX1 LABEL=Drive PRELABEL=1 UNIT=dB MINVALUE=-12 MAXVALUE=12 } TESKIIPRM2{ A=MIX2 LABEL=Tone VISIBLE=0 } }
    RAW1{ NAME=times TARGET=BUS1 FUN=first(c) ELEMENT{ VECTOR{ COMMON{ SOURCE=MIX1 LIQUIDFACTOR=50 }
          ELEMENT{ WEIGHT=-20 FILENAME=low.csv } ELEMENT{ WEIGHT=0 FILENAME=high.csv } }}}
    RAW2{ ELEMENT{ VECTOR{ ELEMENT{ FILENAME=high.csv } ELEMENT{ FILENAME=soft.wav } }}}
    RAWFUN1{ C=times FUN=RSINGLE } RAWFUN2{ A=LFO1 B=0 C=RAW2 FUN=RMULTI }
    CON1{ SYNC=3 A=LFO1 } CON2{ SYNC=3 TARGET=BUS4 }
    TMS1{ A=MIX2 TARGET=2 BMIN=1 BMID=1.5 BMAX=2 }
    CLIPPER{ FUN=sampled RAW1=1 } INPUTCLIPPER{ THRESHOLD=0 RANGE=0.5 FUN=tanh CEILING=-1 }
    BLENDER2{ A=LFO1 B=0 FUN=spread } INPUTBLENDER1{ FUN='ms encoding' } BLENDERASFIRST=1
    DELAYER{ DELAY=5000 FUN1{ A=LFO1 B=4000 FUN=lfo } }
    EXTERNAL1{ FUN=basicclipperfir CONST1=1 CONST2=2 CONST4=1000 CONSTSTRING1=tanhmys FILENAME1=soft.wav }
    H1{ ELEMENT{ VECTOR{
        COMMON{ SOURCE=LFO1 OFFSET=50 FADEIN=50 SYNC=1 LIQUIDFACTOR=30 BUSSOURCE=BUS2 OT1{ LENGTH=190 FADEOUT=70 } OT2{ LENGTH=400 } }
        ELEMENT{ WEIGHT=0 VECTOR{ COMMON{ SOURCE=ENV1 GAINLIMITER=1 SYNC=2 VECTORPROGRAMRATE=6000 }
            ELEMENT{ FILENAME=soft.wav } ELEMENT{ WEIGHT=1 FILEPATH=More\ FILENAME=hard.wav } }}
        ELEMENT{ WEIGHT=1 BUSWEIGHT=1 VECTOR{ COMMON{ PANFACTOR=45 PANSOURCE=LFO2 } ELEMENT{ FILENAME=unit.wav } }} }}}
    H2{ ELEMENT{ VECTOR{ COMMON{ GAINSOURCE=DNM1 } ELEMENT{ FILENAME=soft.wav } }}}
    H4{ SYNCBEGIN=1 SYNCEND=2 ELEMENT{ VECTOR{ ELEMENT{ FILENAME=unit.wav } }}}
)";

ProgramRig::ProgramRig (const ProgramSettings& settings, CoreRef<SyncBusBank> sharedBank)
    : files (CoreFsys::constructBare (pool)),
      bank (sharedBank.isSet() ? sharedBank : CoreRef<SyncBusBank>::make (pool)),
      program (pool, files, bank, settings)
{
}

void ProgramRig::addWave (std::string_view name, const Samples& left, int rate, const Samples& right) const
{
    WaveImage image (pool, right.empty() ? 1 : 2, rate, int (left.size()), true);
    image.writeFrames (int (left.size()), left.data(), right.data());
    files->setItemData (name, std::string (image.header()).append (image.data()));
}

void ProgramRig::addExampleFiles() const
{
    addWave ("soft.wav", { 0, 0, 1, 0.5, 0.5, 0.5, 0.5, 0.5, 0.5, 0.5 });
    addWave ("More/hard.wav", { 0, 0, 0.5, -0.5, -0.5, -0.5, -0.5, -0.5, -0.5, -0.5 });
    addWave ("unit.wav", { 1 });
    files->setItemData ("low.csv", "0.2;");
    files->setItemData ("high.csv", "0.6;0.1;0.3;");
}

bool ProgramRig::loadText (std::string_view text, LoadOptions options)
{
    const auto* documentRoot = document.parse (text);
    return documentRoot != nullptr && program.load (*documentRoot, options);
}

std::string ProgramRig::save (const SaveOptions& options)
{
    program.saveTo (document, options);
    return document.toText (true, false).text();
}

Samples ProgramRig::kernel (int element, int side) const
{
    const auto* samples = program.element (element).kernels (root (element).currentSet)[std::size_t (side)];
    return { samples, samples + root (element).currentLength };
}

Samples ProgramRig::play (const Samples& input, int algorithm)
{
    Samples left (input.size()), right (input.size()), chainLeft (input.size()), chainRight (input.size());
    const auto unitBuffer = CoreRef<UnitBuffer>::make (pool);

    for (int index = 0; index <= program.lastElement(); ++index)
    {
        const auto& element = program.element (index);
        if (index >= program.elementCount() && ! element.active)
            continue;

        auto sizes = element.unitSizes();
        sizes.dspBlockLength = sizes.block = 128;
        ConvolutionPlayer player (pool, "unit", bank, unitBuffer);
        player.selectAlgorithm (element.active ? algorithm : AlgorithmTable::kNotLoaded, sizes);
        player.prepare();
        program.selectElementVariant (index, player.usesSecondLengthSet());

        player.node = element.node;
        player.programLatency = program.latency();
        player.reinitAlgorithm();

        const UnitCall call { { input.data(), input.data() },
                              { left.data(), right.data() },
                              element.kernels(),
                              int (input.size()) };
        if (index == program.lastElement())
            player.processBlock (call, OutputMode::add);
        else
            player.processChainStep (index == 0, call, { chainLeft.data(), chainRight.data() });
    }
    return left;
}
} // namespace test
