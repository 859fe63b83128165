// Reads the host's command line.
#include "tools/host/options.h"

#include "tools/files/same_file.h"
#include "tools/host/failure.h"

#include <filesystem>

namespace host
{
const char* const usage = R"(usage: orvanthelium-host MODULE.vst3 [options]

The options act in this order, however they are given:
  --demo FILE.wav       write a few seconds of synthetic music
  --load-state FILE     restore a state that --save-state wrote
  --set ID=VALUE        set a parameter, in its own unit (Gain_In=-1.5, Bands=4, LinearPhase=on); repeatable
  --list                print every parameter with its value and range
  --in FILE.wav         the mono or stereo file to play
  --out FILE.wav        render it offline, to 32-bit float, with the latency removed
  --double              process in double precision
  --block SAMPLES       the block size (512)
  --save-state FILE     save the module's state, also over the one that was loaded
  --picture FILE.png    write a picture of the editor, at work on the input if there is one; needs a display)";

namespace
{
constexpr int largestBlockSize = 1 << 20;

struct FileOption
{
    const char* name;
    std::optional<juce::File> Options::*file;
    const char* meaning;
    bool isWritten = true;
};

// None may be written over one above it, except the saved state over the loaded one.
constexpr FileOption fileOptions[] = {
    { "--load-state", &Options::stateToLoad, "loaded state", false },
    { "--demo", &Options::demo, "demo signal" },
    { "--in", &Options::input, "input", false }, // may be the demo
    { "--out", &Options::output, "output" },
    { "--save-state", &Options::stateToSave, "saved state" },
    { "--picture", &Options::picture, "picture" },
};

void refuseLostFiles (const Options& options)
{
    const auto pathOf = [&] (const FileOption& option)
    { return (options.*option.file)->getFullPathName().toStdString(); };

    for (const auto* later = std::begin (fileOptions); later != std::end (fileOptions); ++later)
        for (const auto* earlier = std::begin (fileOptions); earlier != later; ++earlier)
        {
            const bool changesState =
                earlier->file == &Options::stateToLoad && later->file == &Options::stateToSave;
            if (later->isWritten && ! changesState && options.*later->file && options.*earlier->file
                && tools::isSameFile (pathOf (*later), pathOf (*earlier)))
                throw Failure (*(options.*later->file), juce::String ("the ") + later->meaning
                                                            + " would replace the " + earlier->meaning);
        }
}

juce::File toFile (const juce::String& path)
{
#if ! JUCE_WINDOWS
    // The framework takes ".." out of a path by its text, which leads elsewhere where a folder is a link.
    if (path.contains ("../") && ! path.startsWithChar ('~'))
    {
        namespace fs = std::filesystem;
        const auto given = fs::absolute (path.toStdString());
        return juce::File ((fs::weakly_canonical (given.parent_path()) / given.filename()).string());
    }
#endif
    return juce::File::getCurrentWorkingDirectory().getChildFile (path);
}

juce::File behindLinks (const juce::File& file)
{
#if JUCE_WINDOWS
    return file.getLinkedTarget();
#else
    if (! file.isSymbolicLink())
        return file;

    namespace fs = std::filesystem;
    const fs::path link (file.getFullPathName().toStdString());
    std::error_code error;
    const auto target = fs::weakly_canonical (link.parent_path() / fs::read_symlink (link, error), error);
    if (error)
        throw Failure (file, "the link leads nowhere");
    return juce::File (target.string());
#endif
}

Setting toSetting (const juce::String& text)
{
    if (! text.containsChar ('='))
        throw Failure ("--set takes ID=VALUE, not " + text.quoted());
    return { text.upToFirstOccurrenceOf ("=", false, false), text.fromFirstOccurrenceOf ("=", false, false) };
}

int toBlockSize (const juce::String& text)
{
    const auto size = text.getIntValue();
    if (juce::String (size) != text || size < 1 || size > largestBlockSize)
        throw Failure ("--block takes 1 to " + juce::String (largestBlockSize) + " samples, not "
                       + text.quoted());
    return size;
}
} // namespace

Options parseOptions (const juce::StringArray& arguments)
{
    if (arguments[0].startsWith ("--"))
        throw Failure ("the first argument must be the module; see --help");

    Options options;
    options.module = toFile (arguments[0]);

    for (int i = 1; i < arguments.size(); ++i)
    {
        const auto& name = arguments[i];
        const auto value = [&]
        {
            if (++i == arguments.size())
                throw Failure (name + " needs a value");
            return arguments[i];
        };

        const auto* row =
            std::ranges::find_if (fileOptions, [&] (auto& option) { return name == option.name; });

        if (row != std::end (fileOptions))
            options.*row->file = toFile (value());
        else if (name == "--set")
            options.settings.push_back (toSetting (value()));
        else if (name == "--block")
            options.blockSize = toBlockSize (value());
        else if (name == "--double")
            options.doublePrecision = true;
        else if (name == "--list")
            options.listParameters = true;
        else
            throw Failure ("unknown option " + name.quoted() + "; see --help");
    }

    if (options.output && ! options.input)
        throw Failure ("--out needs --in");
    if (options.input && ! options.output && ! options.picture)
        throw Failure ("--in needs --out or --picture");

    // A written file replaces the one behind a link, and the link stays.
    for (const auto& row : fileOptions)
        if (auto& file = options.*row.file; row.isWritten && file)
            file = behindLinks (*file);
    refuseLostFiles (options);
    return options;
}
} // namespace host
