// A program with its files in memory, and a short notation for its documents.
#pragma once

#include "engine/program/all_stages.h"
#include "engine/program/program_chain.h"
#include "engine/storage/file_system.h"
#include "tests/bridges/signals.h"

#include <string>

namespace test
{
// "A=1 B{ C='x y' }" becomes "<PROGRAM><A>1</A><B><C>x y</C></B></PROGRAM>".
std::string programText (std::string_view notation);

// A section Hn or RAWn whose root is a leaf of these files, with the WEIGHTs 0, 1, 2 and so on.
std::string leafElement (std::string_view name, std::string_view common,
                         const std::vector<std::string>& files, std::string_view ownKeys = {});

// Both are in the notation, and need the files of addExampleFiles.
extern const std::string exampleProgram;      // the one of docs/programs.md
extern const std::string everySectionProgram; // also writes to the entries 1 to 3 of the sync bus

// A time as documents spell it, which reads back as that many samples.
std::string timeOf (int samples);

struct ProgramRig
{
    static constexpr int kTick = 256;

    explicit ProgramRig (const vorlan::ProgramSettings& = { .lookAheadSamples = 132 },
                         vorlan::CoreRef<vorlan::SyncBusBank> sharedBank = {});

    // Mono without a right side.
    void addWave (std::string_view name, const Samples& left, int rate = 44100,
                  const Samples& right = {}) const;
    void addExampleFiles() const;

    bool load (std::string_view notation, vorlan::LoadOptions options = {})
    {
        return loadText (programText (notation), options);
    }
    bool loadText (std::string_view text, vorlan::LoadOptions = {});
    std::string save (const vorlan::SaveOptions& = {});

    void tick (int samples = kTick) { program.tickModulators (true, samples, 0, 120, false, false); }
    void setMix (int number, double value) const
    {
        program.hostParameterRef (number - 1)->setPlain (value, true);
    }
    double signal (std::string_view name) const
    {
        return program.signals().value (vorlan::findSignal (name));
    }

    vorlan::VectorNode& root (int element = 0) const { return *program.element (element).node; }

    // The kernel that a player would take now.
    Samples kernel (int element = 0, int side = 0) const;

    // The left output of new players that are set up as the processor does it. The program does not tick.
    Samples play (const Samples& input, int algorithm = 3);

    vorlan::CoreRef<vorlan::CorePool> pool = vorlan::CoreRef<vorlan::CorePool>::make();
    vorlan::CoreRef<vorlan::CoreFsys> files;
    vorlan::CoreRef<vorlan::SyncBusBank> bank;
    vorlan::CoreXml_ document;
    vorlan::ProgramChain program;
};
} // namespace test
