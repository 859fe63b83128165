// A fresh folder for one test, made with the standard library alone so that it can check our file code.
#include "tests/support/temporary_folder.h"

#include <fstream>
#include <random>
#include <sstream>

namespace test
{
TemporaryFolder::TemporaryFolder()
{
    // Always as long, since some tests damage files that hold this path.
    std::random_device random;
    const auto tenDigits = [&] { return std::to_string (1'000'000'000 + random() % 1'000'000'000); };
    do
        folder = std::filesystem::temp_directory_path() / ("orvanthelium-test-" + tenDigits());
    while (! std::filesystem::create_directory (folder));
}

TemporaryFolder::~TemporaryFolder()
{
    std::error_code ignored;
    std::filesystem::remove_all (folder, ignored);
}

std::string TemporaryFolder::path (std::string_view name) const
{
    const auto text = child (name).generic_u8string();
    return { text.begin(), text.end() };
}

std::string TemporaryFolder::write (std::string_view name, std::string_view bytes) const
{
    std::filesystem::create_directories (child (name).parent_path());
    std::ofstream (child (name), std::ios::binary) << bytes;
    return path (name);
}

std::string TemporaryFolder::read (std::string_view name) const
{
    std::ostringstream bytes;
    bytes << std::ifstream (child (name), std::ios::binary).rdbuf();
    return bytes.str();
}

void TemporaryFolder::makeFolder (std::string_view name) const
{
    std::filesystem::create_directories (child (name));
}

bool TemporaryFolder::holds (std::string_view name) const
{
    return std::filesystem::exists (child (name));
}

std::filesystem::path TemporaryFolder::child (std::string_view name) const
{
    return folder / std::u8string (name.begin(), name.end());
}
} // namespace test
