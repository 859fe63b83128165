// One library on several threads, and several libraries on one folder.
#include "tests/engine/library/library_fixture.h"
#include "tests/engine/runtime/threads/on_threads.h"

namespace vorlan
{
using namespace test;

struct LibraryThreads : LibraryFixture
{
    static constexpr int kPrograms = 30;

    LibraryThreads()
    {
        for (int number = 0; number < kPrograms; ++number)
        {
            const auto name = 'P' + std::to_string (number);
            addProgram (name + ".xml", program (name, std::to_string (number % 4 + 1)));
        }
    }
};

TEST_F (LibraryThreads, listsExportsTreesAndAccessorsRunSideBySide)
{
    const auto library = boot(), other = boot();
    const std::function<void (int)> jobs[] = {
        [&] (int round)
        {
            library->loadListFile (texts::none, 3, { .clearBank = true, .deferred = round % 2 == 0 });
            library->applyListText (list (entry (200, round % 2 == 0 ? "P1" : "P2")), 200, 44, false, true);
        },
        [&] (int round)
        {
            const auto text = library->locationToProgramTree (200);
            EXPECT_EQ (library->locationFromProgramTree (text, { .forcedIndex = 400 + round }).location,
                       400 + round);
            library->copyLocationFrom (1, 201, *other);
        },
        [&] (int round)
        {
            library->buildCategoryTree (false, 0);
            library->sortCategoryTree();
            library->setCategoryFilter (round % 3, "1");
            other->copyLocationFrom (1, 201, *library);
        },
        [&] (int round)
        {
            library->setCategoryIndex (round % 2, 0);
            library->currentCategoryDisplayName();
            library->matchSelectedCategories();
            library->setupsByCategoryXml();
            fieldsOf (*library);
            EXPECT_GE (library->findLocationByName ("p7"), 0);
            EXPECT_NE (library->loadLocation (200), "0");
        }
    };
    onThreads (int (std::size (jobs)),
               [&] (int thread)
               {
                   for (int round = 0; round < 60; ++round)
                       jobs[thread](round);
               });
}

TEST_F (LibraryThreads, twoBootsOnOneFolderBothEndCompleteAndLeaveGoodCaches)
{
    const auto expected = fieldsOf (*boot());
    ASSERT_EQ (std::ssize (expected), kPrograms);

    settings.useCache = settings.secondLevelCache = true;
    for (const bool asLines : { false, true })
    {
        settings.cacheCsv = asLines;
        onThreads (2, [&] (int) { EXPECT_EQ (fieldsOf (*boot()), expected); });

        const auto third = boot();
        EXPECT_EQ (std::ssize (deferredIn (*third)), kPrograms);
        EXPECT_EQ (fieldsOf (*third), expected);
    }
}
} // namespace vorlan
