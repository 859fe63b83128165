// What every effect object has, and the questions that it can put to its host.
#include "engine/instance/effect/audio_effect.h"

#include "platform/number_text.h"

namespace vorlan
{
EffectHost& EffectHost::none()
{
    static EffectHost withoutAnswers;
    return withoutAnswers;
}

void AudioEffect::dispatcher (Opcode opcode, int wholeNumber, float realNumber)
{
    if (opcode == Opcode::setSampleRate)
        setSampleRate (realNumber);
    else if (opcode == Opcode::setBlockSize)
        setBlockSize (wholeNumber);
}

void AudioEffectX::updateRateAndBlockSize()
{
    if (const auto rate = host.sampleRate(); rate > 0)
        sampleRate = rate;
    if (const auto frames = host.blockSize(); frames > 0)
        blockSize = frames;
}

std::int32_t AudioEffectX::wholeSampleRate() const
{
    return platform::truncateToInt (sampleRate);
}
} // namespace vorlan
