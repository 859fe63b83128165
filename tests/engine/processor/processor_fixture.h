// A processor in a folder of its own, with the files that a test gives it.
#pragma once

#include "engine/processor/processor.h"
#include "engine/processor/typed_processor.h"
#include "tests/support/temporary_folder.h"

#include <gtest/gtest.h>

#include <map>

namespace test
{
using Keys = std::map<std::string, std::string>;
using Items = std::vector<std::pair<std::string, std::string>>;

// <key>content</key>
std::string tag (std::string_view key, std::string_view content);

// The sections of a program: unity without a kernel, and the element Hn with that file.
inline const std::string kGainPad = "<A1></A1>";
std::string elementWith (std::string_view kernelFile, int number = 1);

// A whole program, and a list entry.
std::string programText (std::string_view name, std::string_view sections);
std::string listEntry (int sequence, std::string_view file, std::string_view furtherKeys = {});

// The bytes of a stereo file of doubles with the same samples on both sides, and of a container.
std::string kernelFile (const std::vector<double>& samples, int rate = 44100);
std::string containerFile (const Items&);

// Write the files, change the keys, then boot. Without any of that, "Init", a unity gain-pad program, plays.
struct ProcessorRig
{
    ProcessorRig();

    // Programs/NAME.xml, as the next entry of the boot's list. Gives its location; `load` makes the boot
    // select it.
    int addProgram (std::string_view name, std::string_view sections, bool load = false);

    // The same with the element H1, whose kernel goes to Kernels/NAME.wav.
    int addKernelProgram (std::string_view name, const std::vector<double>& kernel, bool load = false,
                          std::string_view furtherSections = {});

    // An entry for a file that the test writes itself.
    int addListEntry (std::string_view file, std::string_view furtherKeys = {});

    // No latency but 64 samples for the EXTERNAL stages, no meters, no pacing.
    void useShippedKeys();

    // The first writes configuration and list; the second leaves the files as the last processor did.
    vorlan::CorePrct& construct();
    vorlan::CorePrct& reconstruct();

    // Constructs, and runs all steps. One that fails fails the test.
    vorlan::CorePrct& boot();

    // The samples go to both channels, in place, in double; the left output comes back.
    std::vector<double> play (std::vector<double> samples, int blockLength = 512);

    // Plays silence until the fade from the dry signal is over.
    void settle() { play (std::vector<double> (32768)); }

    // The output at which a constant input of 1 settles.
    double settledGain() { return play (std::vector<double> (32768, 1.0)).back(); }

    // Runs a batch from that step to the end, and returns each step's message.
    std::vector<std::string> runBatch (std::string_view step, const Keys& arguments = {});
    void select (int location) { processor->setbi (vorlan::IntId::selectProgram, location); }

    std::string text (vorlan::TextId id, vorlan::VariableAddress address = {}) const
    {
        return processor->getbs (id, address).text();
    }
    std::string programName() const { return text (vorlan::TextId::programName); }
    vorlan::CorePrcs& parts() const { return processor->parts(); }

    static constexpr auto kConfigurationFile = "Engine.xml";

    TemporaryFolder folder;
    Keys keys; // of MASTER: DSPBUFFER 512, FORCEOFFSET 0, no scan, and the folders Programs/, Kernels/ and
               // Lists/
    std::vector<std::string> listEntries; // of Lists/Boot.xml
    vorlan::ProcessorArguments arguments; // 44,100 Hz
    std::unique_ptr<vorlan::CorePrct> processor;
};

struct ProcessorFixture : testing::Test, ProcessorRig
{
};
} // namespace test
