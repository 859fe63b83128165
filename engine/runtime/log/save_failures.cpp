// Saves that failed.
#include "engine/runtime/log/save_failures.h"

#include "engine/runtime/threads/locks.h"

#include <utility>

namespace vorlan
{
namespace
{
constinit CoreLock lock;
constinit std::string latest;
} // namespace

void reportFailedSave (LogPieces text) noexcept
{
    engineLogError (text, 1);
    try
    {
        const CoreLock::Hold held (lock);
        latest.clear();
        for (const auto piece : text)
            latest += piece;
    }
    catch (const std::exception&)
    {
        // Without memory for the text, the log has it all the same.
    }
}

std::string takeFailedSave()
{
    const CoreLock::Hold held (lock);
    return std::exchange (latest, {});
}
} // namespace vorlan
