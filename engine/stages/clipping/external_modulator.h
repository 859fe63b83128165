// EXTERNAL: gathers the signal into blocks for a clipper or limiter algorithm, and plays them out again.
#pragma once

#include "engine/stages/clipping/clipper_algorithm.h"

namespace vorlan
{
class CoreFsys;

struct ExternalSettings
{
    CoreString algorithm = {}; // FUN
    std::array<double, 16> constants = {};
    std::array<CoreString, 8> inputSources = {};  // empty is "OFF"
    std::array<CoreString, 2> outputSources = {}; // only a BUS signal is published, and only the first
    std::array<CoreString, 2> fileNames = {}, documentNames = {}; // whole paths; empty for none
    std::array<CoreString, 2> texts = {};
};

// `tick` and the process calls are for the audio thread. No two calls overlap.
class ExternalModulator
{
public:
    ExternalModulator (CoreString name, const SignalTableRef&, CoreRef<CorePool>);

    // Audio files are converted to the program's rate. What cannot be read is left empty, and the load goes
    // on. The stage passes everything until it is prepared.
    void load (ExternalSettings, const CoreRef<CoreFsys>&, int programRate);
    void unload();

    // Builds the algorithm anew, with its present inputs, and returns the latency. When that ends in a
    // CoreAnsx, the stage doesn't run.
    int prepare (int sampleRate);

    bool isLoaded() const { return entry != nullptr; }
    bool isPreparedFor (int sampleRate) const { return sampleRate == instance.sampleRate; }
    bool isRunning() const { return algorithm != nullptr; }

    // In frames; 0 while it isn't running.
    int latency() const { return isRunning() ? blockLength - 1 + algorithm->latency() : 0; }

    // Of the algorithm that was selected; empty when nothing is loaded.
    std::string_view functionName() const { return isLoaded() ? entry->key : std::string_view(); }
    const ClipperInstance& material() const { return instance; }

    // Publishes the meter, and hands changed inputs to the algorithm.
    void tick();

    // In place. The same as frame by frame, but quicker.
    void process (bridges::StereoChannels, int count);

    // The block holds new frames before the position, and the last block's results from there on.
    void processFrame (double& left, double& right)
    {
        if (! isRunning())
            return;

        block[0][position] = left;
        block[1][position] = right;
        if (++position == blockLength)
        {
            algorithm->process (block, blockLength);
            position = 0;
        }
        left = block[0][position];
        right = block[1][position];
    }

private:
    void stop();
    bool canRun() const;
    ClipperAlgorithm::Inputs readInputs() const;

    CoreString name;
    ClipperInstance instance;
    const ClipperAlgorithmEntry* entry = nullptr;

    ClipperAlgorithm::Inputs lastInputs {};
    EngineVector<Control> inputControls;
    Signal meterSignal = Signal::off;
    ChangeWatch<> lastMeter;

    std::unique_ptr<ClipperAlgorithm> algorithm;
    SampleArray blockMemory;
    bridges::StereoChannels block {};
    int blockLength = 0, position = 0;
};
} // namespace vorlan
