// Damaged lists, location documents and cache files: nothing crashes, and no file of the user's changes.
#include "tests/engine/library/library_fixture.h"
#include "tests/support/mutation_fuzzer.h"

namespace vorlan
{
using namespace test;

struct HostileInput : LibraryFixture
{
    HostileInput()
    {
        settings.useCache = settings.secondLevelCache = true;
        addProgram ("A.xml", program ("A", "Reverb", tag ("VENDOR", "We")));
        addProgram ("P44.v2p", packed ("P44", program ("P")));
        addBank ("Bank.v2s", { { "Lead.v2p", packed ("Lead", program ("Lead", "Synth")) } });
        folder.write ("Plugins/S.xml", "");
        folder.write ("Setups/Main.xml", list (entry (0, "Lead.v2p", kInBank)));
    }

    Snapshot outsideTheCache() const
    {
        auto files = snapshot();
        std::erase_if (files, [] (const auto& file) { return file.first.starts_with ("Cache"); });
        return files;
    }

    void run (std::vector<std::string> seeds, int rounds,
              const std::function<void (const std::string&)>& read) const
    {
        const auto before = outsideTheCache();
        fuzz ({ .seeds = std::move (seeds),
                .tokens = { "../", "..\\Programs\\", "A.xml", ".v2s", ".vcp", "$RATEKHZ", "~2ndlevel", "-1",
                            "999", "2147483647", "1e99", "\t", "\b", "\r", ":", "<PROGRAM>", "</PROGRAM>",
                            "<CACHE>", "<PATCH>" },
                .rounds = rounds },
              read);
        EXPECT_EQ (outsideTheCache(), before);
    }

    static void useAll (ProgramLibrary& library)
    {
        for (const auto& [index, name] : namesOf (library))
        {
            library.locationFromProgramTree (library.locationToProgramTree (index), { .keepSequence = true });
            library.storeProgramTree (index, library.loadLocation (index));
            library.reloadLocation (index);
        }
        library.buildCategoryTree (false, 0);
        library.sortCategoryTree();
        EXPECT_TRUE (library.setupsByCategoryXml().view().starts_with ("<SETUP>"));
    }

    void fuzzCacheFile (const std::string& name)
    {
        boot();
        ASSERT_TRUE (folder.holds (name));
        run ({ folder.read (name) }, 150,
             [&] (const std::string& bytes)
             {
                 platform::deleteFile (folder.path (name));
                 folder.write (name, bytes);
                 const auto library = boot();
                 EXPECT_EQ (library->countUsedLocations(), 4);
                 useAll (*library);
             });
    }
};

TEST_F (HostileInput, aListText)
{
    run ({ list (entry (2, "A", kPatch) + entry (1, "P$RATEKHZ.v2p", tag ("LOAD", "1"))
                 + entry (0, "Lead.v2p", kInBank) + entry (3, "S.vcp")) },
         300,
         [&] (const std::string& text)
         {
             const auto library = make();
             library->applyListText (text, 1, 44, false, text.size() % 2 == 0);
             library->setDefaultListText (text);
             library->loadListFile (texts::none, 1, {});
             useAll (*library);
         });
}

TEST_F (HostileInput, aLocationDocument)
{
    const auto original = boot();
    const auto patch = CoreRef<CoreXml_>::make();
    patch->parse (list (tag ("GAIN", "3")));

    std::vector<std::string> seeds { list (tag ("PROGRAMLAZY", "1")
                                           + tag ("ORIGINALFILENAME", "Programs/A.xml")) };
    for (const auto& [index, name] : namesOf (*original))
        seeds.push_back (original->locationToProgramTree (index, false, patch).text());

    run (seeds, 500,
         [&] (const std::string& text)
         {
             const auto library = make();
             library->copyLocationFrom (0, 0, *original);
             const auto selected = library->locationFromProgramTree (text, { .resolveLazy = true }).location;
             EXPECT_TRUE (selected >= -1 && selected < ProgramLibrary::kMostLocations);
             useAll (*library);
         });
}

TEST_F (HostileInput, aCacheDocument)
{
    fuzzCacheFile ("Cache/Lead.xml");
}

TEST_F (HostileInput, theIndex)
{
    fuzzCacheFile ("Cache/~2ndlevel.xml");
}

TEST_F (HostileInput, aCacheLine)
{
    settings.cacheCsv = true;
    fuzzCacheFile ("Cache/Lead.csv");
}

TEST_F (HostileInput, theJournal)
{
    settings.cacheCsv = true;
    fuzzCacheFile ("Cache/~2ndlevel.csv");
}
} // namespace vorlan
