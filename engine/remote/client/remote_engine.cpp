// The typed calls and the audio of an engine that runs on a server.
#include "engine/remote/client/remote_engine.h"

#include "engine/remote/client/special_codes.h"
#include "engine/runtime/engine_error.h"
#include "engine/runtime/text/runtime_texts.h"

#include <cmath>

namespace vorlan
{
namespace
{
using Role = ClientLinks::Role;

// In samples, and far beyond any engine's latency. The host makes delay lines of the length that it is told,
// so a faulty server must not choose just any number.
constexpr std::int32_t kLongestLatency = 1 << 20;

// A batch step may take as long as a program load. TextId::batchMessage has the same number, and so takes the
// same link.
template <typename Id>
Role roleFor (Id id)
{
    return std::int32_t (id) == std::int32_t (BoolId::runBatchStep) ? Role::batch : Role::calls;
}

template <typename Sample>
void fillRequest (AudioBlockMessage& block, const AudioCall& call, std::int32_t start, std::int32_t frames)
{
    block.frames = frames;
    block.replace = true; // A server works in place, so adding there would mix in the dry input.
    block.hostWord = call.hostWord;
    block.tempo = call.tempo;
    block.doublePrecision = call.doublePrecision;
    block.channels = call.channels;
    block.inputChannels = call.inputChannels;

    for (int channel = 0; channel < AudioBlockMessage::kChannels; ++channel)
        if (channel < block.travellingChannels())
            block.samples[channel].assign (call.input<Sample> (channel) + start, frames * sizeof (Sample));
        else
            block.samples[channel].assignZeros (sizeof (Sample));
}

// An infinity or NaN comes from a faulty server, and would stay in the caller's filters for good.
template <typename Sample>
bool isSound (LinkField& channel, std::int32_t frames)
{
    const auto* samples = reinterpret_cast<const Sample*> (channel.data());
    return channel.size() >= frames * sizeof (Sample)
           && std::all_of (samples, samples + frames, [] (Sample sample) { return std::isfinite (sample); });
}

template <typename Sample>
void takeReply (AudioBlockMessage& block, const AudioCall& call, std::int32_t start, std::int32_t frames)
{
    if (! isSound<Sample> (block.samples[0], frames) || ! isSound<Sample> (block.samples[1], frames))
        return;

    for (int channel = 0; channel < AudioBlockMessage::kStereo; ++channel)
    {
        const auto* result = reinterpret_cast<const Sample*> (block.samples[channel].data());
        auto* output = call.output<Sample> (channel) + start;
        if (call.replace)
            std::copy_n (result, frames, output);
        else
            std::transform (result, result + frames, output, output, std::plus<>());
    }
}
} // namespace

template <typename Id, typename Value, typename Argument>
std::optional<Value> RemoteEngine::get (const CallFamily<Id, Value, Argument>& family, Id id,
                                        VariableAddress address)
{
    ValueMessage<Value> message (std::int32_t (id), address);
    Exchange exchange (links, roleFor (id), family.get.name);
    if (! exchange.ask (requestCodeFor (family.get.code, std::int32_t (id)), message))
        return {};

    exchange.receiveAck();
    return message.value.get();
}

template <typename Id, typename Value>
void RemoteEngine::set (LinkCall call, Id id, const Value& value, VariableAddress address)
{
    ValueMessage<Value> message (std::int32_t (id), address);
    message.value.replace (value);

    Exchange exchange (links, roleFor (id), call.name);
    exchange.send (requestCodeFor (call.code, std::int32_t (id)), message);
    exchange.receiveAck();
}

template <typename Id, typename Element>
void RemoteEngine::getArray (const ArrayFamily<Id, Element>& family, Id id, IndexedValueList<Element>& list,
                             std::int16_t instance)
{
    Exchange exchange (links, roleFor (id), family.get.name);
    auto& message = exchange.reused<ArrayMessage<Element>>();
    message.id = std::int32_t (id);
    message.entryCount = std::int32_t (list.entryCount());
    message.instance = instance;
    message.selection.assign (list.selection);
    message.values.assignZeros (list.entryCount() * sizeof (Element));
    message.firstKeys.assign (list.firstKeys);
    message.secondKeys.assign (list.secondKeys);
    if (! exchange.ask (family.get.code, message))
        return;

    exchange.receiveAck();
    message.values.copyTo (std::span (list.values));
}

bool RemoteEngine::getbb (BoolId id, VariableAddress address)
{
    return id == BoolId::remote || get (calls::bools, id, address).value_or (false);
}

double RemoteEngine::getbd (DoubleId id, VariableAddress address)
{
    return get (calls::doubles, id, address).value_or (0);
}

std::int32_t RemoteEngine::getbl (LongId id, VariableAddress address)
{
    const auto value = get (calls::longs, id, address);
    if (value && id == LongId::latency && address.instance < 0)
        knownLatency = std::clamp (*value, 0, kLongestLatency);
    return value.value_or (0);
}

void RemoteEngine::refreshLatency()
{
    try
    {
        getbl (LongId::latency);
    }
    catch (const CoreAnsx&)
    {
        // The last answer stands.
    }
}

std::int32_t RemoteEngine::getbi (IntId id, VariableAddress address)
{
    return get (calls::ints, id, address).value_or (0);
}

std::int16_t RemoteEngine::getbh (ShortId id, VariableAddress address)
{
    return get (calls::shorts, id, address).value_or (0);
}

CoreString RemoteEngine::getbs (TextId id, VariableAddress address)
{
    return get (calls::strings, id, address).value_or (texts::none);
}

void RemoteEngine::setbb (BoolId id, bool value, VariableAddress address)
{
    set (calls::bools.set, id, value, address);
}

void RemoteEngine::setbd (DoubleId id, double value, VariableAddress address)
{
    set (calls::doubles.set, id, value, address);
}

void RemoteEngine::setbl (LongId id, std::int32_t value, VariableAddress address)
{
    set (calls::longs.set, id, value, address);
}

void RemoteEngine::setbi (IntId id, std::int32_t value, VariableAddress address)
{
    if (id == IntId::registerClient)
        attach (value);
    else
        set (calls::ints.set, id, value, address);
}

void RemoteEngine::setbh (ShortId id, std::int16_t value, VariableAddress address)
{
    set (calls::shorts.set, id, value, address);
}

void RemoteEngine::setbs (TextId id, const CoreString& value, VariableAddress address)
{
    set (calls::strings.set, id, value, address);
}

void RemoteEngine::setbv (CommandId id, VariableAddress address)
{
    set (calls::command, id, false, address);
}

void RemoteEngine::getab (BoolId id, PropertyArrays& list, std::int16_t instance)
{
    getArray (calls::boolArrays, id, list, instance);
}

void RemoteEngine::getai (IntId id, IndexedValueList<std::int32_t>& list, std::int16_t instance)
{
    getArray (calls::intArrays, id, list, instance);
}

void RemoteEngine::getad (DoubleId id, IndexedValueList<double>& list, std::int16_t instance)
{
    getArray (calls::doubleArrays, id, list, instance);
}

void RemoteEngine::getah (ShortId id, IndexedValueList<std::int16_t>& list, std::int16_t instance)
{
    getArray (calls::shortArrays, id, list, instance);
}

CoreString RemoteEngine::getck (bool lazy, bool)
{
    ChunkMessage message;
    message.flag = lazy;

    Exchange exchange (links, Role::calls, calls::getChunk.name);
    if (! exchange.ask (calls::getChunk.code, message))
        return "";

    exchange.receiveAck();
    return message.chunk.bytes().substr (0, std::max (message.length.get(), 0));
}

void RemoteEngine::setck (std::string_view bytes, bool delayed)
{
    // No server would take it, and the attempt would cost the connection.
    if (bytes.size() > kMostFieldBytes)
        throw CoreAnsx (calls::setChunk.name);

    ChunkMessage message;
    message.length = std::int32_t (bytes.size());
    message.chunk.assign (bytes.data(), bytes.size());
    message.flag = delayed;

    Exchange exchange (links, Role::calls, calls::setChunk.name);
    exchange.send (calls::setChunk.code, message);
    exchange.receiveAck();
}

void RemoteEngine::process (const AudioCall& call)
{
    for (std::int32_t start = 0, frames = 0; start < call.frames; start += frames)
    {
        frames = std::min (call.frames - start, ClientLinks::kMostFramesPerRequest);
        if (call.doublePrecision)
            processPiece<double> (call, start, frames);
        else
            processPiece<float> (call, start, frames);
    }
}

template <typename Sample>
void RemoteEngine::processPiece (const AudioCall& call, std::int32_t start, std::int32_t frames)
{
    Exchange exchange (links);
    if (! exchange.hasTurn())
        return;

    auto& block = exchange.reused<AudioBlockMessage>();
    fillRequest<Sample> (block, call, start, frames);
    if (exchange.ask (RequestCode::audioBlock, block))
        takeReply<Sample> (block, call, start, frames);
    else
        playsDry = true;
}
} // namespace vorlan
