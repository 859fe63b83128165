// Feeds a program's output back into its input.
#include "engine/processor/audio/block/feedback_path.h"

namespace vorlan
{
void FeedbackPath::prepare (int subBlockLength, int outputDelayLength)
{
    loopDelay = subBlockLength;
    outputDelay.setLength (outputDelayLength);
}

void FeedbackPath::clear()
{
    memory.clear();
    outputDelay.clear();
}

void FeedbackPath::inject (OutputPair input, int count, Mix mix)
{
    memory.forEachPiece (position - loopDelay, count,
                         [&] (OutputPair earlier, int offset, int length)
                         {
                             for (std::size_t side = 0; side < 2; ++side)
                                 for (int i = 0; i < length; ++i)
                                     input[side][offset + i] += earlier[side ^ mix.crossed][i] * mix.gain;
                         });
}

void FeedbackPath::remember (InputPair output, int count)
{
    memory.write (position, output, count);
    position = memory.wrapped (position + count);
}

void FeedbackPath::delayOutput (OutputPair output, int count)
{
    for (const int side : { 0, 1 })
        outputDelay.process (side, { output[std::size_t (side)], std::size_t (count) });
}
} // namespace vorlan
