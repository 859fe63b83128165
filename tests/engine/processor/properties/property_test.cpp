// The variables that read and edit the playing program and the libraries.
#include "engine/processor/properties/file_properties.h"
#include "engine/processor/properties/property_tables.h"
#include "engine/stages/controls/signal_table.h"
#include "tests/engine/processor/properties/rich_program.h"
#include "tests/support/allocation_watch.h"

#include <cmath>
#include <set>

namespace vorlan
{
namespace
{
using namespace test;

// The tables give ids as the numbers that peers know.
template <typename Value>
struct Edit
{
    int set;
    Value value;
    IndexPair at = { 0, 0 };
    int get = set;
    int apply = 0; // the command without which it has no effect
};

struct Properties : ProcessorFixture
{
    Properties() { addRichProgram (*this); }

    // Each variable must read the new value, but not before it is set and applied.
    template <typename Id, typename Value, typename Given>
    void expectEdits (Value (CorePrct::*get) (Id, VariableAddress),
                      void (CorePrct::*set) (Id, Given, VariableAddress),
                      std::initializer_list<Edit<std::type_identity_t<Value>>> edits)
    {
        auto& p = boot();
        for (const auto& edit : edits)
        {
            SCOPED_TRACE (edit.set);
            const auto shows = [&] { return (p.*get) (Id (edit.get), { edit.at }) == edit.value; };
            EXPECT_FALSE (shows());
            (p.*set) (Id (edit.set), edit.value, { edit.at });
            if (edit.apply != 0)
            {
                EXPECT_FALSE (shows());
                p.setbv (CommandId (edit.apply), { edit.at });
            }
            EXPECT_TRUE (shows());
        }
    }
};

template <typename Id>
bool hasEachIdOnce()
{
    std::set<Id> ids;
    return std::ranges::all_of (properties::tableOf (Id()),
                                [&] (auto& row) { return ids.insert (row.id).second; });
}
} // namespace

TEST (PropertyTables, noRowHidesAnother)
{
    EXPECT_TRUE (hasEachIdOnce<BoolId>() && hasEachIdOnce<DoubleId>() && hasEachIdOnce<LongId>()
                 && hasEachIdOnce<IntId>() && hasEachIdOnce<ShortId>() && hasEachIdOnce<TextId>()
                 && hasEachIdOnce<CommandId>());
}

TEST_F (Properties, truthValuesComeBack)
{
    keys["FORCEQUADRORUNNING"] = "1";
    expectEdits (&CorePrct::getbb, &CorePrct::setbb, { { 11, true },         { 20, true },
                                                       { 21, false },        { 23, true },
                                                       { 24, true },         { 33, true },
                                                       { 35, true },         { 35, false, {}, 24 },
                                                       { 37, false },        { 41, false },
                                                       { 53, true },         { 187, true, { 5 }, 154 },
                                                       { 196, true, { 4 } }, { 254, false, {}, 255 },
                                                       { 258, true },        { 304, true },
                                                       { 309, true },        { 312, true },
                                                       { 399, true },        { 440, true },
                                                       { 557, true } });
}

TEST_F (Properties, realNumbersComeBack)
{
    arguments.sampleRate = 50000; // a sample is 20 microseconds
    addRichProgram (*this);
    expectEdits (&CorePrct::getbd, &CorePrct::setbd,
                 { { 0, 0.5 },
                   { 1, 0.25 },
                   { 8, 0.125 },
                   { 12, 0.75 },
                   { 19, 2000 },
                   { 92, 4 },
                   { 93, 90 },
                   { 98, 2, { 0 }, 96 },
                   { 98, 7, { 0 }, 97 },
                   { 99, 9, { 0 }, 97 },
                   { 99, 3, { 0 }, 96 },
                   { 120, 0.5, { 0 }, 113 },
                   { 259, 80 },
                   { 131, 12, { 1 }, 131, 133 },
                   { 132, 3, { 1 }, 132, 133 },
                   { 134, 0.5, { 1, 3 }, 134, 143 },
                   { 135, 0.5, { 1 }, 135, 143 },
                   { 136, 0.25, { 1 }, 136, 143 },
                   { 161, 8000, { 0, 1 } },
                   { 161, 4000, { 0, 0 }, 159 },
                   { 150, 2000 },
                   { 155, 0.25 },
                   { 156, 0.125 },
                   { 193, 1 },
                   { 190, 0.5, { 3 }, 188 },
                   { 191, 0.25, { 3 }, 189 },
                   { 188, 0.5, { 4 } },
                   { 189, 0.25, { 4 } },
                   { 292, 0.75, { 6 }, 156 },
                   { 235, 0.5, { 127 } },
                   { 214, -3, { 1 } },
                   { 215, 3, { 1 } },
                   { 216, -2, { 1 } },
                   { 217, 2, { 1 } },
                   { 557, 1.5 } });
}

TEST_F (Properties, wholeNumbersComeBack)
{
    expectEdits (&CorePrct::getbl, &CorePrct::setbl,
                 { { 7, 1000 },
                   { 10, 8707 },
                   { 30, 2 },
                   { 52, 11609, {}, 10 },
                   { 52, 2000 },
                   { 65, 9 },
                   { 70, 9 },
                   { 114, 7 },
                   { 115, 8 },
                   { 117, 9 },
                   { 118, 10 },
                   { 137, 99, { 1, 3 }, 137, 143 },
                   { 158, 5, { 0 } },
                   { 158, 5, { 1 } },
                   { 236, 64 } });
    expectEdits (&CorePrct::getbi, &CorePrct::setbi,
                 { { 44, 32000 },
                   { 66, 48000, {}, 44 },
                   { 67, 9 },
                   { 88, 0, {}, 67 },
                   { 260, 2 },
                   { 294, 64 },
                   { 383, 3 },
                   { 78, 96000, {}, 44 } });
    expectEdits (&CorePrct::getbh, &CorePrct::setbh,
                 { { 21, 0 },
                   { 32, 2 },
                   { 38, 2 },
                   { 45, 4 },
                   { 48, 8 },
                   { 50, 2 },
                   { 51, 21 },
                   { 54, 3 },
                   { 55, 1 },
                   { 112, 4 },
                   { 129, 1, { 0 }, 129, 133 },
                   { 130, 5, { 0 }, 130, 133 },
                   { 130, 0, { 0 }, 130, 133 },
                   { 138, 3, { 1, 2 }, 138, 143 },
                   { 278, 4 },
                   { 532, 1 } });
}

TEST_F (Properties, textsComeBack)
{
    expectEdits (&CorePrct::getbs, &CorePrct::setbs,
                 { { 9, "MIX1" },
                   { 13, "MIX2" },
                   { 39, "MIX3" },
                   { 18, "x.xml" },
                   { 56, "New" },
                   { 64, "More" },
                   { 176, "Them", { 3 }, 339 },
                   { 90, "Square" },
                   { 91, "MIX2" },
                   { 100, "MIX3", { 0 }, 89 },
                   { 103, "a*b" },
                   { 104, "LFO1", { 0 }, 110 },
                   { 105, "LFO2", { 0 }, 111 },
                   { 116, "MIX1", { 0 }, 116, 121 },
                   { 119, "MIX2", { 0 }, 119, 121 },
                   { 252, "MIX3" },
                   { 253, "MIX4" },
                   { 261, "MIX5" },
                   { 126, "MIX1" },
                   { 127, "MIX1" },
                   { 128, "MIX1" },
                   { 139, "MIX1" },
                   { 140, "MIX1" },
                   { 141, "MIX1" },
                   { 142, "MIX1" },
                   { 167, "First" },
                   { 177, "Start" },
                   { 170, "EQS", { 0, 1 }, 175 },
                   { 197, "a" },
                   { 198, "a" },
                   { 201, "a" },
                   { 202, "a" },
                   { 203, "a" },
                   { 204, "a*b" },
                   { 210, "MIX4" },
                   { 211, "MIX4" },
                   { 223, "key" },
                   { 224, "value" },
                   { 383, "Kick" },
                   { 408, "B" },
                   { 408, "A" },
                   { 556, "Large" } });
}

TEST_F (Properties, theProgramShowsItsFigures)
{
    auto& p = boot();
    const auto microseconds = 1000 * 1e6 / 44100;
    for (const auto& [id, at, value] : std::initializer_list<std::tuple<int, IndexPair, double>> {
             { 3, {}, 1 },
             { 14, {}, 2 },
             { 95, { 0 }, 24 },
             { 107, { 0 }, 0.25 },
             { 151, { 0 }, microseconds },
             { 160, { 0, 1 }, microseconds },
             { 160, { 1, 1 }, 0 },
             { 263, { 0, -1 }, gainToDb (0.5) },
             { 263, { 1, -1 }, kSilenceDb },
             { 263, { 0, 12 }, 0 },
             { 357, { int (Signal::mix2) - 1 }, 0.5 } })
        EXPECT_DOUBLE_EQ (p.getbd (DoubleId (id), { at }), value) << id;

    EXPECT_EQ (text (TextId::signalName, element (int (Signal::mix2) - 1)), "MIX2");
    EXPECT_EQ (text (TextId::messageLine, element (-1)), "Executing");
    EXPECT_TRUE (p.getbb (BoolId::programHasAux));
    EXPECT_EQ (p.getbl (LongId::tailLength), 1000);
    p.setbb (BoolId::standby, true);
    EXPECT_EQ (p.getbl (LongId::tailLength), 0);
}

TEST_F (Properties, aMissingOrWrongIndexAndANumberThatIsNoneAreIgnored)
{
    auto& p = boot();
    const auto before = p.getbs (TextId::programDocument);
    for (const auto& address : { VariableAddress(), element (-1), element (128), element (65536) })
    {
        p.setbd (DoubleId::parameterBase, 1, address);
        p.setbd (DoubleId::lfoPhase, 90, address);
        p.setbs (TextId::programText, "x", address);
        EXPECT_EQ (p.getbd (DoubleId::lfoMaxRate, address), 0);
        EXPECT_EQ (text (TextId::parameterLabel, address), "");
    }
    p.setbd (DoubleId::gainPadIn, std::nan (""));
    p.setbd (DoubleId::gainPadOut, HUGE_VAL);
    EXPECT_EQ (p.getbs (TextId::programDocument), before);
}

TEST_F (Properties, whileItBootsOnlySomeAnswer)
{
    auto& p = construct();
    p.setbb (BoolId::autoThread, false);
    p.setbb (BoolId::fullPageSet, false);
    EXPECT_EQ (text (TextId::programFolder), "");
    EXPECT_TRUE (text (TextId::programFolderAtBoot).ends_with ("Programs/"));
    EXPECT_TRUE (p.getbb (BoolId::parameterUsesSecondSlot, element (0)));

    p.boot (true);
    EXPECT_TRUE (p.getbb (BoolId::autoThread));
    EXPECT_FALSE (p.getbb (BoolId::fullPageSet));
}

TEST_F (Properties, aHostParameterIsShownThroughThePrmThatBearsItsNumber)
{
    auto& p = boot();
    const auto shown = [&] (int index)
    {
        return text (TextId::parameterLabel, element (index)) + " "
               + text (TextId::parameterDisplay, element (index)) + " "
               + text (TextId::parameterUnit, element (index));
    };
    p.setbd (DoubleId::parameterBase, 0.75, element (0));
    EXPECT_EQ (shown (0), "Drive +7.500! x");
    EXPECT_EQ (shown (1), "Mix 2 0.750 ");
    EXPECT_EQ (shown (8), "Gain in -6.021 dB");

    p.setbv (CommandId::swapPrms, element (1, 6));
    EXPECT_EQ (p.getbh (ShortId::parameterTag, element (0)), 6);
    p.setbd (DoubleId::parameterBase, 0.25, element (0));
    p.setbv (CommandId::evaluateAllPrms);
    EXPECT_EQ (p.getbd (DoubleId::prmBarFill, element (6)), 0.25);

    p.setbs (TextId::prmPreLabel, "2", element (6));
    EXPECT_EQ (p.getbh (ShortId::parameterTag, element (1)), 6);
    p.setbb (BoolId::prmShown, false, element (6));
    EXPECT_EQ (p.getbh (ShortId::parameterTag, element (1)), -1);
}

TEST_F (Properties, anEditedOutputBalanceSurvivesBeingApplied)
{
    auto& p = boot();
    p.setbd (DoubleId::evfNewOutputBalance, 0.75, element (0));
    p.setbv (CommandId::applyEvf, element (0));
    EXPECT_EQ (p.getbd (DoubleId::evfOutputBalance, element (0)), 0.75);
}

TEST_F (Properties, theWheelAndMidiMoveHostParameters)
{
    keys["MIDICHANNEL"] = "2";
    auto& p = boot();
    const auto mix2 = [&] { return p.getbd (DoubleId::parameter, element (1)); };

    p.setbl (LongId::wheelParameter, 1);
    p.setbi (IntId::parameterSteps, 16, element (1));
    p.setbi (IntId::turnWheel, -2);
    EXPECT_EQ (mix2(), 0.5);

    constexpr std::int32_t controller7AtFull = 0x7F'07'B0'00;
    p.setbh (ShortId::midiMapEntry, 1, element (0xB0, 7));
    p.setbi (IntId::midiEvent, controller7AtFull, element (0, 3));
    EXPECT_FALSE (p.getbb (BoolId::midiReceived));
    p.setbi (IntId::midiEvent, controller7AtFull, element (0, 2));
    EXPECT_TRUE (p.getbb (BoolId::midiReceived));
    EXPECT_EQ (mix2(), 1);

    p.setbh (ShortId::selectMidiSlot, 1);
    for (const auto& [id, value] : { std::pair { 182, 0xB0 }, { 183, 7 }, { 184, 1 }, { 185, 127 } })
        EXPECT_EQ (p.getbi (IntId (id)), value);
}

TEST_F (Properties, theArrayCallAnswersOnlyWhatIsWanted)
{
    auto& p = construct();
    PropertyArrays list (3);
    list.selection = { 1, 1, 0 };
    list.firstKeys = { 5, 6, 6 };
    p.getab (BoolId::parameterUsesSecondSlot, list);
    EXPECT_EQ (list.values, list.selection) << "while booting";

    p.boot (true);
    p.setbb (BoolId::parameterSelectSecondSlot, true, element (6));
    p.getab (BoolId::parameterUsesSecondSlot, list);
    EXPECT_EQ (list.values, (std::vector<std::uint8_t> { 0, 1, 0 }));

    p.setbd (DoubleId::parameterAuxiliary, 0.75, element (1));
    p.getab (BoolId::parameterChanged, list);
    EXPECT_EQ (list.values, (std::vector<std::uint8_t> { 1, 0, 0 }));

    IndexedValueList<double> values (3);
    values.selection = { 0, 1, 0 };
    values.values = { 9, 9, 9 };
    p.getad (DoubleId::parameter, values);
    EXPECT_EQ (values.values, (std::vector<double> { 0, 0.75, 0 }));
}

TEST_F (Properties, theLibraryIsBrowsedByCategory)
{
    const auto flat = addProgram ("Flat", kGainPad + tag ("CATEGORY", "EQ"));
    auto& p = boot();
    ASSERT_GE (p.getbi (IntId::matchTopCategories), 2);
    p.setbs (TextId::searchText, "EQ", element (0));
    EXPECT_EQ (p.getbi (IntId::nextMatchingLocation, element (0, 1)), flat);
    p.setbs (TextId::nameToLocate, "flat");
    EXPECT_EQ (p.getbi (IntId::locationOfName), flat);

    p.setbv (CommandId::rebuildProgramTree);
    std::set<std::string> categories;
    for (int child = 0, count = p.getbi (IntId::categoryChildCount); child < count; ++child)
    {
        p.setbi (IntId::selectCategoryChild, child, element (0));
        categories.insert (text (TextId::categoryName));
    }
    EXPECT_TRUE (categories.contains ("EQ") && categories.contains ("REV"));

    p.setbs (TextId::loadList, "Boot.xml", element (3));
    EXPECT_EQ (text (TextId::locationName, element (300 + flat)), "Flat");
}

TEST_F (Properties, presetsAreListedAndHandedOut)
{
    EXPECT_EQ (boot().getbs (TextId::presetDocument, element (0)), "");

    keys["PRESETSUBPATH"] = "Presets/";
    keys["PRESETSNOTSELECTEDPROGRAM"] = "1";
    folder.write ("Presets/Lists/Boot.xml", tag ("SETUP", listEntry (0, "Soft.xml")));
    folder.write ("Presets/Programs/Soft.xml", tag ("SETUP", tag ("SELECTEDPROGRAM", "1")));
    folder.write ("Presets/Programs/Unlisted.xml", tag ("SETUP", tag ("SELECTEDPROGRAM", "1")));
    addProgram ("Soft", kGainPad);
    auto& p = boot();
    p.setbv (CommandId::rebuildPresetTree);

    EXPECT_EQ (p.getbi (IntId::presetCount), 1);
    EXPECT_EQ (text (TextId::presetName, element (0)), "Soft");
    EXPECT_EQ (text (TextId::presetDocument, element (0)), tag ("SETUP", tag ("TRUEDUMMY", " 1 ")));
    EXPECT_GT (p.getbs (TextId::presetCategoryTree).find ("Soft"), 0);

    for (const auto& [name, location] : { std::pair { "soft", 0 }, { "unlisted", 200 } })
    {
        p.setbs (TextId::nameToLocate, name);
        EXPECT_EQ (p.getbi (IntId::locationOfName), location);
        EXPECT_NE (text (TextId::presetDocument, element (location)), "") << name;
    }
}

TEST_F (Properties, foldersAreListedAndPropertyFilesRead)
{
    keys["PROPERTYSUBPATH"] = "Properties/";
    keys["SKINBODYNAME"] = "Body";
    folder.write ("Properties/Rich.xml",
                  tag ("PROPERTY", tag ("SKIN1", "Red") + tag ("SKIN2", "Blue") + tag ("SKIN4", "Far")));
    auto& p = boot();
    EXPECT_EQ (p.getbh (ShortId::propertySkinCount), 2);
    EXPECT_EQ (text (TextId::propertySkin, element (2)), "Blue");
    select (0);
    EXPECT_EQ (text (TextId::propertySkin, element (2)), "Body");

    p.setbs (TextId::listingFolder, folder.path ("Programs/"));
    p.setbs (TextId::listingPattern, "R*.XML");
    p.setbv (CommandId::listFolder);
    EXPECT_EQ (p.getbi (IntId::listingCount), 1);
    EXPECT_EQ (text (TextId::listingName, element (0)), "Rich.xml");
    EXPECT_EQ (text (TextId::listingName, element (1)), "");
}

TEST_F (Properties, anImportFindsItsItemAndWritesNoFile)
{
    const auto image = containerFile ({ { "Sounds/Lead.xml", programText ("Lead", "") } });
    const auto path = folder.write ("Pack.v2s", image);
    EXPECT_TRUE (properties::importContainer (arguments.pool, "Elsewhere/lead.v2p", path));
    EXPECT_FALSE (properties::importContainer (arguments.pool, "Bass.v2p", path));
    EXPECT_EQ (folder.read ("Pack.v2s"), image);
}

// A call that took a lock would wait for ever here.
TEST_F (Properties, theAudioThreadsCallsNeitherWaitNorAllocateAndMessagesStayReadable)
{
    auto& p = boot();
    const AudioGate::Pause pause (parts().gate);
    const auto calls = [&]
    {
        p.getbl (LongId::latency);
        for (const auto id : { LongId::advanceModulation, LongId::rackLatency, LongId::rackOffset })
            p.setbl (id, 512);
        p.setbi (IntId::midiEvent, 0x7F'07'B0'00, element (10, 0));
        for (const int id : { 155, 156, 188, 189, 190, 191, 193, 235, 292 })
            p.setbd (DoubleId (id), p.getbd (DoubleId (id), element (0)) / 2, element (0));
        p.getbb (BoolId::parameterActive, element (0));
    };
    EXPECT_EQ (allocationsDuring (calls), 0);

    p.setbs (TextId::storeValue, "x");
    for (const auto id :
         { TextId::messageLine, TextId::batchMessage, TextId::bootStatus, TextId::storeValue })
        p.getbs (id, element (0));
}

// With processingLock taken, a get that paused the audio would wait for ever.
TEST_F (Properties, noGetPausesTheAudioButThoseThatAct)
{
    auto& p = boot();
    p.setbs (TextId::listFileName, "Boot.xml");
    const CoreLock::Hold processing (parts().gate.processingLock);

    for (int id = 0; id < 600; ++id)
    {
        if (BoolId (id) != BoolId::selectCrossfade && BoolId (id) != BoolId::runBatchStep)
            p.getbb (BoolId (id), element (0, 0));
        p.getbd (DoubleId (id), element (0, 0));
        p.getbl (LongId (id), element (0, 0));
        p.getbi (IntId (id), element (0, 0));
        p.getbh (ShortId (id), element (0, 0));
        p.getbs (TextId (id), element (0, 0));
    }
    p.setbv (CommandId::evaluateAllPrms);
    p.setck ("NOCHUNK", true);
    EXPECT_GT (p.getck (false).find ("Rich"), 0);
}
} // namespace vorlan
