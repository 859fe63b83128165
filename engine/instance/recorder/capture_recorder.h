// Records a stretch of the input once in every period, as numbered files in a folder of its own.
#pragma once

#include "engine/convolution/audio_files/multi_channel_buffer.h"
#include "engine/instance/recorder/parameter_snapshot.h"
#include "engine/runtime/threads/worker_thread.h"
#include "platform/clock.h"

namespace vorlan
{
struct CaptureSettings
{
    CoreString folder;                                    // with its trailing separator
    std::int32_t periodSeconds = -1, captureSeconds = -1; // with 0 or less, no audio is recorded
    std::int32_t sampleRate = 0;
    std::function<std::int64_t()> millisecondClock = platform::millisecondClock;
};

// The audio thread fills one buffer while the recorder's thread writes the other. Each file holds the
// seconds that followed the capture before it; the full buffer then waits for the end of its period.
//
// `append` is for the audio thread, the rest for any other.
class CaptureRecorder final : private CoreTthh
{
public:
    // The core outlives the recorder.
    CaptureRecorder (EngineVariables& core, ParameterSnapshot::Parameters parameters,
                     CaptureSettings settings);

    // A capture that is due is still written.
    ~CaptureRecorder() override;

    // What has been recorded for the next file is dropped.
    void setRate (std::int32_t sampleRate);

    void append (const AudioCall& call);

    void writeSnapshot();

    const CoreString& captureFolder() const { return folder; }

private:
    struct Take
    {
        MultiChannelBuffer samples;
        std::int32_t sampleRate = 0;
    };

    bool recordsAudio() const { return settings.periodSeconds > 0 && settings.captureSeconds > 0; }
    bool takeEndOfPeriod();

    template <typename Sample>
    void copyIn (const AudioCall& call);

    void run() override;
    void writeTake();

    const CaptureSettings settings;
    const CoreString ownId, folder;
    const CoreRef<CorePool> pool = CoreRef<CorePool>::make();
    ParameterSnapshot snapshot;

    CoreLock fillLock; // the audio thread only tries it
    Take filling;
    std::int32_t framesFilled = 0;
    std::int64_t periodStart;

    CoreLock writeLock; // the audio thread takes it to hand a buffer over; the writer gives it back
    Take writing;
    std::atomic<bool> writeIsDue { false };
    SharedEvent wake;
    int filesWritten = 0;
};
} // namespace vorlan
