// The preset menu, its commands and the save dialog.
#include "tests/plugin/editor/support/editor_fixture.h"

#include <gtest/gtest.h>

#include <thread>

namespace
{
using namespace orvanthelium;
using juce::KeyPress;

// Items as "text:id", with "*" when ticked and "!" when disabled; "-" is a separator.
juce::String describe (const juce::PopupMenu& menu)
{
    juce::StringArray texts;
    for (juce::PopupMenu::MenuItemIterator i (menu); i.next();)
    {
        const auto& item = i.getItem();
        if (item.isSeparator)
            texts.add ("-");
        else if (item.subMenu != nullptr)
            texts.add (item.text + "(" + describe (*item.subMenu) + ")");
        else
            texts.add (item.text + ":" + juce::String (item.itemID) + (item.isTicked ? "*" : "")
                       + (item.isEnabled ? "" : "!"));
    }
    return texts.joinIntoString ("|");
}

struct Presets : testing::Test, test::EditorFixture
{
    Presets() { folder.removeFactoryPresets(); }

    void addPreset (const std::string& presetFolder, const std::string& name, int width = 100)
    {
        folder.write (presetFolder + name + ".orvanpreset", R"(<Parameters><PARAM id="WidthLow" value=")"
                                                                + std::to_string (width)
                                                                + R"("/></Parameters>)");
    }

    void addCategory (const std::string& name) { folder.write (factory + name + ".orvanpresetcategory", ""); }
    juce::String menu() { return describe (editor->rightSide.presetMenu.listItems()); }

    int idOf (const juce::String& text)
    {
        for (juce::PopupMenu::MenuItemIterator i (editor->rightSide.presetMenu.listItems(), true); i.next();)
            if (i.getItem().text == text)
                return i.getItem().itemID;
        return 0;
    }

    void choose (const juce::String& text) { editor->rightSide.presetMenu.handleResult (idOf (text)); }

    // The chosen item's result stays under way until messages run.
    static void pressInMenu (std::initializer_list<int> keys)
    {
        for (const int key : keys)
        {
            ASSERT_NE (test::modalWindow(), nullptr);
            test::modalWindow()->keyPressed (KeyPress (key));
        }
    }

    void saveAs (const std::string& fileName, const std::string& chosenFolder = "user/")
    {
        editor->rightSide.presetMenu.handleSaveDialogResult (
            juce::File (folder.path (chosenFolder + fileName)));
    }

    static void answer (const juce::String& button)
    {
        auto* question = dynamic_cast<juce::AlertWindow*> (test::modalWindow());
        ASSERT_NE (question, nullptr);
        question->triggerButtonClick (button);
        test::runWaitingMessages();
    }

    // As the question hears keys from the system. The window manager may leave the focus to another window.
    static void press (std::initializer_list<int> keys)
    {
        auto& question = *test::modalWindow();
        const auto takesFocus = [&]
        {
            question.grabKeyboardFocus();
            return question.hasKeyboardFocus (true);
        };
        ASSERT_TRUE (test::runMessagesUntil (takesFocus));
        for (const int key : keys)
            question.getPeer()->handleKeyPress (KeyPress (key));
        test::runWaitingMessages();
    }

    // Closes the message box, and tells its title and text. Empty if none is open.
    static juce::String takeMessage()
    {
        auto* box = dynamic_cast<juce::AlertWindow*> (test::modalWindow());
        if (box == nullptr)
            return {};

        const auto message = box->getDescription();
        box->exitModalState (0);
        test::runWaitingMessages();
        return message;
    }

    const std::string factory = folder.kFactoryPresets, user = folder.kUserPresets;
    Services::PresetManager& manager = processor.presetManager;
};

const juce::String commands =
    "-|Save as..:499|Delete selected preset:498|Show User Folder:500|Load Defaults:501";

TEST_F (Presets, aClickOpensTheMenuAndLeavesItsButtonDark)
{
    const int before = test::numSystemWindows();
    screen.click (editor->rightSide.presetMenuButton);
    EXPECT_GT (test::numSystemWindows(), before);
    EXPECT_FALSE (editor->rightSide.presetMenuButton.getToggleState());
}

