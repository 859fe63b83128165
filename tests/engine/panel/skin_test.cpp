// Reading a skin: where its documents come from, which of them wins, and what its sections mean.
#include "engine/documents/merging/patch_list.h"
#include "tests/engine/panel/panel_doubles.h"
#include "tests/engine/storage/container_fixture.h"

using namespace test;

namespace
{
// keys ("A", "1", "B", "2") is "<A>1</A><B>2</B>".
template <typename... Rest>
std::string keys (std::string_view name, std::string_view value, const Rest&... rest)
{
    if constexpr (sizeof...(rest) == 0)
        return tag (name, value);
    else
        return tag (name, value) + keys (rest...);
}

std::string withDisplayX (std::string_view value)
{
    return tag ("SKIN", tag ("GLOBAL", keys ("DISPLAYX", value, "DISPLAYY", "1")));
}

struct SkinReading : testing::Test
{
    const SkinDescription& load (std::string_view name = "Skin")
    {
        skin = CoreRef<Skin>::make (pool, folder.path (name), dataContainer, patches, alternate, addons,
                                    altShortcut);
        return skin->description;
    }

    const SkinDescription& read (const std::string& sections)
    {
        folder.write ("Skin/ROM.XML", tag ("SKIN", sections));
        return load();
    }

    TemporaryFolder folder;
    CoreRef<CorePool> pool = CoreRef<CorePool>::make();
    CoreRef<CoreFsys> dataContainer;
    CoreRef<PatchList> patches;
    std::string alternate;
    std::vector<CoreString> addons;
    bool altShortcut = false;
    CoreRef<Skin> skin;
};

using Numbers = std::vector<int>;
} // namespace

TEST_F (SkinReading, withoutAReadableDescriptionItKeepsItsDefaults)
{
    folder.write ("Broken/ROM.XML", "<A>1</A></A>");
    folder.write ("Broken.V2S", "no container");
    folder.write ("Addon/ROM.XML", withDisplayX ("5"));
    addons = { folder.path ("Addon") };

    for (const auto name : { "Missing", "Broken", "Broken.V2S" })
    {
        const auto& description = load (name);
        EXPECT_EQ (description.layout.displayX, -1) << name;
        EXPECT_TRUE (description.hasDisplay);
        EXPECT_EQ (description.background, "NULL");
        ASSERT_EQ (description.fontSetCount(), 1);
        EXPECT_EQ (description.fontSetNames[0], "Vorlan Classic");
        EXPECT_EQ (description.elements.fontSets.at (0).cellWidth, -1);
    }
}

TEST_F (SkinReading, addonsWinOverThePatchAndThatOverTheSkin)
{
    folder.write ("Skin/ROM.XML", withDisplayX ("3"));
    EXPECT_EQ (load().layout.displayX, 3);

    patches = CoreRef<PatchList>::make();
    patches->load (withDisplayX ("4"), "SKIN");
    EXPECT_EQ (load().layout.displayX, 4);

    folder.write ("Five/ROM.XML", withDisplayX ("5"));
    folder.write ("Broken/ROM.XML", "<A>1</A></A>");
    folder.write ("Seven/rom.xml", withDisplayX ("7"));
    addons = { folder.path ("Five"), folder.path ("Broken"), folder.path ("Missing"), folder.path ("Seven") };
    EXPECT_EQ (load().layout.displayX, 7);

    addons.push_back (folder.write ("Nine.v2s", imageOf ({ { "ROM.XML", withDisplayX ("9") } })));
    EXPECT_EQ (load().layout.displayX, 9);
}

TEST_F (SkinReading, theFilesOfAddonsBecomeItemsOfItsContainer)
{
    folder.write ("Skin/ROM.XML", withDisplayX ("3"));
    folder.write ("Skin/Own.png", "own");
    folder.write ("Addon/Knob.png", "knob");
    folder.write ("Addon/.hidden", "hidden");
    addons = { folder.path ("Addon"), folder.write ("Packed.V2S", imageOf ({ { "Led.png", "led" } })) };
    load();

    for (const auto& [name, text] : Contents {
             { "Own.png", "own" }, { "Knob.png", "knob" }, { "Led.png", "led" }, { ".hidden", kMissing } })
        EXPECT_EQ (textOf (*skin->container, name), text);
}

