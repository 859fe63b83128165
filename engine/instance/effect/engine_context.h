// All that an engine instance consists of below its effect object: core, skin and panel.
#pragma once

#include "engine/instance/core/engine_core.h"
#include "engine/panel/panel.h"

namespace vorlan
{
class EngineStartRecord;

struct ContextArguments
{
    // The configuration's place comes from this path, or else from the start record, or else from the module.
    CoreString documentPath = texts::none;
    const EngineStartRecord* startRecord = nullptr; // its core, if it has one, is shared

    std::int32_t sampleRate = 0;
    ProcessorFactory factory = makeProcessor;
    bool mayConnect = false; // to the server that the configuration names
};

// It doesn't change once it is built. A missing configuration is no failure here: the boot reports it.
class EngineContext
{
public:
    enum class ServerLink
    {
        none,
        client,
        rackClient
    };

    // Throws when a part cannot be built. The host outlives the context.
    EngineContext (const ContextArguments& arguments, PanelHost& host);
    ~EngineContext();

    const CoreString& configurationName() const { return origin.configFileName; }
    const CoreRef<EngineCore>& core() const { return engineCore; }
    const Skin& skin() const { return *loadedSkin; }
    CoreDsif& panel() const { return *ownPanel; }

    // The engine's files, its skin among them, are the items of one container.
    bool isDataInContainer() const { return dataInContainer; }

    // The link that the constructor made, also when it has broken since.
    ServerLink linkToServer() const { return serverLink; }

private:
    CoreRef<EngineCore> makeCore (const ProcessorFactory& factory) const;
    void connectIfConfigured();
    CoreRef<Skin> loadSkin (const CoreString& otherSkinName);
    void handSkinToCore();

    const ProcessorArguments origin;
    const bool sharesCore;
    const CoreRef<EngineCore> engineCore;
    bool dataInContainer;
    ServerLink serverLink = ServerLink::none;
    CoreRef<Skin> loadedSkin;
    std::unique_ptr<CoreDsif> ownPanel;
};
} // namespace vorlan
