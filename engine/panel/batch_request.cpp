// A batch: what the panel asks of the processor's batch interpreter.
#include "engine/panel/batch_request.h"

#include "engine/panel/texts/display_texts.h"

namespace vorlan
{
BatchRequest reloadRequest (std::string_view step, std::string_view answer)
{
    return { { { batch_key::loaded, status_text::loaded }, { batch_key::loading, status_text::loading } },
             step,
             answer };
}

BatchRequest loadRequest (std::int32_t number, std::string_view step, std::string_view answer,
                          VariableAddress address)
{
    auto request = reloadRequest (step, answer);
    request.actions.push_back ({ batch_key::newProgram, CoreString::constructFromInt (number), address });
    return request;
}

void sendAction (CoreHandle& handle, const BatchAction& action)
{
    handle.setbs (TextId::storeKey, action.name, action.address);
    handle.setbs (TextId::storeValue, action.value, action.address);
}

void sendBatch (CoreHandle& handle, const BatchRequest& request)
{
    handle.setbv (CommandId::resetStore);
    for (const auto& action : request.actions)
        sendAction (handle, action);

    sendAction (handle, { batch_key::answer, request.answer });
    sendAction (handle, { batch_key::nextStep, request.step });
}
} // namespace vorlan
