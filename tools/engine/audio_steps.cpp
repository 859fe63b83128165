// The steps that choose a program and listen to it.
#include "tools/engine/audio_steps.h"

#include "engine/convolution/audio_files/wave_image.h"
#include "engine/convolution/audio_files/wave_reader.h"
#include "engine/instance/bridge/program_requests.h"
#include "platform/files.h"
#include "tools/files/interrupt_delay.h"
#include "tools/files/playable_audio.h"

#include <ostream>

namespace vorlan::console
{
namespace
{
// The engine takes names that differ only in letter case or separators for one file. An output replaces only
// the file that has its very name.
bool replaceFile (const std::string& path, std::string_view bytes)
{
    const tools::InterruptDelay untilTheDraftIsGone;
    return platform::exactSpellingOf (path) == path ? platform::replaceFile (path, bytes)
                                                    : platform::replaceFileAsSpelled (path, bytes);
}

// The preamp's programs are made to play every rate as if it were the engine's own, as they do in the
// plug-in.
bool followsRate (std::string_view program)
{
    return std::ranges::find (kPreampProgramNames, program) == kPreampProgramNames.end();
}
} // namespace

void printProgram (Session& session)
{
    session.out << "program " << session.engine.programName().view() << "\nlatency "
                << session.engine.effect().latency() << '\n';
}

void loadProgram (Session& session, Words arguments)
{
    // The request for the program that is playing is refused, and that is no failure.
    const auto& name = arguments[0];
    session.engine.load (name);

    if (const std::string playing (session.engine.programName()); playing != name)
        throw CoreAnsx ("\"" + name + "\" could not be loaded; \"" + playing + "\" is playing");
    printProgram (session);
}

void processFile (Session& session, Words arguments)
{
    const auto &inputPath = arguments[0], &outputPath = arguments[1];
    const auto pool = CoreRef<CorePool>::make();

    WaveReader input (CoreRef<CoreFsys>::make (pool), pool);
    input.open (inputPath);
    if (const auto fault =
            tools::whyUnplayable (input.channels(), input.rate(), input.frames(), input.isCutOff());
        ! fault.empty())
        throw CoreAnsx (inputPath + ": " + fault);

    StereoSamples samples;
    samples.fill (std::vector<double> (input.frames()));
    input.readBlock (input.frames(), samples[0].data(), samples[1].data());
    input.close();

    const auto ownRate = std::int32_t (session.engine.effect().currentSampleRate());
    if (followsRate (session.engine.programName()))
        session.engine.setSampleRate (input.rate());
    samples = session.engine.process (std::move (samples));
    session.engine.setSampleRate (ownRate);

    WaveImage output (pool, input.channels(), input.rate(), input.frames(), true);
    output.writeFrames (input.frames(), samples[0].data(), samples[1].data());
    if (! replaceFile (outputPath, std::string (output.header()).append (output.data())))
        throw CoreAnsx (outputPath + " could not be written");
    session.out << "wrote " << outputPath << '\n';
}
} // namespace vorlan::console
