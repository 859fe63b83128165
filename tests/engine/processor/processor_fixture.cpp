// A processor in a folder of its own.
#include "tests/engine/processor/processor_fixture.h"

#include "engine/runtime/files/byte_writer.h"

namespace test
{
using namespace vorlan;

namespace
{
template <typename Number>
std::string bytesOf (Number number)
{
    return { reinterpret_cast<const char*> (&number), sizeof number };
}

std::string riffChunk (std::string_view id, const std::string& content)
{
    return std::string (id) + bytesOf (std::uint32_t (content.size())) + content;
}
} // namespace

std::string tag (std::string_view key, std::string_view content)
{
    return "<" + std::string (key) + ">" + std::string (content) + "</" + std::string (key) + ">";
}

std::string elementWith (std::string_view kernelFile, int number)
{
    return tag ("H" + std::to_string (number),
                tag ("ELEMENT", tag ("VECTOR", tag ("ELEMENT", tag ("FILENAME", kernelFile)))));
}

std::string programText (std::string_view name, std::string_view sections)
{
    return tag ("PROGRAM", tag ("NAME", name).append (sections));
}

std::string listEntry (int sequence, std::string_view file, std::string_view furtherKeys)
{
    return tag ("PROGRAM",
                (tag ("SEQUENCE", std::to_string (sequence)) + tag ("FILENAME", file)).append (furtherKeys));
}

std::string kernelFile (const std::vector<double>& samples, int rate)
{
    constexpr std::uint16_t floatingPoint = 3, channels = 2, frameBytes = 16, bits = 64;
    const auto format = bytesOf (floatingPoint) + bytesOf (channels) + bytesOf (rate)
                        + bytesOf (rate * frameBytes) + bytesOf (frameBytes) + bytesOf (bits);

    std::string data;
    for (const auto sample : samples)
        data += bytesOf (sample) + bytesOf (sample);
    return riffChunk ("RIFF", "WAVE" + riffChunk ("fmt ", format) + riffChunk ("data", data));
}

std::string containerFile (const Items& items)
{
    CoreFsys container (CoreRef<CorePool>::make());
    for (const auto& [name, bytes] : items)
        container.setItemData (name, bytes);

    ByteWriter image;
    EXPECT_TRUE (container.save (image));
    return std::string (image.bytes());
}

ProcessorRig::ProcessorRig()
    : keys { { "DATAPATH", folder.path() },
             { "PROGRAMSUBPATH", "Programs/" },
             { "VECTORSUBPATH", "Kernels/" },
             { "SETUPSUBPATH", "Lists/" },
             { "SETUPROMNAME", "Boot.xml" },
             { "SKINNAME", "Skin" },
             { "FASTBOOT", "1" },
             { "SCANBOOT", "0" },
             { "OTIMED", "3" },
             { "DSPBUFFER", "512" },
             { "FORCEOFFSET", "0" } },
      arguments { .pool = CoreRef<CorePool>::make(),
                  .moduleFolder = folder.path(),
                  .configFileName = kConfigurationFile }
{
    addProgram ("Init", kGainPad);
}

int ProcessorRig::addProgram (std::string_view name, std::string_view sections, bool load)
{
    const auto file = std::string (name) + ".xml";
    folder.write ("Programs/" + file, programText (name, sections));
    return addListEntry (file, load ? tag ("LOAD", "1") : "");
}

int ProcessorRig::addKernelProgram (std::string_view name, const std::vector<double>& kernel, bool load,
                                    std::string_view furtherSections)
{
    const auto file = std::string (name) + ".wav";
    folder.write ("Kernels/" + file, kernelFile (kernel, arguments.sampleRate));
    return addProgram (name, elementWith (file).append (furtherSections), load);
}

int ProcessorRig::addListEntry (std::string_view file, std::string_view furtherKeys)
{
    const auto location = int (listEntries.size());
    listEntries.push_back (listEntry (location, file, furtherKeys));
    return location;
}

void ProcessorRig::useShippedKeys()
{
    keys["ZEROLATENCY"] = keys["NODROP"] = "1";
    keys["EXTDELAYCOMPENSATION"] = "64";
    keys["DSPBUFFER"] = "1024";
    keys["METERTYPE"] = "-1";
}

CorePrct& ProcessorRig::construct()
{
    std::string master, list;
    for (const auto& [key, value] : keys)
        master += tag (key, value);
    for (const auto& entry : listEntries)
        list += entry;

    folder.write (kConfigurationFile, tag ("MASTER", master));
    folder.write ("Lists/Boot.xml", tag ("SETUP", list));
    return reconstruct();
}

CorePrct& ProcessorRig::reconstruct()
{
    processor.reset();
    processor = std::make_unique<CorePrct> (arguments);
    return *processor;
}

CorePrct& ProcessorRig::boot()
{
    const auto report = construct().boot (true);
    EXPECT_TRUE (report.succeeded) << "step " << report.step << ": " << report.status.text();
    return *processor;
}

std::vector<double> ProcessorRig::play (std::vector<double> samples, int blockLength)
{
    auto right = samples;
    for (int done = 0, count = int (samples.size()); done < count; done += blockLength)
    {
        void* const channels[] = { samples.data() + done, right.data() + done };
        processor->process ({ .inputs = channels,
                              .outputs = channels,
                              .frames = std::min (blockLength, count - done),
                              .doublePrecision = true });
    }
    return samples;
}

std::vector<std::string> ProcessorRig::runBatch (std::string_view step, const Keys& batchArguments)
{
    auto values = batchArguments;
    values["NEXTSTEP"] = step;
    processor->setbv (CommandId::resetStore);
    for (const auto& [key, value] : values)
    {
        processor->setbs (TextId::storeKey, key);
        processor->setbs (TextId::storeValue, value);
    }

    constexpr std::size_t mostSteps = 10;
    std::vector<std::string> messages;
    while (messages.size() < mostSteps && ! processor->getbb (BoolId::runBatchStep))
        messages.push_back (text (TextId::batchMessage));
    EXPECT_LT (messages.size(), mostSteps) << step << " doesn't end";
    return messages;
}
} // namespace test
