// What a processor makes of the keys of its configuration.
#include "engine/runtime/log/engine_log.h"
#include "tests/engine/processor/processor_fixture.h"

namespace
{
using namespace vorlan;
using test::Keys;
using test::tag;

struct Settings : test::ProcessorFixture
{
    const ProcessorSettings& read (const Keys& given)
    {
        keys = given;
        construct();
        return parts().settings;
    }
};

TEST_F (Settings, giveTheBlockLengthsAndDelays)
{
    struct Case
    {
        Keys keys;
        int dsp, ring, delay, reported;
    };
    const Case cases[] = {
        { {}, 8192, 32768, 8192, 0 },
        { { { "DSPBUFFER", "8" } }, 16, 32768, 16, 0 },
        { { { "DSPBUFFER", "512" }, { "FORCEOFFSET", "1000" } }, 512, 32768, 644, 688 },
        { { { "DSPBUFFER", "512" },
            { "FORCEOFFSET", "0" },
            { "THREADS", "1" },
            { "FORCEINITRATE", "48000" } },
          512,
          32768,
          1168,
          1168 },
        { { { "ZEROLATENCY", "1" }, { "THREADS", "4" }, { "FORCEOFFSET", "1000" } }, 8192, 32768, 0, 0 },
        { { { "ZEROLATENCY", "1" }, { "PRESERVEOFFSET", "1" }, { "FORCEOFFSET", "1000" } },
          8192,
          32768,
          0,
          44 },
        { { { "PARTITIONEDLATENCY", "1" }, { "HOSTBUFFER", "256" }, { "DSPBUFFER", "1024" } },
          256,
          32768,
          256,
          0 },
        { { { "PARTITIONEDLATENCY", "1" }, { "HOSTBUFFER", "0" }, { "DSPBUFFER", "1024" } },
          1024,
          32768,
          1024,
          0 },
        { { { "DSPBUFFER", "16384" }, { "THREADS", "1" } }, 16384, 65536, 32768, 0 },
        { { { "DSPBUFFER", "512" }, { "WORKBUFFER", "512" } }, 512, 2048, 512, 0 },
        { { { "ZEROLATENCY", "1" }, { "EXTDELAYCOMPENSATION", "64" }, { "ADDDELAYCOMPENSATION", "5" } },
          8192,
          32768,
          64,
          69 },
        { { { "FORCEOFFSET", "0" }, { "TRUEDUMMY", "1" } }, 8192, 32768, 8324, 0 },
    };
    for (const auto& c : cases)
    {
        SCOPED_TRACE (testing::PrintToString (c.keys));
        read (c.keys);
        EXPECT_EQ (processor->getbl (LongId::dspBlockLength), c.dsp);
        EXPECT_EQ (processor->getbi (IntId::ringLength), c.ring);
        EXPECT_EQ (parts().configuration.sizes.dryDelay(), c.delay);
        EXPECT_EQ (processor->getbl (LongId::latency), c.reported);
    }
}

TEST_F (Settings, theDspBlockLowersTheHostBlockAndIsRememberedAsGiven)
{
    read ({ { "HOSTBUFFER", "4096" }, { "DSPBUFFER", "1000" } });
    EXPECT_EQ (processor->getbi (IntId::hostBlockLength), 1024);
    EXPECT_EQ (processor->getbl (LongId::dspBlockLength), 1024);
    EXPECT_EQ (processor->getbl (LongId::configuredDspBlockLength), 1000);
}

TEST_F (Settings, fadesAreMultiplesOf512AndTheWayInIsNeverTheLonger)
{
    struct Case
    {
        const char *out, *in;
        int outLength, inLength;
    };
    for (const auto& c : { Case { "500000", "100000", 22016, 4096 },
                           { "5000", "100000", 0, 0 },
                           { "35000", "50000", 1536, 1536 },
                           { "-1", "-1", 0, 0 } })
    {
        read ({ { "FADEOUTBYPASS", c.out }, { "FADEINBYPASS", c.in } });
        EXPECT_EQ (parts().configuration.sizes.fadeOutLength, c.outLength) << c.out;
        EXPECT_EQ (parts().configuration.sizes.fadeInLength, c.inLength) << c.out;
    }
}

TEST_F (Settings, theSetupsOwnSectionOverridesMasterByEachKeysRule)
{
    const auto& settings =
        read ({ { "THREADS", "2" },
                { "PROGRAMRATE", "2000" },
                { "AHEADLENGTH", "5000" },
                { "FIXEDQUALITY", "1" },
                { "HDIM", "3" },
                { "GUIRATE", "7" },
                { "MIDICTRMIX1", "-1" },
                { "SETUP1", tag ("FIXEDQUALITY", "0") + tag ("HDIM", "4") + tag ("MIDICTRMIX1", "-1") },
                { "SETUP2", tag ("HDIM", "5") } });

    EXPECT_FALSE (processor->getbb (BoolId::threaded));
    EXPECT_EQ (settings.programRate, 5000);
    EXPECT_EQ (settings.aheadLength, 5000);
    EXPECT_TRUE (settings.fixedQuality);
    EXPECT_EQ (settings.hDim, 4);
    EXPECT_EQ (settings.guiRate, 7);
    EXPECT_FALSE (parts().midiMap.slot (0).learning);
}

TEST_F (Settings, valuesAreReadInTheirKeysForm)
{
    const auto& settings = read ({ { "AUTOTHREAD", "0" },
                                   { "FORCESPEAKERQUADRO", "0" },
                                   { "BPMDEFAULT", "90500" },
                                   { "GAINBYPASS", "-20" },
                                   { "PROTECTIONDB", "inf" },
                                   { "FONTCOLOUR", "65539" },
                                   { "GUIRATE", "12,9" },
                                   { "PROGRAMSUBPATH", " a\\b\\ " },
                                   { "MAGIC", "abcdef" },
                                   { "EXPORTAUDIOQUALITY", "0" },
                                   { "HDIMMAX", "-3" },
                                   { "FORCEINITRATE", "0" },
                                   { "GHOST", "1" },
                                   { "PEXORACLIENT", "1" },
                                   { "MIDICTRMIX2", "0" },
                                   { "MIDICTRMIX3", "200" },
                                   { "MIDISTSMIX3", "177" } });

    EXPECT_FALSE (settings.autoThread);
    EXPECT_TRUE (settings.forceSpeakerQuadro);
    EXPECT_EQ (parts().status.tempo, 90.5);
    EXPECT_DOUBLE_EQ (settings.gainBypass, 0.1);
    EXPECT_EQ (settings.protectionDb, 24);
    EXPECT_EQ (settings.fontColour, 3);
    EXPECT_EQ (settings.guiRate, 12);
    EXPECT_EQ (settings.programSubPath.view(), "a/b/");
    EXPECT_EQ (settings.magic.view(), "abcd");
    EXPECT_EQ (settings.exportAudioQuality, 1);
    EXPECT_EQ (parts().units.lastUnit(), 0);
    EXPECT_EQ (parts().status.sampleRate, 44100);
    EXPECT_TRUE (settings.disableEvf);
    EXPECT_EQ (settings.vendor.view(), "Virel");
    EXPECT_EQ (parts().midiMap.slot (1).controller, 0);
    EXPECT_EQ (parts().midiMap.slot (2).controller, 127);
    EXPECT_EQ (parts().midiMap.slot (2).status, 177);
}

TEST_F (Settings, sizesThatCannotBeHadFailTheConstruction)
{
    for (const auto* key : { "DSPBUFFER", "WORKBUFFER", "EXTDELAYCOMPENSATION" })
    {
        keys = { { key, "2000000000" } };
        EXPECT_TRUE (construct().constructionFailed()) << key;
    }

    processor.reset();
    keys = { { "THREADS", "1" } };
    arguments.pool->setLimit (500'000);
    EXPECT_TRUE (construct().constructionFailed());
    EXPECT_EQ (arguments.pool->allocated(), 0);
}

TEST_F (Settings, areLoggedInTheirOrderAndWithoutWhatTheyImply)
{
    arguments.quiet = false;
    read ({ { "DATAPATH", " " },
            { "DL4", "3" },
            { "PARTITIONEDLATENCY", "1" },
            { "HOSTBUFFER", "200" },
            { "DSPBUFFER", "1024" },
            { "FORCEINITRATE", "96000" },
            { "FORCEOFFSET", "0" } });
    engineLogSetLevel (-1);

    const auto log = folder.read (texts::defaultLogFileName);
    std::size_t position = 0;
    for (const auto* line :
         { "UVirel 1.4.556", "FASTBOOT:0", "WORKBUFFER:32768", "DSPBUFFER: delay 256",
           "DSPBUFFER: dspbf 1024", "HOSTBUFFER:256", "BPMDEFAULT:120", "*rate:44100", "FORCEINITRATE:96000",
           "CHUNKTYPE:0", "DELAY COMPENSATION:544", "getNumThreads:1" })
    {
        position = log.find (line, position);
        ASSERT_NE (position, log.npos) << line << " in\n" << log;
    }
    EXPECT_EQ (log.find ("THREADSMINDIM"), log.npos);
    EXPECT_EQ (processor->getbi (IntId::chunkType), 1);
    EXPECT_TRUE (processor->getbb (BoolId::rateDiffersFromConfigured));
}
} // namespace
