// A real engine on a folder, booted and ready to be driven: for the console program, tests and benchmarks.
#include "tools/engine/running_engine.h"

#include "platform/files.h"

namespace vorlan
{
namespace
{
constexpr int kBlockSize = 1024, kFramesToSettle = 32768;
}

RunningEngine::RunningEngine (std::string_view folder, std::string_view configurationName,
                              CoreEfct::Surroundings surroundings)
{
    record.engineFolder = CoreString::concat (folder, platform::folderPartOf (folder) == folder ? "" : "/");
    record.configurationName = configurationName;
    record.context = this;
    record.callback = onReport;
    record.failureCallback = onFailure;

    slave = CoreEfct::constructSlave (record, std::move (surroundings));
    if (slave->isDisabled())
        throw CoreAnsx ("the engine could not be opened");

    slave->setBlockSize (kBlockSize);
    slave->attachBridge();
    waitForBoot();
    waitUntilAtRest();
}

bool RunningEngine::onReport (void* context, std::int16_t opcode)
{
    auto& engine = *static_cast<RunningEngine*> (context);
    const std::scoped_lock held (engine.lock);
    engine.reports.push_back (EngineOpcode (opcode));
    engine.booted = engine.booted || EngineOpcode (opcode) == EngineOpcode::booted;
    engine.reported.notify_all();
    return true;
}

void RunningEngine::onFailure (void* context)
{
    auto& engine = *static_cast<RunningEngine*> (context);
    const std::scoped_lock held (engine.lock);
    engine.failed = true;
    engine.reported.notify_all();
}

void RunningEngine::waitForBoot()
{
    std::unique_lock held (lock);
    const auto patience = std::chrono::milliseconds (kPatienceMilliseconds);
    if (! reported.wait_for (held, patience, [this] { return booted || failed; }))
        throw CoreAnsx ("the boot does not end");
    if (booted)
        return;

    held.unlock();
    const auto status = core().getbs (TextId::bootStatus).trimmed();
    throw CoreAnsx (CoreString::concat (
        "the boot failed: ",
        status.isEmpty() ? "no processor could be built from the configuration" : status.view()));
}

void RunningEngine::waitUntilAtRest()
{
    for (const platform::Deadline deadline (kPatienceMilliseconds); panel().isBusy();
         platform::sleepMilliseconds (1))
        if (deadline.millisecondsLeft() == 0)
            throw CoreAnsx ("the engine does not come to rest");

    // The cycle that has ended the work may still have to report it.
    const CoreLock::Hold cycleIsOver (controller().lock());
}

bool RunningEngine::load (std::string_view name)
{
    constexpr int kFirstAddOnMenu = 1;
    const bool accepted = controller().loadProgram (name, kFirstAddOnMenu);
    waitUntilAtRest();
    return accepted;
}

void RunningEngine::setSampleRate (std::int32_t rate)
{
    if (rate == std::int32_t (slave->currentSampleRate()))
        return;

    slave->getChunk(); // leaves the edits in the program's location
    slave->setSampleRate (float (rate));
    core().setbi (IntId::updateSampleRate, rate);
    waitUntilAtRest();
    core().setbi (IntId::selectProgram, core().getbi (IntId::currentLocation));
    waitUntilAtRest();
}

void RunningEngine::settle()
{
    StereoSamples silence;
    silence.fill (std::vector<double> (kFramesToSettle));
    play (silence);
}

void RunningEngine::play (StereoSamples& samples, int blockFrames)
{
    std::vector<double> sideChain (2 * std::size_t (blockFrames));
    for (std::size_t start = 0; start < samples[0].size(); start += blockFrames)
    {
        std::ranges::fill (sideChain, 0.0);
        double* channels[] { &samples[0][start], &samples[1][start], &sideChain[0], &sideChain[blockFrames] };
        const auto frames = std::min<std::size_t> (blockFrames, samples[0].size() - start);
        slave->processDoubleReplacing (channels, channels, int (frames));
    }
}

StereoSamples RunningEngine::process (StereoSamples samples)
{
    settle();
    const int latency = std::max (slave->latency(), 0);
    for (auto& channel : samples)
        channel.resize (channel.size() + latency);

    play (samples);
    for (auto& channel : samples)
        channel.erase (channel.begin(), channel.begin() + latency);
    return samples;
}

std::vector<EngineOpcode> RunningEngine::takeReports()
{
    const std::scoped_lock held (lock);
    return std::exchange (reports, {});
}
} // namespace vorlan
