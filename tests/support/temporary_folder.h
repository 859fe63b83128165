// A fresh folder for one test, removed with everything in it afterwards.
#pragma once

#include <filesystem>
#include <string>
#include <string_view>

namespace test
{
// All names are UTF-8 and relative to the folder, with "/" between their parts.
class TemporaryFolder
{
public:
    TemporaryFolder();
    ~TemporaryFolder();
    TemporaryFolder (const TemporaryFolder&) = delete;
    TemporaryFolder& operator= (const TemporaryFolder&) = delete;

    // Without a name: the folder itself, with its trailing separator.
    std::string path (std::string_view name = {}) const;

    // Makes the folders on the way, and returns the file's path.
    std::string write (std::string_view name, std::string_view bytes) const;
    std::string read (std::string_view name) const;
    void makeFolder (std::string_view name) const;
    bool holds (std::string_view name) const;

private:
    std::filesystem::path child (std::string_view name) const;

    std::filesystem::path folder;
};
} // namespace test
