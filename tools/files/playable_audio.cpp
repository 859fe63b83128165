// Which audio files the console programs play.
#include "tools/files/playable_audio.h"

namespace tools
{
std::string whyUnplayable (int channels, std::int64_t sampleRate, std::int64_t frames, bool isCutOff)
{
    constexpr int lowestRate = 8000, highestRate = 768000;

    if (channels > 2)
        return std::to_string (channels) + " channels; only mono and stereo are played";
    if (sampleRate < lowestRate || sampleRate > highestRate)
        return "a sample rate of " + std::to_string (sampleRate) + " Hz cannot be played";
    if (isCutOff)
        return "the file is shorter than its header says";
    return frames == 0 ? "it holds no sound, or its header was never finished" : "";
}
} // namespace tools