TEST_F (Presets, areGroupedByTheBeginningOfTheirNames)
{
    for (const auto* name :
         { "Bass Wide", "Bass Tight", "bass drum", "Default", "Factory presets A", "Loose" })
        addPreset (factory, name);
    for (const auto* name : { "Bass", "Vocal", "Factory presets", "air", "Bass W" })
        addCategory (name);
    for (const auto* name : { "mine", "Default", "Yours" })
        addPreset (user, name);

    EXPECT_EQ (menu(), "No Preset Selected:-1*!|-|Default:4|-|air()|Bass( Tight:2| Wide:3)|Bass W(ide:3)|-|"
                       "Factory presets( A:5)|-|Vocal()|-|User Presets(mine:201|Yours:202)|"
                           + commands);

    choose (" Wide");
    EXPECT_EQ (manager.getCurrentPreset(), "Bass Wide");
    EXPECT_TRUE (menu().startsWith ("Default:4|-|air()|Bass( Tight:2| Wide:3*)|Bass W(ide:3*)")) << menu();
}

TEST_F (Presets, defaultIsTheUsersOwnIfThereIsOneAndItsItemNeedsTheFactorys)
{
    addPreset (user, "Default", 20);
    EXPECT_NE (idOf ("Default"), 0);
    choose ("Default");
    editor->rightSide.presetMenu.handleResult (0);
    EXPECT_EQ (get ("WidthLow"), 100);

    addPreset (factory, "Default", 10);
    for (const auto* item : { "Default", "Load Defaults" })
    {
        set ("WidthLow", 100);
        choose (item);
        EXPECT_EQ (get ("WidthLow"), 20) << item;
    }
}

TEST_F (Presets, ofLongListsAllHaveIdsOfTheirOwn)
{
    addCategory ("F");
    for (int number = 1001; number <= 1300; ++number)
    {
        addPreset (factory, 'F' + std::to_string (number));
        addPreset (user, 'U' + std::to_string (number));
    }

    struct Case
    {
        const char *item, *preset;
        int id;
    };

    for (const auto& c : { Case { "U1298", "U1298", 497 },
                           { "U1299", "U1299", 100000 },
                           { "U1300", "U1300", 100001 },
                           { "1199", "F1199", 199 },
                           { "1200", "F1200", 1000 } })
    {
        EXPECT_EQ (idOf (c.item), c.id);
        editor->rightSide.presetMenu.handleResult (c.id);
        EXPECT_EQ (manager.getCurrentPreset(), c.preset);
    }
    EXPECT_EQ (manager.getUserPresets().size(), 300);
}

TEST_F (Presets, loadAsListedEvenIfAFileArrivesWhileTheMenuIsOpen)
{
    addPreset (user, "Chosen", 40);
    openPresetMenu();
    addPreset (user, "Ahead", 60);
    pressInMenu ({ KeyPress::downKey, KeyPress::downKey, KeyPress::rightKey, KeyPress::returnKey });
    test::runWaitingMessages();

    EXPECT_EQ (get ("WidthLow"), 40);
    EXPECT_EQ (editor->rightTouch[0].widthKnob.getValue(), 40);
}

TEST_F (Presets, theMenuTicksAndDeletesThePresetOfAStateThatTheHostHasRestored)
{
    folder.becomeHome();
    juce::MemoryBlock project;
    manager.savePreset ("Restored");
    processor.getStateInformation (project);
    manager.savePreset ("Before");
    openWindow();
    EXPECT_TRUE (menu().contains ("Before:200*"));

    processor.setStateInformation (project.getData(), int (project.getSize()));
    openPresetMenu();
    pressInMenu ({ KeyPress::downKey, KeyPress::downKey, KeyPress::rightKey });
    for (auto* item : test::modalWindow()->getChildren())
    {
        auto& shown = *item->getAccessibilityHandler();
        EXPECT_EQ (shown.getCurrentState().isChecked(), shown.getTitle() == "Restored") << shown.getTitle();
    }

    pressInMenu ({ KeyPress::leftKey, KeyPress::downKey, KeyPress::downKey, KeyPress::returnKey });
    test::runWaitingMessages();
    answer ("Delete");
    EXPECT_EQ (manager.getUserPresets(), juce::StringArray ("Before"));
}

