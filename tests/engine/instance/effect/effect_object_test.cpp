// The effect object's open, host slots, parameters, speakers and controller, seen from the processors.
#include "engine/runtime/files/folders.h"
#include "tests/engine/instance/effect/fake_effect.h"
#include "tests/support/temporary_folder.h"

#include <gtest/gtest.h>

#include <cmath>

namespace test
{
namespace
{
using VendorCall = CoreEfct::VendorCall;

void forwardRate (FakeProcessor& fake)
{
    fake.put (BoolId::dynamicRateConversion, true);
}

TEST (EffectObject, declaresWhatItsEngineSays)
{
    FakeEffect usual (
        [] (auto& fake)
        {
            fake.put (TextId::magic, "0")
                .put (ShortId::inputChannels, -1)
                .put (IntId::presetCount, 63)
                .latency = 64;
        });
    const auto& declared = usual->declaration();
    EXPECT_EQ (std::tuple (declared.programs, declared.parameters, declared.inputs, declared.outputs),
               std::tuple (64, 10, 4, 2));
    EXPECT_EQ (declared.uniqueId, packUniqueId ("o010"));
    EXPECT_EQ (usual->getInitialDelay(), 64);
    EXPECT_EQ (usual->getEffectName(), "Name");
    EXPECT_EQ (usual.fakes.arguments[0].sampleRate, 44100);
    EXPECT_EQ (usual.fakes.arguments[0].moduleFolder, "engine/");

    FakeEffect odd (
        [] (auto& fake)
        {
            fake.put (TextId::magic, "ABCD").put (ShortId::inputChannels, 8).put (ShortId::expansions, 500);
            fake.put (IntId::presetCount, 63).put (BoolId::extPresetDisable, true).latency = -5;
        });
    EXPECT_EQ (std::tuple (odd->declaration().programs, odd->declaration().parameters), std::tuple (1, 128));
    EXPECT_EQ (odd->declaration().inputs, 4) << "a bridge gives no more";
    EXPECT_EQ (odd->declaration().uniqueId, 0x41424344u);
    EXPECT_EQ (odd->getInitialDelay(), 0);
}

TEST (EffectObject, aFailedOpenIsReportedAndLeavesItDisabled)
{
    int failures = 0;
    EngineStartRecord record (nullptr);
    record.context = &failures;
    record.failureCallback = [] (void* count) { ++*static_cast<int*> (count); };

    const auto effect = CoreEfct::constructSlave (
        record, { EffectHost::none(), [] (auto&) -> SlotProcessor { throw CoreAnsx ("no memory"); } });
    effect->attachBridge();

    EXPECT_EQ (failures, 1);
    EXPECT_EQ (effect->declaration().uniqueId, packUniqueId ("XXXX"));
    EXPECT_EQ (std::tuple (effect->latency(), effect->getInitialDelay(), effect->getBlockSize()),
               std::tuple (0, 0, 0));
    EXPECT_EQ (setRecord (*effect, PortCode::pointer, PointerRecord()), PortResult::disabled);
    EXPECT_EQ (effect->getVendorString(), "Kalvimor Audio");
    EXPECT_TRUE (effect->getChunk().empty());
    EXPECT_FALSE (record.engineCore.isSet());

    float in = 1, out = 7, *inputs[] { &in, &in, &in, &in }, *outputs[] { &out, &out };
    effect->processReplacing (inputs, outputs, 1);
    EXPECT_EQ (out, 7);
}

TEST (EffectObject, aControllerThatDoesNotStartIsAFailedBoot)
{
    int failures = 0;
    FakeEffect made;
    made.record.context = &failures;
    made.record.failureCallback = [] (void* count) { ++*static_cast<int*> (count); };

    made.controller().setMode (ControllerMode::stopped);
    made->attachBridge();
    EXPECT_EQ (failures, 1);
}

TEST (EffectObject, aMasterReadsItsPathAndGetsAProcessorForEachSetup)
{
    FakeFactory fakes ([] (auto& fake)
                       { fake.put (ShortId::setupCount, 3).put (TextId::setupRomName, "A.xml"); });
    const auto master = CoreEfct::constructMaster ("served/B.XML", { .withoutThread = true },
                                                   { EffectHost::none(), fakes.factory() });

    EXPECT_EQ (fakes.take (TextId::setupRomName), (Lines { "1=A2.XML", "2=A3.XML" }));
    EXPECT_EQ (fakes.arguments[2].moduleFolder, "served/");
    EXPECT_EQ (fakes.arguments[2].configFileName, "B.XML");
    EXPECT_TRUE (fakes[0].getbb (BoolId::controllerless));

    master->setParameter (5, 0.5f);
    EXPECT_EQ (fakes.take (DoubleId::parameterBase), Lines { "0=0.5@5,-1" });
    EXPECT_EQ (fakes.take (DoubleId::parameterAuxiliary), Lines {}) << "confirming is the client's business";

    master->close();
    EXPECT_TRUE (master->isDisabled());
    master->open();
    master->open();
    EXPECT_EQ (fakes.made.size(), 6u);
}

TEST (EffectObject, handsItsSkinToTheCoreUnlessThatIsAContainersSkinOfButtons)
{
    const TemporaryFolder folder;
    folder.write ("Skin/ROM.XML",
                  "<SKIN><SLIDERS><MIX1><ROUTINGDISPLACEMENT>2</ROUTINGDISPLACEMENT></MIX1></SLIDERS>"
                  "<BUTTONS><ITEM2><SEQUENCE>1</SEQUENCE><SEQMAPGROUP>4</SEQMAPGROUP><SEQMAPOFFSET>3</"
                  "SEQMAPOFFSET></ITEM2>"
                  "</BUTTONS></SKIN>");

    struct Case
    {
        const char *configuredSkin, *recordsSkin;
        bool dataInContainer, isUsed;
    };
    for (const auto& c : { Case { "Skin", "0", false, true },
                           { "Skin", "0", true, false },
                           { "Other", "0", false, false },
                           { "Other", "Skin", true, true } })
    {
        FakeFactory fakes (
            [&] (auto& fake)
            {
                fake.put (TextId::skinPath, folder.path (c.configuredSkin)).put (ShortId::fontColour, 3);
                fake.put (BoolId::dataInContainer, c.dataInContainer);
            });
        EngineStartRecord record (nullptr);
        record.skinFileName = c.recordsSkin;
        CoreEfct::constructSlave (record, { EffectHost::none(), fakes.factory() })->setParameter (0, 1);

        EXPECT_EQ (fakes.take (DoubleId::parameterBase), Lines { c.isUsed ? "0=1@2,-1" : "0=1@0,-1" });
        EXPECT_EQ (fakes.take (IntId::combinationEntry), c.isUsed ? Lines { "0=1@3,4" } : Lines {});
        EXPECT_EQ (fakes.take (ShortId::fontColour), Lines { "0=0" });
    }
}

// The count may be a server's. Each of these would take all memory, if it ended at all.
TEST (EffectObject, opensInSpiteOfANonsenseCountOfSkinAddOns)
{
    for (const auto* path : { "", "0", "more" })
    {
        FakeEffect made ([&] (auto& fake)
                         { fake.put (IntId::mergeSkinCount, INT32_MAX).put (TextId::mergeSkin, path); });
        EXPECT_FALSE (made->isDisabled());
    }
}

TEST (EffectObject, aRecordWithAnEmptySkinNameTakesTheSkinFromTheDataContainer)
{
    const TemporaryFolder folder;
    CoreFsys skin (CoreRef<CorePool>::make()), data (CoreRef<CorePool>::make());
    skin.setItemData (
        "ROM.XML",
        "<SKIN><SLIDERS><MIX1><ROUTINGDISPLACEMENT>2</ROUTINGDISPLACEMENT></MIX1></SLIDERS></SKIN>");
    ASSERT_TRUE (skin.save (folder.path ("packed")));
    data.setItemData ("Skin.V2S", folder.read ("packed"));
    ASSERT_TRUE (data.save (folder.path ("Data.V2S")));

    FakeFactory fakes (
        [&] (auto& fake)
        { fake.put (TextId::dataPath, folder.path ("Data.V2S")).put (TextId::skinName, "Skin.V2S"); });
    EngineStartRecord record (nullptr);
    record.skinFileName = "";
    CoreEfct::constructSlave (record, { EffectHost::none(), fakes.factory() })->setParameter (0, 1);
    EXPECT_EQ (fakes.take (DoubleId::parameterBase), Lines { "0=1@2,-1" });
}

TEST (EffectObject, aSingleSlotThatWaitsForItsOrderPlays)
{
    FakeEffect made ([] (auto& fake) { fake.put (BoolId::routingFound, true).gain = 2; });
    EXPECT_EQ (Block ({ 1, 5 }).through (made->parts()->core()), (Pair { 2, 10 }));
}

TEST (EffectObject, effectsThatReopenOnOneRecordShareTheFirstOnesCore)
{
    EngineStartRecord record (nullptr);
    FakeEffect first, second;
    first->vendorSpecific (VendorCall::reopenWithoutThread, 0, &record, 0);
    second->vendorSpecific (VendorCall::reopenWithoutThread, 0, &record, 0);

    EXPECT_EQ (&second->parts()->core(), &first->parts()->core());
    EXPECT_EQ (record.controller, &first.controller());
    EXPECT_EQ (first.fakes.take (BoolId::controllerAttached), Lines { "1=1" });

    first->close();
    EXPECT_EQ (record.controller, nullptr);
    EXPECT_EQ (Block ({ 1, 5 }).through (second->parts()->core()), (Pair { 1, 5 }));
}

TEST (EffectObject, aBlockCarriesTheHostsTempoUnlessOneIsFixed)
{
    FakeEffect made;
    const auto& call = made.fakes[0].lastCall;
    float left = 1, right = 2, *channels[] { &left, &right, nullptr, nullptr };

    made->process (channels, channels, 1);
    EXPECT_EQ (std::tuple (left, call.tempo, call.hostWord, call.doublePrecision),
               std::tuple (2, 90, 4, false));

    made->vendorSpecific (VendorCall::fixTempo, 0, nullptr, 133);
    made->processReplacing (channels, channels, 1);
    EXPECT_EQ (std::tuple (left, call.tempo), std::tuple (2, 133));
}

TEST (EffectObject, aRateFrom6000OnAppliesAtOnce)
{
    FakeEffect made (forwardRate);
    EXPECT_EQ (made.fakes.take (IntId::hostSampleRate), Lines { "0=44100" });

    for (const float rate : { 5999.9f, 0.0f, NAN, 1e30f })
        made->dispatcher (AudioEffect::Opcode::setSampleRate, 0, rate);
    EXPECT_EQ (made->getSampleRate(), 44100);

    made.boot().fakes[0].put (BoolId::takeRateConversionRequest, true);
    made->setBlockSizeAndSampleRate (480, 6000);
    EXPECT_EQ (made.fakes.take (IntId::hostSampleRate), Lines { "0=6000" });
    EXPECT_EQ (made.fakes.take (IntId::workerThreshold), Lines { "0=480" });
    EXPECT_EQ (made.fakes[0].getbs (TextId::storeValue), "DYNAMICRELOAD");
}

TEST (EffectObject, inReloadMode3ARateAppliesAtTheNextResumeAndOnce)
{
    FakeEffect made (
        [] (auto& fake)
        {
            forwardRate (
                fake.put (IntId::dynamicRateConversionType, 3).put (BoolId::takeRateConversionRequest, true));
        });
    made.fakes.take (IntId::hostSampleRate);

    made->setSampleRate (48000);
    EXPECT_EQ (made.fakes.take (IntId::hostSampleRate), Lines {});

    made.fakes[0].latency = 100;
    made->resume();
    made->resume();
    EXPECT_EQ (made.fakes.take (IntId::hostSampleRate), Lines { "0=48000" });
    EXPECT_EQ (made.fakes.take (BoolId::refreshLastChunk).size(), 1u);
    EXPECT_EQ (made.fakes.take (FakeProcessor::kChunk), Lines { "0=<SETUP></SETUP>" });
    EXPECT_EQ (made->getInitialDelay(), 100);
}

TEST (EffectObject, onlyReloadMode4AppliesTheSetupAtTheOpen)
{
    for (const int mode : { 3, 4 })
    {
        FakeEffect made ([&] (auto& fake) { fake.put (IntId::dynamicRateConversionType, mode); });
        EXPECT_EQ (made.fakes.take (FakeProcessor::kChunk),
                   mode == 4 ? Lines { "0=<SETUP></SETUP>" } : Lines {});
    }
}

TEST (EffectObject, theVendorCallDeclaresTheLatencyThatTheRackLastFound)
{
    FakeEffect made ([] (auto& fake) { fake.latency = 64; });
    const auto declared = [&]
    {
        std::int32_t answer = -1;
        made->vendorSpecific (VendorCall::latency, 0, &answer, 0);
        return std::pair (answer, made->getInitialDelay());
    };

    made.fakes[0].latency = 100;
    EXPECT_EQ (declared(), std::pair (64, 64));
    EXPECT_EQ (made->latency(), 100);
    EXPECT_EQ (declared(), std::pair (100, 100));
}

TEST (EffectObject, midiBecomesVariablesAndProgramChanges)
{
    const auto programAfter = [] (std::vector<MidiEvent> events)
    {
        FakeEffect made;
        made.boot()->processEvents (events);

        const auto keys = made.fakes.take (TextId::storeKey), values = made.fakes.take (TextId::storeValue);
        const auto valueOf = [&] (const char* key)
        { return values.at (std::ranges::find (keys, key) - keys.begin()); };
        return valueOf ("0=NEWPROGRAM").substr (2) + " on " + valueOf ("0=MIDICHANNEL").substr (2);
    };
    EXPECT_EQ (programAfter ({ { 0, 0xB0, 32, 3 }, { 0, 0xC2, 7 } }), "307 on 2");
    EXPECT_EQ (programAfter ({ { 0, 0xB0, 32, 120 }, { 0, 0xC0, 107 } }), "7 on 0");

    FakeEffect made;
    const MidiEvent events[] { { 5, 0x93, 60, 0xFF }, { 6, 0x83, 60, 1 }, { 7, 0xB0, 1, 2 } };
    made->processEvents (events);
    EXPECT_EQ (made.fakes.take (IntId::midiEvent), (Lines { "0=" + std::to_string (0x7F3C9003) + "@5,3",
                                                            "0=" + std::to_string (0x0201B000) + "@7,0" }));
}

TEST (EffectObject, aPresetArrivesWholeAsAChunk)
{
    FakeEffect made (
        [] (auto& fake)
        {
            fake.put (IntId::presetCount, 2).put (TextId::presetName, "Warm", element (1));
            fake.put (TextId::presetDocument, "<A>first</A>")
                .put (TextId::presetDocument, "<A>warm</A>", element (1));
        });
    EXPECT_EQ (made->getProgramName(), "UVirel");
    EXPECT_FALSE (made->getProgramNameIndexed (3));

    for (const int program : { 0, 3, 2 })
        made->setProgram (program);
    made->vendorSpecific (VendorCall::applyFirstPreset, 0, nullptr, 0);

    EXPECT_EQ (made->getProgramName(), "Warm");
    EXPECT_EQ (made.fakes.take (FakeProcessor::kChunk), (Lines { "0=<A>warm</A>", "0=<A>first</A>" }));
    EXPECT_EQ (made->getChunk().back(), '\0');
}

TEST (EffectObject, aCaptureFolderGetsASnapshotWithEveryChunk)
{
    const TemporaryFolder folder;
    FakeEffect made (
        [&] (auto& fake)
        { fake.put (TextId::dlvrFolder, folder.path()).put (FakeProcessor::kChunk, "<A>1</A>"); });

    EXPECT_NE (made->getChunk().find ("<META1>"), std::string_view::npos);
    EXPECT_TRUE (fileExists (made->parts()->recorder->captureFolder(), "PARAM.XML"));
}

TEST (EffectParameters, followTheSkinsOrderAndIgnoreWhatIsNoParameter)
{
    FakeEffect made;
    SkinMapTables map;
    map.present = true;
    map.bySortedPosition[0] = { .hasName = true, .interfaceName = "Drive", .index = 5, .defaultValue = 1 };
    map.bySortedPosition[1].index = 128;
    map.byIndex[5].index = 0;
    EffectParameters parameters (made.panel().handle(), map, false);
    made.fakes[0].put (TextId::parameterLabel, "Mix");

    for (const int index : { -1, 128, 1, 0 })
        parameters.setValue (index, 0.5f);
    EXPECT_EQ (made.fakes.take (DoubleId::parameterBase), Lines { "0=0.5@5,-1" });
    EXPECT_EQ (made.fakes.take (DoubleId::parameterAuxiliary), Lines { "0=0.5@5,-1" });
    EXPECT_EQ (std::tuple (parameters.value (0), parameters.value (1)), std::tuple (0.5f, 0.0f));
    EXPECT_EQ (std::tuple (parameters.skinDefault (0), parameters.skinDefault (2)), std::tuple (1, -2));
    for (const auto& [index, name] : { std::pair (0, "Drive"), { 2, "Mix" }, { 1, "" }, { -1, "" } })
        EXPECT_EQ (parameters.name (index), name);

    // Each change is reported once, unless the panel is using that parameter.
    made.fakes[0].put (DoubleId::parameter, 0.75, element (5)).put (DoubleId::parameter, 1, element (6));
    made.fakes[0].put (BoolId::parameterUsesSecondSlot, true, element (6));
    parameters.updateHostAutomation (*made.effect);
    parameters.updateHostAutomation (*made.effect);
    EXPECT_EQ (made.host.automated, (std::vector { std::pair (0, 0.75f) }));
}

TEST (SpeakerRules, takeAWideInputAsASideChainButNoWideOutput)
{
    struct Case
    {
        int input, output, declaredInputs;
        bool accepted, hasSideChain;
    };
    for (const auto& c : { Case { 1, 1, 4, true, false },
                           { 0, 0, 4, true, false },
                           { 8, 1, 2, true, true },
                           { 1, 28, 4, false, true },
                           { -2, 1, 4, true, true },
                           { -2, 1, 2, true, false },
                           { 1, -2, 4, false, true },
                           { 5, 1, 4, false, false },
                           { 29, 1, 4, false, false } })
    {
        const auto verdict = judgeSpeakers ({ c.input }, { c.output }, c.declaredInputs, false);
        EXPECT_EQ (std::pair (verdict.accepted, verdict.hasSideChain), std::pair (c.accepted, c.hasSideChain))
            << c.input << " " << c.output;
    }
}

TEST (Controller, refreshesRateBlockAndChannelsEveryTwentiethTick)
{
    FakeEffect made ([] (auto& fake)
                     { fake.put (ShortId::inputChannels, 4).put (BoolId::carbonCopy, true); });
    made.boot().host.rate = 96000, made.host.block = 256;
    EXPECT_TRUE (made->setSpeakerArrangement ({ .channels = 3 }, { .channels = 2 }));

    const auto channelsAfter = [&] (int ticks)
    {
        while (ticks-- > 0)
            made.controller().tick();
        double sample = 0, *channels[] { &sample, &sample, &sample, &sample };
        made->processDoubleReplacing (channels, channels, 1);
        return made.fakes[0].lastCall.channels;
    };

    EXPECT_EQ (channelsAfter (19), 2);
    EXPECT_EQ (made.fakes.take (IntId::updateSampleRate), Lines {});
    EXPECT_EQ (channelsAfter (1), 3);
    EXPECT_EQ (made.fakes.take (IntId::hostBlockLength).back(), "0=256");
    channelsAfter (20);
    EXPECT_EQ (made.fakes.take (IntId::updateSampleRate), (Lines { "0=96000", "0=96000" }));

    made.controller().setMode (ControllerMode::served);
    channelsAfter (20);
    EXPECT_EQ (made.fakes.take (IntId::updateSampleRate), Lines {});
}

TEST (Controller, cyclesTheRestingPanelEveryThirdOrSixthTick)
{
    // Any cycle takes the presses that wait for it.
    const auto tickOfCycle = [] (FakeEffect& made)
    {
        for (int tick = 1; tick < 10; ++tick)
        {
            made.panel().eventQueue().push (PanelEvent::of (PressEvent { .column = -9, .row = -9 }));
            made.controller().tick();
            if (! made.panel().eventQueue().take (PanelEventKind::press))
                return tick;
        }
        return 0;
    };

    FakeEffect made;
    EXPECT_EQ (tickOfCycle (made.boot()), 3);
    made.controller().setMode (ControllerMode::rackClient);
    EXPECT_EQ (tickOfCycle (made), 3);
    EXPECT_EQ (tickOfCycle (made), 6);
}

TEST (Controller, printsTheDebugOperationsLineOnce)
{
    FakeEffect made ([] (auto& fake) { fake.put (TextId::channelFunction, "debug", element (0)); });
    const auto printedByTick = [&]
    {
        testing::internal::CaptureStdout();
        made.controller().tick();
        return testing::internal::GetCapturedStdout();
    };

    Block block ({ 1, 5 });
    block.call.channels = block.call.inputChannels = 4;
    block.through (made->parts()->core());
    EXPECT_NE (printedByTick(), "");
    EXPECT_EQ (printedByTick(), "");
}

TEST (Controller, waitsForItsBridgeAndOutlivesFailingTicks)
{
    FakeEffect made ([] (auto& fake)
                     { fake.put (LongId::guiRate, 0).put (DoubleId::parameter, 1, element (20)); });
    made.host.failures = 3;
    EXPECT_FALSE (made.host.heard.wait (30));
    EXPECT_EQ (made.fakes.take (BoolId::bootStep), Lines {});

    made->attachBridge();
    EXPECT_TRUE (made.host.heard.wait (10'000));
}

TEST (Controller, bootsAndLoadsWithoutWaitingForATick)
{
    FakeEffect made (
        [] (auto& fake)
        { fake.put (LongId::guiRate, 2'000'000'000).put (BoolId::rateDiffersFromConfigured, true); });
    const auto comesToRest = [&]
    {
        for (const platform::Deadline deadline (10'000);
             made.panel().isBusy() && deadline.millisecondsLeft() > 0;)
            platform::sleepMilliseconds (1);
        return ! made.panel().isBusy();
    };

    // Until the first refresh only the opening writes this variable.
    made.fakes.take (IntId::hostBlockLength);
    made->attachBridge();
    ASSERT_TRUE (comesToRest());
    platform::sleepMilliseconds (10);
    EXPECT_EQ (made.fakes.take (IntId::hostBlockLength), Lines {}) << "it ticks without a pause";
    EXPECT_TRUE (made.panel().loadProgram (1));
    EXPECT_TRUE (comesToRest());

    // The configuration's first rate stays until the first refresh. Later loads are told the host's.
    EXPECT_EQ (made.fakes.take (IntId::updateSampleRate), Lines {});
    {
        const CoreLock::Hold held (made.controller().lock());
        for (int tick = 0; tick < 20; ++tick)
            made.controller().tick();
    }
    made.fakes.take (IntId::updateSampleRate);
    EXPECT_TRUE (made.panel().loadProgram (2));
    EXPECT_TRUE (comesToRest());
    EXPECT_NE (made.fakes.take (IntId::updateSampleRate), Lines {});
}
} // namespace
} // namespace test
