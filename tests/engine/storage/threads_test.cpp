// One file system or dictionary under many threads.
#include "engine/storage/dictionary.h"
#include "tests/engine/runtime/threads/on_threads.h"
#include "tests/engine/storage/container_fixture.h"

namespace vorlan
{
namespace
{
using namespace test;

struct SharedFileSystem : ContainerFixture
{
    // Thread 0 keeps changing things until all the others have had their rounds.
    void whileChanging (const std::function<void (int)>& change, int readers,
                        const std::function<void()>& read)
    {
        std::atomic<int> finished = 0;
        onThreads (1 + readers,
                   [&] (int thread)
                   {
                       for (int round = 0; round < 40 || (thread == 0 && finished < readers); ++round)
                           thread == 0 ? change (round) : read();
                       finished += thread != 0;
                   });
    }

    void expectAVersion (std::string_view text) const
    {
        EXPECT_TRUE (text == versions[0] || text == versions[1]) << text.substr (0, 20);
    }

    const std::string versions[2] = { std::string (30000, 'a'), std::string (50000, 'b') };
    const std::string paths[2] = { folder.write ("0.v2s", imageOf ({ { "Sub/text", versions[0] } })),
                                   folder.write ("1.v2s",
                                                 imageOf ({ { "x", "y" }, { "Sub/text", versions[1] } })) };
};
} // namespace

TEST_F (SharedFileSystem, sixteenReadersSeeWholeTextsWhileOneLoads)
{
    ASSERT_TRUE (files.loadFile (paths[0]));
    whileChanging ([&] (int round) { EXPECT_TRUE (files.loadFile (paths[round % 2])); }, 16,
                   [&] { expectAVersion (textOf (files, "text")); });
}

TEST_F (SharedFileSystem, streamsAndTextsStayWholeWhileTheirItemChanges)
{
    ASSERT_TRUE (files.loadFile (paths[0]));
    const auto id = files.openItem ("text");
    const auto change = [&] (int round)
    {
        EXPECT_TRUE (files.loadFile (paths[round % 2]));
        EXPECT_TRUE (textOf (files, "text") == versions[round % 2]);
        files.setItemData ("text", versions[1 - round % 2]);
        EXPECT_TRUE (textOf (files, "text") == versions[1 - round % 2]);
    };
    whileChanging (change, 4,
                   [&]
                   {
                       files.openItemStream (id);
                       take (id, 10);
                       files.closeItemStream (id);
                       expectAVersion (files.itemText (id));
                   });
}

TEST_F (SharedFileSystem, aChangeThatOvertakesTheReadingOfItsItemIsNotUndone)
{
    // The change comes at the moment when the reader asks for memory.
    static std::function<void()> meanwhile;
    const auto takeAfterChange = [] (std::uint32_t bytes)
    {
        if (const auto change = std::exchange (meanwhile, nullptr))
            change();
        return bridges::allocateAligned (bytes);
    };
    CoreFsys overtaken (
        CoreRef<CorePool>::make (CorePool::BlockSource { takeAfterChange, bridges::freeAligned }));

    const std::function<void()> changes[] = { [&] { overtaken.loadFile (paths[1]); },
                                              [&] { overtaken.setItemData ("text", versions[1]); } };
    for (const auto& change : changes)
    {
        ASSERT_TRUE (overtaken.loadFile (paths[0]));
        meanwhile = change;
        ASSERT_TRUE (overtaken.loadItemFile (overtaken.openItem ("text")));
        EXPECT_TRUE (textOf (overtaken, "text") == versions[1]);
    }
}

TEST_F (SharedFileSystem, noOperationTakesThePublicLock)
{
    const CoreLock::Hold hold (files.lock);
    ASSERT_TRUE (files.loadFile (paths[0]));
    EXPECT_TRUE (files.hasItem ("text"));
    expectAVersion (textOf (files, "text"));
}

TEST (SharedDictionary, losesNothing)
{
    NamedTexts texts;
    onThreads (8,
               [&] (int thread)
               {
                   for (int round = 0; round < 300; ++round)
                   {
                       const auto key = std::to_string (round) + "/" + std::to_string (thread);
                       texts.insertEntry (key, key);
                       EXPECT_EQ (*texts.findNode (key), key);
                       if (round % 3 == 0)
                           texts.remove (key);
                   }
               });
    EXPECT_EQ (texts.count(), 8 * 200);
}
} // namespace vorlan
