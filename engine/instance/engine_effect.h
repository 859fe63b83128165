// All that the plug-in's bridge knows of an engine: its effect object and its reports.
#pragma once

#include <cstdint>
#include <functional>
#include <memory>
#include <string_view>

namespace vorlan
{
class EngineStartRecord;

// What an engine reports to the start record's callback.
enum class EngineOpcode : std::int16_t
{
    programChange,
    batchExecuted,
    booted,
    buttonSimple,
    buttonEdit,
    open,
    bootedProgram,
    processFinished
};

// An engine boots on threads of its own, and may report from any of them, from its construction until its
// destructor returns. No call throws: an engine that could not open leaves the audio alone, refuses
// programs and answers 0.
class EngineEffect
{
public:
    // In its four-channel mode an engine reads that many pointers, whatever its caller has to offer.
    static constexpr int kNumChannels = 4;

    virtual ~EngineEffect() = default;

    // The thread that starts the engine.
    virtual void setSampleRate (float sampleRate) = 0;
    virtual void setBlockSize (int blockSize) = 0;
    virtual bool getBoolVariable (int variable) = 0;

    // The bridge's request thread; may wait. True when a load has begun: `batchExecuted` reports its end.
    virtual bool loadProgram (std::string_view name) = 0;

    // The audio thread. The latency is in samples; inputs and outputs may be the same.
    virtual int getLatency() = 0;
    virtual void processReplacing (float** inputs, float** outputs, int sampleFrames) = 0;
    virtual void processDoubleReplacing (double** inputs, double** outputs, int sampleFrames) = 0;
};

// The record outlives the effect object.
using EngineFactory = std::function<std::unique_ptr<EngineEffect> (const EngineStartRecord&)>;

// The engine that the product ships with.
std::unique_ptr<EngineEffect> createEngine (const EngineStartRecord& record);
} // namespace vorlan
