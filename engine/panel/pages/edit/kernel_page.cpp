// The kernel page: how many of a program's kernels play, in time or frequency domain, and how long they are.
#include "engine/panel/pages/edit/kernel_page.h"

#include "engine/panel/pages/common/loaded_program.h"
#include "engine/panel/pages/common/page_texts.h"
#include "engine/panel/pages/edit/edit_frame.h"
#include "engine/panel/texts/display_texts.h"
#include "engine/panel/texts/option_lists.h"
#include "engine/runtime/text/text_editing.h"

#include <algorithm>

namespace vorlan
{
namespace
{
// Kernel 0 is the clean one, and the others make the even and the odd harmonics in turn. A class is known by
// its first kernel, whose values it shows.
constexpr std::string_view kClassLabels[] { "CLEAN:", "EVEN:", "ODD:" };
// The class index is also the index of the class's first kernel and the offset of its row: EVEN is
// class 1, starts at kernel 1 and stands in row 6.
constexpr int kClean = 0, kClassCount = int (std::size (kClassLabels));
constexpr int kFirstClassRow = 5;

// An element's two sets of lengths: for time-domain and for frequency-domain convolution.
constexpr int kTimed = 0, kFreqd = 1;

constexpr int kTimedColumn = 13, kFreqdColumn = 31, kFadeColumn = 42;
constexpr int kTimedCountColumn = 8, kArrowColumn = 23, kFreqdCountColumn = 26;
constexpr int kLeftSpotColumn = 40;

// Steps by two from the class's first kernel. With a unit count of 6, CLEAN gives kernel 0, EVEN
// gives 1, 3 and 5, and ODD gives 2 and 4. With a count of 1, EVEN and ODD are empty.
std::vector<int> kernelsOf (CoreHandle& handle, int kernelClass)
{
    // The clean class ends at 1 whatever the unit count is, for the step of two would otherwise
    // take in kernels 2 and 4, which are odd ones.
    const int end = kernelClass == kClean ? 1 : handle.getbh (ShortId::unitCount);

    std::vector<int> kernels;
    for (int kernel = kernelClass; kernel < end; kernel += 2)
        kernels.push_back (kernel);
    return kernels;
}

FieldRow limitRow (CoreHandle& handle)
{
    // Keeps the count within the table: `first` below must not be asked for more options than
    // there are, and a negative count would turn into a huge one in the cast. A unit limit of 5
    // offers the first six options, if the table has as many.
    const auto offered =
        std::clamp<int> (handle.getbh (ShortId::unitLimit) + 1, 0, KernelLimitOptions.size());
    return { { "KERNELS:" },
             { kTimedColumn, 1, 8 },
             field::options (std::span (KernelLimitOptions).first (std::size_t (offered))),
             variable (ShortId::programUnitLimit) };
}

// One column of length fields, from which lengthRow makes a row for each class.
struct LengthColumn
{
    std::string_view heading;
    int column, width;
    DoubleId length, longest; // in microseconds
    // kTimed or kFreqd, used as the second index of an element's address. It stays at -1 for the
    // fade, which has no length per set.
    int lengthSet = -1;
};

// TIMED and FREQD use the same two variables and differ only in the set. The entries must outlive
// the page's fields, because the writers made by lengthRow refer to them.
constexpr LengthColumn kLengthColumns[] {
    { "TIMED:", kTimedColumn, 5, DoubleId::elementLength, DoubleId::elementLongestLength, kTimed },
    { "FREQD:", kFreqdColumn, 6, DoubleId::elementLength, DoubleId::elementLongestLength, kFreqd },
    { "FADE:", kFadeColumn, 6, DoubleId::elementFadeOut, DoubleId::elementLongestFadeOut },
};

// Makes a field that reads from the class's first kernel but writes to all kernels of the class,
// so after an entry they share one length.
FieldRow lengthRow (CoreHandle& handle, const LengthColumn& kind, int kernelClass)
{
    const auto first = element (kernelClass, kind.lengthSet);
    // `kind` is captured by reference, which holds only because lengthRow is called with entries
    // of the static table. A copy on the caller's stack would be gone by the time of the first
    // write.
    const auto writeClass = [&kind, kernelClass] (CoreHandle& engine, const VariableValue& length)
    {
        // The kernels are looked up at each write and not at set-up, so a unit count that has
        // changed since then is respected.
        for (const auto kernel : kernelsOf (engine, kernelClass))
            writeVariable (engine, kind.length, length, element (kernel, kind.lengthSet));
    };

    // The engine counts in microseconds and the field in milliseconds, so a longest length of
    // 250000 gives an upper limit of 250. That limit is the first kernel's and is read once, at
    // set-up.
    return { { kClassLabels[kernelClass] },
             { kind.column, kFirstClassRow + kernelClass, kind.width, unit_text::milliseconds, false, 1 },
             field::number (0, handle.getbd (kind.longest, first) / 1000, 1000),
             { variable (kind.length, first).read, writeClass } };
}

// A count of 3 is drawn as "(3)", a count of 0 as an empty text. Both sides are written each time,
// so that a class that has moved doesn't keep its old count.
void drawCounts (PageContext& context, int row, int timedCount, int freqdCount)
{
    const auto marker = [] (int count) { return count > 0 ? joined ({ "(", intToText (count), ")" }) : ""; };
    context.screen.writeAt (fitted (marker (timedCount), 4), kTimedCountColumn, row);
    context.screen.writeAt (fitted (marker (freqdCount), 4), kFreqdCountColumn, row);
}

// How many kernels of the class play in time domain (on the left) and in frequency domain (on the right), and
// the arrow that moves them to the other side.
void handleSides (PageContext& context, int kernelClass)
{
    auto& handle = context.handle;
    const auto row = kFirstClassRow + kernelClass;

    // In hybrid mode the clean kernel counts once on each side. No arrow is offered, so its side
    // can't be changed here.
    if (kernelClass == kClean && handle.getbb (BoolId::hybridMode))
        return drawCounts (context, row, 1, 1);

    const auto kernels = kernelsOf (handle, kernelClass);
    if (kernels.empty())
    {
        // Clears the arrow that may still stand there from when the class had kernels.
        context.screen.writeAt (" ", kArrowColumn, row);
        return drawCounts (context, row, 0, 0);
    }

    // A clean kernel that is smoothed plays twice.
    const auto isSmoothed = kernelClass == kClean && handle.getbh (ShortId::crossfadeType) >= 0;
    const auto count = isSmoothed ? 2 : int (kernels.size());
    // The first kernel's side stands for the whole class.
    const auto isTimed = handle.getbb (BoolId::unitUsesLengthSet, element (kernelClass, kTimed));
    drawCounts (context, row, isTimed ? count : 0, isTimed ? 0 : count);

    // The arrow points to where the kernels would go: ">" while they play in time domain, "<"
    // otherwise.
    if (! context.choiceSpot (kArrowColumn, row, "<", ">", isTimed))
        return;

    // The value sent is the side the kernels are on now, not the one they are to go to: a class in
    // time domain sends true.
    for (const auto kernel : kernels)
        handle.setbb (BoolId::elementSideRequest, isTimed, element (kernel, kTimed));
    // Called once, after the requests of all the kernels are in place.
    chooseAlgorithmsAgain (handle);
}

// A mode that only a reload can switch. Its spot names the mode that a press leads to.
struct ReloadedMode
{
    int column, row;
    std::string_view offLabel, onLabel;
    // The engine's flag for the mode, read in every cycle to pick the label and the value to
    // request.
    BoolId state;
    // `step` goes to the load request; the other texts are the keys and the value of the actions
    // that handleMode adds to it.
    std::string_view statusKey, status, stateKey, step;
};

constexpr ReloadedMode kReloadedModes[] {
    { kSpotColumn, 2, "SPLITH", "CLASSC", BoolId::hybridMode, "HYBRID", status_text::hybridLoading,
      "BVFORCEHYBRID", "CHANGEHYBRID" },
    { kLeftSpotColumn, 1, "MONO-L", "STEREO", BoolId::monoMode, "MONO", status_text::monoLoading,
      "BVFORCEMONO", "CHANGEMONO" },
};

// Loads the current program again with the opposite state. The flag itself isn't set here, but
// only asked for in the batch.
void handleMode (PageContext& context, const ReloadedMode& mode)
{
    const auto isOn = context.handle.getbb (mode.state);
    if (! context.toggleSpot (mode.column, mode.row, mode.offLabel, mode.onLabel, isOn))
        return;

    auto request = loadRequest (context.input.currentProgram, mode.step, page_word::kernel);
    // The status goes in front of the load's own actions, the new state behind them.
    request.actions.insert (request.actions.begin(), { mode.statusKey, mode.status });
    request.actions.push_back ({ mode.stateKey, isOn ? "0" : "1" });
    context.post (request);
}

void drawHeader (PageContext& context)
{
    drawTitle (context, "  KernelMode");
    drawInHeader (context, programRateText (context.handle), 16);
    drawInHeader (context, "PRF:" + loadText (context.handle, 0), 48);

    if (context.handle.getbb (BoolId::workerHandOff))
        context.screen.writeAt ("T", 45, 0, blinking (Font::inverse));
}
} // namespace

void KernelPage::setUp (PageContext& context)
{
    // Drops the selection of a PRM: the parameter pages take a negative number as none.
    context.shared.selectedControl = -1;

    // The limit comes first, then three rows for each length column, which makes ten fields.
    std::vector rows { limitRow (context.handle) };
    for (const auto& kind : kLengthColumns)
    {
        context.screen.writeAt (kind.heading, kind.column, kFirstClassRow - 1);
        for (int kernelClass = 0; kernelClass < kClassCount; ++kernelClass)
            rows.push_back (lengthRow (context.handle, kind, kernelClass));
    }
    fields.setUp (context, std::move (rows));
}

void KernelPage::handle (PageContext& context)
{
    drawHeader (context);
    drawProgramLine (context, context.input.currentProgram);

    context.updateValueFields();
    // Entries reach the engine before handleSides reads it for the counts and arrows.
    fields.writeChanges (context);

    for (int kernelClass = 0; kernelClass < kClassCount; ++kernelClass)
        handleSides (context, kernelClass);

    handleEconomySpot (context, kSpotColumn, 1);
    for (const auto& mode : kReloadedModes)
        handleMode (context, mode);

    handleSaveSpot (context, kLeftSpotColumn, 2, page_word::kernel);
}
} // namespace vorlan
