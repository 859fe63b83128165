// Damaged skin, add-on and selection documents, through to a panel that boots and loads.
#include "tests/engine/panel/fake_engine.h"
#include "tests/support/mutation_fuzzer.h"

using namespace test;

namespace
{
// One text serves as all the documents, so that whatever is damaged in it reaches its reader.
const std::string kSeed = R"(<SKIN><EDIT>0</EDIT>
<FONTS><ELEMENT><FONTNAME>A</FONTNAME><FONTWIDTH>8</FONTWIDTH></ELEMENT></FONTS>
<GLOBAL><BACKGROUND>b.png</BACKGROUND><DISPLAYMINICHARSX>58</DISPLAYMINICHARSX>
<DISPLAYMINICHARSY>14</DISPLAYMINICHARSY>
<DISPLAYADDCHARS>49</DISPLAYADDCHARS><PRESETSMENUMINX>-1</PRESETSMENUMINX><LEDBYPASS>
<LED>l.png</LED></LEDBYPASS></GLOBAL>
<ADDONS><ADDON1><ADDONROOTNAME>Preamp</ADDONROOTNAME><PERSISTENTSUFFIX>.sel</PERSISTENTSUFFIX>
<RESIZEVALUE>1</RESIZEVALUE></ADDON1></ADDONS>
<SLIDERS><MIX1><SLIDER1>s.png</SLIDER1><SLIDERMINX>1</SLIDERMINX><SLIDERFRMW>2</SLIDERFRMW>
<ROUTING>1</ROUTING><ROUTING2>2</ROUTING2>
<DISPLAYADDCHARS>5</DISPLAYADDCHARS></MIX1><GAININ><DISPLAYADDCHARS>5</DISPLAYADDCHARS></GAININ>
<PADXY1><CONTROLX>MIX1</CONTROLX><MAP><MAP><CONTROLX>1</CONTROLX></MAP></MAP></PADXY1></SLIDERS>
<SETUP><ITEM1><SEQUENCE>1</SEQUENCE><SHIFT>1</SHIFT><LOGIC>0</LOGIC><USERPRESETLOAD>1</USERPRESETLOAD>
<LED>alt.png</LED></ITEM1></SETUP>
<IFACES><IFACE2><ORDER>1</ORDER></IFACE2></IFACES><METERS><METER1><LED1><LEDDB>-6</LEDDB></LED1>
<EVF>1</EVF></METER1></METERS></SKIN>
<SETUP><E><FILENAME>Warm</FILENAME><ORIGINALFILENAME>W</ORIGINALFILENAME><RESIZEVALUE>2</RESIZEVALUE></E>
<E><FILENAME>[G]x</FILENAME></E></SETUP>
<PERSISTENT><POPUPMENU>Warm</POPUPMENU></PERSISTENT>)";

const std::string kJsonSeed =
    R"({"SKIN":{"GLOBAL":{"DISPLAYMINICHARSY":"3"},"ADDONS":{"ADDON1":{"ADDONROOTNAME":"Preamp"}},
"SLIDERS":{"MIX1":{"ROUTING":["1","2"]}}},"SETUP":{"E":[{"FILENAME":"Warm","ORIGINALFILENAME":"W"}]}})";
} // namespace

TEST (SkinFuzz, anyDocumentsGiveAPanelThatBootsAndLoads)
{
    const TemporaryFolder files;
    int loads = 0;

    const auto run = [&] (const std::string& text)
    {
        for (const auto name : { "Skin/ROM.XML", "Merged/ROM.XML", "Addons/Preamp.xml", "Addons/Engine.sel" })
            files.write (name, text);

        FakeEngine engine;
        engine.core.setbs (TextId::addOnFolder, files.path ("Addons/"));
        engine.core.setbs (TextId::persistentPath, files.path ("Addons/"));

        const std::vector<CoreString> merged (text.size() % 2, files.path ("Merged"));
        engine.openWith (CoreRef<Skin>::make (engine.core.sharedSlotObject(), files.path ("Skin"),
                                              CoreRef<CoreFsys>(), CoreRef<PatchList>(), "", merged, true));
        engine.settle();

        const auto posted = engine.panel->selectProgram ("Warm", 1);
        engine.send (ProgramRequestEvent { 1 });
        engine.settle();
        engine.screen();

        loads += posted;
        EXPECT_EQ (engine.host.countOf (EngineOpcode::booted), 1);
        EXPECT_EQ (engine.host.countOf (EngineOpcode::batchExecuted), posted + 1);
    };

    fuzz ({ .seeds = { kSeed, kJsonSeed },
            .tokens = { "2147483647", "-2147483648", "32768", "512", "1e300", "nan", "0", "-1", "NULL", "[",
                        "]", "/../", "<ROUTING>9</ROUTING>", "<A></A>", "</SKIN>", ".V2S" },
            .rounds = 150 },
          run);
    EXPECT_GT (loads, 0);
}
