// The engine's files as they ship, and copies of them to damage or extend.
#pragma once

#include "tests/support/temporary_folder.h"

#include <fstream>
#include <sstream>

namespace test
{
inline constexpr const char* kShippedFolder = REPOSITORY_FOLDER "content/";
inline const std::string kEngineFiles = "Studio QRV/ORVANTHELIUM/Engine/";

class ContentCopy : public TemporaryFolder
{
public:
    ContentCopy()
    {
        // On Windows the library finds no folder under a name that ends with a separator.
        const std::string_view shipped = kShippedFolder;
        for (const auto& entry : std::filesystem::recursive_directory_iterator (shipped))
            if (entry.is_regular_file())
                write (
                    entry.path().generic_string().substr (shipped.size()),
                    (std::ostringstream() << std::ifstream (entry.path(), std::ios::binary).rdbuf()).str());
    }

    // The shipped configuration with more keys, which win over its own.
    void writeConfiguration (std::string_view name, std::string_view keys) const
    {
        auto text = read ("ORVANTHELIUM.XML");
        write (name, text.insert (text.rfind ("</MASTER>"), keys));
    }
};
} // namespace test