TEST_F (SkinReading, aSkinFileMayLieInTheDataContainerOrBeReplaced)
{
    const auto skinFile = [] (std::string_view x) { return imageOf ({ { "ROM.XML", withDisplayX (x) } }); };

    folder.write ("Loose.V2S", skinFile ("1"));
    EXPECT_EQ (load ("Loose.V2S").layout.displayX, 1);

    dataContainer = CoreRef<CoreFsys>::make (pool, folder.path());
    ASSERT_TRUE (
        dataContainer->loadFile (folder.write ("Data.V2S", imageOf ({ { "Inner.V2S", skinFile ("2") } }))));
    alternate = folder.path ("Other.V2S");
    EXPECT_EQ (load ("Inner.V2S").layout.displayX, 2);

    folder.write ("Other.V2S", skinFile ("3"));
    EXPECT_EQ (load ("Inner.V2S").layout.displayX, 3);
}

TEST_F (SkinReading, aWrittenZeroIsPresentAndAnEmptyKeyIsNot)
{
    struct Case
    {
        const char* written;
        int x;
    };
    for (const auto& c :
         { Case { "0", 0 }, { "", -1 }, { " \r\n ", -1 }, { "-1", -1 }, { "2,9", 2 }, { "1e99", INT32_MIN } })
    {
        folder.write ("Skin/ROM.XML", withDisplayX (c.written));
        EXPECT_EQ (load().layout.displayX, c.x) << c.written;
        EXPECT_EQ (skin->description.hasDisplay, c.x != -1);
    }

    EXPECT_FALSE (read (tag ("SLIDERS", tag ("MEMORY", "0"))).elements.sliderMemory);
    EXPECT_TRUE (read (tag ("SLIDERS", tag ("MEMORY", ""))).elements.sliderMemory);
    EXPECT_FALSE (read (keys ("GLOBAL", "", "EDIT", "1")).hasGlobal);
    EXPECT_TRUE (skin->description.editMode);
}

TEST_F (SkinReading, readsFontsLedsAndAddonSlots)
{
    const auto& description =
        read (keys ("FONTS",
                    keys ("ELEMENT", keys ("FONTNAME", " Green ", "FONTNEG", "neg.png", "FONTWIDTH", "65544"),
                          "OTHER", tag ("FONTNAME", "no"), "element", tag ("FONT2", "big.png")),
                    "GLOBAL",
                    keys ("BACKGROUND", "back.png", "LEDOVERFLOW", tag ("LEDX", "4"), "LEDBYPASS",
                          keys ("LED", "on.png", "LEDY", "6", "BUTTON", "b.png", "BUTTONX", "8")),
                    "ADDONS",
                    keys ("ADDON2", keys ("ADDONROOTNAME", "Looks", "PRESETSMENUMINX", "9"), "ADDON5",
                          tag ("ADDONROOTNAME", "no"))));

    EXPECT_EQ (description.fontSetNames, (std::vector<CoreString> { "Green", "NULL" }));
    const auto& sets = description.elements.fontSets;
    EXPECT_EQ (sets[0].fonts[1], "neg.png");
    EXPECT_EQ (sets[0].cellWidth, 8);
    EXPECT_EQ (sets[1].fonts[2], "big.png");

    const auto& layout = description.layout;
    EXPECT_EQ ((Numbers { layout.overflowLedX, layout.bypassLedX, layout.bypassLedY, layout.bypassLedFrames,
                          description.bypassButtonX, layout.presetsMenuMinX,
                          description.addons[1].layout.presetsMenuMinX }),
               (Numbers { -1, 0, 6, -1, 8, -1, 9 }));
    EXPECT_TRUE (! description.hasOverflowLed && description.bypassLed.hasButton);
    EXPECT_EQ (description.elements.imageStore.find ("BACK.PNG")->kind, SkinImageKind::background);
    EXPECT_EQ (std::ranges::count (description.addons, CoreString ("NULL"), &SkinAddon::rootName), 3);
}

