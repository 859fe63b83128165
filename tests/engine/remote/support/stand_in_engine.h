// An engine for a server to host in tests: it writes its calls down, and answers from their arguments.
#pragma once

#include "engine/remote/hub/served_instance.h"

#include <functional>
#include <mutex>
#include <sstream>
#include <utility>

namespace test
{
// A get answers its id (a bool: whether that is odd; a double: a half more; a text: "text 12"), except that
// the latency is 64. An array's wanted entry gets the sum of its keys added. Of a block, output c is twice
// input c plus input c + 2.
class StandInEngine final : public vorlan::EngineVariables
{
    using Address = vorlan::VariableAddress;

    template <typename Value>
    using List = vorlan::IndexedValueList<Value>;

public:
    // Such as "setbi 5 7 [1 2] @0": name, id, value, pair, and the instance unless that is the core level.
    std::vector<std::string> takeCalls()
    {
        const std::scoped_lock held (lock);
        return std::exchange (calls, {});
    }

    bool getbb (vorlan::BoolId id, Address at) override { return note ("getbb", id, at) % 2 != 0; }
    double getbd (vorlan::DoubleId id, Address at) override { return note ("getbd", id, at) + 0.5; }
    std::int32_t getbi (vorlan::IntId id, Address at) override { return note ("getbi", id, at); }
    std::int16_t getbh (vorlan::ShortId id, Address at) override
    {
        return std::int16_t (note ("getbh", id, at));
    }

    std::int32_t getbl (vorlan::LongId id, Address at) override
    {
        const auto number = note ("getbl", id, at);
        return id == vorlan::LongId::latency ? 64 : number;
    }

    vorlan::CoreString getbs (vorlan::TextId id, Address at) override
    {
        return "text " + std::to_string (note ("getbs", id, at));
    }

    void setbb (vorlan::BoolId id, bool v, Address at) override { note ("setbb", id, at, v); }
    void setbd (vorlan::DoubleId id, double v, Address at) override { note ("setbd", id, at, v); }
    void setbl (vorlan::LongId id, std::int32_t v, Address at) override { note ("setbl", id, at, v); }
    void setbi (vorlan::IntId id, std::int32_t v, Address at) override { note ("setbi", id, at, v); }
    void setbh (vorlan::ShortId id, std::int16_t v, Address at) override { note ("setbh", id, at, v); }
    void setbv (vorlan::CommandId id, Address at) override { note ("setbv", id, at); }

    void setbs (vorlan::TextId id, const vorlan::CoreString& v, Address at) override
    {
        note ("setbs", id, at, v.view());
    }

    void getab (vorlan::BoolId id, List<std::uint8_t>& list, std::int16_t at) override
    {
        fill ("getab", id, list, at);
    }
    void getai (vorlan::IntId id, List<std::int32_t>& list, std::int16_t at) override
    {
        fill ("getai", id, list, at);
    }
    void getad (vorlan::DoubleId id, List<double>& list, std::int16_t at) override
    {
        fill ("getad", id, list, at);
    }
    void getah (vorlan::ShortId id, List<std::int16_t>& list, std::int16_t at) override
    {
        fill ("getah", id, list, at);
    }

    vorlan::CoreString getck (bool lazy, bool) override
    {
        note ("getck", lazy, {});
        return lazy ? "lazy" : "the whole state";
    }

    void setck (std::string_view bytes, bool delayed) override { note ("setck", delayed, {}, bytes); }

    void process (const vorlan::AudioCall& call) override
    {
        if (onBlock)
            onBlock (call);
        call.doublePrecision ? mix<double> (call) : mix<float> (call);
    }

    // Set these before calls can come. Blocks are not written down, so they allocate nothing.
    std::function<void (const std::string&)> onCall;
    std::function<void (const vorlan::AudioCall&)> onBlock;

private:
    template <typename Id, typename... Value>
    int note (std::string_view name, Id id, Address at, const Value&... value)
    {
        std::ostringstream line;
        line << name << ' ' << int (id);
        ((line << ' ' << value), ...);
        if (at.pair)
            line << " [" << at.pair->first << ' ' << at.pair->second << ']';
        if (at.instance != vorlan::kCoreLevel)
            line << " @" << at.instance;

        if (onCall)
            onCall (line.str());
        const std::scoped_lock held (lock);
        calls.push_back (line.str());
        return int (id);
    }

    template <typename Id, typename Value>
    void fill (std::string_view name, Id id, List<Value>& list, std::int16_t instance)
    {
        note (name, id, vorlan::inInstance (instance), list.entryCount());
        for (std::size_t i = 0; i < list.entryCount(); ++i)
            if (const auto sum = std::int64_t (list.firstKeys[i]) + list.secondKeys[i];
                list.selection[i] != 0)
                list.values[i] = Value (list.values[i] + sum);
    }

    template <typename Sample>
    static void mix (const vorlan::AudioCall& call)
    {
        for (int channel = 0; channel < 2; ++channel)
            for (int i = 0; i < call.frames; ++i)
            {
                auto& output = call.output<Sample> (channel)[i];
                const auto result = 2 * call.input<Sample> (channel)[i] + call.input<Sample> (channel + 2)[i];
                output = call.replace ? result : output + result;
            }
    }

    std::mutex lock;
    std::vector<std::string> calls;
};

// It outlives what it makes. The engines stay, so that tests can still look at them.
class StandInMaker final : public vorlan::InstanceMaker
{
public:
    struct Made
    {
        std::string path;
        vorlan::InstanceOptions options;
        StandInEngine engine {};
        std::atomic<bool> released { false };
    };

    vorlan::CoreRef<vorlan::ServedInstance> make (std::string_view path,
                                                  vorlan::InstanceOptions options) override
    {
        std::unique_ptr<Made> fresh (new Made { std::string (path), options });
        if (prepare)
            prepare (fresh->engine);

        const std::scoped_lock held (lock);
        return vorlan::CoreRef<Instance>::make (*all.emplace_back (std::move (fresh)), opens);
    }

    int count() const
    {
        const std::scoped_lock held (lock);
        return int (all.size());
    }

    Made& made (int index) const
    {
        const std::scoped_lock held (lock);
        return *all.at (index);
    }

    // Set these before clients come.
    std::function<void (StandInEngine&)> prepare;
    bool opens = true;

private:
    struct Instance final : vorlan::ServedInstance
    {
        Instance (Made& record, bool isOpen) : made (record), open (isOpen) {}
        ~Instance() override { made.released = true; }

        vorlan::EngineVariables* variables() override { return open ? &made.engine : nullptr; }
        const void* address() const override { return &made; }

        Made& made;
        const bool open;
    };

    mutable std::mutex lock;
    std::vector<std::unique_ptr<Made>> all;
};
} // namespace test
