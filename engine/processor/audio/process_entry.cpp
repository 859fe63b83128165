// The audio thread's way into a processor, where NaN and infinite samples become silence.
#include "engine/processor/audio/process_entry.h"

#include "engine/processor/audio/block/external_compensation.h"
#include "engine/processor/audio/float_mode.h"
#include "engine/processor/programs/unit_set.h"
#include "engine/runtime/numbers/foreign_numbers.h"
#include "engine/runtime/numbers/levels.h"

namespace vorlan
{
namespace
{
constexpr int kChannelsWithSideChain = 4;

// NaN and infinity would stay in the meters and the feedback for good, so they are replaced by silence.
template <typename Sample>
void admit (const Sample* source, double* destination, int count)
{
    constexpr auto smallest = std::is_same_v<Sample, double> ? Sample (1e-300) : Sample (0);
    for (int i = 0; i < count; ++i)
    {
        const auto size = std::abs (source[i]);
        const bool isSound = (size > smallest) & (size <= std::numeric_limits<Sample>::max());
        destination[i] = isSound ? source[i] : Sample (0);
    }
}

template <typename Sample>
void deliver (InputPair result, int sides, const AudioCall& call, int offset, int count)
{
    for (int side = 0; side < sides; ++side)
    {
        const auto* source = result[std::size_t (side)];
        auto* output = call.output<Sample> (side) + offset;
        if (call.replace)
            std::transform (source, source + count, output, [] (double sample) { return Sample (sample); });
        else
            std::transform (source, source + count, output, output,
                            [] (double sample, Sample earlier) { return earlier + Sample (sample); });
    }
}
} // namespace

ProcessEntry::ProcessEntry (const CoreRef<CorePool>& pool, const Parts& processorParts)
    : parts (processorParts), ceiling (dbToGain (parts.settings.protectionDb)),
      bypassGain (parts.settings.gainBypass), input (pool, parts.sizes.dspBlockLength),
      sideChain (pool, parts.sizes.dspBlockLength), dry (pool, parts.sizes.dspBlockLength),
      processed (pool, parts.sizes.dspBlockLength), dryRing (pool, parts.sizes.workRingLength),
      bypass (parts.sizes.fadeOutLength, parts.sizes.fadeInLength)
{
}

void ProcessEntry::process (const AudioCall& call)
{
    const ProcessingFloatMode mode;
    run (call);
}

[[gnu::noinline]] void ProcessEntry::run (const AudioCall& call)
{
    noteCall (call);
    if (call.frames <= 0)
        return;

    // beginCall comes before wantsDry: a thread that asks for the dry route too late for this call then waits
    // until the call has ended.
    auto& gate = parts.gate;
    const auto hasLock = gate.processingLock.tryAcquire();
    gate.beginCall();
    const auto wantsDry = gate.wantsDry();
    if (gate.takeDryMark() || ! hasLock || (wantsDry && bypass.isDry()))
        bypass.dropToDry();

    const auto samplesLeftToWorker = call.doublePrecision ? runPieces<double> (call, hasLock, wantsDry)
                                                          : runPieces<float> (call, hasLock, wantsDry);
    gate.endCall (bypass.isDry());
    if (hasLock)
        gate.processingLock.release();
    pace (samplesLeftToWorker);
}

void ProcessEntry::noteCall (const AudioCall& call)
{
    if (call.tempo != 0 && std::isfinite (call.tempo))
        parts.status.tempo.store (call.tempo, std::memory_order_relaxed);
    if (parts.settings.autoHostBuffer && call.frames < parts.sizes.dspBlockLength
        && call.frames > longestShortCall)
        longestShortCall = call.frames;
}

// Returns how many samples were left to the worker, if there is one.
template <typename Sample>
int ProcessEntry::runPieces (const AudioCall& call, bool hasLock, bool wantsDry)
{
    int notRun = 0;
    for (int done = 0, count = 0; done < call.frames; done += count)
    {
        const auto programRuns = hasLock && ! (wantsDry && bypass.isDry());
        count = std::min (call.frames - done,
                          programRuns ? parts.dispatch.longestPiece() : parts.sizes.dspBlockLength);

        auto piece = takeInput<Sample> (call, done, count);
        dryRing.write (dryPosition, piece.input, count);

        if (programRuns)
        {
            piece.periods = parts.programRate.periodsFor (call.hostWord);
            notRun += count - runProgram (piece, wantsDry);
            deliver<Sample> (asInput (piece.output), 2, call, done, count);
        }
        else
        {
            parts.cpuLoad.forget();
            deliver<Sample> (readDry (count), call.channels > 1 ? 2 : 1, call, done, count);
        }
        dryPosition = dryRing.wrapped (dryPosition + count);
    }
    return notRun;
}

template <typename Sample>
Piece ProcessEntry::takeInput (const AudioCall& call, int offset, int count)
{
    const auto take = [&] (int channel, double* destination) -> const double*
    {
        admit (call.input<Sample> (channel) + offset, destination, count);
        return destination;
    };

    Piece piece;
    piece.input[0] = take (0, input.pair()[0]);
    piece.input[1] = call.channels > 1 ? take (1, input.pair()[1]) : piece.input[0];
    if (call.channels >= kChannelsWithSideChain && parts.dispatch.sideChainActive)
        piece.sideChain = { take (2, sideChain.pair()[0]), take (3, sideChain.pair()[1]) };

    piece.output = processed.pair();
    piece.count = count;
    piece.endsCall = offset + count == call.frames;
    return piece;
}

int ProcessEntry::runProgram (Piece piece, bool wantsDry)
{
    piece.fadeActive = wantsDry || ! bypass.isWet();
    const auto samplesRun = parts.dispatch.dispatchBlocks (piece);
    parts.clock.noteAudio();
    if (! parts.switches.silent)
        parts.status.processedSincePoll.store (true, std::memory_order_relaxed);

    // dryGain follows the program's gains only while the dry signal can't be heard, so that its level never
    // jumps.
    if (bypass.isWet())
        dryGain = parts.dispatch.gains().dry();

    if (wantsDry)
        bypass.fall (readDry (piece.count), piece.output, piece.count);
    else if (! bypass.isWet())
        bypass.rise (readDry (piece.count), piece.output, piece.count,
                     parts.sizes.dryDelay() + parts.compensation.externalDelay());
    return samplesRun;
}

InputPair ProcessEntry::readDry (int count)
{
    dryRing.read (dryPosition - parts.sizes.dryDelay(), dry.pair(), count);

    const auto gain = dryGain * bypassGain;
    for (auto* side : dry.pair())
        for (int i = 0; i < count; ++i)
            side[i] = limited (side[i] * gain, ceiling);
    return asInput (dry.pair());
}

// Stays in the call for as long as the worker will need, so that the host sees the true load.
void ProcessEntry::pace (int samples) const
{
    if (samples <= 0 || ! parts.units.workerHandOff || parts.switches.pacingOff)
        return;

    if (const auto milliseconds = parts.cpuLoad.block.secondsPerSample() * 1000 * samples; milliseconds >= 1)
        platform::sleepMilliseconds (saturatedInteger (milliseconds));
}
} // namespace vorlan