TEST_F (SkinReading, slidersShareTheControlStrip)
{
    const auto global =
        tag ("GLOBAL", keys ("DISPLAYADDCHARS", "40", "DISPLAYADDX", "5", "DISPLAYADDTOP", "5"));
    const auto withCharacters = [&] (std::string_view first, std::string_view third)
    {
        const auto& description = read (
            global
            + tag ("SLIDERS", keys ("MIX1", tag ("DISPLAYADDCHARS", first), "MIX2",
                                    tag ("DISPLAYADDCHARS", "0"), "MIX3", tag ("DISPLAYADDCHARS", third))));
        const auto& sliders = description.elements.sliders;
        const auto& layout = description.layout;
        return Numbers { sliders[0].displayCharFirst, sliders[0].displayCharEnd,
                         sliders[1].displayCharFirst, sliders[1].displayCharEnd,
                         sliders[2].displayCharFirst, sliders[2].displayCharEnd,
                         layout.displayAddChars,      layout.displayAddX,
                         layout.displayAddTop };
    };

    constexpr auto most = INT32_MAX;
    EXPECT_EQ (withCharacters ("10", "5"), (Numbers { 0, 10, -1, -1, 10, 15, 15, -1, 0 }));
    EXPECT_EQ (withCharacters ("", "-5"), (Numbers { -1, -1, -1, -1, -1, -1, 40, 5, 5 }));
    EXPECT_EQ (withCharacters ("2147483647", "5"), (Numbers { 0, most, -1, -1, most, most, most, -1, 0 }));
}

TEST_F (SkinReading, readsSlidersAndPads)
{
    const auto& description = read (
        tag ("SLIDERS",
             keys ("MIX9", tag ("SLIDERHEIGHT", "1"), "GAININ",
                   keys ("SLIDER7", "seven.png", "SLIDER2", "two.png", "QUANTIZED", "3", "QUANTIZED7", "5",
                         "SLIDERMINX", "10", "SLIDERMAXX", "50", "SLIDERFRMW", "30", "LEDTOPX", "4"),
                   "PADXY2",
                   keys ("CONTROLX", "MIX3", "CONTROLY", "mix3", "CONTROLZ", "GAININ", "MAP",
                         keys ("CONTROLY", "MIX9", "MAP", keys ("SLIDERMINX", "6", "CONTROLX", "0.25"), "MAP",
                               tag ("SLIDERMINY", "7"))))));

    const auto& slider = description.elements.sliders[8];
    EXPECT_EQ (std::ranges::count (description.elements.sliders, true, &SkinSlider::present), 1);
    EXPECT_TRUE (slider.images[0] == "NULL" && slider.images[1] == "two.png"
                 && slider.images[2] == "seven.png");
    EXPECT_EQ (
        (Numbers { slider.imageSource[1], slider.imageSource[2], slider.quantize[1], slider.quantize[2],
                   slider.quantize[3], slider.maxX, slider.height, slider.ledTopX }),
        (Numbers { 2, 7, 3, 5, -1, 40, 0, 0 }));

    const auto& pad = description.pads[1];
    ASSERT_EQ (pad.points.size(), 2u);
    EXPECT_EQ ((Numbers { pad.controlX, pad.controlY, pad.controlZ, pad.mapControlY, pad.points[0].sliderX,
                          pad.points[1].sliderY }),
               (Numbers { 2, -1, -1, 8, 6, 7 }));
    EXPECT_EQ (pad.points[0].controlX, 0.25);
}

