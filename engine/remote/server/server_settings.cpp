// What a server takes from its configuration.
#include "engine/remote/server/server_settings.h"

#include "engine/documents/keywords/constant_texts.h"
#include "engine/runtime/engine_error.h"
#include "engine/runtime/text/runtime_texts.h"

namespace vorlan
{
namespace
{
RingSettings ringSettingsOf (EngineVariables& engine)
{
    const auto discoveryPort = engine.getbs (TextId::discoveryPort).toInt();
    // The port doubles as the switch of the ring: with 0 or less the defaults are returned, and
    // neither the host's address nor the other discovery variables are asked for.
    if (discoveryPort < 1)
        return {};

    return { .ownAddress = resolveHostAddress (texts::none),
             .discoveryAddress = engine.getbs (TextId::discoveryAddress),
             .discoveryPort = discoveryPort,
             .name = engine.getbs (TextId::discoveryName),
             .suffix = engine.getbs (TextId::discoveryNameSuffix),
             .periodMilliseconds = engine.getbi (IntId::discoveryPeriod),
             .replication = engine.getbi (IntId::discoveryReplication),
             .nextAddress = engine.getbs (TextId::discoveryNextAddress),
             .nextPort = engine.getbs (TextId::discoveryNextPort).toInt() };
}

std::vector<CoreString> servedFoldersOf (EngineVariables& engine, std::string_view moduleFolder)
{
    // The module's folder is served whatever the engine's variables say. A folder that is named
    // twice does no harm, since `ServerFiles::isServed` looks for one match.
    std::vector<CoreString> folders { moduleFolder, engine.getbs (TextId::dataPath),
                                      engine.getbs (TextId::pluginFolder) };
    for (int i = 0, count = engine.getbi (IntId::dataFolderCount); i < count; ++i)
        folders.push_back (engine.getbs (TextId::dataFolder, element (i)));

    // Variables that name no folder must not stay in the list, because `ServerFiles` resolves each
    // entry to a real path and compares files with it.
    std::erase_if (folders, [] (const auto& folder) { return folder.isEmpty() || folder == texts::none; });
    return folders;
}
} // namespace

// The engine is needed only while its variables are read: what the server keeps is in the returned
// settings, and the handle is local.
ServerSettings readServerSettings (InstanceMaker& maker, std::string_view moduleFolder,
                                   std::string_view configFileName)
{
    const auto configPath = CoreString::concat (moduleFolder, configFileName);
    const auto instance = maker.make (configPath, { .controllerStopped = true });
    auto* engine = instance->variables();
    if (engine == nullptr)
        throw CoreAnsx (CoreString::concat ("No engine opens on ", configPath));

    // The host's address serves here only to choose the transport, which also decides below
    // whether there is a ring.
    const auto transport = CoreSckt::transportForHost (engine->getbs (TextId::engineServerAddress));
    // One variable, `pluginFolder`, fills `configFolder` and is also among the served folders, so
    // a change to it moves both. On a transport other than TCP the ring keeps its defaults, even
    // where a discovery port is configured.
    return { .transport = transport,
             .port = engine->getbs (TextId::engineServerPort).toInt(),
             .secondListener = engine->getbb (BoolId::serverBackupAddress),
             .versionText = texts::engineVersion,
             .configPath = configPath,
             .configFolder = engine->getbs (TextId::pluginFolder),
             .servedFolders = servedFoldersOf (*engine, moduleFolder),
             .ring = transport == LinkTransport::tcp ? ringSettingsOf (*engine) : RingSettings {} };
}
} // namespace vorlan
