// The steps that choose a program and listen to it.
#include "tools/engine/audio_steps.h"

#include "engine/convolution/audio_files/wave_image.h"
#include "engine/convolution/audio_files/wave_reader.h"
#include "platform/files.h"

#include <ostream>

namespace vorlan::console
{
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
    StereoSamples samples;
    samples.fill (std::vector<double> (input.frames()));
    input.readBlock (input.frames(), samples[0].data(), samples[1].data());
    input.close();

    samples = session.engine.process (std::move (samples));

    WaveImage output (pool, std::min (input.channels(), 2), input.rate(), input.frames(), true);
    output.writeFrames (input.frames(), samples[0].data(), samples[1].data());
    if (! platform::replaceFile (outputPath, std::string (output.header()).append (output.data())))
        throw CoreAnsx (outputPath + " could not be written");
    session.out << "wrote " << outputPath << '\n';
}
} // namespace vorlan::console
