// An add-on slot's catalogue, its menu and its images.
#include "engine/panel/skin/addon_menu.h"
#include "engine/panel/widgets/popup_menus.h"
#include "tests/engine/panel/panel_doubles.h"
#include "tests/engine/storage/container_fixture.h"

using namespace test;

namespace
{
struct AddonMenus : testing::Test
{
    void writeItems (std::string_view file, const Lines& names)
    {
        std::string items;
        for (const auto& name : names)
            items += addonItem (name, file);
        folder.write (file, tag ("SETUP", items));
    }

    AddonMenu open() { return { CoreRef<CorePool>::make(), images, settings }; }

    // "parent text", from entry 1.
    Lines menuLines()
    {
        PopupMenuList menus (host, 1);
        open().buildMenu (menus.libraryMenu().menuRoot());
        menus.show (0, 0, "", "");
        const auto entries = host.menu (0).entries;
        return { entries.begin() + 1, entries.end() - 1 };
    }

    TemporaryFolder folder;
    SkinImageStore images;
    FakeHost host;
    AddonMenu::Settings settings { .folder = folder.path(), .rootName = "Looks.xml", .skinName = "Skin" };
};
} // namespace

TEST_F (AddonMenus, readEveryDocumentOfTheirRootNameThatCanBeRead)
{
    writeItems ("Looks.xml", { "Same", "Alpha", "", "0" });
    folder.write ("Looks2.xml", "<A>1</A></A>");
    writeItems ("Looks3.xml", { "Same", "Beta" });
    writeItems ("MyLooks.xml", { "Other" });
    folder.write ("Looks4.xml", tag ("SETUP", tag ("ENTRY", tag ("FILENAME", "Fileless"))));

    EXPECT_EQ (menuLines(), (Lines { "-1 Alpha", "-1 Beta", "-1 Fileless", "-1 Same", "-1 Same" }));
    for (const auto& [name, file] : { std::pair { "Alpha", "Looks.xml" },
                                      { "Same", "Looks3.xml" },
                                      { "alpha", "0" },
                                      { "Fileless", "0" } })
        EXPECT_EQ (open().apply (name), file) << name;
}

TEST_F (AddonMenus, bracketsMakeSubMenus)
{
    writeItems ("Looks.xml",
                { "[Dark]Stone", "zero", "[Warm", "Alpha", "[dark]Night", "[ITEM]x", "[]x", "end[" });
    EXPECT_EQ (menuLines(),
               (Lines { "-1 Alpha", "-1 [ITEM]x", "-1 end[", "-1 zero", "-1 Dark", "5 [Dark]Stone",
                        "5 [dark]Night", "-1 Warm", "8 [Warm", "-1 ]x", "10 []x" }));
}

TEST_F (AddonMenus, anItemMayBearTheNameOfTheTopLevelGroup)
{
    writeItems ("Looks.xml", { "ITEM" });
    EXPECT_EQ (menuLines(), Lines { "-1 ITEM" });
}

TEST_F (AddonMenus, rememberTheLastChoiceForItsResizeValue)
{
    folder.write ("Looks.xml", tag ("SETUP", addonItem ("Large", "L", tag ("RESIZEVALUE", "1.5"))));
    settings.selectionFile = folder.path ("Choice.xml");
    open().apply ("0");
    open().apply ("");
    EXPECT_FALSE (folder.holds ("Choice.xml"));

    open().apply ("Large");
    EXPECT_FALSE (open().resize());

    settings.resizeValues = true;
    EXPECT_EQ (open().resize()->value, 1.5);
    EXPECT_EQ (open().resize()->name, "L");

    open().apply ("Unknown");
    EXPECT_EQ (open().resize()->value, 1);
    folder.write ("Choice.xml", "<A>1</A></A>");
    EXPECT_EQ (open().resize()->value, 1);
}

TEST_F (AddonMenus, handTheItemsImagesToTheSkin)
{
    const auto imageSet = [] (const char* pixels) {
        return imageOf ({ { "Knob.png", pixels }, { "Readme.txt", "words" } });
    };
    folder.write ("Loose/Skin/Knob.png", "from a folder");
    folder.write ("Loose/Skin/Readme.txt", "words");
    folder.write ("Loose/Skin.V2S", imageSet ("from a container"));
    folder.write ("Packed.V2S", imageOf ({ { "Skin.V2S", imageSet ("from an inner one") } }));
    folder.write ("Looks.xml", tag ("SETUP", addonItem ("A", "Loose") + addonItem ("B", "Packed.V2S")
                                                 + addonItem ("C", "Missing")));
    images.registerImage ("knob.png", SkinImageKind::buttonLed);

    struct Case
    {
        const char *skinName, *item, *file, *pixels;
    };
    for (const auto& c : { Case { "Skin", "A", "Loose", "from a folder" },
                           { "Skin.V2S", "A", "Loose", "from a container" },
                           { "Skin.V2S", "B", "Packed.V2S", "from an inner one" },
                           { "Skin", "C", "Missing", "from an inner one" } })
    {
        settings.skinName = c.skinName;
        EXPECT_EQ (open().apply (c.item), c.file);
        EXPECT_EQ (*images.find ("knob.png")->data, c.pixels);
    }
    EXPECT_FALSE (images.find ("Readme.txt"));
}