TEST (PresetsAndStates, loadTheSameWithAndWithoutAWindow)
{
    test::EditorFixture windowed;
    test::ProcessorFixture windowless;
    const auto expectTheSame = [&]
    {
        test::runWaitingMessages();
        windowed.tick();
        for (const auto* parameter : windowed.processor.getParameters())
        {
            const auto id = parameter->getName (99);
            EXPECT_EQ (windowed.get (id), windowless.get (id)) << id;
        }
    };

    const auto presets = windowed.processor.presetManager.getFactoryPresets();
    ASSERT_FALSE (presets.isEmpty());
    for (const auto& name : presets)
    {
        SCOPED_TRACE (name);

        // Switches whose partners the preset is about to switch on.
        for (const auto* id : { "Mode1_Low", "Mode3_Mid", "ModeC_High", "MultiplyMid", "PreAmpHQ_On" })
            windowed.set (id, 1);

        ASSERT_TRUE (windowed.processor.presetManager.loadPreset (name));
        ASSERT_TRUE (windowless.processor.presetManager.loadPreset (name));
        expectTheSame();
    }

    // A host can leave several of a group on.
    for (const auto* id :
         { "MultiplyLow", "Mode1_Low", "Mode3_Low", "ModeC_Low", "PreAmp_On", "PreAmpHQ_On" })
    {
        SCOPED_TRACE (id);
        juce::MemoryBlock state;
        windowless.set (id, 1);
        windowless.processor.getStateInformation (state);
        const auto restore = [&]
        { windowed.processor.setStateInformation (state.getData(), int (state.getSize())); };

        windowed.processor.presetManager.loadPreset ("Default");
        restore();
        expectTheSame();

        windowed.processor.presetManager.loadPreset ("Default");
        std::thread (restore).join();
        expectTheSame();
    }
}

TEST_F (Presets, aChoiceThatArrivesAfterTheWindowHasClosedDoesNothing)
{
    addPreset (factory, "Default", 10);
    openPresetMenu();
    pressInMenu ({ KeyPress::downKey, KeyPress::returnKey });
    closeWindow();
    test::runWaitingMessages();
    EXPECT_EQ (get ("WidthLow"), 100);
}

TEST_F (Presets, areSavedInTheUsersFolderUnderTheirWholeName)
{
    for (const auto* typed : { "Master v1", "Master v1.2", "My.Preset.orvanpreset", "Shout.ORVANPRESET" })
        saveAs (typed);
    editor->rightSide.presetMenu.handleSaveDialogResult ({});

    EXPECT_EQ (manager.getUserPresets().joinIntoString ("|"), "Master v1|Master v1.2|My.Preset|Shout");
    EXPECT_EQ (manager.getCurrentPreset(), "Shout");
    EXPECT_EQ (takeMessage(), "");
}

TEST_F (Presets, oneThatIsThereAlreadyIsReplacedOnlyAfterAYes)
{
    addPreset (user, "Master", 40);
    for (const auto& [button, width] : { std::pair { "Cancel", 40 }, { "Replace", 170 } })
    {
        set ("WidthLow", 170);
        saveAs ("Master");
        answer (button);
        ASSERT_TRUE (manager.loadPreset ("Master"));
        EXPECT_NEAR (get ("WidthLow"), width, 1e-3) << button;
    }
}

TEST_F (Presets, areReplacedAndDeletedByNoSingleKey)
{
    folder.becomeHome();
    const std::function<void()> questions[] { [&] { saveAs ("Master"); },
                                              [&] { choose ("Delete selected preset"); } };
    const auto file = user + "Master.orvanpreset";
    for (const auto& ask : questions)
    {
        addPreset (user, "Master", 40);
        ASSERT_TRUE (manager.loadPreset ("Master"));
        const auto isUntouched = [&, before = folder.read (file)]
        { return folder.holds (file) && folder.read (file) == before; };

        for (const int key :
             { KeyPress::returnKey, KeyPress::spaceKey, int ('r'), int ('d'), KeyPress::escapeKey })
        {
            ask();
            press ({ key });
            EXPECT_TRUE (isUntouched()) << key;
            takeMessage();
        }

        ask();
        press ({ KeyPress::tabKey, KeyPress::returnKey });
        EXPECT_FALSE (isUntouched());
    }
}

TEST_F (Presets, oneThatWasMeantForAnotherFolderSaysWhereItIs)
{
    const auto place = manager.userPresetFolder.getFullPathName();
    saveAs ("Master", "stick/");
    EXPECT_TRUE (takeMessage().contains (place));

    saveAs ("Master", "stick/");
    answer ("Replace");
    EXPECT_TRUE (takeMessage().contains (place));

    // The same folder under another name.
#if JUCE_WINDOWS
    saveAs ("Other", "USER/");
#else
    std::filesystem::create_directory_symlink (folder.path ("user"), folder.path ("link"));
    saveAs ("Other", "link/");
#endif
    EXPECT_EQ (takeMessage(), "");
    EXPECT_EQ (manager.getUserPresets().joinIntoString ("|"), "Master|Other");
}

