// A location as a host stores it, and back.
#include "tests/engine/library/library_fixture.h"

namespace vorlan
{
using namespace test;
using LocationDocuments = LibraryFixture;

namespace
{
std::string at (int sequence)
{
    return tag ("SEQUENCE", std::to_string (sequence));
}
} // namespace

TEST_F (LocationDocuments, aStoredProgramGoesOutAndFillsTheSameLocationElsewhere)
{
    const auto library = make(), other = make();
    library->storeProgramTree (3, "<PROGRAM><NAME>Hall</NAME></PROGRAM>");
    const auto text = library->locationToProgramTree (3);
    EXPECT_EQ (
        text,
        "<SETUP><SELECTEDPROGRAM> 3 </SELECTEDPROGRAM><PROGRAM><NAME> Hall </NAME><SEQUENCE> 3 </SEQUENCE>"
        "<ORIGINALFILENAME></ORIGINALFILENAME><VECTORFILENAME> 0 </VECTORFILENAME>"
        "<WASCRYPTED> 0 </WASCRYPTED></PROGRAM></SETUP>");

    EXPECT_EQ (other->locationFromProgramTree (text, {}).location, 3);
    EXPECT_EQ (namesOf (*other), (Names { { 3, "Hall" } }));
    EXPECT_EQ (other->locationToProgramTree (3), text);
}

TEST_F (LocationDocuments, aDeferredContainerProgramIsSavedAndRecalledWithItsContainer)
{
    addBank ("Bank.v2s",
             { { "Lead44.v2p", packed ("Lead44", program ("Lead", "Synth", tag ("VENDOR", "We"))) } });
    const auto open = [&]
    { return withList (list (entry (1, "Lead$RATEKHZ.v2p", kInBank)), { .rateKhz = 44, .deferred = true }); };

    const auto library = open(), recalled = open();
    const auto text = library->locationToProgramTree (1);
    EXPECT_EQ (text, list (tag ("SELECTEDPROGRAM", "1")
                           + program ("Lead", "Synth",
                                      tag ("VENDOR", "We") + at (1) + tag ("ORIGINALFILENAME", "Lead44.v2p")
                                          + tag ("ORIGINALALTERNATIVEFILENAME", "Lead$RATEKHZ.v2p")
                                          + tag ("VECTORFILENAME", "Lead44.v2p") + tag ("WASCRYPTED", "1"))));
    EXPECT_EQ (library->locationSetup (1), "Bank.v2s/");

    EXPECT_EQ (recalled->locationFromProgramTree (text, {}).location, 1);
    EXPECT_TRUE (recalled->hasContainerPath (1) && recalled->isLocationPacked (1));
    EXPECT_EQ (recalled->locationVendor (1), "We");
    EXPECT_EQ (recalled->locationToProgramTree (1), text);
}

TEST_F (LocationDocuments, onlyAProgramOfTheListsContainerKeepsThatContainer)
{
    const auto lead = packed ("Lead", program ("Lead")), both = packed ("Both", program ("Both"));
    addBank ("Bank.v2s",
             { { "Lead.v2p", lead }, { "Lead.v2v", "" }, { "Other.v2p", lead }, { "Both.v2p", both } });
    addProgram ("Both.v2p", both);

    const std::tuple<std::string, std::string, bool> cases[] = {
        { "Lead.v2p", "Lead.v2p", true },    { "Other.v2p", "Other.v2p", true },
        { "Renamed.v2p", "Lead.v2p", true }, { "Both.v2p", "Both.v2p", false },
        { "Mine.v2p", "Mine.v2p", false },   { "Mine.xml", "Mine.xml", false }
    };
    for (const auto& [file, vectorFile, isContained] : cases)
        for (const bool deferred : { false, true })
        {
            const auto library = withList (list (entry (1, "Lead.v2p", kInBank)), { .deferred = deferred });
            library->locationFromProgramTree (
                list (program ("Project", "",
                               at (1) + tag ("ORIGINALFILENAME", file) + tag ("VECTORFILENAME", vectorFile))),
                {});
            EXPECT_EQ (library->hasContainerPath (1), isContained) << file << deferred;
        }
}

TEST_F (LocationDocuments, aSectionGoesByNameBySequenceOrWhereItIsForced)
{
    struct Case
    {
        std::string sections;
        ImportOptions options;
        int location;
        Names names;
    };
    const auto plugin = tag ("VIRELPLUGIN", tag ("NAME", "P") + at (5));
    const Case cases[] = {
        { program ("Old", "", at (4)), {}, 1, { { 1, "Old" } } },
        { program ("old", "", at (4)), {}, 4, { { 1, "Old" }, { 4, "old" } } },
        { program ("Old", "", at (4)), { .keepSequence = true }, 4, { { 1, "Old" }, { 4, "Old" } } },
        { program ("A", "", at (4)) + program ("B", "", at (2)),
          {},
          4,
          { { 1, "Old" }, { 2, "B" }, { 4, "A" } } },
        { program ("A", "", at (4)) + program ("A", "", at (2)), {}, 2, { { 1, "Old" }, { 2, "A" } } },
        { program ("Old", "", at (4)) + program ("B", "", at (1)), {}, 4, { { 1, "B" }, { 4, "Old" } } },
        { tag ("SELECTEDPROGRAM", "7") + tag ("VIRELPLUGIN", tag ("NAME", "P")),
          {},
          7,
          { { 1, "Old" }, { 7, "P" } } },
        { plugin + program ("A", "", at (4)), { .forcedIndex = 1 }, 5, { { 1, "A" }, { 5, "P" } } },
        { program ("A", "", at (-5)), {}, -1, { { 1, "Old" } } },
        { program ("A", "", at (2'000'000'000)) + tag ("SELECTEDPROGRAM", "1"), {}, 1, { { 1, "Old" } } },
        { tag ("SELECTEDPROGRAM", "2E+09"), {}, -1, { { 1, "Old" } } },
        { tag ("CHUNKIGNORE", "0") + program ("A", "", at (1)), {}, 1, { { 1, "A" } } },
        { tag ("CHUNKIGNORE", "1") + program ("A", "", at (1)), {}, 0, { { 1, "Old" } } },
    };

    addProgram ("Old.xml", program ("Old"));
    for (const auto& c : cases)
    {
        const auto library = withList (list (entry (1, "Old")));
        const auto result = library->locationFromProgramTree (list (c.sections), c.options);
        EXPECT_EQ (result.location, c.location) << c.sections;
        EXPECT_EQ (result.ignored, c.location == 0) << c.sections;
        EXPECT_EQ (namesOf (*library), c.names) << c.sections;
    }
}

TEST_F (LocationDocuments, missingFileNamesAreMadeUpAndWhatIsNoDocumentSelectsNothing)
{
    const auto library = make();
    for (const auto& text :
         { program ("A"), list (program ("A")) + "</X>", std::string ("0"), std::string() })
        EXPECT_EQ (library->locationFromProgramTree (text, {}).location, -1) << text;
    EXPECT_EQ (library->countUsedLocations(), 0);

    library->locationFromProgramTree (list (program ("A", "Reverb")), {});
    EXPECT_EQ (library->locationOriginalFileName (0), "dummy.xml");
    EXPECT_EQ (library->locationVectorFile (0, true), "dummy.v2v");
    EXPECT_EQ (library->locationCategory (0, 0), "REV");
}

TEST_F (LocationDocuments, aLazyOneSelectsByFile)
{
    addProgram ("A.xml", program ("A"));
    const auto library = withList (list (entry (7, "A")));
    const auto read = [&] (std::string_view file, bool resolve)
    {
        const auto result = library->locationFromProgramTree (
            list (tag ("SELECTEDPROGRAM", "2") + tag ("PROGRAMLAZY", "1") + tag ("ORIGINALFILENAME", file)),
            { .resolveLazy = resolve });
        EXPECT_TRUE (result.lazyFound);
        return result.location;
    };
    EXPECT_EQ (read ("Programs/A.xml", true), 7);
    EXPECT_EQ (read ("B.xml", true), 2);
    EXPECT_EQ (read ("A.xml", false), 2);
}

TEST_F (LocationDocuments, anEmptyLocationCarriesOnlyTheSelectionAndThePatch)
{
    const auto library = make(), other = make();
    const auto patch = CoreRef<CoreXml_>::make();
    EXPECT_EQ (library->locationToProgramTree (-1, false, patch), list (tag ("SELECTEDPROGRAM", "-1")));

    patch->parse (list (tag ("GAIN", "3")));
    const auto text = library->locationToProgramTree (2, false, patch);
    EXPECT_EQ (text, list (tag ("SELECTEDPROGRAM", "2") + tag ("PATCH", list (tag ("GAIN", "3")))));

    other->storeProgramTree (2, program ("Mine"));
    const auto result = other->locationFromProgramTree (text, {});
    EXPECT_EQ (result.location, 2);
    ASSERT_TRUE (result.patch.isSet());
    EXPECT_EQ (result.patch->toText (false, false), list (tag ("GAIN", "3")));
    EXPECT_EQ (other->loadLocation (2), program ("Mine"));
}

TEST_F (LocationDocuments, aPresetGoesOutAsItsOwnSetup)
{
    const auto preset = list (tag ("SELECTEDPROGRAM", "9"));
    addProgram ("Preset.xml", preset);
    const auto library = withList (listOf ({ "Preset" }));
    EXPECT_EQ (library->locationToProgramTree (0, true), preset);
    EXPECT_TRUE (library->locationToProgramTree (0).view().starts_with ("<SETUP><SELECTEDPROGRAM> 0 "));
}

TEST_F (LocationDocuments, aPluginKeepsItsInceptionThroughEveryExport)
{
    const auto head = tag ("NAME", "Synth") + tag ("VENDOR", "We") + tag ("VIRELFILE", "Plugins/Synth.xml");
    const auto tail = tag ("SUBCATEGORY2", "Long text") + tag ("VIRELINCEPTION", tag ("STATE", "1"));
    const auto library = make();
    library->locationFromProgramTree (
        list (tag ("VIRELPLUGIN", head + at (4) + tag ("CATEGORY", "Unread") + tail)), {});

    EXPECT_TRUE (library->isPluginProgram (4));
    for (int time = 0; time < 2; ++time)
        EXPECT_EQ (library->locationToProgramTree (4),
                   list (tag ("SELECTEDPROGRAM", "4")
                         + tag ("VIRELPLUGIN", head + tag ("CATEGORY", "Synth") + tail)));
}
} // namespace vorlan