TEST_F (SkinReading, fillsTheRoutingTables)
{
    std::string twelveRoutings;
    for (int row = 1; row <= 12; ++row)
        twelveRoutings += tag ("ROUTING", std::to_string (row));

    const auto& description = read (keys (
        "SLIDERS",
        tag ("MIX2", keys ("ROUTING", "3", "ROUTING", "5", "routing", "9", "ROUTING2", "7", "ROUTINGALT", "4",
                           "MIXSLAVEALT3", "2", "ROUTINGINPUTDISPLACEMENT", "10", "BROADCAST", "1"))
            + tag ("MIX3", keys ("ROUTING1", "1")),
        "METERS", tag ("METER24", twelveRoutings + keys ("EVF", "2", "EVF", "6"))));

    const auto& tables = *description.routing;
    EXPECT_EQ ((Numbers { tables.sliderRouting[0][1], tables.sliderRouting[1][1], tables.sliderRouting[2][1],
                          tables.sliderRouting[0][0], tables.sliderRouting[1][0], tables.sliderRoutingRows }),
               (Numbers { 2, 6, -1, 0, -1, 2 }));
    EXPECT_EQ ((Numbers { tables.sliderAltRouting[1], tables.sliderGroup[1], tables.sliderSlaveAlt[1][0],
                          tables.sliderSlaveAlt[1][2], tables.sliderBroadcast[1],
                          description.sliderInputMap[1], description.sliderInputMap[2] }),
               (Numbers { 3, -1, -1, 1, 1, 11, 2 }));
    EXPECT_EQ ((Numbers { tables.meterRouting[9][23], tables.meterRoutingRows, tables.meterEvf[23],
                          tables.itemRoutingRows }),
               (Numbers { 9, 10, 5, 1 }));
}

TEST (SpareTable, anIndexOutOfRangeReachesNoRealElement)
{
    ControlMapTables tables;
    for (const auto index : { -1, 128, INT32_MAX })
    {
        EXPECT_EQ (std::as_const (tables).sliderAltRouting[index], -1);
        tables.sliderGroup[index] = 5;
    }
    EXPECT_EQ (std::ranges::count (tables.sliderGroup, -1), 128);
}

TEST_F (SkinReading, setupItemsAreReadInTwoPasses)
{
    altShortcut = true;
    const auto& description = read (keys (
        "SETUP",
        keys ("PROGRAM2", keys ("SEQUENCE", "3", "CONDDISPLACEMENT", "6", "BUTTONX", "9"), "ITEM4",
              keys ("SEQUENCE", "5", "SEQUENCENOT", "1", "ROUTINGDISPLACEMENT", "100", "SEQMAPGROUP", "0",
                    "ROUTING", "2", "LED", "an_alt.png", "LEDPRIORITY", "7", "LED2", tag ("LED", "two.png")),
              "ITEM7", keys ("SEQUENCE", "0", "BUTTONX", "9")),
        "SETUPLED", tag ("ITEM2", tag ("SEQUENCE", "4"))));

    const auto& items = description.elements.setupItems;
    const auto& map = description.slotMap;
    EXPECT_EQ ((Numbers { items[1].inSetup, items[1].inSetupLed, items[1].sequence, items[1].condDisplacement,
                          items[1].buttonX }),
               (Numbers { 1, 1, 4, 6, 0 }));
    EXPECT_EQ ((Numbers { items[3].sequence, map.slots[3].sequence, map.slots[3].sequenceNot,
                          items[3].hasButton, items[3].leds[0].priority, items[3].leds[1].present,
                          description.routing->itemRouting[0][3] }),
               (Numbers { 5, 105, 101, 0, 1, 1, 1 }));
    EXPECT_EQ ((Numbers { items[6].inSetup, items[6].buttonX, map.anyGroup, map.itemCount }),
               (Numbers { 0, 0, 1, 2 }));
    EXPECT_EQ (description.elements.imageStore.find ("an_alt.png")->kind, SkinImageKind::buttonLed);
    EXPECT_FALSE (skin->hasButtons);

    const auto item = tag ("SEQUENCE", "1");
    EXPECT_EQ (read (keys ("SETUP", tag ("ITEM9", item), "BUTTONS", keys ("ITEM1", item, "PROGRAM3", item)))
                   .slotMap.itemCount,
               1);
    EXPECT_TRUE (skin->hasButtons);
}

