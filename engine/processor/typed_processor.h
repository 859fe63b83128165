// A processor as its callers see it: typed calls, the state chunk, the audio call and the boot.
#pragma once

#include "engine/processor/processor_arguments.h"
#include "engine/processor/programs/boot_report.h"
#include "engine/variables/engine_variables.h"

#include <memory>

namespace vorlan
{
struct CorePrcs;

// Any thread may call this class. The audio thread may only call `process` and these variables, which neither
// wait nor allocate: latency, advanceModulation, rackLatency, rackOffset, midiEvent and the values of the
// host parameters.
class CorePrct final : public EngineVariables
{
public:
    // It doesn't throw. After a failure every get is zero, and all else does nothing.
    explicit CorePrct (const ProcessorArguments&);
    ~CorePrct() override;

    bool constructionFailed() const { return owner == nullptr; }

    // Runs the next step of the boot, or all that remain.
    BootReport boot (bool runAll);

    // Without force, nothing happens when the meters already have this type.
    void applyMeterType (std::int16_t type, bool force);

    bool getbb (BoolId, VariableAddress = {}) override;
    void setbb (BoolId, bool, VariableAddress = {}) override;
    double getbd (DoubleId, VariableAddress = {}) override;
    void setbd (DoubleId, double, VariableAddress = {}) override;
    std::int32_t getbl (LongId, VariableAddress = {}) override;
    void setbl (LongId, std::int32_t, VariableAddress = {}) override;
    std::int32_t getbi (IntId, VariableAddress = {}) override;
    void setbi (IntId, std::int32_t, VariableAddress = {}) override;
    std::int16_t getbh (ShortId, VariableAddress = {}) override;
    void setbh (ShortId, std::int16_t, VariableAddress = {}) override;
    CoreString getbs (TextId, VariableAddress = {}) override;
    void setbs (TextId, const CoreString&, VariableAddress = {}) override;
    void setbv (CommandId, VariableAddress = {}) override;
    void getab (BoolId, PropertyArrays&, std::int16_t instance = kCoreLevel) override;

    CoreString getck (bool lazy, bool skipPopups = false) override;
    void setck (std::string_view bytes, bool delayed = false) override;

    void process (const AudioCall&) override;

    // For tests and benchmarks that look inside. Not after a failed construction.
    CorePrcs& parts() { return *owner; }

private:
    std::unique_ptr<CorePrcs> owner;
};
} // namespace vorlan
