// An engine that runs on a server: its variables and its audio, over three links.
#pragma once

#include "engine/remote/client/client_links.h"

namespace vorlan
{
// What a client asks a server to make for it.
struct Registration
{
    CoreString folder = "", fileName = ""; // of the configuration
    bool member = false;
};

// Any thread may call anything. Audio, the batch line and all other calls have a link each, and don't wait
// for one another.
//
// A time-out or a failed transfer breaks all three links for good, since a late reply would answer the next
// call. Gets then give zero, false, "0" or an empty chunk, sets throw a CoreAnsx with the call's name, and
// blocks leave their outputs alone, all at once. A wrong acknowledgement only throws.
//
// `process` and `latency` are for the audio thread: the one waits for the server, but neither allocates, logs
// or throws.
class RemoteEngine final : public EngineVariables
{
public:
    explicit RemoteEngine (LinkDialler dialler = dialLink, LinkPatience patience = {})
        : links (std::move (dialler), patience)
    {
    }

    ~RemoteEngine() override { disconnect(); }

    // Only opens the links: the server answers for its hub, and setbi (registerClient) attaches to an engine.
    // The host "." is the named pipe.
    bool connect (std::string_view host, std::int32_t port);

    // Has an engine made and attaches to it, at the next server if this one names one. Until `allowLongWaits`
    // all replies together have the time of an opening.
    bool connectToServer (std::string_view host, std::int32_t port, const Registration& registration);

    void disconnect();

    // From a successful connect until the disconnect, also while the links are broken.
    bool isConnected() const noexcept { return connected; }
    bool isBroken() const noexcept { return links.isBroken(); }

    // "host:port" of the last connect.
    CoreString serverName() const;

    // From now on all replies together have one second. It returns when the long waits under way have ended
    // or have been cut off.
    void abandonWaits() { links.abandonWaits(); }
    void allowLongWaits() { links.allowLongWaits(); }

    // What getbl (latency) last answered; 0 from the first block that a broken link has left alone.
    std::int32_t latency() const noexcept { return playsDry ? 0 : knownLatency.load(); }

    // Asks the server for its latency, and throws nothing.
    void refreshLatency();

    bool getbb (BoolId id, VariableAddress address = {}) override;
    void setbb (BoolId id, bool value, VariableAddress address = {}) override;
    double getbd (DoubleId id, VariableAddress address = {}) override;
    void setbd (DoubleId id, double value, VariableAddress address = {}) override;
    std::int32_t getbl (LongId id, VariableAddress address = {}) override;
    void setbl (LongId id, std::int32_t value, VariableAddress address = {}) override;
    std::int32_t getbi (IntId id, VariableAddress address = {}) override;
    void setbi (IntId id, std::int32_t value, VariableAddress address = {}) override;
    std::int16_t getbh (ShortId id, VariableAddress address = {}) override;
    void setbh (ShortId id, std::int16_t value, VariableAddress address = {}) override;
    CoreString getbs (TextId id, VariableAddress address = {}) override;
    void setbs (TextId id, const CoreString& value, VariableAddress address = {}) override;
    void setbv (CommandId id, VariableAddress address = {}) override;
    void getab (BoolId id, PropertyArrays& list, std::int16_t instance = kCoreLevel) override;
    void getai (IntId id, IndexedValueList<std::int32_t>& list, std::int16_t instance = kCoreLevel) override;
    void getad (DoubleId id, IndexedValueList<double>& list, std::int16_t instance = kCoreLevel) override;
    void getah (ShortId id, IndexedValueList<std::int16_t>& list,
                std::int16_t instance = kCoreLevel) override;
    CoreString getck (bool lazy, bool skipPopups = false) override;
    void setck (std::string_view bytes, bool delayed = false) override;
    void process (const AudioCall& call) override;

private:
    using Exchange = ClientLinks::Exchange;

    void beginConnecting (std::string_view host, std::int32_t port);
    bool enterServer (const Registration& registration);
    bool moveToNextServer (std::string_view host, std::int32_t port, const Registration& registration);
    void attach (std::int32_t instanceIndex);

    // Nothing when no reply came.
    template <typename Id, typename Value, typename Argument>
    std::optional<Value> get (const CallFamily<Id, Value, Argument>& family, Id id, VariableAddress address);

    template <typename Id, typename Value>
    void set (LinkCall call, Id id, const Value& value, VariableAddress address);

    template <typename Id, typename Element>
    void getArray (const ArrayFamily<Id, Element>& family, Id id, IndexedValueList<Element>& list,
                   std::int16_t instance);

    template <typename Sample>
    void processPiece (const AudioCall& call, std::int32_t start, std::int32_t frames);

    ClientLinks links;
    std::atomic<bool> connected { false }, playsDry { false };
    std::atomic<std::int32_t> knownLatency { 0 };

    mutable CoreLock nameLock;
    CoreString name = "";
};
} // namespace vorlan