TEST_F (SkinReading, aUserPresetIsSavedOrLoaded)
{
    const auto save = keys ("SEQUENCE", "1", "USERPRESETSAVE", "5"),
               load = save + tag ("USERPRESETLOAD", "2");
    for (const auto& [item, preset] :
         { std::pair { save, 5 }, { load, -2 }, { load + tag ("USERPRESETACTION", "1"), 2 } })
        EXPECT_EQ (read (tag ("SETUP", tag ("ITEM1", item))).elements.setupItems[0].userPreset, preset);
}

TEST_F (SkinReading, interfacesWithAnOrderComeFirst)
{
    const auto& tables =
        read (tag ("IFACES", keys ("IFACE1", tag ("ORDER", "2"), "IFACE3", tag ("ORDER", "10"), "IFACE4",
                                   keys ("ORDER", "2", "IFACENAME", "Drive", "DEFAULTVALUE", "0.5"))))
            .interfaces;
    Numbers order;
    for (const auto position : { 0, 1, 2, 3, 4, 127 })
        order.push_back (tables.bySortedPosition[position].index);

    EXPECT_EQ (order, (Numbers { 0, 3, 2, 1, 4, 127 }));
    EXPECT_EQ (tables.byIndex[3].index, 1);
    EXPECT_TRUE (tables.bySortedPosition[1].hasName && tables.bySortedPosition[1].interfaceName == "Drive");
    EXPECT_EQ (tables.bySortedPosition[1].defaultValue, 0.5);
    EXPECT_TRUE (! tables.bySortedPosition[0].hasName && tables.bySortedPosition[0].defaultValue == -2);
}

TEST_F (SkinReading, readsMetersButtonGroupsAndScrews)
{
    const auto button = keys ("BUTTON", "b.png", "BUTTONOFFX", "3", "SEQUENCE", "5");
    const auto& elements =
        read (keys ("METERS",
                    tag ("METER2", keys ("LED1", tag ("LED", "top.png"), "LED2", tag ("LEDDB", "-6"), "LED4",
                                         tag ("LEDDB", "-40"))),
                    "PEXORA4", tag ("BUTTON11", button), "VORLAN4", tag ("BUTTON2", button), "SCREWS",
                    tag ("SCREW4", keys ("LED", "screw.png", "LEDY", "8"))))
            .elements;

    const auto& levels = elements.meters[1].levels;
    ASSERT_EQ (levels.size(), 2u);
    EXPECT_TRUE (levels[0].level == -6 && levels[1].level == -1 && levels[1].file == "top.png");

    const auto &pexora = elements.pexoraButtons[10], &vorlan = elements.vorlanButtons[1];
    EXPECT_EQ ((Numbers { pexora.inSetup, pexora.buttonOffX, pexora.sequence, pexora.action,
                          vorlan.buttonOffX, vorlan.sequence }),
               (Numbers { 1, 0, 4, -1, 3, -1 }));
    EXPECT_EQ ((Numbers { elements.screws[0].present, elements.screws[3].present, elements.screws[3].y }),
               (Numbers { 0, 1, 8 }));
}

TEST (SkinImageStore, takesBytesOnlyForANameThatItKnows)
{
    SkinImageStore images;
    constexpr auto kind = SkinImageKind::addon;
    images.registerImage ("NULL", kind);
    images.registerImage (" knob.png ", kind, true, "first");
    images.registerImage ("knob.png", kind, false, "unmarked");
    EXPECT_FALSE (images.find ("NULL") || images.find ("KNOB.PNG")->data.isSet() || images.imagesChanged());

    images.registerImage ("Knob.png", kind, true, "second", "Item");
    EXPECT_TRUE (images.find ("knob.png")->loaded);

    images.registerImage ("knob.png", kind, true);
    const auto image = *images.find ("knob.png");
    EXPECT_TRUE (! image.loaded && *image.data == "second" && image.fileName == "Item"
                 && images.imagesChanged());
}
