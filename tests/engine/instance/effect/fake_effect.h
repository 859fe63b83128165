// An effect object with its real panel and controller, on processors that are fakes.
#pragma once

#include "engine/instance/bridge/start_record.h"
#include "engine/instance/effect/effect_object.h"
#include "tests/engine/instance/fake_processor.h"

namespace test
{
struct FakeHost : EffectHost
{
    float sampleRate() override { return rate; }
    int blockSize() override { return block; }
    double tempo() override { return 90; }
    std::int16_t processLevel() override { return 4; }

    void parameterAutomated (int index, float value) override
    {
        // A nonzero count makes that many calls throw before one succeeds: with failures at 2, the
        // third call is the first to be recorded. Testing for more than zero first keeps the count
        // from running below zero.
        if (failures > 0 && failures--)
            throw CoreAnsx ("the host has failed");
        automated.emplace_back (index, value);
        // Signalled after the entry is in place, so whoever wakes finds it in the list.
        heard.signal();
    }

    float rate = 0;
    int block = 0, failures = 0;
    std::vector<std::pair<int, float>> automated;
    SharedEvent heard;
};

// The controller has no thread until the bridge is attached.
struct FakeEffect
{
    explicit FakeEffect (FakeFactory::SetUp setUp = {}) : fakes (std::move (setUp))
    {
        record.engineFolder = "engine/";
        record.configurationName = "Name.XML";
        // Done in the body because the effect needs the host, the factory and a filled record.
        effect = CoreEfct::constructSlave (record, { host, fakes.factory() });
    }

    CoreEfct* operator->() const { return effect.get(); }
    CoreCtrl& controller() const { return effect->parts()->controller; }
    CoreDsif& panel() const { return effect->parts()->panel(); }

    FakeEffect& boot()
    {
        // Stops after 20 cycles even if the panel is still busy, so a stuck start shows up in the
        // test's own checks instead of hanging.
        for (int cycle = 0; cycle < 20 && panel().isBusy(); ++cycle)
            controller().updatePanel();
        return *this;
    }

    FakeFactory fakes;
    FakeHost host;
    EngineStartRecord record { nullptr };
    // Declared last and so destroyed first, while the host and the fakes it refers to still exist.
    std::unique_ptr<CoreEfct> effect;
};

template <typename Record>
PortResult setRecord (CorePpwr& port, PortCode code, const Record& record)
{
    return port.setPropertyLocked (code, 0, std::as_bytes (std::span (&record, 1)));
}

// Bytes the port leaves alone keep what the caller passed in, which lets a test see how much was
// written.
template <typename Record>
Record getRecord (CorePpwr& port, PortCode code, Record record = {})
{
    std::int32_t size = 0;
    port.getPropertyLocked (code, 0, std::as_writable_bytes (std::span (&record, 1)), size);
    return record;
}
} // namespace test
