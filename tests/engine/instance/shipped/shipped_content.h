// The engine's files as they ship, and copies of them to damage or extend.
#pragma once

#include "tests/support/temporary_folder.h"

namespace test
{
inline constexpr const char* kShippedFolder = REPOSITORY_FOLDER "content/";
inline const std::string kEngineFiles = "Studio QRV/ORVANTHELIUM/Engine/";

class ContentCopy : public TemporaryFolder
{
public:
    ContentCopy()
    {
        const auto own = path();
        std::filesystem::copy (kShippedFolder, std::u8string (own.begin(), own.end()),
                               std::filesystem::copy_options::recursive);
    }

    // The shipped configuration with more keys, which win over its own.
    void writeConfiguration (std::string_view name, std::string_view keys) const
    {
        auto text = read ("ORVANTHELIUM.XML");
        write (name, text.insert (text.rfind ("</MASTER>"), keys));
    }
};
} // namespace test
