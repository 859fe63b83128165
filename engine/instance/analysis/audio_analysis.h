// Listens to an instance's input, and suggests a program's parameter values for it.
#pragma once

#include "engine/instance/analysis/analysis_setup.h"
#include "engine/instance/analysis/linear_model.h"
#include "engine/instance/analysis/loudest_window.h"

namespace vorlan
{
// Without a sound container it is disabled for life: it hears nothing and suggests the empty text.
// `capture` is for the audio thread, the rest for any other.
class AudioAnalysis
{
public:
    // The loudest window of each observation period is the one with the most samples above the gate.
    AudioAnalysis (std::string_view containerPath, std::int32_t gateDb, std::int32_t observationMicroseconds,
                   CoreRef<CorePool> pool);

    bool isEnabled() const { return setup.has_value(); }

    // Nothing is heard before the first call. Another rate starts the listening anew.
    void setSampleRate (std::int32_t rate);

    // Skips the block while another call holds the lock.
    template <typename Sample>
    void capture (const Sample* left, const Sample* right, int frames)
    {
        if (! lock.tryAcquire())
            return;
        if (listener != nullptr)
            listener->capture (left, right, frames);
        lock.release();
    }

    // Leaves none selected for an unknown name, and before anything loud has been heard.
    void selectProgram (std::string_view name);

    // The selected program's document for the latest snapshot, or the empty text.
    CoreString result();

private:
    struct Selection
    {
        const AnalysisProgram* program = nullptr;
        CoreRef<LinearModel> model;
    };

    Selection prepare (std::string_view programName);

    const CoreRef<CorePool> pool;
    const double gate;
    const std::int32_t observationMicroseconds;
    CoreFsys container;
    const std::optional<AnalysisSetup> setup;

    CoreLock lock; // guards what follows
    std::int32_t sampleRate = 0;
    std::unique_ptr<LoudestWindow> listener;
    Selection selection;
};
} // namespace vorlan
