// The texts in which the program pages tell of the loaded program.
#include "engine/panel/pages/programs/program_texts.h"

#include "engine/panel/pages/common/page_texts.h"
#include "engine/panel/texts/display_texts.h"
#include "engine/runtime/numbers/levels.h"
#include "engine/runtime/text/text_editing.h"
#include "platform/ascii.h"

namespace vorlan
{
std::string programNameText (CoreHandle& handle)
{
    return std::string (platform::trimAscii (cutTo (handle.getbs (TextId::programName), kProgramNameLength)));
}

// A program with crossfades plays one kernel more.
std::string kernelCountText (CoreHandle& handle)
{
    const auto crossfades = handle.getbh (ShortId::crossfadeType) >= 0;
    return cutTo (intToText (handle.getbh (ShortId::unitCount) + (crossfades ? 1 : 0)), 2);
}

std::string gainText (CoreHandle& handle, DoubleId gain)
{
    const auto decibels = CoreString::constructFixed (gainToDb (handle.getbd (gain)), 5);
    return joined ({ cutTo (decibels, 6), unit_text::decibels });
}

std::string programFlagsText (CoreHandle& handle)
{
    return joined (
        { handle.getbb (BoolId::programPacked) ? "k" : "", handle.getbb (BoolId::rateDiffers) ? "c" : "" });
}

std::string fileRatesText (CoreHandle& handle)
{
    const auto from = intToText (handle.getbl (LongId::firstVectorRate));
    const auto to = CoreString::constructFromDouble (handle.getbl (LongId::secondVectorRate));
    return cutTo (joined ({ from, unit_text::hertz, " -> ", to, unit_text::hertz }), 30);
}

bool playsAtAnotherRate (CoreHandle& handle)
{
    return handle.getbl (LongId::secondVectorRate) != handle.getbi (IntId::sampleRate);
}
} // namespace vorlan
