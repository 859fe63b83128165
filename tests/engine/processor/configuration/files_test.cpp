// How a processor finds its configuration and its data, and how it saves its settings.
#include "engine/processor/configuration/setup_writer.h"
#include "engine/runtime/files/paths.h"
#include "tests/engine/processor/processor_fixture.h"

namespace
{
using namespace vorlan;
using test::tag;

struct ConfigurationFiles : test::ProcessorFixture
{
    const Configuration& read (std::string_view fileText)
    {
        folder.write (kConfigurationFile, fileText);
        EXPECT_FALSE (reconstruct().constructionFailed());
        return parts().configuration;
    }

    static std::string master (std::string_view content) { return tag ("MASTER", content); }
    static std::string hDim (int value) { return tag ("HDIM", std::to_string (value)); }

    bool save() { return saveSetup (parts().configuration, parts().midiMap, parts().status.tempo); }
};

TEST_F (ConfigurationFiles, areReadInEveryTextFormAndBrokenOnesAreJustUnread)
{
    std::string wide = "\xFF\xFE";
    for (const auto character : master (hDim (3)))
        wide += { character, '\0' };

    struct Case
    {
        std::string text;
        bool isRead;
    };
    for (const auto& c : { Case { master ("<!-- " + hDim (9) + " -->" + hDim (2) + hDim (3)), true },
                           { wide, true },
                           { R"({"MASTER":{"HDIM":"3"}})", true },
                           { master (hDim (3)) + "</A></B>", false },
                           { tag ("OTHER", hDim (3)), false } })
    {
        const auto& configuration = read (c.text);
        EXPECT_EQ (configuration.source.configRead, c.isRead) << c.text;
        EXPECT_EQ (configuration.settings.hDim, c.isRead ? 3 : 1) << c.text;
    }
}

TEST_F (ConfigurationFiles, aNameMayHaveDotsAndLackItsExtension)
{
    folder.write ("Preamp 1.5.xml", master (hDim (3)));
    for (const auto* name : { "Preamp 1.5", "PREAMP 1.5.XML" })
    {
        arguments.configFileName = name;
        EXPECT_FALSE (reconstruct().constructionFailed());
        EXPECT_EQ (parts().settings.hDim, 3) << name;
    }
}

TEST_F (ConfigurationFiles, anInstallersOverlayReplacesKeysUnlessItIsBroken)
{
    folder.write ("Engine_installer.xml", master (hDim (5)));
    const auto text = master (hDim (2) + tag ("GUIRATE", "7"));
    EXPECT_EQ (read (text).settings.hDim, 5);
    EXPECT_EQ (parts().settings.guiRate, 7);
    EXPECT_TRUE (parts().configuration.source.installerOverlayUsed);

    folder.write (
        "Engine_installer.xml",
        R"(<?xml version="1.0"/><!DOCTYPE MASTER SYSTEM "/>"><!-- /> -->)"
            + master ("<SKINNAME/><HDIM>5</>" + tag ("ENGINEVERSION", "/><![CDATA[/>]]>") + "<VENDOR />"));
    EXPECT_EQ (read (master (tag ("SKINNAME", "Old") + tag ("VENDOR", "Old"))).settings.hDim, 5);
    EXPECT_TRUE (parts().settings.skinName.isEmpty() && parts().settings.vendor.isEmpty());

    for (const auto& broken :
         { master (hDim (5)) + "</A></B>", std::string ("<MASTER><HDIM>5</HDIM><GUIRATE>"),
           std::string ("<MASTER><HDIM>5</HDIM><GUIRATE/>"), std::string ("<MASTER><HDIM>5</HDIM><GUIRATE/"),
           std::string (R"({"MASTER":{"HDIM":"5","GUIRATE":")") })
    {
        folder.write ("Engine_installer.xml", broken);
        EXPECT_EQ (read (text).settings.hDim, 2) << broken;
        EXPECT_EQ (parts().settings.guiRate, 7) << broken;
    }
}

TEST_F (ConfigurationFiles, aRedirectLeadsToAnotherFileAndItsFolder)
{
    const auto target = folder.write ("Shared/Other.xml", master (hDim (4) + tag ("DATAPATH", "")));
    const auto redirect = master (hDim (2) + tag ("REDIRECT", target));
    EXPECT_EQ (read (redirect).settings.hDim, 4);
    EXPECT_EQ (parts().configuration.source.fileName.view(), "Other");
    EXPECT_EQ (forwardSlashes (parts().settings.dataPath).view(),
               forwardSlashes (folder.path ("Shared/")).view());

    folder.write ("Shared/Other.xml", "</A></B>");
    EXPECT_EQ (read (redirect).settings.hDim, 2);
    EXPECT_FALSE (parts().configuration.source.configRead);

    folder.write ("Fx.xml", master (hDim (6)));
    folder.write ("Fx.bundle/Contents/x64/Engine.xml", master (tag ("REDIRECTPARENTLEVEL", "3")));
    arguments.moduleFolder = folder.path ("Fx.bundle/Contents/x64/");
    reconstruct();
    EXPECT_EQ (parts().settings.hDim, 6);
}

TEST_F (ConfigurationFiles, anEmptyDataPathIsTheModuleFolderAndAMissingOneTheFixedPath)
{
    for (const auto* blank : { "", "  " })
        EXPECT_EQ (read (master (tag ("DATAPATH", blank))).settings.dataPath.view(),
                   arguments.moduleFolder.view());
    EXPECT_EQ (read (master (hDim (1))).settings.dataPath.view(), "C:\\VorlanTempRepository\\");
}

TEST_F (ConfigurationFiles, pathsFollowFromTheDataPath)
{
    folder.write ("Skins/Only.V2S", "");
    folder.write ("Skins/More/Base_MERGESKIN_A.V2S", "");
    folder.write ("Skins/More/Other.V2S", "");
    const auto& paths =
        read (master (tag ("DATAPATH", "") + tag ("SKINSUBPATH", "Skins/") + tag ("ADDONSUBPATH", "Add\\")
                      + tag ("MERGESKINROOTNAME", "Base") + tag ("MERGESKINSUBPATH", "More/")
                      + tag ("ALTERNATIVEDATAPATH", "z\\") + tag ("ALTERNATIVEDATAPATH", "b/")
                      + tag ("ALTERNATIVEDATAPATH", "Z/")))
            .paths;

    EXPECT_TRUE (paths.chosenSkin == "Only.V2S" || paths.chosenSkin == "More") << paths.chosenSkin.view();
    ASSERT_EQ (paths.mergeSkinAddons.size(), 1u);
    EXPECT_TRUE (paths.mergeSkinAddons[0].view().ends_with ("Skins/More/Base_MERGESKIN_A.V2S"));
    EXPECT_EQ (paths.addonFolder.view(), forwardSlashes (folder.path ("Add/")).view());
    EXPECT_EQ (paths.dataFolders.size(), 2);
    EXPECT_EQ (paths.dataFolders.nameAt (1).view(), "Z/");
}

TEST_F (ConfigurationFiles, aContainerAsDataPathIsOpenedAndBringsItsOwnDefaultsAndPresets)
{
    const auto list = tag ("SETUP", test::listEntry (0, "Init.xml"));
    folder.write ("Lib.V2S", test::containerFile (
                                 { { "Lists/Boot.xml", list },
                                   { "Programs/Init.xml", test::programText ("Packed", test::kGainPad) } }));
    folder.write (
        "Lib_PRESETS.V2S",
        test::containerFile ({ { "Boot.xml", list }, { "Init.xml", test::programText ("Preset", "") } }));
    arguments.container = CoreFsys::constructBare (arguments.pool);
    keys["DATAPATH"] = "Lib.V2S";
    keys["FREEZERESOURCES"] = "0";
    boot();

    EXPECT_EQ (programName(), "Packed");
    EXPECT_EQ (parts().settings.chunkType, 2);
    EXPECT_TRUE (parts().settings.keepSequence && parts().settings.extPresetDisable);
    EXPECT_FALSE (parts().settings.freezeResources);
    EXPECT_TRUE (parts().configuration.paths.alternateSkinFile.view().ends_with ("Lib_SKIN.V2S"));
    EXPECT_EQ (parts().libraries.presetCount, 1);
    EXPECT_EQ (parts().libraries.presets->locationName (0).view(), "Preset");
}

TEST_F (ConfigurationFiles, onlyTheFirstSetupHasPresetsFromAFolderOrFromSeveralContainers)
{
    const auto list = [] (const std::string& file) { return tag ("SETUP", test::listEntry (0, file)); };
    folder.write ("Presets/Lists/Boot.xml", list ("A.xml"));
    folder.write ("Presets/Programs/A.xml", test::programText ("Loose", ""));
    for (const std::string name : { "B", "C" })
        folder.write ("Packs/Pack" + name + ".V2S",
                      test::containerFile ({ { "Boot.xml", list (name + ".xml") },
                                             { name + ".xml", test::programText (name, "") } }));

    keys["PRESETSUBPATH"] = "Presets/";
    construct();
    EXPECT_EQ (parts().libraries.presetCount, 1);
    EXPECT_EQ (parts().libraries.presets->locationName (0).view(), "Loose");

    keys["PRESETSUBPATHROOTNAME"] = "Packs/Pack.V2S";
    construct();
    EXPECT_EQ (parts().libraries.presetCount, 2);
    EXPECT_EQ (parts().libraries.presets->locationName (1).view(), "C");

    arguments.setupNumber = 2;
    construct();
    EXPECT_FALSE (parts().libraries.presets.isSet());
}

TEST_F (ConfigurationFiles, savedSettingsComeBackAndTheLatencyStays)
{
    keys["AUTOTHREAD"] = "0";
    keys["ALTERNATIVEDATAPATH"] = "A/";
    keys["SOMETHINGELSE"] = "kept";
    boot().setbh (ShortId::unitLimit, 3);
    processor->setbs (TextId::skinPath, "Red<HDIM>9");
    parts().midiMap.editSlot (7, 177, 0);

    for (int restart = 0; restart < 3; ++restart)
    {
        processor->setbv (CommandId::saveSetup);
        reconstruct().boot (true);
        EXPECT_EQ (processor->getbl (LongId::latency), 644);
    }

    EXPECT_FALSE (parts().settings.autoThread);
    EXPECT_EQ (parts().settings.hDim, 3);
    EXPECT_EQ (parts().status.tempo, 120);
    EXPECT_EQ (parts().midiMap.slot (7).controller, 0);
    EXPECT_EQ (parts().configuration.paths.alternativeDataPaths.size(), 1u);
    EXPECT_NE (folder.read (kConfigurationFile).find ("kept"), std::string::npos);
}

TEST_F (ConfigurationFiles, aLookAheadThatIsNotInUseIsSavedAllTheSame)
{
    read (R"({"MASTER":{"FORCEOFFSET":"-1","AHEADLENGTH":"5000"}})");
    EXPECT_TRUE (save());
    EXPECT_TRUE (folder.read (kConfigurationFile).starts_with ('{'));
    reconstruct();
    EXPECT_EQ (parts().settings.aheadLength, 5000);
}

// A setup's section can override a key of MASTER, whose value then only holds for the other setups.
TEST_F (ConfigurationFiles, aSetupIsSavedInItsOwnSectionAndBendsNoOther)
{
    const auto setup2 = hDim (5) + tag ("ZEROLATENCY", "1") + tag ("MIDICTRMIX1", "7");
    folder.write (kConfigurationFile, master (hDim (2) + tag ("GUIRATE", "7") + tag ("PROGRAMRATE", "4000")
                                              + tag ("MIDISTSMIX1", "180") + tag ("SETUP2", setup2)));
    const auto reopen = [&] (int number) -> CorePrcs&
    {
        arguments.setupNumber = number;
        reconstruct();
        return parts();
    };
    const auto latency = reopen (1).compensation.reportedLatency();

    auto& second = reopen (2);
    second.settings.hDim = 6;
    second.settings.guiRate = 8;
    second.settings.programRate = 5000;
    second.midiMap.editSlot (0, 181, 7);
    EXPECT_TRUE (save());

    const auto& again = reopen (2);
    EXPECT_EQ (again.settings.hDim, 6);
    EXPECT_EQ (again.settings.guiRate, 8);
    EXPECT_EQ (again.settings.programRate, 5000);
    EXPECT_EQ (again.midiMap.slot (0).status, 181);

    const auto& first = reopen (1);
    EXPECT_EQ (first.settings.hDim, 2);
    EXPECT_EQ (first.settings.guiRate, 8) << "which only MASTER has";
    EXPECT_EQ (first.settings.programRate, 4000);
    EXPECT_EQ (first.compensation.reportedLatency(), latency);
}

TEST_F (ConfigurationFiles, twoInstancesKeepEachOthersSettings)
{
    read (master (hDim (2) + tag ("GUIRATE", "7") + tag ("FONTCOLOUR", "1")));
    CorePrct other (arguments);
    other.parts().settings.guiRate = 8;
    other.parts().settings.fontColour = 2;
    parts().settings.hDim = 3;
    parts().settings.fontColour = 3;

    for (auto* instance : { &other, processor.get(), &other })
        instance->setbv (CommandId::saveSetup);
    reconstruct();
    EXPECT_EQ (parts().settings.guiRate, 8);
    EXPECT_EQ (parts().settings.hDim, 3);
    EXPECT_EQ (parts().settings.fontColour, 3) << "the last to change it";
}

TEST_F (ConfigurationFiles, aDamagedOrForeignFileIsNeverOverwritten)
{
    const auto damaged = master (hDim (2)) + "</A></B>";
    read (master (hDim (2)));
    folder.write (kConfigurationFile, damaged); // while it is in use
    EXPECT_FALSE (save());
    EXPECT_EQ (folder.read (kConfigurationFile), damaged);

    for (const auto& text : { damaged, tag ("OTHER", "1"), master (tag ("REDIRECT", "gone.xml")) })
    {
        read (text);
        EXPECT_FALSE (save());
        EXPECT_EQ (folder.read (kConfigurationFile), text);
    }

    arguments.configText = master (hDim (3));
    EXPECT_EQ (read (master (hDim (2))).settings.hDim, 3);
    EXPECT_FALSE (save());
    EXPECT_EQ (folder.read (kConfigurationFile), master (hDim (2)));
}
} // namespace
