// All that the plug-in's bridge knows of an engine: its effect object and its reports.
#pragma once

#include "engine/panel/engine_opcode.h"
#include "engine/runtime/text/engine_string.h"

#include <cstdint>
#include <functional>
#include <memory>
#include <string_view>

namespace vorlan
{
class EngineStartRecord;

// An engine boots on threads of its own, and may report from any of them, from its construction until its
// destructor returns. No call throws: an engine that could not open reports its failure, leaves the audio
// alone, refuses programs and answers 0.
class EngineEffect
{
public:
    // Every caller passes this many channel pointers: in its four-channel mode an engine reads them all.
    static constexpr int kNumChannels = 4;

    virtual ~EngineEffect() = default;

    // The thread that starts the engine.
    virtual void setSampleRate (float sampleRate) = 0;
    virtual void setBlockSize (int blockSize) = 0;
    virtual void attach() = 0; // lets the reports through, and the boot begin
    virtual bool getBoolVariable (int variable) = 0;

    // The thread that will destroy the engine: ends the request thread's waits, and refuses what follows.
    virtual void abandonWaits() = 0;

    // The bridge's request thread; may wait. True when a load has begun: `batchExecuted` reports its end.
    virtual bool loadProgram (std::string_view name) = 0;
    virtual CoreString programName() = 0; // empty or "0" when the engine can't tell

    // The audio thread. The latency is in samples; inputs and outputs may be the same.
    virtual int getLatency() = 0;
    virtual void processReplacing (float** inputs, float** outputs, int sampleFrames) = 0;
    virtual void processDoubleReplacing (double** inputs, double** outputs, int sampleFrames) = 0;
};

// The record outlives the effect object.
using EngineFactory = std::function<std::unique_ptr<EngineEffect> (EngineStartRecord&)>;

// The engine that the product ships with.
std::unique_ptr<EngineEffect> createEngine (EngineStartRecord& record);
} // namespace vorlan
