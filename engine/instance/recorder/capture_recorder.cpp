// Records a stretch of the input once in every period, as numbered files in a folder of its own.
#include "engine/instance/recorder/capture_recorder.h"

#include "engine/convolution/audio_files/wave_image.h"
#include "engine/documents/keywords/constant_texts.h"
#include "engine/runtime/files/folders.h"
#include "engine/runtime/files/paths.h"
#include "engine/runtime/log/engine_log.h"
#include "engine/runtime/numbers/day_numbers.h"
#include "engine/runtime/numbers/random_numbers.h"
#include "engine/runtime/text/text_editing.h"
#include "engine/storage/file_system.h"

namespace vorlan
{
namespace
{
constexpr int kChannels = 2;

// The day, the clock, "_", the process, the thread and a random number.
CoreString makeInstanceId (std::uint32_t milliseconds)
{
    constexpr int kDayDigits = 6, kClockDigits = 10, kRandomNumbers = 16384;

    return padLeft (intToText (std::int32_t (todayAsDayNumber())), kDayDigits, '0')
        .append (padLeft (std::to_string (milliseconds), kClockDigits, '0'))
        .append ("_")
        .append (intToText (platform::processId()))
        .append (std::to_string (platform::currentThreadId()))
        .append (intToText (RandomGenerator (milliseconds).next() % kRandomNumbers));
}

bool saveAsContainer (const CoreRef<CorePool>& pool, const WaveImage& image, std::string_view path)
{
    CoreFsys container (pool);
    return container.setItemData (texts::wavExtension, EngineBytes (image.header()).append (image.data()))
           && container.save (path);
}
} // namespace

CaptureRecorder::CaptureRecorder (EngineVariables& core, ParameterSnapshot::Parameters parameters,
                                  CaptureSettings given)
    : settings (std::move (given)), ownId (makeInstanceId (std::uint32_t (settings.millisecondClock()))),
      folder (forwardSlashes (CoreString::concat (settings.folder, ownId)).append (texts::slash)),
      snapshot (core, std::move (parameters), ownId), periodStart (settings.millisecondClock())
{
    createDirectoryPath (folder);
    setRate (settings.sampleRate);
    if (recordsAudio())
        start();
}

CaptureRecorder::~CaptureRecorder()
{
    requestStop();
    wake.signal();
    stopAndJoin();
}

void CaptureRecorder::setRate (std::int32_t sampleRate)
{
    if (! recordsAudio())
        return;

    // The pool throws for a length that had to be clamped.
    const auto frames = std::int32_t (std::clamp<std::int64_t> (
        std::int64_t (sampleRate) * settings.captureSeconds, 0, std::numeric_limits<std::int32_t>::max()));
    Take first { { pool, frames, kChannels }, sampleRate },
        second { { pool, frames, kChannels }, sampleRate };

    const CoreLock::Hold notWriting (writeLock), notFilling (fillLock);
    std::swap (filling, first);
    std::swap (writing, second);
    framesFilled = 0;
}

void CaptureRecorder::append (const AudioCall& call)
{
    if (! isRunning() || ! fillLock.tryAcquire())
        return;

    call.doublePrecision ? copyIn<double> (call) : copyIn<float> (call);

    const bool isFull = framesFilled > 0 && framesFilled == filling.samples.frameCount();
    if (takeEndOfPeriod() && isFull && writeLock.tryAcquire())
    {
        std::swap (filling, writing);
        framesFilled = 0;
        writeIsDue = true;
        wake.signal();
    }
    fillLock.release();
}

template <typename Sample>
void CaptureRecorder::copyIn (const AudioCall& call)
{
    const int frames = std::min (call.frames, filling.samples.frameCount() - framesFilled);
    if (frames <= 0)
        return;

    for (int channel = 0; channel < kChannels; ++channel)
        std::copy_n (call.input<Sample> (call.channels > 1 ? channel : 0), frames,
                     filling.samples.channel (channel).begin() + framesFilled);
    framesFilled += frames;
}

bool CaptureRecorder::takeEndOfPeriod()
{
    const auto period = std::int64_t (settings.periodSeconds) * 1000;
    const auto elapsed = settings.millisecondClock() - periodStart;
    if (elapsed <= period)
        return false;

    periodStart += (elapsed - 1) / period * period;
    return true;
}

void CaptureRecorder::run()
{
    for (bool isLastRound = false; ! isLastRound;)
    {
        wake.wait();
        wake.reset();
        isLastRound = isStopRequested();

        if (writeIsDue.exchange (false))
        {
            writeTake();
            writeLock.release();
        }
    }
}

void CaptureRecorder::writeTake()
{
    try
    {
        const auto frames = writing.samples.frameCount();
        WaveImage image (pool, kChannels, writing.sampleRate, frames);
        image.writeFrames (frames, writing.samples.channel (0).data(), writing.samples.channel (1).data());

        const auto path =
            CoreString::concat (folder, intToText (++filesWritten)).append (texts::captureExtension);
        if (! saveAsContainer (pool, image, path))
            engineLogError ({ "The capture could not be saved as ", path }, 1);
        writeSnapshot();
    }
    catch (const std::exception& failure)
    {
        engineLogError ({ "The capture failed: ", failure.what() }, 1);
    }
}

void CaptureRecorder::writeSnapshot()
{
    snapshot.write (CoreString::concat (folder, texts::captureParameter).append (texts::xmlExtension));
}
} // namespace vorlan
