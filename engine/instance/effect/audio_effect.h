// What every effect object has, and the questions that it can put to its host.
#pragma once

#include <array>
#include <atomic>
#include <cstdint>
#include <string_view>

namespace vorlan
{
// The engine runs beside its plug-in, not inside a host, so these defaults are all it usually gets: 0 stands
// for "no answer". The audio thread asks for tempo and process level, any other for rate and block size.
class EffectHost
{
public:
    virtual ~EffectHost() = default;

    virtual int interfaceVersion() { return 2400; }
    virtual float sampleRate() { return 0; }
    virtual int blockSize() { return 0; }
    virtual double tempo() { return 0; } // beats per minute
    virtual std::int16_t processLevel() { return 0; }

    virtual bool wantEvents() { return false; }
    virtual bool ioChanged() { return false; }
    virtual void parameterAutomated (int /*index*/, float /*value*/) {}

    static EffectHost& none();
};

struct MidiEvent
{
    std::int32_t deltaFrames = 0; // into the block
    std::uint8_t status = 0, firstData = 0, secondData = 0;
};

// What an effect tells its host about itself.
struct EffectDeclaration
{
    int programs = 1, parameters = 128;
    int inputs = 2, outputs = 2;
    std::uint32_t uniqueId = 0;
    bool canMono = false, canReplacing = false, canDoubleReplacing = false, programsAreChunks = false;
};

// The first four characters as a number, with the first one in the highest byte.
constexpr std::uint32_t packUniqueId (std::string_view text)
{
    std::uint32_t id = 0;
    for (std::size_t i = 0; i < 4; ++i)
        id = id << 8 | (i < text.size() ? std::uint8_t (text[i]) : 0u);
    return id;
}

// Any thread may read delay, rate and block size; the declaration changes only when the effect opens.
class AudioEffect
{
public:
    enum class Opcode
    {
        setSampleRate = 10, // takes the real number
        setBlockSize = 11   // takes the whole one
    };

    virtual ~AudioEffect() = default;

    // Any other opcode does nothing.
    void dispatcher (Opcode opcode, int wholeNumber, float realNumber);

    virtual void setSampleRate (float rate) { sampleRate = rate; }
    virtual void setBlockSize (int frames) { blockSize = frames; }
    virtual int getBlockSize() const { return blockSize; }
    float getSampleRate() const { return sampleRate; }

    const EffectDeclaration& declaration() const { return declared; }
    int getInitialDelay() const { return initialDelay; }

protected:
    EffectDeclaration declared;
    std::atomic<int> initialDelay { 0 }, blockSize { 1024 };
    std::atomic<float> sampleRate { 44100 };
};

class AudioEffectX : public AudioEffect
{
public:
    // The host outlives the effect.
    explicit AudioEffectX (EffectHost& effectHost) : host (effectHost) {}

    // Stores the rate and the block size that the host answers. Without an answer the old value stays.
    void updateRateAndBlockSize();

    // The rate, cut to whole Hertz.
    std::int32_t wholeSampleRate() const;

protected:
    EffectHost& host;
};
} // namespace vorlan
