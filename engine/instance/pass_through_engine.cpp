// The least engine that a bridge can drive: it boots, accepts every program and leaves the audio as it is.
#include "engine/instance/start_record.h"

#include <algorithm>
#include <condition_variable>
#include <deque>
#include <mutex>
#include <optional>
#include <thread>

namespace vorlan
{
namespace
{
class PassThroughEngine final : public EngineEffect
{
public:
    explicit PassThroughEngine (const EngineStartRecord& startRecord) : record (startRecord) {}

    ~PassThroughEngine() override
    {
        post (std::nullopt);
        reporter.join();
    }

    void setSampleRate (float) override {}
    void setBlockSize (int) override {}
    bool getBoolVariable (int) override { return false; }
    int getLatency() override { return 0; }

    bool loadProgram (std::string_view) override
    {
        post (EngineOpcode::batchExecuted);
        return true;
    }

    void processReplacing (float** inputs, float** outputs, int sampleFrames) override
    {
        pass (inputs, outputs, sampleFrames);
    }

    void processDoubleReplacing (double** inputs, double** outputs, int sampleFrames) override
    {
        pass (inputs, outputs, sampleFrames);
    }

private:
    using Report = std::optional<EngineOpcode>; // nothing ends the reporter

    template <typename Sample>
    static void pass (Sample** inputs, Sample** outputs, int sampleFrames)
    {
        for (const int channel : { 0, 1 })
            if (inputs[channel] != outputs[channel])
                std::copy_n (inputs[channel], sampleFrames, outputs[channel]);
    }

    void post (Report report)
    {
        const std::scoped_lock held (lock);
        reports.push_back (report);
        posted.notify_one();
    }

    Report nextReport()
    {
        std::unique_lock held (lock);
        posted.wait (held, [this] { return ! reports.empty(); });
        const auto report = reports.front();
        reports.pop_front();
        return report;
    }

    void sendReports()
    {
        while (const auto report = nextReport())
            record.report (*report);
    }

    const EngineStartRecord& record;
    std::mutex lock;
    std::condition_variable posted;
    std::deque<Report> reports { EngineOpcode::booted };
    std::thread reporter { [this] { sendReports(); } };
};
} // namespace

std::unique_ptr<EngineEffect> createEngine (const EngineStartRecord& record)
{
    return std::make_unique<PassThroughEngine> (record);
}
} // namespace vorlan
