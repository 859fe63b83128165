// EXTERNAL: gathers the signal into blocks for a clipper or limiter algorithm, and plays them out again.
#include "engine/stages/clipping/external_modulator.h"

#include "engine/convolution/audio_files/wave_reader.h"
#include "engine/runtime/log/engine_log.h"
#include "engine/runtime/numbers/foreign_numbers.h"

namespace vorlan
{
namespace
{
constexpr int kLongestGathering = 65536;
constexpr int kLongestFirGathering = 16384; // in raised samples

template <typename Read>
auto emptyOnFailure (std::string_view stage, std::string_view path, Read read) -> decltype (read())
{
    try
    {
        if (! path.empty())
            return read();
    }
    catch (const CoreAnsx& error)
    {
        engineLogError ({ stage, ": ", error.message() }, 1);
    }
    return {};
}

// Of a stereo file, the second channel.
SampleArray readSamples (WaveReader reader, std::string_view path, const CoreRef<CorePool>& pool)
{
    reader.open (path);
    SampleArray samples (pool, reader.convertedFrames());
    reader.readBlock (samples.size(), samples.data(), samples.data());

    // The samples are a filter's taps, whose number has changed by this ratio, and their sum with it.
    for (auto& tap : samples.all())
        tap /= reader.rateRatio();
    return samples;
}

CoreBuffer readDocument (CoreFsys& files, std::string_view path, const CoreRef<CorePool>& pool)
{
    const CoreLock::Hold hold (files.lock);
    const auto item = files.openItem (path);
    if (! files.openItemStream (item))
        return {};

    // Through a stream, so that the file system keeps nothing of the file.
    const auto close = [item] (CoreFsys* owner) { owner->closeItemStream (item); };
    const std::unique_ptr<CoreFsys, decltype (close)> stream (&files, close);

    CoreBuffer bytes;
    bytes.allocateBytes (pool, files.seekItem (item, 0, SEEK_END) ? files.tellItem (item) : 0);
    if (bytes.isEmpty() || ! files.seekItem (item, 0)
        || files.readItem (item, bytes.data(), bytes.count()) != bytes.count())
        return {};
    return bytes;
}
} // namespace

ExternalModulator::ExternalModulator (CoreString stageName, const SignalTableRef& signals,
                                      CoreRef<CorePool> pool)
    : name (std::move (stageName)), instance { .pool = std::move (pool), .signals = signals },
      inputControls (lastInputs.size(), Control (signals, 0, 1))
{
}

void ExternalModulator::load (ExternalSettings settings, const CoreRef<CoreFsys>& files, int programRate)
{
    unload();
    std::ranges::transform (settings.constants, instance.constants.begin(), finiteOrZero);
    instance.texts = std::move (settings.texts);

    for (std::size_t i = 0; i < inputControls.size(); ++i)
        inputControls[i].assign (settings.inputSources[i]);

    const auto& meterName = settings.outputSources[0];
    meterSignal = meterName.find ("BUS") > 0 ? findSignal (meterName) : Signal::off;
    lastMeter.forget();

    const auto& pool = instance.pool;
    for (std::size_t i = 0; i < instance.samples.size(); ++i)
    {
        const auto &file = settings.fileNames[i], &document = settings.documentNames[i];
        instance.samples[i] =
            emptyOnFailure (name, file,
                            [&] {
                                return readSamples ({ files, pool, programRate }, file, pool);
                            });
        instance.documents[i] =
            emptyOnFailure (name, document, [&] { return readDocument (*files, document, pool); });
    }

    entry = &findClipperAlgorithm (settings.algorithm);
}

void ExternalModulator::unload()
{
    stop();
    entry = nullptr;
    instance.sampleRate = 0;
    instance.samples = {};
    instance.documents = {};
}

void ExternalModulator::stop()
{
    algorithm.reset();
    blockMemory = {};
}

bool ExternalModulator::canRun() const
{
    const auto length = instance.blockLength();
    if (entry->make == nullptr || length < 1)
        return false;

    const auto raisedLength = std::int64_t (length) * std::max (instance.factor(), 1);
    if (length <= kLongestGathering && (! entry->isFirForm || raisedLength <= kLongestFirGathering))
        return true;

    engineLogError ({ name, ": CONST1 and CONST2 ask for longer blocks than ", entry->key, " takes" }, 1);
    return false;
}

int ExternalModulator::prepare (int sampleRate)
{
    stop();
    if (! isLoaded())
        return 0;

    instance.sampleRate = sampleRate;
    if (! canRun())
        return 0;

    blockLength = instance.blockLength();
    blockMemory = SampleArray (instance.pool, 2 * blockLength);
    block = { blockMemory.data(), blockMemory.data() + blockLength };
    position = 0;

    algorithm = entry->make (instance);
    lastInputs = readInputs();
    algorithm->update (lastInputs);
    return latency();
}

ClipperAlgorithm::Inputs ExternalModulator::readInputs() const
{
    ClipperAlgorithm::Inputs inputs;
    std::ranges::transform (inputControls, inputs.begin(), &Control::value);
    return inputs;
}

void ExternalModulator::tick()
{
    if (! isRunning())
        return;

    if (meterSignal != Signal::off)
        if (const auto gain = algorithm->meter(); gain && lastMeter.changed (*gain))
            instance.signals->publish (meterSignal, unitToBipolar (*gain));

    if (const auto inputs = readInputs(); std::exchange (lastInputs, inputs) != inputs)
        algorithm->update (inputs);
}

void ExternalModulator::process (bridges::StereoChannels samples, int count)
{
    if (! isRunning())
        return;

    if (blockLength > 1)
    {
        for (int i = 0; i < count; ++i)
            processFrame (samples[0][i], samples[1][i]);
        return;
    }

    const auto longest = instance.longestBlock();
    for (int done = 0; done < count; done += longest)
        algorithm->process ({ samples[0] + done, samples[1] + done }, std::min (longest, count - done));
}
} // namespace vorlan
