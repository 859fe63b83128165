// Which audio files the console programs play.
#pragma once

#include <cstdint>
#include <string>

namespace tools
{
// Says what keeps a file from being played; empty when nothing does.
std::string whyUnplayable (int channels, std::int64_t sampleRate, std::int64_t frames, bool isCutOff);
} // namespace tools
