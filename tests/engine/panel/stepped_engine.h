// A panel on a real core and without a controller, so that every cycle is the caller's.
#pragma once

#include "engine/documents/merging/patch_list.h"
#include "engine/instance/core/engine_core.h"
#include "engine/storage/file_system.h"
#include "tests/engine/panel/panel_driver.h"

namespace test
{
inline const std::string kShippedContent = REPOSITORY_FOLDER "content/";

struct SteppedEngine : PanelDriver
{
    explicit SteppedEngine (std::string_view folder) : core (argumentsFor (folder)) { openPanel(); }
    ~SteppedEngine() { panel.reset(); }

    void openPanel()
    {
        const auto skin =
            CoreRef<Skin>::make (core.sharedSlotObject(), core.getbs (TextId::skinPath), CoreRef<CoreFsys>(),
                                 CoreRef<PatchList>(), "", std::span<const CoreString>(), false);
        panel.emplace (core, host, skin, BlinkTiming {}, true);
    }

    static ProcessorArguments argumentsFor (std::string_view folder)
    {
        ProcessorArguments arguments { .pool = CoreRef<CorePool>::make(), .sampleRate = 44100 };
        arguments.container = CoreRef<CoreFsyt>::make (arguments.pool);
        arguments.moduleFolder = folder;
        arguments.configFileName = "ORVANTHELIUM.XML";
        return arguments;
    }

    EngineCore core;
};
} // namespace test
