// A process that is killed while it saves leaves a whole container behind.
#include "tests/engine/storage/container_fixture.h"

#include <filesystem>
#include <random>

#ifdef _WIN32
#include <process.h>
#else
#include <spawn.h>
#include <sys/wait.h>
#include <unistd.h>
#endif

namespace vorlan
{
namespace
{
using namespace test;
using KilledSave = ContainerFixture;

#ifdef _WIN32
constexpr int kKills = 25; // under Wine a program takes a quarter of a second to start
#else
constexpr int kKills = 200;
#endif

// False when the program ended in any other way.
bool runUntilKilled (Texts arguments)
{
    std::vector<char*> pointers;
    for (auto& argument : arguments)
    {
#ifdef _WIN32
        argument = '"' + argument + '"';
#endif
        pointers.push_back (argument.data());
    }
    pointers.push_back (nullptr);

#ifdef _WIN32
    return _spawnv (_P_WAIT, SAVER_PROGRAM, pointers.data()) == 9;
#else
    pid_t child = 0;
    int status = 0;
    return posix_spawn (&child, SAVER_PROGRAM, nullptr, nullptr, pointers.data(), environ) == 0
           && waitpid (child, &status, 0) == child && WIFSIGNALED (status) && WTERMSIG (status) == SIGKILL;
#endif
}
} // namespace

TEST_F (KilledSave, theFileIsAlwaysTheOldOrTheNewOne)
{
    const auto first = imageOf ({ { "a", noise (300000, 1) }, { "b", "first" } });
    const auto second = imageOf ({ { "a", noise (400000, 2) }, { "b", "second" } });
    const auto firstPath = folder.write ("first", first), secondPath = folder.write ("second", second);

    std::mt19937 random;
    int killedWhileWriting = 0;
    for (int round = 0; round < kKills || (killedWhileWriting == 0 && round < 4 * kKills); ++round)
    {
        const TemporaryFolder targetFolder;
        const auto target = targetFolder.write ("target.v2p", second);
        const auto moment = std::to_string (random() % 2000);
        ASSERT_TRUE (runUntilKilled ({ SAVER_PROGRAM, firstPath, secondPath, target, moment })) << round;

        const auto left = targetFolder.read ("target.v2p");
        ASSERT_TRUE (left == first || left == second) << "round " << round << ": " << left.size() << " bytes";

        const std::filesystem::directory_iterator everything (targetFolder.path());
        killedWhileWriting += std::distance (begin (everything), end (everything)) > 1;
    }
    EXPECT_GT (killedWhileWriting, 0) << "no kill hit a write, so nothing was shown";
}
} // namespace vorlan
