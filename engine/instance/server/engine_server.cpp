// Server mode: a Master effect object for each client that asks for one.
#include "engine/instance/server/engine_server.h"

#include "engine/instance/effect/effect_object.h"

namespace vorlan
{
namespace
{
class ServedMaster final : public ServedInstance
{
public:
    ServedMaster (std::string_view configurationPath, InstanceOptions options)
        : effect (CoreEfct::constructMaster (configurationPath, { .stopController = options.controllerStopped,
                                                                  .servedToRack = options.member }))
    {
    }

    EngineVariables* variables() override
    {
        return effect->isDisabled() ? nullptr : &effect->parts()->core();
    }
    const void* address() const override { return effect.get(); }

private:
    const std::unique_ptr<CoreEfct> effect;
};

class MasterMaker final : public InstanceMaker
{
public:
    CoreRef<ServedInstance> make (std::string_view configurationPath, InstanceOptions options) override
    {
        return CoreRef<ServedMaster>::make (configurationPath, options);
    }
};

MasterMaker masterMaker;
} // namespace

CoreRef<ServerListenerPair> startEngineServer (std::string_view folder, std::string_view configurationName)
{
    return CoreRef<ServerListenerPair>::make (readServerSettings (masterMaker, folder, configurationName),
                                              masterMaker);
}
} // namespace vorlan
