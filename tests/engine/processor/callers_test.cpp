// A processor with all its callers at once, and the worker that calls it for a core.
#include "engine/processor/properties/property_worker.h"
#include "tests/engine/processor/properties/rich_program.h"

#include <thread>

namespace vorlan
{
namespace
{
using namespace test;

struct ProcessorThreads : ProcessorFixture
{
    void poll()
    {
        auto& p = *processor;
        p.getbb (BoolId::pollMeters);
        p.setbi (IntId::updateSampleRate, 44100);
        p.setbv (CommandId::evaluateAllPrms);
        p.setbv (CommandId::refreshUserParameters);
        p.setbv (CommandId::tickModulators);
        for (int id = 0; id < 565; ++id)
        {
            if (BoolId (id) != BoolId::runBatchStep)
                p.getbb (BoolId (id), element (0, 0));
            p.getbd (DoubleId (id), element (0, 0));
            p.getbl (LongId (id), element (0, 0));
            p.getbi (IntId (id), element (0, 0));
            p.getbh (ShortId (id), element (0, 0));
            p.getbs (TextId (id), element (0, 0));
        }
    }

    // Every setter, with a value that a user might give.
    void edit()
    {
        auto& p = *processor;
        for (int id = 0; id < 565; ++id)
        {
            const auto at = element (0, 1);
            p.setbb (BoolId (id), false, at);
            p.setbd (DoubleId (id), 0.5, at);
            p.setbl (LongId (id), 3000, at);
            p.setbh (ShortId (id), 2, at);
            if (IntId (id) != IntId::currentLocation)
                p.setbi (IntId (id), IntId (id) == IntId::selectProgram ? 1 : 44100, at);
            if (TextId (id) != TextId::storeKey && TextId (id) != TextId::storeValue)
                p.setbs (TextId (id), "MIX1", at);
            if (CommandId (id) != CommandId::resetStore && CommandId (id) != CommandId::saveSetup)
                p.setbv (CommandId (id), at);
        }
    }
};

struct Throwing final : EngineVariables
{
    bool getbb (BoolId, VariableAddress) override { throw CoreAnsx ("no"); }
    void setbb (BoolId, bool, VariableAddress) override {}
    double getbd (DoubleId, VariableAddress) override { return 0; }
    void setbd (DoubleId, double, VariableAddress) override {}
    std::int32_t getbl (LongId, VariableAddress) override { return 0; }
    void setbl (LongId, std::int32_t, VariableAddress) override {}
    std::int32_t getbi (IntId, VariableAddress) override { return 0; }
    void setbi (IntId, std::int32_t, VariableAddress) override {}
    std::int16_t getbh (ShortId, VariableAddress) override { return 0; }
    void setbh (ShortId, std::int16_t, VariableAddress) override {}
    CoreString getbs (TextId, VariableAddress) override { return {}; }
    void setbs (TextId, const CoreString&, VariableAddress) override {}
    void setbv (CommandId, VariableAddress) override {}
    void getab (BoolId, PropertyArrays&, std::int16_t) override {}
    CoreString getck (bool, bool) override { return {}; }
    void setck (std::string_view, bool) override { ++chunks; }
    void process (const AudioCall&) override {}

    int chunks = 0;
};
} // namespace

TEST_F (ProcessorThreads, audioPollsEditsChunksAndBatchesRunSideBySide)
{
    addRichProgram (*this);
    addKernelProgram ("Unit", { 1 });
    const auto half = addKernelProgram ("Half", { 0.5 });
    keys["FADEOUTBYPASS"] = keys["FADEINBYPASS"] = "12000";
    keys["NODROP"] = "1";
    keys["THREADSMINDIM"] = "64";
    keys["AUTOTHREAD"] = "0";

    for (const auto* threads : { "0", "1" })
    {
        SCOPED_TRACE (threads);
        keys["THREADS"] = threads;
        auto& p = construct();
        const auto repeat = [] (auto action)
        {
            return std::jthread (
                [action] (std::stop_token stop)
                {
                    for (; ! stop.stop_requested(); platform::sleepMilliseconds (1))
                        action();
                });
        };

        {
            const auto audio = repeat (
                [&]
                {
                    p.setbd (DoubleId::parameterBase, 0.25, element (0));
                    p.setbl (LongId::advanceModulation, p.getbl (LongId::latency));
                    play (std::vector (1500, 0.5), 700);
                });
            const auto panel = repeat ([&] { poll(); });
            const auto host = repeat ([&, lazy = std::make_shared<bool>()] { p.getck (*lazy = ! *lazy); });

            // Edits only from here on: one of them renames the boot's list.
            EXPECT_TRUE (p.boot (true).succeeded);
            const std::jthread editor (
                [&]
                {
                    for (int round = 0; round < 3; ++round)
                        edit();
                });

            for (int round = 0; round < 8; ++round)
            {
                p.setck (p.getck (round % 2 == 0));
                runBatch ("READPROGRAM", { { "NEWPROGRAM", std::to_string (1 + round % 2) } });
            }
        }

        // The processor still works.
        select (half);
        p.setbb (BoolId::bypass, false);
        EXPECT_NEAR (settledGain(), 0.5, 1e-9);
        processor.reset();
    }
}

TEST_F (ProcessorThreads, twoCallersShareOneBoot)
{
    auto& p = construct();
    const auto stepToTheEnd = [&]
    {
        do
            p.setbb (BoolId::bootStep, false);
        while (! p.getbb (BoolId::bootStepWasLast));
        EXPECT_FALSE (p.getbb (BoolId::booting));
    };
    const std::jthread other (stepToTheEnd);
    stepToTheEnd();
}

TEST_F (ProcessorThreads, aPropertyWorkerMakesItsThreeCalls)
{
    addProgram ("Warm", kGainPad);
    CoreTprc worker (construct(), 0);
    EXPECT_FALSE (worker.wait()) << "nothing was posted";

    for (const bool booting : { true, false })
    {
        worker.postGetbb (BoolId::booting);
        EXPECT_EQ (worker.wait(), booting);
        worker.postSetbb (BoolId::bootStep, true);
        worker.wait();
    }

    const auto chunk = tag ("SETUP", tag ("SELECTEDPROGRAM", "1"));
    worker.postSetck (chunk, false);
    worker.wait();
    EXPECT_EQ (programName(), "Warm");
}

TEST (PropertyWorker, goesOnAfterAnExceptionAndHandsOnNoEmptyChunk)
{
    Throwing processor;
    CoreTprc worker (processor, 0);
    worker.postGetbb (BoolId::booting);
    EXPECT_FALSE (worker.wait());

    for (const auto* chunk : { "", "x" })
    {
        worker.postSetck (chunk, false);
        worker.wait();
    }
    EXPECT_EQ (processor.chunks, 1);
}
} // namespace vorlan
