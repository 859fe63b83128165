// Sends the engine log to a folder of its own for the length of one test.
#pragma once

#include "engine/runtime/log/engine_log.h"
#include "engine/runtime/text/runtime_texts.h"
#include "tests/support/temporary_folder.h"

#include <sstream>
#include <string>
#include <vector>

namespace test
{
using Lines = std::vector<std::string>;

struct CapturedLog
{
    explicit CapturedLog (int level)
    {
        vorlan::engineLogSetFolder (folder.path());
        vorlan::engineLogSetLevel (level);
    }

    ~CapturedLog()
    {
        vorlan::engineLogSetLevel (-1);
        vorlan::engineLogSetFolder ("");
        vorlan::engineLogSetFileName (vorlan::texts::defaultLogFileName);
    }

    // Without their process and thread ids.
    Lines lines() const
    {
        Lines found;
        std::istringstream records (folder.holds ("UVirel.log") ? folder.read ("UVirel.log") : "");
        for (std::string record; std::getline (records, record);)
            found.push_back (record.substr (record.find (' ') + 1));
        return found;
    }

    TemporaryFolder folder;
};
} // namespace test
