// Where the module lies.
#include "platform/module_location.h"

#include "platform/files.h"

#include <gtest/gtest.h>

namespace platform
{
TEST (ModuleLocation, isBesideTheBundleOrTheSingleFile)
{
    const std::pair<const char*, const char*> cases[] {
        { "/a/X.vst3/Contents/x86_64-linux/X.so", "/a/" },
        { "/home/j/.vst3/X.vst3/Contents/x86_64-linux/X.so", "/home/j/.vst3/" },
        { "C:\\Jörg\\X.VST3\\contents\\x86_64-win\\X.vst3", "C:\\Jörg\\" },
        { "C:\\Plug\\Abc.bin", "C:\\Plug\\" },
        { "/a/X.vst3", "/a/" },
        { "/a/.vst3/Maker/Effects/X.vst3", "/a/.vst3/Maker/Effects/" },
        { "/a/Contents/b/X.vst3", "/a/Contents/b/" },
        { "X.vst3", "" },
    };
    for (const auto& [binary, folder] : cases)
        EXPECT_EQ (folderHoldingModule (binary), folder) << binary;
}

TEST (ModuleLocation, ofAProgramIsTheProgramItself)
{
    EXPECT_EQ (moduleName(), "platform_files_tests");
    EXPECT_TRUE (modulePath().starts_with (moduleFolder() + moduleName())) << modulePath();
    EXPECT_NE (openFile (modulePath(), "rb"), nullptr);
}
} // namespace platform
