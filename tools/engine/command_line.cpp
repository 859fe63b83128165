// The console program: opens an engine on a folder, and runs the steps that its command line names.
#include "tools/engine/command_line.h"

#include "engine/runtime/log/save_failures.h"
#include "platform/files.h"
#include "tools/engine/audio_steps.h"
#include "tools/engine/serve.h"
#include "tools/files/same_file.h"

#include <filesystem>
#include <iomanip>
#include <ostream>

namespace vorlan::console
{
namespace
{
struct Plan
{
    std::string folder, configurationName = "ORVANTHELIUM.XML";
    std::vector<std::pair<const Step*, Words>> calls;
    bool serves = false;
};

// Files are rendered offline, where the engine waits for what a real-time call would miss.
struct OfflineHost final : EffectHost
{
    std::int16_t processLevel() override { return 4; }
};

bool isOption (std::string_view word)
{
    return word.starts_with ("--");
}

std::string absolutePath (const std::string& path)
{
    const auto absolute = std::filesystem::absolute (std::u8string (path.begin(), path.end())).u8string();
    return { absolute.begin(), absolute.end() };
}

std::pair<const Step*, Words> readStep (Words words)
{
    const auto step = std::ranges::find (steps(), words.front(), &Step::option);
    if (step == steps().end())
        throw CoreAnsx ("there is no step " + words.front() + "; --help lists them");

    const auto rest = words.subspan (1);
    int count = step->fewestArguments;
    if (count > std::ssize (rest))
        throw CoreAnsx (words.front() + " needs " + std::string (step->arguments));

    while (count < step->mostArguments && count < std::ssize (rest) && ! isOption (rest[count]))
        ++count;
    return { &*step, rest.first (count) };
}

// A later step may play what an earlier one has written.
void refuseLostFiles (const Plan& plan)
{
    std::vector<std::string> used;
    for (const auto& [step, arguments] : plan.calls)
        if (step->run == processFile)
        {
            used.push_back (platform::exactSpellingOf (arguments[0])); // as the engine finds it
            const auto& output = arguments[1];
            if (std::ranges::any_of (used, [&] (auto& file) { return tools::isSameFile (file, output); }))
                throw CoreAnsx ("--process would replace " + output + ", which it also plays or writes");
            used.push_back (output);
        }
}

// Reads the whole command line before any step runs, so that a slip at its end leaves no work half done.
Plan readPlan (Words words)
{
    if (words.empty() || words.front().empty() || isOption (words.front()))
        throw CoreAnsx ("the engine's folder comes first; --help tells more");

    Plan plan;
    plan.folder = absolutePath (words.front());
    words = words.subspan (1);

    if (! words.empty() && words.front() == "--configuration")
    {
        if (words.size() < 2)
            throw CoreAnsx ("--configuration needs NAME");
        plan.configurationName = words[1];
        words = words.subspan (2);
    }

    plan.serves = std::ranges::find (words, "--serve") != words.end();
    if (plan.serves && words.size() > 1)
        throw CoreAnsx ("--serve goes with no step");

    for (; ! plan.serves && ! words.empty(); words = words.subspan (1 + plan.calls.back().second.size()))
        plan.calls.push_back (readStep (words));
    refuseLostFiles (plan);
    return plan;
}

void runStep (Session& session, const Step& step, Words arguments)
{
    if (! step.worksPanel)
        session.panel.reset();
    else if (! session.panel)
        session.panel.emplace (session.engine);

    step.run (session, arguments);
    if (const auto failure = takeFailedSave(); ! failure.empty())
        throw CoreAnsx (failure);
}

void printUsage (std::ostream& out)
{
    out << "orvanthelium-engine FOLDER [--configuration NAME] STEP...\n\n"
           "Boots an engine from the configuration in FOLDER, and runs the steps in their order:\n";
    for (const auto& step : steps())
        out << "  " << std::left << std::setw (32)
            << std::string (step.option) + " " + std::string (step.arguments) << step.purpose << '\n';

    out << "\norvanthelium-engine FOLDER [--configuration NAME] --serve\n\n"
           "Serves engines to clients, without a login, until it is interrupted or reads the line "
           "\"quit\".\n";
}

// Prints nothing when the configuration names no server.
void printServer (Session& session)
{
    auto& core = session.engine.core();
    if (core.isRemote())
        session.out << "server " << core.serverName().view() << '\n';
    else if (core.getbs (TextId::engineServerPort) != texts::nullKeyword)
        session.out << "server none\n";
}
} // namespace

int runCommandLine (Words words, std::ostream& out, std::ostream& errors)
{
    if (words.size() == 1 && words.front() == "--help")
    {
        printUsage (out);
        return 0;
    }

    try
    {
        const auto plan = readPlan (words);
        if (plan.serves)
        {
            serve (plan.folder, plan.configurationName, out);
            return 0;
        }

        OfflineHost host;
        RunningEngine engine (plan.folder, plan.configurationName,
                              { host, CoreEfct::usualSurroundings().factory });
        Session session { engine, out };

        printServer (session);
        printProgram (session);
        takeFailedSave(); // the boot's, which no step has asked for
        for (const auto& [step, arguments] : plan.calls)
            runStep (session, *step, arguments);
        return 0;
    }
    catch (const std::exception& failure)
    {
        errors << "error: " << failure.what() << '\n';
        return 1;
    }
}
} // namespace vorlan::console
