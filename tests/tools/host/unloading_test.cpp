// What is left of the module after a host has unloaded it.
#include "tests/tools/host/bare_module.h"

#include <thread>

namespace test
{
namespace
{
TEST (Unloading, leavesNothingOfAModuleThatWasReleased)
{
    {
        BareModule module;
        module.activate (48000);
        EXPECT_TRUE (BareModule::isLoaded());
    }
    EXPECT_FALSE (BareModule::isLoaded());
}

// As ossia score does when it quits. The instance's threads go on.
TEST (Unloading, keepsTheCodeOfAnInstanceThatWasNeverReleased)
{
    const auto quit = []
    {
        {
            BareModule module;
            module.activate (48000);
            module.component->addRef();
        }
        std::this_thread::sleep_for (std::chrono::seconds (1)); // longer than any of those threads sleeps
        std::exit (0);
    };
    GTEST_FLAG_SET (death_test_style, "threadsafe"); // in a new process
    EXPECT_EXIT (quit(), testing::ExitedWithCode (0), "");
}
} // namespace
} // namespace test
