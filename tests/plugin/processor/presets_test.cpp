// Preset files: saving, loading, deleting and listing.
#include "tests/plugin/support/processor_fixture.h"
#include "tests/support/mutation_fuzzer.h"

#include <gtest/gtest.h>

#if JUCE_LINUX
#include "tests/support/full_disk.h"
#endif

namespace orvanthelium
{
namespace
{
using SaveResult = Services::PresetManager::SaveResult;

std::string presetWithWidth (const std::string& width)
{
    return R"(<Parameters presetName="Other"><PARAM id="WidthLow" value=")" + width + R"("/></Parameters>)";
}

struct Presets : testing::Test, test::ProcessorFixture
{
    Presets() { folder.removeFactoryPresets(); }

    void writeUser (const std::string& name, const std::string& text) const
    {
        folder.write (folder.kUserPresets + name + ".orvanpreset", text);
    }

    void writeFactory (const std::string& name, const std::string& text) const
    {
        folder.write (folder.kFactoryPresets + name + ".orvanpreset", text);
    }

    Services::PresetManager& presets = processor.presetManager;
};

TEST_F (Presets, aSavedOneCarriesItsNameAndBringsItsValuesBack)
{
    EXPECT_TRUE (presets.userPresetFolder.isDirectory());
    const auto name = juce::String::fromUTF8 ("~Saved v1.2 \xC3\xA4\xE2\x82\xAC & more");
    set ("WidthLow", 150);
    ASSERT_EQ (presets.savePreset (name), SaveResult::saved);
    EXPECT_EQ (presets.getCurrentPreset(), name);

    const auto xml =
        juce::parseXML (juce::String (folder.read ("user/" + name.toStdString() + ".orvanpreset")));
    ASSERT_NE (xml, nullptr);
    EXPECT_EQ (xml->getTagName(), "Parameters");
    EXPECT_EQ (xml->getStringAttribute ("presetName"), name);
    EXPECT_EQ (xml->getStringAttribute ("version"), "1.0.0");
    EXPECT_EQ (xml->getNumChildElements(), 92);

    set ("WidthLow", 20);
    presets.savePreset ("Next");
    EXPECT_TRUE (presets.loadPreset (name));
    EXPECT_EQ (get ("WidthLow"), 150);
    EXPECT_EQ (presets.getCurrentPreset(), name);
}

TEST_F (Presets, theNameLoadedUnderTravelsWithTheHostsState)
{
    writeFactory ("Wide", presetWithWidth ("170"));
    presets.loadPreset ("Wide");
    juce::MemoryBlock state;
    processor.getStateInformation (state);

    test::ProcessorFixture other;
    other.processor.setStateInformation (state.getData(), int (state.getSize()));
    EXPECT_EQ (other.processor.presetManager.getCurrentPreset(), "Wide");

    other.processor.presetManager.savePreset ("Mine");
    EXPECT_EQ (other.processor.parameters.copyState()["presetName"].toString(), "Mine");
}

TEST_F (Presets, noneCanBeCalledSave)
{
    for (const auto* name : { "Save", "SAVE", "save" })
        EXPECT_EQ (presets.savePreset (name), SaveResult::reservedName);
    EXPECT_EQ (presets.savePreset (""), SaveResult::noName);

    EXPECT_EQ (presets.userPresetFolder.getNumberOfChildFiles (juce::File::findFilesAndDirectories), 0);
    EXPECT_EQ (presets.getCurrentPreset(), "");
}

TEST_F (Presets, aFailedSaveIsToldAndLeavesTheOldName)
{
    presets.savePreset ("Old");
    folder.makeFolder ("user/Taken.orvanpreset");
    EXPECT_EQ (presets.savePreset ("Taken"), SaveResult::failed);
    EXPECT_EQ (presets.savePreset (juce::String::repeatedString ("long", 100)), SaveResult::failed);

    presets.userPresetFolder.deleteRecursively();
    folder.write ("user", "a file in the folder's place");
    EXPECT_EQ (presets.savePreset ("New"), SaveResult::failed);
    EXPECT_EQ (presets.getCurrentPreset(), "Old");
}

#if JUCE_LINUX
TEST_F (Presets, theOldOneSurvivesADiskThatFillsUpWhileItIsReplaced)
{
    presets.savePreset ("Master");
    const auto old = folder.read ("user/Master.orvanpreset");
    set ("WidthLow", 150);

    for (const auto room : { std::size_t (0), std::size_t (1000), old.size() - 1 })
    {
        {
            const test::FullDisk disk (room);
            EXPECT_EQ (presets.savePreset ("Master"), SaveResult::failed) << room;
        }
        EXPECT_TRUE (folder.read ("user/Master.orvanpreset") == old) << room;
        EXPECT_EQ (presets.userPresetFolder.getNumberOfChildFiles (juce::File::findFiles), 1) << room;
    }
}

TEST_F (Presets, thatDifferInCaseOnlyAreTwo)
{
    set ("WidthLow", 150);
    presets.savePreset ("Master");
    set ("WidthLow", 20);
    presets.savePreset ("master");

    presets.loadPreset ("Master");
    EXPECT_EQ (get ("WidthLow"), 150);
}
#endif

TEST_F (Presets, theUsersWinsOverTheFactorysAndOnlyItCanBeDeleted)
{
    folder.becomeHome();
    writeFactory ("Both", presetWithWidth ("50"));
    writeUser ("Both", presetWithWidth ("150"));
    presets.loadPreset ("Both");
    EXPECT_EQ (get ("WidthLow"), 150);

    EXPECT_TRUE (presets.deletePreset ("Both"));
    EXPECT_EQ (presets.getCurrentPreset(), "");

    presets.loadPreset ("Both");
    EXPECT_EQ (get ("WidthLow"), 50);
    EXPECT_FALSE (presets.deletePreset ("Both"));
    EXPECT_EQ (presets.getCurrentPreset(), "Both");
    EXPECT_EQ (presets.getFactoryPresets(), juce::StringArray ("Both"));
}

TEST_F (Presets, noNameLeadsOutOfTheFolder)
{
    folder.write ("x.orvanpreset", presetWithWidth ("10"));
    writeUser ("sub/x", presetWithWidth ("10"));

    for (const auto& name :
         juce::StringArray { "../x", "../../x", "..\\x", "sub/x", "sub/../../x", folder.path ("x") })
    {
        SCOPED_TRACE (name);
        EXPECT_FALSE (presets.loadPreset (name));
        EXPECT_FALSE (presets.deletePreset (name));
        presets.savePreset (name);
        EXPECT_EQ (folder.read ("x.orvanpreset"), presetWithWidth ("10"));
        EXPECT_EQ (folder.read ("user/sub/x.orvanpreset"), presetWithWidth ("10"));
    }
}

TEST_F (Presets, aBrokenOneChangesNothing)
{
    set ("WidthLow", 150);
    presets.savePreset ("Good");

    const auto nested = [] (int depth)
    {
        return (juce::String::repeatedString ("<a>", depth) + juce::String::repeatedString ("</a>", depth))
            .toStdString();
    };

    std::vector<std::string> broken { "no XML",
                                      nested (100),
                                      nested (30000),
                                      R"(<!DOCTYPE a [<!ENTITY b "&b;&b;">]><a c="&b;"/>)",
                                      R"(<a base64:b="-1.AAAA"/>)",
                                      "<Parameters><?x?>t</Parameters>" };
    const auto whole = presetWithWidth ("10");
    for (std::size_t length = 0; length < whole.size(); ++length)
        broken.push_back (whole.substr (0, length));

    for (const auto& text : broken)
    {
        SCOPED_TRACE (text.substr (0, 100));
        writeUser ("Broken", text);
        ASSERT_FALSE (presets.loadPreset ("Broken"));
        ASSERT_EQ (get ("WidthLow"), 150);
        ASSERT_EQ (presets.getCurrentPreset(), "Good");
    }
    EXPECT_FALSE (presets.loadPreset ("Missing"));
}

TEST_F (Presets, aValueThatIsNotFiniteBecomesTheDefault)
{
    for (const auto* value : { "nan", "inf", "1e999" })
    {
        set ("WidthLow", 150);
        writeUser ("Odd", presetWithWidth (value));
        EXPECT_TRUE (presets.loadPreset ("Odd"));
        EXPECT_EQ (get ("WidthLow"), 100) << value;
    }
}

TEST_F (Presets, noDamageCrashesTheReader)
{
    test::fuzz ({ .seeds = { R"(<?xml version="1.0"?><!-- c -->)" + presetWithWidth ("10") },
                  .tokens = { "<a>", "</a>", "&#0;", "&#xFFFFFFFF;", "&x;", "<![CDATA[", "<!DOCTYPE a [",
                              "nan", "\xF0" },
                  .rounds = 1000 },
                [this] (const std::string& text)
                {
                    writeUser ("Damaged", text);
                    presets.loadPreset ("Damaged");
                    ASSERT_TRUE (std::isfinite (get ("WidthLow")));
                });
}

TEST_F (Presets, areListedByNameIgnoringCase)
{
    EXPECT_TRUE (presets.getFactoryPresets().isEmpty());
    EXPECT_TRUE (presets.getCategories().isEmpty());

    for (const auto* name : { "gamma", "Vocal.Wide", "alpha", "Beta", "sub/deep" })
        writeFactory (name, "");
    folder.write (folder.kFactoryPresets + std::string ("Bass.orvanpresetcategory"), "");
    folder.makeFolder (folder.kFactoryPresets + std::string ("Folder.orvanpreset"));
    writeUser ("Mine", "");

    EXPECT_EQ (presets.getFactoryPresets().joinIntoString (","), "alpha,Beta,gamma,Vocal.Wide");
    EXPECT_EQ (presets.getCategories().joinIntoString (","), "Bass");
    EXPECT_EQ (presets.getUserPresets().joinIntoString (","), "Mine");
}
} // namespace
} // namespace orvanthelium
