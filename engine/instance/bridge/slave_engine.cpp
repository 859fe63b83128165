// The engine that the product ships with: a Slave effect object, whose exceptions end here.
#include "engine/instance/bridge/start_record.h"
#include "engine/instance/effect/effect_object.h"
#include "engine/runtime/log/engine_log.h"

namespace vorlan
{
namespace
{
// The skin's first add-on menu, whose items are the preamp's programs.
constexpr int kPreampMenu = 1;

template <typename Action>
auto orDefault (Action&& action) noexcept -> decltype (action())
{
    try
    {
        return action();
    }
    catch (const std::exception& failure)
    {
        engineLogError ({ "a call to the engine failed: ", failure.what() }, 1);
        return decltype (action())();
    }
}

class SlaveEngine final : public EngineEffect
{
public:
    explicit SlaveEngine (EngineStartRecord& startRecord)
        : record (startRecord), effect (CoreEfct::constructSlave (startRecord))
    {
    }

    void setSampleRate (float sampleRate) override
    {
        orDefault ([&] { effect->dispatcher (AudioEffect::Opcode::setSampleRate, 0, sampleRate); });
    }

    void setBlockSize (int blockSize) override
    {
        orDefault ([&] { effect->dispatcher (AudioEffect::Opcode::setBlockSize, blockSize, 0); });
    }

    void attach() override { effect->attachBridge(); }

    bool getBoolVariable (int variable) override
    {
        return orDefault ([&] { return isOpen() && record.engineCore->getbb (BoolId (variable)); });
    }

    void abandonWaits() override
    {
        if (isOpen())
            effect->parts()->abandonWaits();
    }

    bool loadProgram (std::string_view name) override
    {
        return isOpen() && record.controller->loadProgram (name, kPreampMenu);
    }

    CoreString programName() override
    {
        return orDefault (
            [&] { return isOpen() ? record.engineCore->getbs (TextId::programName) : CoreString(); });
    }

    // The audio thread's calls throw nothing.
    int getLatency() override { return effect->latency(); }

    void processReplacing (float** inputs, float** outputs, int sampleFrames) override
    {
        effect->processReplacing (inputs, outputs, sampleFrames);
    }

    void processDoubleReplacing (double** inputs, double** outputs, int sampleFrames) override
    {
        effect->processDoubleReplacing (inputs, outputs, sampleFrames);
    }

private:
    bool isOpen() const { return record.controller != nullptr; }

    const EngineStartRecord& record;
    const std::unique_ptr<CoreEfct> effect;
};
} // namespace

std::unique_ptr<EngineEffect> createEngine (EngineStartRecord& record)
{
    return std::make_unique<SlaveEngine> (record);
}
} // namespace vorlan
