// The server's half of the typed calls and of the audio block.
#include "engine/remote/server/typed_calls.h"

#include "bridges/processor_state.h"

namespace vorlan
{
namespace
{
// Subnormals count as zero, as in a plug-in's call, so that a block sounds the same on a server.
class [[nodiscard]] WithoutDenormals
{
public:
    WithoutDenormals()
    {
        bridges::setFlushToZero (true);
        bridges::setDenormalsAreZero (true);
    }

    // Writes back the whole control register, rounding mode and exception flags included, so
    // nothing that the engine changed there reaches the thread's later work.
    ~WithoutDenormals() { _mm_setcsr (callersMode); }
    WithoutDenormals (const WithoutDenormals&) = delete;
    WithoutDenormals& operator= (const WithoutDenormals&) = delete;

private:
    // As a member initializer this runs before the constructor's body, so it still reads the mode
    // that the caller had set.
    const unsigned callersMode = _mm_getcsr();
};

// The deleter of the `unique_ptr` in `processInPlace`. It is not called for a null pointer, so a
// lock that was not acquired is not released.
struct Release
{
    void operator() (CoreLock* lock) const { lock->release(); }
};

// Tells whether a field has room for `count` elements. Ten bytes hold two elements of four bytes,
// since 10 / 4 is 2, so a count of 3 is refused. Dividing the size avoids the overflow that
// multiplying a large count could bring.
bool holds (const LinkField& field, std::int32_t count, std::size_t elementBytes)
{
    return count >= 0 && std::size_t (count) <= field.size() / elementBytes;
}

bool isPlayable (const AudioBlockMessage& block)
{
    constexpr int most = AudioBlockMessage::kChannels;
    const auto frames = block.frames.get();
    const int channels = block.channels.get(), inputs = block.inputChannels.get();
    const auto holdsFrames = [&] (const auto& field) { return holds (field, frames, block.sampleBytes()); };

    // The order matters: the channel counts are checked before `travellingChannels` is used to cut
    // the span. Only the channels that travelled must hold the frames: 512 frames of four bytes
    // need 2048 bytes in each. `inputs` may exceed `channels`, and a block without frames is not
    // playable.
    return frames > 0 && channels >= 1 && channels <= most && inputs >= 0 && inputs <= most
           && std::ranges::all_of (std::span (block.samples).first (block.travellingChannels()), holdsFrames);
}
} // namespace

// Each case leads to a function that first receives the message of its own type, so the code alone
// decides how the following bytes are read. The labels are constants, and two calls with the same
// code would not compile.
bool TypedCallServer::serveTypedCall (RequestCode code, ServedInstance& instance)
{
    auto& engine = *instance.variables();

    // clang-format off
    switch (code)
    {
        case RequestCode::audioBlock:      return serveBlock (instance);
        case calls::bools.get.code:        return serveGet (calls::bools, engine);
        case calls::bools.set.code:        return serveSet (calls::bools, engine);
        case calls::doubles.get.code:      return serveGet (calls::doubles, engine);
        case calls::doubles.set.code:      return serveSet (calls::doubles, engine);
        case calls::longs.get.code:        return serveGet (calls::longs, engine);
        case calls::longs.set.code:        return serveSet (calls::longs, engine);
        case calls::ints.get.code:         return serveGet (calls::ints, engine);
        case calls::ints.set.code:         return serveSet (calls::ints, engine);
        case calls::shorts.get.code:       return serveGet (calls::shorts, engine);
        case calls::shorts.set.code:       return serveSet (calls::shorts, engine);
        case calls::strings.get.code:      return serveGet (calls::strings, engine);
        case calls::strings.set.code:      return serveSet (calls::strings, engine);
        case calls::intArrays.get.code:    return serveArray (calls::intArrays, engine);
        case calls::boolArrays.get.code:   return serveArray (calls::boolArrays, engine);
        case calls::doubleArrays.get.code: return serveArray (calls::doubleArrays, engine);
        case calls::shortArrays.get.code:  return serveArray (calls::shortArrays, engine);
        case calls::command.code:          return serveCommand (engine);
        case calls::getChunk.code:         return serveGetChunk (engine);
        case calls::setChunk.code:         return serveSetChunk (engine);
        // Needs nothing from the engine, yet is reached only in a session that has one, because
        // `ServerSession::serveCommand` checks for it first.
        case RequestCode::readFile:        return serveFile();
        default:                           return true;
    }
    // clang-format on
}

template <typename Id, typename Value, typename Argument>
bool TypedCallServer::serveGet (const CallFamily<Id, Value, Argument>& family, EngineVariables& engine)
{
    ValueMessage<Value> message;
    if (! channel.receive (message))
        return false;

    // The result goes into the message that brought the request, which then travels back as the
    // answer.
    message.value.replace ((engine.*family.getter) (Id (message.id.get()), message.address()));
    return channel.sendAck (message);
}

template <typename Id, typename Value, typename Argument>
bool TypedCallServer::serveSet (const CallFamily<Id, Value, Argument>& family, EngineVariables& engine)
{
    ValueMessage<Value> message;
    if (! channel.receive (message))
        return false;

    (engine.*family.setter) (Id (message.id.get()), message.value.get(), message.address());
    // Sent after the setter has returned, so an acknowledged value has been handed to the engine.
    // If the setter throws, no answer is sent and the session ends.
    return channel.sendAck();
}

template <typename Id, typename Element>
bool TypedCallServer::serveArray (const ArrayFamily<Id, Element>& family, EngineVariables& engine)
{
    auto& message = channel.reused<ArrayMessage<Element>>();
    if (! channel.receive (message))
        return false;

    const auto count = message.entryCount.get();
    // A selection takes one byte an entry and a key four, so a count of 3 needs 3, 12 and 12
    // bytes. This must precede `resize`, which would otherwise allocate for whatever number the
    // client states.
    if (! holds (message.selection, count, 1) || ! holds (message.firstKeys, count, sizeof (std::int32_t))
        || ! holds (message.secondKeys, count, sizeof (std::int32_t)))
        return false;

    // The lists are kept between calls, one for each element type. `std::get` by type compiles
    // only as long as no element type occurs twice in the tuple.
    auto& list = std::get<IndexedValueList<Element>> (lists);
    // Drops the results of the previous call of this type, which could otherwise be returned for
    // an entry that the getter leaves alone.
    list.values.clear();
    list.resize (count);
    message.selection.copyTo (std::span (list.selection));
    message.firstKeys.copyTo (std::span (list.firstKeys));
    message.secondKeys.copyTo (std::span (list.secondKeys));
    message.selection.assign (list.selection); // The reply has no more entries than were asked for.
    message.firstKeys.assign (list.firstKeys);
    message.secondKeys.assign (list.secondKeys);

    (engine.*family.getter) (Id (message.id.get()), list, message.instance.get());
    message.values.assign (list.values);
    return channel.sendAck (message);
}

bool TypedCallServer::serveCommand (EngineVariables& engine)
{
    VoidCallMessage message;
    if (! channel.receive (message))
        return false;

    engine.setbv (CommandId (message.id.get()), message.address());
    return channel.sendAck();
}

bool TypedCallServer::serveGetChunk (EngineVariables& engine)
{
    ChunkMessage message;
    if (! channel.receive (message))
        return false;

    const auto chunk = engine.getck (message.flag.get());
    // The terminator travels too, so a chunk of five characters takes six bytes. An empty chunk
    // sends none at all, not a lone terminator, and its length is then 0.
    message.chunk.assign (chunk.text(), chunk.isEmpty() ? 0 : chunk.view().size() + 1);
    message.length.replace (std::int32_t (message.chunk.size()));
    return channel.sendAck (message);
}

bool TypedCallServer::serveSetChunk (EngineVariables& engine)
{
    ChunkMessage message;
    if (! channel.receive (message) || ! holds (message.chunk, message.length.get(), 1))
        return false;

    // The field may hold more bytes than the stated length. With eight bytes and a length of 6,
    // the engine sees the first six.
    engine.setck (message.chunk.bytes().substr (0, message.length.get()), message.flag.get());
    return channel.sendAck();
}

bool TypedCallServer::serveFile()
{
    FileMessage message;
    if (! channel.receive (message))
        return false;

    // A file that is not served, is missing, is empty or is too large gives the same answer: no
    // content and a size of 0. The session goes on.
    message.content.assign (files.read (message.path.get()));
    message.size.replace (std::int32_t (message.content.size()));
    return channel.sendAck (message);
}

bool TypedCallServer::serveBlock (ServedInstance& instance)
{
    auto& block = channel.reused<AudioBlockMessage>();
    if (! channel.receive (block))
        return false;

    // A block that fails the check is not played but is still sent back, so the client gets its
    // answer and the session continues.
    if (isPlayable (block))
        processInPlace (block, instance);

    constexpr std::size_t mostBytesInOnePiece = 1 << 20;
    // Fits the socket's buffer to this block, up to 1 MiB: a block of 16,500 bytes asks for just
    // that, one of 3,000,000 for 1,048,576.
    channel.socket()->setBufferSize (std::int32_t (std::min (wireSizeOf (block), mostBytesInOnePiece)));
    return channel.send (block);
}

// Expects a block that `isPlayable` accepted. The engine reads and writes through the same
// pointers, so the output replaces the input in the message that `serveBlock` sends back.
void TypedCallServer::processInPlace (AudioBlockMessage& block, ServedInstance& instance)
{
    // Always four: a block of two channels may well state four inputs.
    std::array<void*, AudioBlockMessage::kChannels> pointers;
    for (int i = 0; i < AudioBlockMessage::kChannels; ++i)
    {
        const bool travelled = i < block.travellingChannels();
        // Cleared again for each block, because the engine may have written output into these
        // buffers during the last one, which would now be heard as input.
        if (! travelled)
            silentChannels[i].assignZeros (block.frames.get() * block.sampleBytes());
        // If two channels travelled, pointers 0 and 1 lead into the message and 2 and 3 into the
        // silent buffers, whose content is not sent back.
        pointers[i] = (travelled ? block.samples : silentChannels)[i].data();
    }

    // While the engine plays for another session, this one's block goes back as it came.
    const std::unique_ptr<CoreLock, Release> turn (instance.blockLock.tryAcquire() ? &instance.blockLock
                                                                                   : nullptr);
    if (turn == nullptr)
        return;

    // Declared after `turn`, so it is destroyed first: the caller's floating-point mode is back
    // before the lock is released, even if the engine throws.
    const WithoutDenormals mode;
    instance.variables()->process ({ .inputs = pointers.data(),
                                     .outputs = pointers.data(),
                                     .frames = block.frames.get(),
                                     .replace = block.replace.get(),
                                     .hostWord = block.hostWord.get(),
                                     .tempo = block.tempo.get(),
                                     .doublePrecision = block.doublePrecision.get(),
                                     .channels = block.channels.get(),
                                     .inputChannels = block.inputChannels.get() });
}
} // namespace vorlan
