// An engine for tests: it notes what it is asked, and reports when the test says so.
#pragma once

#include "engine/instance/bridge/start_record.h"

#include <array>
#include <atomic>
#include <chrono>
#include <condition_variable>
#include <mutex>
#include <string>
#include <vector>

namespace test
{
// Outlives the effect objects that its factory makes.
class RecordingEngine
{
public:
    using Lines = std::vector<std::string>;

    enum class Loads
    {
        refused,
        refusedAsPlaying,
        endAtOnce,
        endWithTheNextAudio,
        endWhenTold
    };

    vorlan::EngineFactory factory()
    {
        return [this] (const auto& startRecord) { return std::make_unique<Effect> (*this, startRecord); };
    }

    void report (vorlan::EngineOpcode opcode) const { record->report (opcode); }
    void reportFailure() const { record->reportFailure(); }

    // Everything but program requests, questions and audio.
    Lines calls() { return waitFor (callLines, 0); }

    // All programs requested so far, once there are at least that many.
    Lines programs (std::size_t count) { return waitFor (programLines, count); }

    bool bootsDuringCreation = true;
    std::atomic<Loads> loads { Loads::endAtOnce };

    // The first channel comes out multiplied by the gain and late by the latency; the others come out as
    // rubbish. `nextLatency` takes over with the next pass.
    double gain = 1;
    int latency = 0, nextLatency = -1;

    std::array<bool, vorlan::EngineEffect::kNumChannels> channelHadSound {};

private:
    class Effect final : public vorlan::EngineEffect
    {
    public:
        Effect (RecordingEngine& engine, const vorlan::EngineStartRecord& startRecord) : owner (engine)
        {
            owner.record = &startRecord;
            note (std::string ("open ") + startRecord.engineFolder.text()
                  + startRecord.configurationName.text());
            if (owner.bootsDuringCreation)
                owner.report (vorlan::EngineOpcode::booted);
        }

        ~Effect() override { note ("close"); }

        void setSampleRate (float rate) override { note ("rate " + std::to_string (int (rate))); }
        void setBlockSize (int size) override { note ("block size " + std::to_string (size)); }
        void attach() override { note ("attach"); }
        void abandonWaits() override { note ("abandon waits"); }
        vorlan::CoreString programName() override { return playing; }
        bool getBoolVariable (int variable) override { return variable % 2 == 1; }
        int getLatency() override { return owner.latency; }

        bool loadProgram (std::string_view name) override
        {
            const Loads loads = owner.loads;
            if (loads != Loads::refused)
                playing = vorlan::CoreString (name);
            if (loads == Loads::endAtOnce)
                owner.report (vorlan::EngineOpcode::batchExecuted);
            owner.append (owner.programLines, std::string (name));
            endsWithAudio = loads == Loads::endWithTheNextAudio;
            return loads >= Loads::endAtOnce;
        }

        void processReplacing (float** inputs, float** outputs, int sampleFrames) override
        {
            process (inputs, outputs, sampleFrames);
        }

        void processDoubleReplacing (double** inputs, double** outputs, int sampleFrames) override
        {
            process (inputs, outputs, sampleFrames);
        }

    private:
        void note (std::string line) { owner.append (owner.callLines, std::move (line)); }

        template <typename Sample>
        void process (Sample** inputs, Sample** outputs, int sampleFrames)
        {
            if (endsWithAudio.exchange (false))
                owner.report (vorlan::EngineOpcode::batchExecuted);
            if (owner.nextLatency >= 0)
                owner.latency = owner.nextLatency;

            for (int i = 0; i < sampleFrames; ++i, ++position)
            {
                for (std::size_t channel = 0; channel < kNumChannels; ++channel)
                    owner.channelHadSound[channel] |= inputs[channel][i] != 0;

                history[position % history.size()] = inputs[0][i] * owner.gain;
                outputs[0][i] = Sample (history[(position - std::size_t (owner.latency)) % history.size()]);
                outputs[1][i] = outputs[2][i] = outputs[3][i] = 7;
            }
        }

        RecordingEngine& owner;
        vorlan::CoreString playing { "Init" };
        std::atomic<bool> endsWithAudio { false };
        std::array<double, 4096> history {};
        std::size_t position = 0;
    };

    void append (Lines& lines, std::string line)
    {
        const std::scoped_lock held (lock);
        lines.push_back (std::move (line));
        appended.notify_all();
    }

    Lines waitFor (const Lines& lines, std::size_t count)
    {
        std::unique_lock held (lock);
        appended.wait_for (held, std::chrono::seconds (60), [&] { return lines.size() >= count; });
        return lines;
    }

    const vorlan::EngineStartRecord* record = nullptr;
    std::mutex lock;
    std::condition_variable appended;
    Lines callLines, programLines;
};
} // namespace test
