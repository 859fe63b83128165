// The engine's master settings.
#include "engine/panel/pages/settings/master_page.h"

#include "engine/documents/keywords/constant_texts.h"
#include "engine/panel/pages/common/engine_lists.h"
#include "engine/panel/pages/common/page_texts.h"
#include "engine/panel/texts/display_texts.h"
#include "engine/panel/texts/option_lists.h"
#include "engine/runtime/files/paths.h"

#include <bit>

namespace vorlan
{
namespace
{
constexpr int kRightLabels = 30, kLeft = 13, kRight = 43;
constexpr int kTimedRow = 5, kFreqdRow = 6;
constexpr double kMillisecond = 1e3, kSecond = 1e6; // the engine's times are microseconds

void drawWarning (PageContext& context, int row, bool isShown)
{
    context.screen.writeAt (isShown ? "!" : " ", 11, row, blinking (Font::normal, isShown));
}

// Reads the variable as usual, but writes it through a function of the page's.
template <typename Write>
FieldVariable shortWrittenBy (ShortId id, Write write)
{
    return { variable (id).read, [write] (CoreHandle& handle, const VariableValue& value)
             { write (handle, std::int16_t (numberOf (value))); } };
}

FieldVariable pageSet (PageContext& context, bool isFull)
{
    return { variable (BoolId::fullPageSet).read,
             [&context, isFull] (CoreHandle& handle, const VariableValue& value)
             {
                 if (const auto wantsFull = numberOf (value) != 0; wantsFull != isFull)
                 {
                     handle.setbb (BoolId::fullPageSet, wantsFull);
                     context.leave (wantsFull ? page_word::master : page_word::simpleMaster);
                 }
             } };
}

FieldVariable meterType()
{
    return shortWrittenBy (ShortId::meterType,
                           [] (CoreHandle& handle, std::int16_t type) { handle.setMeterTypeAll (type); });
}

// Every write sets the units up again, and a drag reports changes even while the option stays the same. So
// only a new algorithm is written.
FieldVariable timedAlgorithm()
{
    return shortWrittenBy (ShortId::optimisationLevel,
                           [] (CoreHandle& handle, std::int16_t algorithm)
                           {
                               if (algorithm != handle.getbh (ShortId::optimisationLevel))
                                   handle.setbh (ShortId::optimisationLevel, algorithm);
                           });
}

FieldVariable freqdAlgorithm (PageContext& context)
{
    return shortWrittenBy (ShortId::defaultAlgorithm,
                           [&context] (CoreHandle& handle, std::int16_t algorithm)
                           {
                               handle.setbh (ShortId::defaultAlgorithm, algorithm);
                               drawWarning (context, kFreqdRow,
                                            ! handle.getbb (BoolId::algorithmUsable, element (algorithm)));
                           });
}

FieldVariable loaderPriority (PageContext& context)
{
    return shortWrittenBy (ShortId::loaderPriority,
                           [&context] (CoreHandle& handle, std::int16_t option)
                           {
                               handle.setbh (ShortId::loaderPriority, option);
                               context.shared.batchPriority = optionIndexToMode (option);
                           });
}

// A size between two options shows as the lower, and one beyond them all as the first.
FieldContent dspBufferSizes()
{
    auto content = field::listedNumbers (DspBufferOptions);
    content.show = [] (ValueField& field, const VariableValue& value)
    {
        constexpr double smallest = 128;
        const auto option =
            int (std::bit_width (std::uint32_t (std::max (numberOf (value), 0.0) / smallest))) - 1;
        field.setOptions (DspBufferOptions, option < int (DspBufferOptions.size()) ? option : 0);
    };
    return content;
}

// The skin is the core's, whichever processor is shown.
FieldRow skinRow (CoreHandle& handle)
{
    const auto path = handle.coreVariables().getbs (TextId::skinPath);
    const auto files = listFiles (handle, fileFolder (path), joined ({ "*", texts::setupExtension }));

    return { { "*SKIN:", kRightLabels },
             { kRight, 12, 15 },
             field::names (files, files),
             { [path] (CoreHandle&) { return fileName (path); },
               [] (CoreHandle& sameHandle, const VariableValue& name)
               { sameHandle.coreVariables().setbs (TextId::skinPath, textOf (name)); } } };
}

// clang-format off
std::vector<FieldRow> simpleRows (PageContext& context)
{
    using namespace field;
    return {
        { { "MODE:" },   { kLeft, 3, 16 }, options (PanelModeOptions),          pageSet (context, false) },
        { { "METERS:" }, { kLeft, 4, 16 }, options (MeterTypeOptions),          meterType() },
        { { "COLOUR:" }, { kLeft, 5, 16 }, options (context.skin.fontSetNames), variable (ShortId::fontColour) },
    };
}

std::vector<FieldRow> fullRows (PageContext& context)
{
    using namespace field;
    const auto left = [] (std::string_view label) { return FieldLabel { label }; };
    const auto right = [] (std::string_view label) { return FieldLabel { label, kRightLabels }; };
    const auto ms = unit_text::milliseconds;

    const auto longestFreqd = context.handle.getbd (DoubleId::dspBufferTime) / kSecond;
    const auto kernelCounts = Options (KernelCountOptions).first (
        std::size_t (std::clamp (context.settings.maxUnits, 0, int (KernelCountOptions.size()))));

    std::vector<FieldRow> rows {
        { left ("MODE:"),        { kLeft, 3, 16 },
          options (PanelModeOptions),               pageSet (context, true) },
        { right ("METERS:"),     { kRight, 3, 15 },
          options (MeterTypeOptions),               meterType() },
        { left ("COLOUR:"),      { kLeft, 4, 16 },
          options (context.skin.fontSetNames),      variable (ShortId::fontColour) },
        { right ("QUALITY:"),    { kRight, 4, 9, unit_text::times },
          options (QualityOptions, 1),              variable (ShortId::exportAudioQuality) },
        { left ("OPT TIMED:"),   { kLeft, kTimedRow, 16 },
          options (ConvolutionAlgorithmOptions, 1), timedAlgorithm() },
        { right ("*L TIMED:"),   { kRight, kTimedRow, 12, ms, false, 1 },
          number (6, 30, kMillisecond),             variable (LongId::lengthLimit, element (0)) },
        { left ("OPT FREQD:"),   { kLeft, kFreqdRow, 16 },
          options (ConvolutionAlgorithmOptions, 1), freqdAlgorithm (context) },
        { right ("*L FREQD:"),   { kRight, kFreqdRow, 13, unit_text::seconds, false, 3 },
          number (0.006, longestFreqd, kSecond),    variable (LongId::lengthLimit, element (1)) },
        { left ("PROG RATE:"),   { kLeft, 7, 13, ms, false, 1 },
          number (1, 40, kMillisecond),             variable (LongId::configuredProgramRate) },
        { right ("*GUI RATE:"),  { kRight, 7, 12, ms, false, 1 },
          number (5, 150, kMillisecond),            variable (LongId::guiRate) },
        { left ("*OFFSET:"),     { kLeft, 8, 13, ms, false, 1 },
          number (0.5, 2, kMillisecond),            variable (LongId::forceOffset) },
        { right ("*AHEAD:"),     { kRight, 8, 12, ms, false, 1 },
          number (0, 6, kMillisecond),              variable (DoubleId::lookAhead) },
        { left ("KERNELS:"),     { kLeft, 9, 16 },
          options (kernelCounts, 1),                variable (ShortId::unitLimit) },
        { right ("RATE CNV:"),   { kRight, 9, 12, ms, false, 2 },
          number (0, 9000, kMillisecond),           variable (LongId::rateConversion) },
        { left ("*SCAN BOOT:"),  { kLeft, 10, 16 },
          options (ScanBootOptions),                variable (BoolId::scanBoot) },
        { right ("*BOOT:"),      { kRight, 10, 15 },
          options (BootSpeedOptions),               variable (BoolId::fastBoot) },
        { left ("GHOST MODE:"),  { kLeft, 11, 16 },
          options (NoYesOptions),                   variable (BoolId::noDrop) },
        { right ("*DSPBUFFER:"), { kRight, 11, 15 },
          dspBufferSizes(),                         variable (LongId::configuredDspBlockLength) },
        { left ("LOADER PR:"),   { kLeft, 12, 16 },
          options (LoaderPriorityOptions),          loaderPriority (context) },
    };

    if (! context.settings.hidesSkinField)
        rows.push_back (skinRow (context.handle));
    return rows;
}
// clang-format on
} // namespace

void MasterPage::setUp (PageContext& context)
{
    context.screen.writeAt ("VERSION:", 0, 1);
    context.screen.writeAt (
        joined ({ context.handle.getbs (TextId::engineVersion), " ", texts::loaderBanner }), kLeft, 1);
    table.setUp (context, isFull ? fullRows (context) : simpleRows (context));
}

void MasterPage::handle (PageContext& context)
{
    drawTitle (context, "  MasterMode");
    drawInHeader (context, sampleRateText (context.handle), 48);

    context.updateValueFields();
    table.writeChanges (context);

    if (context.hotSpot (50, 1, "  SAVE  "))
        context.saveSetup();

    if (! isFull)
        return;

    drawInHeader (context, programRateText (context.handle), 16);
    drawWarning (context, kTimedRow, context.handle.getbb (BoolId::unitCondition));

    if (context.hotSpot (40, 1, "  ABOUT "))
        context.leave (page_word::about);
    if (context.hotSpot (55, 2, " T "))
        context.leave (page_word::test);
}
} // namespace vorlan
