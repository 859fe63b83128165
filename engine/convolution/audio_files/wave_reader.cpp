// Reads the first two channels of a WAV or Wave64 file as doubles, at the file's rate or at another.
#include "engine/convolution/audio_files/wave_reader.h"

#include "engine/convolution/audio_files/rate_conversion.h"
#include "engine/runtime/numbers/foreign_numbers.h"
#include "engine/storage/container/encoding.h"

#include <algorithm>
#include <bit>

namespace vorlan
{
namespace
{
constexpr int kBytesPerRead = 1 << 16;

// An item's stream, open for as long as this lives. The lock keeps other readers from moving its position.
class ItemStream
{
public:
    ItemStream (CoreFsys& fileSystem, std::string_view path)
        : files (fileSystem), turn (files.lock), id (files.openItem (path))
    {
        if (! files.openItemStream (id))
            throw CoreAnsx ("the file is missing or damaged");
    }

    ~ItemStream() { files.closeItemStream (id); }

    std::int64_t size() { return files.seekItem (id, 0, SEEK_END) ? files.tellItem (id) : 0; }

    std::string_view read (std::int64_t offset, int count)
    {
        bytes.resize (count);
        if (! files.seekItem (id, offset) || files.readItem (id, bytes.data(), count) != count)
            throw CoreAnsx ("the file cannot be read");
        return bytes;
    }

private:
    CoreFsys& files;
    const CoreLock::Hold turn;
    const ItemId id;
    EngineBytes bytes;
};

// Clamped to 1e30, so that no sum or product of samples overflows. What is not finite is silence.
double tamed (double sample)
{
    return std::clamp (finiteOrZero (sample), -1e30, 1e30);
}

double decodeSample (const WaveFormat& format, std::string_view bytes, std::size_t offset)
{
    const auto byte = [=] (int index) { return numberAt<std::uint8_t> (bytes, offset + index); };

    switch (format.bytesPerSample)
    {
        case 1:
            return (byte (0) - 128) * 0x1p-7;
        case 2:
            return std::int16_t (numberAt<std::uint16_t> (bytes, offset)) * 0x1p-15;
        case 3:
            return (byte (0) + 0x100 * byte (1) + 0x10000 * std::int8_t (byte (2))) * 0x1p-23;
        case 4:
        {
            const auto word = numberAt<std::uint32_t> (bytes, offset);
            return format.isFloat ? tamed (std::bit_cast<float> (word)) : std::int32_t (word) * 0x1p-31;
        }
        default:
            return tamed (std::bit_cast<double> (numberAt<std::uint64_t> (bytes, offset)));
    }
}

void decode (ItemStream& stream, const WaveLayout& layout, MultiChannelBuffer& samples)
{
    const auto& format = layout.format;
    const auto frameBytes = format.bytesPerFrame();

    for (int done = 0; done < samples.frameCount();)
    {
        const auto count = std::min (kBytesPerRead / frameBytes, samples.frameCount() - done);
        const auto bytes =
            stream.read (layout.dataOffset + std::int64_t (done) * frameBytes, count * frameBytes);

        for (int side = 0; side < samples.channelCount(); ++side)
        {
            const auto channel = samples.channel (side).subspan (done, count);
            for (int i = 0; i < count; ++i)
                channel[i] = decodeSample (format, bytes, i * frameBytes + side * format.bytesPerSample);
        }
        done += count;
    }
}

std::int32_t checkedLength (std::int64_t frames)
{
    if (frames > INT32_MAX)
        throw CoreAnsx (std::to_string (frames) + " frames are too many");
    return std::int32_t (frames);
}

MultiChannelBuffer converted (const CoreRef<CorePool>& pool, const MultiChannelBuffer& samples,
                              RateChange change)
{
    if (! change.isPossible())
        throw CoreAnsx (std::to_string (change.from) + " Hz cannot be converted to "
                        + std::to_string (change.to) + " Hz");

    MultiChannelBuffer result (pool, checkedLength (change.convertedFrames (samples.frameCount())),
                               samples.channelCount());
    for (int side = 0; side < samples.channelCount(); ++side)
        convertRate (samples.channel (side), result.channel (side), change);
    return result;
}
} // namespace

WaveReader::WaveReader (CoreRef<CoreFsys> fileSystem, CoreRef<CorePool> poolToUse, std::int32_t rateToReadAt)
    : files (std::move (fileSystem)), pool (std::move (poolToUse)), targetRate (rateToReadAt)
{
}

void WaveReader::open (std::string_view path)
{
    *this = WaveReader (files, pool, targetRate);
    const auto withName = [path] (const CoreAnsx& error)
    { return "Audio file " + std::string (path) + ": " + error.what(); };
    try
    {
        orOutOfMemory ([&] { load (path); });
    }
    catch (const OutOfMemory& error)
    {
        throw OutOfMemory (withName (error));
    }
    catch (const CoreAnsx& error)
    {
        throw CoreAnsx (withName (error));
    }
}

void WaveReader::load (std::string_view path)
{
    WaveLayout layout;
    MultiChannelBuffer decoded;
    {
        ItemStream stream (*files, path);
        layout = readWaveHeader (stream.size(), std::bind_front (&ItemStream::read, &stream));
        decoded =
            MultiChannelBuffer (pool, checkedLength (layout.frames), layout.format.channels == 1 ? 1 : 2);
        decode (stream, layout, decoded);
    }

    const RateChange change { layout.format.rate, targetRate > 0 ? targetRate : layout.format.rate };
    samples = change.from == change.to ? std::move (decoded) : converted (pool, decoded, change);
    format = layout.format;
    fileFrames = std::int32_t (layout.frames);
    cutOff = layout.isCutOff;
    ratio = change.ratio();
}

void WaveReader::close()
{
    takeSamples();
}

MultiChannelBuffer WaveReader::takeSamples()
{
    position = 0;
    return std::exchange (samples, {});
}

void WaveReader::readBlock (std::int32_t count, double* first, double* second)
{
    count = std::max (count, 0);
    const auto available = std::min (count, samples.frameCount() - position);

    for (int side = 0; side < (format.channels > 1 ? 2 : 1); ++side)
    {
        auto* destination = side == 0 ? first : second;
        if (available > 0)
            std::copy_n (&samples.channel (side)[position], available, destination);
        std::fill_n (destination + available, count - available, 0.0);
    }
    position += available;
}
} // namespace vorlan
