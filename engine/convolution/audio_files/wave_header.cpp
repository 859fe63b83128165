// The headers of WAV and Wave64 files. The two differ only in how a chunk begins and how it is padded.
#include "engine/convolution/audio_files/wave_header.h"

#include "engine/runtime/engine_error.h"
#include "engine/storage/container/encoding.h"

#include <algorithm>
#include <optional>

namespace vorlan
{
namespace
{
using namespace std::string_view_literals;

struct Dialect
{
    std::string_view riff, wave, format, data; // the chunks' ids
    int sizeBytes, alignment;
    bool sizeIncludesHead;

    int idBytes() const { return int (riff.size()); }
    int headBytes() const { return idBytes() + sizeBytes; }
    int firstChunkOffset() const { return headBytes() + idBytes(); }
    int countedHeadBytes() const { return sizeIncludesHead ? headBytes() : 0; }
};

constexpr Dialect kWav { "RIFF", "WAVE", "fmt ", "data", 4, 2, false };
constexpr Dialect kWave64 { "riff\x2E\x91\xCF\x11\xA5\xD6\x28\xDB\x04\xC1\x00\x00"sv,
                            "wave\xF3\xAC\xD3\x11\x8C\xD1\x00\xC0\x4F\x8E\xDB\x8A"sv,
                            "fmt \xF3\xAC\xD3\x11\x8C\xD1\x00\xC0\x4F\x8E\xDB\x8A"sv,
                            "data\xF3\xAC\xD3\x11\x8C\xD1\x00\xC0\x4F\x8E\xDB\x8A"sv,
                            8,
                            8,
                            true };

constexpr std::uint16_t kPcmTag = 1, kFloatTag = 3, kExtensibleTag = 0xFFFE;
constexpr int kPlainFormatBytes = 16, kExtensibleFormatBytes = 40;

// An extensible format ends in a GUID: the real tag, and then this.
constexpr auto kSubformatTail = "\x00\x00\x00\x00\x10\x00\x80\x00\x00\xAA\x00\x38\x9B\x71"sv;

[[noreturn]] void refuse (std::string_view what, std::int64_t value)
{
    throw CoreAnsx ("unsupported " + std::string (what) + " " + std::to_string (value));
}

WaveFormat parseFormat (std::string_view chunk)
{
    if (chunk.size() < kPlainFormatBytes)
        throw CoreAnsx ("the format chunk is incomplete");

    auto tag = numberAt<std::uint16_t> (chunk, 0);
    if (tag == kExtensibleTag && chunk.size() == kExtensibleFormatBytes && chunk.ends_with (kSubformatTail))
        tag = numberAt<std::uint16_t> (chunk, 24);
    if (tag != kPcmTag && tag != kFloatTag)
        refuse ("format tag", tag);

    const auto blockSize = numberAt<std::uint16_t> (chunk, 12), bits = numberAt<std::uint16_t> (chunk, 14);
    if (bits % 8 != 0)
        refuse ("bit depth", bits);

    const WaveFormat format { .isFloat = tag == kFloatTag,
                              .bytesPerSample = bits / 8,
                              .channels = numberAt<std::uint16_t> (chunk, 2),
                              .rate = std::int32_t (numberAt<std::uint32_t> (chunk, 4)) };
    format.check();
    if (blockSize != format.bytesPerFrame())
        refuse ("block size", blockSize);
    return format;
}

const Dialect& dialectOf (std::int64_t fileSize, const ReadBytes& read)
{
    const auto start = read (0, int (std::min<std::int64_t> (fileSize, kWave64.firstChunkOffset())));
    for (const auto* dialect : { &kWav, &kWave64 })
        if (start.starts_with (dialect->riff) && std::ssize (start) >= dialect->firstChunkOffset()
            && start.substr (dialect->headBytes()).starts_with (dialect->wave))
            return *dialect;
    throw CoreAnsx ("neither WAV nor Wave64");
}

// The size of a chunk's content, from the head in front of it.
std::uint64_t contentSize (const Dialect& dialect, std::string_view head)
{
    const auto size = dialect.sizeBytes == 4 ? numberAt<std::uint32_t> (head, dialect.idBytes())
                                             : numberAt<std::uint64_t> (head, dialect.idBytes());
    if (size < std::uint64_t (dialect.countedHeadBytes()))
        refuse ("chunk size", std::int64_t (size));
    return size - dialect.countedHeadBytes();
}

void appendHead (EngineBytes& bytes, const Dialect& dialect, std::string_view id, std::uint64_t contentBytes)
{
    bytes += id;
    if (const auto size = contentBytes + dialect.countedHeadBytes(); dialect.sizeBytes == 4)
        appendNumber (bytes, std::uint32_t (size));
    else
        appendNumber (bytes, size);
}
} // namespace

void WaveFormat::check() const
{
    if (channels < 1 || channels > kMostChannels)
        refuse ("channel count", channels);
    if (rate < 1)
        refuse ("sample rate", rate);
    if (isFloat ? bytesPerSample != 4 && bytesPerSample != 8 : bytesPerSample < 1 || bytesPerSample > 4)
        refuse ("bit depth", 8 * bytesPerSample);
}

WaveLayout readWaveHeader (std::int64_t fileSize, const ReadBytes& read)
{
    const auto& dialect = dialectOf (fileSize, read);
    std::optional<WaveFormat> format;
    std::int64_t dataOffset = 0, dataBytes = 0;
    bool isCutOff = false;

    // The RIFF chunk's size is ignored: a recording that was cut off leaves it wrong.
    for (std::int64_t offset = dialect.firstChunkOffset(); ! format || dataOffset == 0;)
    {
        const auto content = offset + dialect.headBytes();
        if (content > fileSize)
            throw CoreAnsx (format ? "the file ends before its data chunk"
                                   : "the file ends before its format chunk");

        const auto head = read (offset, dialect.headBytes());
        const auto statedSize = contentSize (dialect, head);
        const auto size = std::int64_t (std::min<std::uint64_t> (statedSize, fileSize - content));

        if (head.starts_with (dialect.format))
            format =
                parseFormat (read (content, int (std::min<std::int64_t> (size, kExtensibleFormatBytes))));
        else if (head.starts_with (dialect.data))
        {
            dataOffset = content;
            dataBytes = size;
            isCutOff = statedSize > std::uint64_t (size);
        }
        offset = content + (size + dialect.alignment - 1) / dialect.alignment * dialect.alignment;
    }
    return { *format, dataOffset, dataBytes / format->bytesPerFrame(), isCutOff };
}

EngineBytes makeWaveHeader (const WaveFormat& format, std::int32_t frames)
{
    const auto dataBytes = std::uint64_t (frames) * format.bytesPerFrame();
    const auto riffBytes = [=] (const Dialect& candidate)
    { return candidate.idBytes() + 2 * candidate.headBytes() + kPlainFormatBytes + dataBytes; };
    const auto& dialect = riffBytes (kWav) <= UINT32_MAX ? kWav : kWave64;

    EngineBytes bytes;
    appendHead (bytes, dialect, dialect.riff, riffBytes (dialect));
    bytes += dialect.wave;

    appendHead (bytes, dialect, dialect.format, kPlainFormatBytes);
    appendNumber (bytes, format.isFloat ? kFloatTag : kPcmTag);
    appendNumber (bytes, std::uint16_t (format.channels));
    appendNumber (bytes, std::uint32_t (format.rate));
    appendNumber (bytes, std::uint32_t (format.rate) * format.bytesPerFrame());
    appendNumber (bytes, std::uint16_t (format.bytesPerFrame()));
    appendNumber (bytes, std::uint16_t (8 * format.bytesPerSample));

    appendHead (bytes, dialect, dialect.data, dataBytes);
    return bytes;
}
} // namespace vorlan
