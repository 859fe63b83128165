// The variables that show a processor's configuration.
#include "engine/runtime/files/paths.h"
#include "engine/runtime/text/text_editing.h"
#include "platform/user_environment.h"
#include "tests/engine/processor/processor_fixture.h"

#include <variant>

namespace vorlan
{
namespace
{
using namespace test;
using Settings = ProcessorFixture;
using AnyId = std::variant<BoolId, DoubleId, LongId, IntId, ShortId, TextId>;

struct Reader
{
    CoreString operator() (BoolId id) { return CoreString::constructFromInt (p.getbb (id)); }
    CoreString operator() (DoubleId id) { return CoreString::constructFromDouble (p.getbd (id)); }
    CoreString operator() (LongId id) { return CoreString::constructFromInt (p.getbl (id)); }
    CoreString operator() (IntId id) { return CoreString::constructFromInt (p.getbi (id)); }
    CoreString operator() (ShortId id) { return CoreString::constructFromInt (p.getbh (id)); }
    CoreString operator() (TextId id) { return p.getbs (id); }

    CorePrct& p;
};

struct Row
{
    std::string key;
    AnyId id;
    std::string given = "1";
    std::string shown = given; // "@" is the processor's folder
};

// The ids stand as the numbers that peers know.
const Row kRows[] = {
    { "NODROP", BoolId (35) },
    { "LEGACYSTEREOCHANNEL", BoolId (256) },
    { "LEGACYSTEREOCHANNEL", BoolId (335) },
    { "COREH", BoolId (266) },
    { "NOBYPASS", BoolId (273) },
    { "FORCEINTERNAL", BoolId (279) },
    { "GHOST", BoolId (280) },
    { "SYNCOFFSET", BoolId (282) },
    { "ZEROLATENCY", BoolId (296) },
    { "AUTOHOSTBUFFER", BoolId (297) },
    { "LAZYLOADING", BoolId (330) },
    { "TRUEDUMMY", BoolId (334) },
    { "MVCPARAMETERS", BoolId (338) },
    { "LAZYSCANMENU", BoolId (346) },
    { "BROWSER", BoolId (347) },
    { "SETTINGS", BoolId (350) },
    { "DISABLELEDSPEED", BoolId (370) },
    { "EXTPRESETDISABLE", BoolId (371) },
    { "PEXORACLIENT", BoolId (379) },
    { "PEXORASERVER", BoolId (394) },
    { "PEXORABANKS", BoolId (420) },
    { "ROUNDSEQUENCE", BoolId (438) },
    { "V4SERVERBACKUPADDRESS", BoolId (439) },
    { "EDITVDSP", BoolId (443) },
    { "LAZYLOADCONTROL", BoolId (515) },
    { "MANUALPRIORITY", BoolId (518) },
    { "DISABLEBITMAPPRIORITY", BoolId (520) },
    { "DISABLEBUTTONPRIORITY", BoolId (521) },
    { "ENABLEALTSHORTCUT", BoolId (522) },
    { "DYNAMICRATECONVERSION", BoolId (524) },
    { "CHUNKADDONSETUP", BoolId (527) },
    { "COLUMNMODE", BoolId (534) },
    { "CARBONCOPY", BoolId (537) },
    { "DYNAMICCHANFUN", BoolId (539) },
    { "THREADS", BoolId (26) },
    { "SCANBOOT", BoolId (20) },
    { "FASTBOOT", BoolId (21), "0" },
    { "FASTBOOT", BoolId (22), "0" },
    { "AUTOTHREAD", BoolId (37), "0" },
    { "MODE", BoolId (41), "0" },
    { "UP", BoolId (57), "0" },
    { "MIXRATE", BoolId (284), "500", "1" },
    { "FORCEINITRATE", BoolId (326), "48000", "1" },
    { "SKINNAME", BoolId (304), "", "1" },
    { "BPMDEFAULT", DoubleId (34), "90500", "90.5" },
    { "LEDSPEED", DoubleId (275), "2.5" },
    { "AHEADLENGTH", DoubleId (19), "10000" },
    { "DSPBUFFER", DoubleId (36), "1024", "1.48608E+06" },
    { "RATECONVERSION", LongId (30) },
    { "PROGRAMRATE", LongId (52), "2000" },
    { "GUIRATE", LongId (65) },
    { "FORCEOFFSET", LongId (70) },
    { "DSPBUFFER", LongId (71), "1000", "1024" },
    { "DSPBUFFER", LongId (236), "1000" },
    { "GUIFEEDBACKRATE", LongId (328) },
    { "GUIFEEDBACKQUANTIZEDRATE", LongId (329) },
    { "ADDDELAYCOMPENSATION", LongId (49), "6", "650" },
    { "TRUEDUMMY", LongId (49), "1", "0" },
    { "FORCEINITRATE", IntId (44), "48000" },
    { "WORKBUFFER", IntId (69), "5000", "8192" },
    { "HOSTBUFFER", IntId (294), "100", "128" },
    { "DEFAULTMODIFIER", IntId (331) },
    { "ZOOMMODIFIER", IntId (332) },
    { "PEXORARACKS", IntId (384) },
    { "PEXORAFIRSTCHANNEL", IntId (400), "5", "4" },
    { "PEXORALASTCHANNEL", IntId (401), "5", "4" },
    { "DLVRPERIOD", IntId (424) },
    { "DLVRTIME", IntId (425) },
    { "DLTHRESHOLD", IntId (428) },
    { "DLWINDOW", IntId (429) },
    { "CHUNKTYPE", IntId (478), "4" },
    { "V4DISCOVERYPERIOD", IntId (485) },
    { "V4DISCOVERYREPLICATION", IntId (486), "2" },
    { "PRESETSMENUTYPE", IntId (506), "2" },
    { "DYNAMICRATECONVERSIONTYPE", IntId (529) },
    { "ALTERNATIVEDATAPATH", IntId (343), "more/", "1" },
    { "FASTBOOT", ShortId (21), "0" },
    { "FONTCOLOUR", ShortId (32) },
    { "LOADERPRIORITY", ShortId (38), "2" },
    { "HDIMMAX", ShortId (43) },
    { "EXPORTAUDIOQUALITY", ShortId (45), "4" },
    { "METERTYPE", ShortId (48) },
    { "OTIMED", ShortId (50) },
    { "OFREQD", ShortId (51), "21" },
    { "HDIM", ShortId (54), "2" },
    { "DL4", ShortId (73), "-2" },
    { "FORCOLUMN", ShortId (251) },
    { "SETUPS", ShortId (265), "2" },
    { "KNOBCONTROL", ShortId (268) },
    { "EXPANSIONS", ShortId (269) },
    { "ROW", ShortId (270) },
    { "INPUT", ShortId (271) },
    { "OUTPUT", ShortId (272) },
    { "EXPANDEDAUXS", ShortId (274) },
    { "ROUTINGCHANNELS", ShortId (301) },
    { "DISABLEPARALLELVARSBATCH", ShortId (336) },
    { "INPUTCHANNELS", ShortId (356) },
    { "COL", ShortId (536) },
    { "CARBONCHANNELS", ShortId (538) },
    { "MAGIC", TextId (77), "abcdef", "abcd" },
    { "VENDOR", TextId (302) },
    { "ENGINEVERSION", TextId (419) },
    { "MEMORYLASTCATEGORY", TextId (508) },
    { "MEMORYLASTCATEGORY", TextId (250) },
    { "PEXORAGROUP", TextId (408) },
    { "SKINNAME", TextId (310) },
    { "SKINSUBPATH", TextId (62), "s/", "@s/Skin" },
    { "ALTERNATIVESKINNAME", TextId (291), "s/x.v2s", "@s/x.v2s" },
    { "VECTORSUBPATH", TextId (17), "v/", "@v/" },
    { "VECTORSUBPATH", TextId (102), "v/", "@v/" },
    { "ENGINESUBPATH", TextId (418), "e/", "@e/" },
    { "VIRELPLUGINSUBPATH", TextId (368), "p/", "@p/" },
    { "VIRELPLUGINPATH", TextId (368), "p/" },
    { "DLVRSUBPATH", TextId (423), "d/", "@d/" },
    { "DLPRESETSUBPATH", TextId (426), "d/", "@d/" },
    { "ADDONSUBPATH", TextId (493), "a/", "@a/" },
    { "USERPRESETNAME", TextId (497), "u.xml", "@u.xml" },
    { "PERSISTENTPATH", TextId (555), "p/" },
    { "SERVERADDRESS", TextId (227) },
    { "SERVERPORT", TextId (228) },
    { "V4SERVERADDRESS", TextId (360) },
    { "V4SERVERPORT", TextId (361) },
    { "V4DISCOVERYSERVERADDRESS", TextId (481) },
    { "V4DISCOVERYSERVERPORT", TextId (482) },
    { "V4DISCOVERYSERVERNAME", TextId (483) },
    { "V4DISCOVERYSERVERNAMESUFFIX", TextId (484) },
    { "V4DISCOVERYNEXTSERVERADDRESS", TextId (490) },
    { "V4DISCOVERYNEXTSERVERPORT", TextId (491) },
};
} // namespace

TEST_F (Settings, eachKeyShowsInItsVariable)
{
    const auto plainKeys = keys;
    boot();
    const auto plain = std::move (processor);

    for (const auto& row : kRows)
    {
        keys = plainKeys;
        keys[row.key] = row.given;
        const auto shown = forwardSlashes (replaceAll (row.shown, "@", folder.path()));

        EXPECT_STREQ (forwardSlashes (std::visit (Reader { boot() }, row.id)).text(), shown.text())
            << row.key;
        EXPECT_STRNE (std::visit (Reader { *plain }, row.id).text(), shown.text()) << row.key;
    }
}

TEST_F (Settings, pathsExpandTheUserAndTheirHome)
{
    keys["PERSISTENTPATH"] = "$HOME/x/$USER";
    construct();
    EXPECT_EQ (text (TextId::persistentPath),
               platform::applicationDataFolder() + "/x/" + platform::userName());
}

TEST_F (Settings, whatIsSetIsSavedForTheNextStart)
{
    auto& p = boot();
    p.setbl (LongId::guiRate, 777);
    p.setbs (TextId::skinPath, "Skins/Dark.v2s");
    p.setbs (TextId::addDataFolder, "A/");
    p.setbs (TextId::addDataFolder, "B/");
    p.setbs (TextId::removeDataFolder, "A/");
    p.setbv (CommandId::saveSetup);

    EXPECT_EQ (reconstruct().getbl (LongId::guiRate), 777);
    EXPECT_EQ (text (TextId::skinName), "Dark.v2s");
    EXPECT_EQ (text (TextId::dataFolder, element (0)), "B/");
    EXPECT_EQ (text (TextId::dataFolder, element (1)), "0");
}
} // namespace vorlan
