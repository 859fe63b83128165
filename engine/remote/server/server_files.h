// The files of a server that its clients may name.
#pragma once

#include "engine/remote/server/server_settings.h"
#include "engine/storage/dictionary.h"

namespace vorlan
{
// Any thread may call it. The settings outlive it.
class ServerFiles
{
public:
    // Lists the configuration folder, once.
    explicit ServerFiles (const ServerSettings& settings);

    // The server's configuration of that name, else the client's own if this machine has it, else the one
    // that the server runs on.
    CoreString configurationFor (std::string_view folder, std::string_view name) const;

    // Empty unless it is a regular file in or below a served folder, and fits into a message.
    std::vector<char> read (std::string_view path) const;

private:
    bool isServed (const std::string& realPath) const;

    const ServerSettings& settings;
    NamedTexts configFiles; // their paths, by base name in upper case
};
} // namespace vorlan
