// A thread that makes one typed call on a processor.
#include "engine/processor/properties/property_worker.h"

#include "engine/runtime/log/engine_log.h"

namespace vorlan
{
CoreTprc::CoreTprc (EngineVariables& processorToCall, std::int32_t slot)
    : processor (processorToCall), slotIndex (slot)
{
    start();
}

CoreTprc::~CoreTprc()
{
    requestStop();
    stopAndJoin();
}

void CoreTprc::requestStop()
{
    CoreTthh::requestStop();
    requested.release();
}

void CoreTprc::postGetbb (BoolId id, VariableAddress address)
{
    post ({ .call = Request::Call::getbb, .id = id, .address = address });
}

void CoreTprc::postSetbb (BoolId id, bool value, VariableAddress address)
{
    post ({ .call = Request::Call::setbb, .id = id, .address = address, .flag = value });
}

void CoreTprc::postSetck (std::string_view chunk, bool delayed)
{
    post ({ .call = Request::Call::setck, .chunk = chunk, .flag = delayed });
}

void CoreTprc::post (const Request& next)
{
    idle.acquire();
    request = next;
    posted = true;

    // When the system had no thread to give, the requester does the work.
    if (isRunning() && ! isStopRequested())
        requested.release();
    else
        serve();
}

bool CoreTprc::wait()
{
    if (! posted.exchange (false))
        return false;

    done.acquire();
    const bool result = answer;
    idle.release();
    return result;
}

void CoreTprc::run()
{
    for (requested.acquire(); ! isStopRequested(); requested.acquire())
        serve();
}

void CoreTprc::serve() noexcept
{
    answer = false;
    try
    {
        if (request.call == Request::Call::getbb)
            answer = processor.getbb (request.id, request.address);
        else if (request.call == Request::Call::setbb)
            processor.setbb (request.id, request.flag, request.address);
        else if (! request.chunk.empty())
            processor.setck (request.chunk, request.flag);
    }
    catch (const std::exception& error)
    {
        engineLogError ({ "a call to processor ", std::to_string (slotIndex), " failed: ", error.what() }, 1);
    }
    done.release();
}
} // namespace vorlan
