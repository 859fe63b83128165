// Reads the host's command line.
#include "tools/host/options.h"

#include "tools/host/failure.h"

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
  --save-state FILE     save the module's state
  --picture FILE.png    write a picture of the editor, at work on the input if there is one; needs a display)";

namespace
{
constexpr int largestBlockSize = 1 << 20;

struct FileOption
{
    const char* name;
    std::optional<juce::File> Options::*file;
};

constexpr FileOption fileOptions[] = {
    { "--demo", &Options::demo },
    { "--in", &Options::input },
    { "--out", &Options::output },
    { "--load-state", &Options::stateToLoad },
    { "--save-state", &Options::stateToSave },
    { "--picture", &Options::picture },
};

juce::File toFile (const juce::String& path)
{
    return juce::File::getCurrentWorkingDirectory().getChildFile (path);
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
    return options;
}
} // namespace host
