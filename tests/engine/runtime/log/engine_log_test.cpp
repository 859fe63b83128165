// The log's records, levels and file.
#include "engine/runtime/log/engine_log.h"

#include "platform/scheduling.h"
#include "tests/engine/runtime/log/captured_log.h"
#include "tests/engine/runtime/threads/on_threads.h"
#include "tests/support/allocation_watch.h"

#include <gtest/gtest.h>

#include <algorithm>

namespace vorlan
{
namespace
{
// Each call differs in level: 3 for the joined pieces, 2, 1, and 3 for the file error. The tag
// error takes no level, but the cases below show it written at 1 and not at 0.
void logOneOfEach()
{
    engineLog ({ "in ", "pieces" }, 3, 3);
    engineLog ("no indent", -1, 2);
    engineLogError ("failed", 1);
    engineLogTagError ("VOLUME");
    engineLogFileError ("a.V2P", 3);
}
} // namespace

TEST (EngineLog, appendsOneRecordWithProcessAndThread)
{
    const test::CapturedLog log (5);
    // The file already holds a line, so a log that truncated it on opening would fail here.
    log.folder.write ("UVirel.log", "earlier\n");
    engineLog ("buffers allocation ends", 2, 5);

    // An indent of 2 becomes two dashes after the bracket.
    EXPECT_EQ (log.folder.read ("UVirel.log"), "earlier\n" + std::to_string (platform::processId()) + "-"
                                                   + std::to_string (platform::currentThreadId())
                                                   + " >--buffers allocation ends<\n");
}

TEST (EngineLog, writesTheLinesUpToItsLevel)
{
    const test::Lines all { ">---in pieces<", ">no indent<", "***ERROR***> failed",
                            "***ERROR***>Error in tag VOLUME", "***ERROR***>Error in file a.V2P" };
    struct Case
    {
        int level;
        test::Lines expected;
    };
    // 3 lets through all five, 1 just the two errors, 0 nothing. 0xFFFF also writes nothing,
    // though it is far above the levels in use.
    for (auto& c : { Case { 3, all }, { 1, { all[2], all[3] } }, { 0, {} }, { 0xFFFF, {} } })
    {
        // Made anew for each case, so records of the case before cannot be counted again.
        const test::CapturedLog log (c.level);
        logOneOfEach();
        EXPECT_EQ (log.lines(), c.expected) << c.level;
    }
}

TEST (EngineLog, switchedOffItBuildsNothingAndMakesNoFile)
{
    EXPECT_FALSE (engineLogWants (0));

    const test::CapturedLog log (-1);
    // Zero allocations means that even the two pieces are not joined before the level is looked
    // at.
    EXPECT_EQ (test::allocationsDuring (logOneOfEach), 0);
    EXPECT_FALSE (log.folder.holds ("UVirel.log"));
}

TEST (EngineLog, thePathIsFolderAndNameWithNothingBetween)
{
    const test::CapturedLog log (5);
    const auto writeTo = [] (std::string_view folder, std::string_view name)
    {
        engineLogSetFolder (folder);
        engineLogSetFileName (name);
        engineLogWrite ("x");
    };

    // The folder's last part and the name run together: Jörg and a.LOG give Jörga.LOG.
    writeTo (log.folder.path ("Jörg"), "a.LOG");
    EXPECT_TRUE (log.folder.holds ("Jörga.LOG"));

    // A folder that does not exist is not created, and an empty folder or name, or the name "0",
    // stops the writing even where the other half is a full path.
    writeTo (log.folder.path ("missing/"), "a.LOG");
    writeTo ("", log.folder.path ("b.LOG"));
    writeTo (log.folder.path ("c.LOG"), "");
    writeTo (log.folder.path(), "0");
    for (const char* name : { "missing", "b.LOG", "c.LOG", "0" })
        EXPECT_FALSE (log.folder.holds (name)) << name;

    // As a folder "0" also counts as none. Otherwise 0d.LOG would appear in the working directory,
    // where remove would find it and return true.
    writeTo ("0", "d.LOG");
    EXPECT_FALSE (std::filesystem::remove ("0d.LOG"));
}

TEST (EngineLog, recordsOfDifferentThreadsDoNotMix)
{
    const test::CapturedLog log (5);
    // Each thread repeats one letter 9000 times, so a record broken up by another thread no longer
    // equals its text and is missing from the count of 25.
    const auto textOf = [] (int thread) { return std::string (9000, char ('a' + thread)); };
    test::onThreads (4,
                     [&] (int thread)
                     {
                         for (int i = 0; i < 25; ++i)
                             engineLogWrite (textOf (thread));
                     });

    const auto lines = log.lines();
    for (int thread = 0; thread < 4; ++thread)
        EXPECT_EQ (std::ranges::count (lines, textOf (thread)), 25);
}
} // namespace vorlan
