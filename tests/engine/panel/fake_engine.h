// A panel on the fake core, with a skin whose first add-on menu offers "Warm" and "Bright".
#pragma once

#include "engine/documents/merging/patch_list.h"
#include "engine/storage/file_system.h"
#include "tests/engine/panel/panel_driver.h"
#include "tests/support/temporary_folder.h"

#include <gtest/gtest.h>

#include <algorithm>

namespace test
{
struct FakeEngine : PanelDriver
{
    static inline const auto kOneAddon = tag ("ADDONS", tag ("ADDON1", tag ("ADDONROOTNAME", "Preamp.xml")));

    FakeEngine()
    {
        folder.write ("Addons/Preamp.xml",
                      tag ("SETUP", addonItem ("Warm", "Warm.xml") + addonItem ("Bright", "Bright.xml")));
        core.setbs (TextId::addOnFolder, folder.path ("Addons/"));
        core.setbs (TextId::skinName, "Skin");
        core.setbs (TextId::configurationPath, "/elsewhere/Engine.XML");
        core.setbs (TextId::persistentPath, folder.path ("Addons/"));
    }

    ~FakeEngine() { panel.reset(); }

    void open (const std::string& skinSections = kOneAddon, bool notifyEnabled = true)
    {
        folder.write ("Skin/ROM.XML", tag ("SKIN", skinSections));
        openWith (CoreRef<Skin>::make (core.sharedSlotObject(), folder.path ("Skin"), CoreRef<CoreFsys>(),
                                       CoreRef<PatchList>(), "", std::span<const CoreString>(), false),
                  notifyEnabled);
    }

    void openWith (CoreRef<Skin> skin, bool notifyEnabled = true)
    {
        panel.emplace (core, host, std::move (skin), BlinkTiming {}, notifyEnabled);
    }

    // Up to the first page at rest, with nothing noted yet.
    void boot (const std::string& skinSections = kOneAddon)
    {
        open (skinSections);
        settle();
        host.forgetOpcodes();
        core.takeWrites();
    }

    TemporaryFolder folder;
    FakeCore core;
};

inline bool holds (const Lines& lines, std::string_view line)
{
    return std::ranges::find (lines, line) != lines.end();
}
} // namespace test