TEST_F (Presets, aSaveThatFailsOrIsRefusedSaysSoOnce)
{
    folder.makeFolder (user + "Taken.orvanpreset");
    saveAs ("Taken");
    const auto failure = takeMessage();
    EXPECT_TRUE (failure.contains ("\"Taken\"")
                 && failure.contains (manager.userPresetFolder.getFullPathName()))
        << failure;
    EXPECT_EQ (takeMessage(), "");

    saveAs ("SAVE.orvanpreset");
    const auto refusal = takeMessage();
    EXPECT_TRUE (refusal.startsWith ("Action denied")) << refusal;
    EXPECT_EQ (takeMessage(), "");
    EXPECT_EQ (manager.getCurrentPreset(), "");
}

TEST_F (Presets, oneThatCanNotBeReadSaysSo)
{
    folder.write (user + "Broken.orvanpreset", "no XML");
    choose ("Broken");
    const auto message = takeMessage();
    EXPECT_TRUE (message.startsWith ("Preset not loaded. \"Broken\"")) << message;
}

TEST_F (Presets, oneThatCanNotBeDeletedSaysSo)
{
    addPreset (user, "Master");
    ASSERT_TRUE (manager.loadPreset ("Master"));
    choose ("Delete selected preset");
    ASSERT_TRUE (juce::File (folder.path (user + "Master.orvanpreset")).deleteFile());
    answer ("Delete");
    const auto message = takeMessage();
    EXPECT_TRUE (message.startsWith ("Preset not deleted. \"Master\"")) << message;
}

TEST_F (Presets, messageBoxesOpenOverTheWindowAndAtItsScale)
{
    constexpr float scale = 1.25f; // at which the window's middle isn't the display's
    editor->setScaleFactor (scale);
    addPreset (user, "Master");
    folder.makeFolder (user + "Taken.orvanpreset");
    folder.write (user + "Broken.orvanpreset", "no XML");

    const std::function<void()> occasions[] { [&] { saveAs ("Save"); }, [&] { saveAs ("Taken"); },
                                              [&] { saveAs ("Master"); }, [&] { choose ("Broken"); },
                                              [&] { saveAs ("New", "stick/"); } };
    for (const auto& openBox : occasions)
    {
        openBox();
        auto* box = test::modalWindow();
        ASSERT_NE (box, nullptr);
        EXPECT_EQ (box->getDesktopScaleFactor(), scale) << box->getName();
        EXPECT_FALSE (box->isAlwaysOnTop()) << "it would cover other programs too";

        const auto place = box->getScreenBounds().getCentre(), middle = editor->getScreenBounds().getCentre();
        EXPECT_LE (place.getDistanceFrom (middle), 2) << box->getName() << " at " << place.toString();
        takeMessage();
    }
}

#if JUCE_LINUX
TEST_F (Presets, areListedBesideFilesWhoseNamesAreNotUTF8)
{
    for (const auto* name : { "A", "B\xE9", "\xF0", "C\xC0\x80", "D" })
        addPreset (user, name);
    EXPECT_EQ (manager.getUserPresets().joinIntoString ("|"), "A|D");
}

TEST_F (Presets, theSaveDialogSavesUnderTheTypedName)
{
    if (juce::FileChooser::isPlatformDialogAvailable())
        GTEST_SKIP() << "The desktop's own dialog is another program";

    choose ("Save as..");
    ASSERT_NE (test::modalWindow(), nullptr);
    for (auto* child :
         dynamic_cast<juce::ResizableWindow&> (*test::modalWindow()).getContentComponent()->getChildren())
        if (auto* browser = dynamic_cast<juce::FileBrowserComponent*> (child))
        {
            EXPECT_EQ (browser->getRoot(), manager.userPresetFolder);
            browser->setFileName ("Typed v1.2");
        }
    test::modalWindow()->exitModalState (1);
    test::runWaitingMessages();
    EXPECT_EQ (manager.getUserPresets(), juce::StringArray ("Typed v1.2"));
}
#endif
} // namespace
