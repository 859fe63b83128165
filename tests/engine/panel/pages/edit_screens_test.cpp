// What the edit pages show, and that looking at them changes nothing.
#include "tests/engine/panel/pages/edit_rig.h"

namespace test
{
namespace
{
using EditScreens = EditRig;

// The tests compare whole screens with drawn ones, then look at values that no field can show
// exactly, and at last make sure that opening pages and clicking on them leaves the program and
// the setup as they were. A drawn screen begins with row 0, the title, and ends with row 13, the
// buttons, where a dot marks the open page; the rows and columns that other tests press can be
// counted off here. Apart from the awkward program of two tests, all of them show the rig's
// ordinary one.
TEST_F (EditScreens, showTheProgramAsAWhole)
{
    boot();
    open ("KERN");
    EXPECT_SCREEN (R"(
  KernelMode    RTE: 5.804 ms                   PRF:~~~ %
KERNELS:     0 Max                       MONO-L    ECONO
                                         SAVE      SPLITH

             TIMED:            FREQD:     FADE:
CLEAN:  (1)  20.0 ms   >       20.0 ms    0 ms
EVEN:   (1)  20.0 ms   >       20.0 ms    0 ms
ODD:    (1)  20.0 ms   >       20.0 ms    0 ms




  1 STUDIO    A modulator of each kind
  PROG    . KERN      MAST      MIDI      DISK
)");

    // The kernel page has no EDIT button, and open() does not know the way out of it, so the test
    // goes back by hand.
    pressOn ("PROG");
    pressOn ("EDIT");
    // The spaced name belongs to the chosen location and the one beside NAME to the loaded
    // program. They agree here because the loaded program's own location is chosen.
    EXPECT_SCREEN (R"(
  EditMode: Memory                                  EXIT

BANK:   0     S t u d i o                          OVWRTE
MEMORY: 1                                          DELETE

NAME:   Studio
CAT:    AMP / TUB /
DESC:   A modulator of each kind




  1 STUDIO    A modulator of each kind
. MEMO      PRMS      GLOB      LFOS      FUNS      More>
)");

    open ("GLOB");
    // A mix that is switched off still has a value, shown as -1.00. The rate is the engine's own
    // while RATE S is off.
    EXPECT_SCREEN (R"(
  EditMode: Global                                  EXIT
PAD IN:   0 dB                FEEDBK:     0 %
PAD OUT:  0 dB                FEEDBK SC:  ON
RATE:     5.804 ms            AHEAD:      0 ms
RATE S:   OFF                 DRY:        0 dB
SMOOTH:   OFF                 DRY SC:     OFF

    MIX1   MIX2   MIX3   MIX4   MIX5   MIX6   MIX7   MIX8
S:  ON     ON     OFF    OFF    OFF    OFF    OFF    OFF
V:  0      -0.50  -1.00  -1.00  -1.00  -1.00  -1.00  -1.00

AHEAD SC: ON

  MEMO      PRMS    . GLOB      LFOS      FUNS      More>
)");
}

TEST_F (EditScreens, showItsModulators)
{
    boot();
    open ("LFOS");
    // All four LFOs share the page, one to a row from row 4 on.
    EXPECT_SCREEN (R"(
  EditMode: LFOs                                    EXIT


    MnRate:  MxRate:  Q:  RateSc:  Shape:  Phase:  PhseSc:
1:  1.00 Hz  5.00 Hz  -1  MIX2     Sine    0 dg    OFF
2:  0 Hz     0 Hz     -1  OFF      Sine    0 dg    OFF
3:  0 Hz     0 Hz     -1  OFF      Sine    0 dg    OFF
4:  0 Hz     0 Hz     -1  OFF      Sine    0 dg    OFF





  MEMO      PRMS      GLOB    . LFOS      FUNS      More>
)");

    open ("FUNS");
    // Decibels stand only beside a number, not beside a signal: 0.12346 gives 20 log10 (1.12346 /
    // 2) = -5.0.
    EXPECT_SCREEN (R"(
  EditMode: FUNs                                    EXIT
    A:       (dB)     B:       (dB)     FUN:
1:  MIX1              0.12346  (-5.0)   a*b
2:  OFF               OFF               a
3:  OFF               OFF               a
4:  OFF               OFF               a
5:  OFF               OFF               a
6:  OFF               OFF               a
7:  OFF               OFF               a
8:  OFF               OFF               a



  MEMO      PRMS      GLOB      LFOS    . FUNS      More>
)");

    open ("DYNS");
    // Each column is one element. There is a single row for the ratio's source, whichever key the
    // type makes it use.
    EXPECT_SCREEN (R"(
  EditMode: DYNs                                    EXIT
              1:         2:
Input Sc:     EVF1       OFF
Dynmc Type:   COMP       COMP
Thold Sc:     MIX1       OFF
Ratio Sc:     MIX2       OFF
Curve:        LINEAR     LINEAR
Range:        20.0 dB    0 dB
Mkeup:        3.00 dB    0 dB




  <More     LFOS      FUNS      EVFS      ENVS    . DYNS
)");

    open ("EVFS");
    // One follower is shown at a time, and the arrows step through them. Its attack source holds
    // the number 0.5, which is no signal's name, and so reads OFF.
    EXPECT_SCREEN (R"(
  EditMode: EVFs                                    EXIT
                                                  << 1 >>
Env Type:    RMS
Att Min:      14 ms
Att Max:      50 ms
Att Sc:       OFF             Dyn Att Sc:    OFF
Rel Min:      100 ms
Rel Max:      200 ms
Rel Sc:       MIX2            Dyn Rel Sc:    OFF
I/O Bal:      0 %
Highpass:     0 Hz     O: 2   Highpass Sc:   OFF


  <More     LFOS      FUNS    . EVFS      ENVS      DYNS
)");

    open ("ENVS");
    EXPECT_SCREEN (R"(
  EditMode: ENVs                                    EXIT
ActivSc:  MIX1      DeactSc:  MIX2                << 1 >>

          Level:              Time:     Curve:
Start:    0         Attack:   10 ms     LINEAR
Attack:   1.000     Decay:    20 ms     LINEAR
Break:    0.750     Slope:    30 ms     LINEAR
Sustain:  0.500     Release:  40 ms     LINEAR
Amount:   1.000     Amount:   1.000
AmountSc: ON        AmountSc: ON



  <More     LFOS      FUNS      EVFS    . ENVS      DYNS
)");
}

TEST_F (EditScreens, showItsParameters)
{
    boot();
    open ("PRMS");
    // Both lists number the PRMs by their slots, so the hidden one is 3. RESONANCE shows MIX2,
    // which is -0.5: a quarter of the way from -1 to 1, and so 12.5 in its range of 0 to 50.
    EXPECT_SCREEN (R"(
  EditMode: PRMs                                    EXIT
    Visible:                           Invisib:    MVE UP
1:  1 DRIVE     ## 3.2500         3:     Hidden    MVE DW
2:  2 RESONANCE # 12.50k Hz       4:        <a>
                                  5:        <a>
                                  6:        <a>
                                  7:        <a>
                                  8:        <a>
                                  9:        <a>
                                  10:       <a>
                                  11:       <a>
                                  12:       <a>
                                  13:       <a>
  MEMO    . PRMS      GLOB      LFOS      FUNS      More>
)");

    // The second PRM has to be selected by hand, because open() would take the first.
    pressOn ("RESONANCE");
    pressOn ("EDIT");
    // The label's field shows eight characters of a name that has nine. In place of EXIT there is
    // PRMs, which leads back to the list and not to the program page.
    EXPECT_SCREEN (R"(
  EditMode: PARM 2                                  PRMs

Label:    Resonanc            Unit:     Hz

Assign:   MIX2                FUN:      a+b
A:        MIX2                B:        0

Pre lb:   No                  Post lb:  k
Min:      0                   Max:      50
Bar min:  0                   Bar max:  50



. PARM
)");
}

TEST_F (EditScreens, showTheNearestThingToWhatTheyCannot)
{
    useAwkwardProgram();
    boot();

    struct Case
    {
        std::string_view page;
        int row;
        std::string_view start;
    };

    // The values come from the awkward program: a quantize of 3 shows as 2, a filter order of 5 as
    // 2, a start level of -0.5 as JOIN and a curve of 12 as LINEAR. A source of 0.25 reads OFF.
    // The pad's -50 dB is shown as it is, though its knob ends at -40.
    for (const auto& c : { Case { "LFOS", 4, "1:  1.00 Hz  40.0 Hz  2   OFF" },
                           { "GLOB", 2, "PAD OUT:  -50.0 dB            FEEDBK SC:  OFF" },
                           { "EVFS", 2, "Env Type:    J Corr" },
                           { "EVFS", 10, "Highpass:     81 Hz    O: 2" },
                           { "ENVS", 4, "Start:    JOIN      Attack:   14 ms     LINEAR" } })
    {
        open (c.page);
        EXPECT_EQ (row (c.row).substr (0, c.start.size()), c.start);
    }
}

TEST_F (EditScreens, leadBackToTheProgramPage)
{
    boot();
    // Each round starts from the program page, so every page is reached through EDIT. The kernels
    // and the single PRM are left out, as they have no EXIT.
    for (const auto button : { "MEMO", "PRMS", "GLOB", "LFOS", "FUNS", "EVFS", "ENVS", "DYNS" })
    {
        open (button);
        pressOn ("EXIT");
        EXPECT_EQ (panel->page(), int (PageNumber::program)) << button;
    }
}

TEST_F (EditScreens, changeNothingWhenTheyAreOpenedAndClickedOn)
{
    // Ordinary values would hide the damage: a field that writes back what it shows changes the
    // text only where it cannot show the value.
    useAwkwardProgram();
    boot();

    const auto state = [&]
    {
        // The setup is written to its file first, so that the comparison covers the settings as
        // well as the program's text.
        core().setbv (CommandId::saveSetup);
        return text (TextId::programDocument) + folder.read ("ORVANTHELIUM.XML");
    };
    // Taken before the first page opens, because the opening alone must not change anything
    // either.
    const auto before = state();

    // Every word is clicked on, but for the hot spots.
    const auto clickAround = [&] (std::string_view button)
    {
        open (button);
        // The words are looked up in the screen as it was before the first click, whatever the
        // clicks select later.
        const auto lines = screen();
        // The first and the last row are left out: their buttons would leave the page.
        for (int y = 1; y < int (lines.size()) - 1; ++y)
            for (int x = 0; const auto cell : lines[std::size_t (y)])
            {
                // Hot spots act at once when they are pressed: on the kernel page the modes and
                // SAVE at the right and the arrows in column 23, on the others the column from 50
                // on, such as OVWRTE, MVE UP and the arrows that step.
                const auto isSpot = button == "KERN" ? (y < 3 && x >= 40) || x == 23 : y < 4 && x >= 50;
                // A word starts at a character with a blank to its left. The test for column 0
                // must come first, or the index would fall below zero.
                if (cell != ' ' && (x == 0 || lines[std::size_t (y)][std::size_t (x - 1)] == ' ') && ! isSpot)
                    panel->press (x, y);
                ++x;
            }
        // Comparing after each page lets a failure name the page that did it.
        EXPECT_EQ (state(), before) << button;
    };

    // The kernels come first, while the program page is still open, and are left by PROG; from
    // then on open() finds every way.
    clickAround ("KERN");
    pressOn ("PROG");
    for (const auto button : { "MEMO", "PRMS", "PARM", "GLOB", "LFOS", "FUNS", "EVFS", "ENVS", "DYNS" })
        clickAround (button);

    // Each load is reported as a 1. A reload of the same program could leave the text equal, so
    // the comparison above would miss it.
    EXPECT_EQ (takeReports().find ('1'), std::string::npos) << "nothing was loaded either";
}
} // namespace
} // namespace test
