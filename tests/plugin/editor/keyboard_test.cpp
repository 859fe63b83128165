// Who gets keys and clicks while the window lies within a host's, through the X server.
#include "plugin/editor/editor_window.h"
#include "tests/plugin/editor/support/simulated_screen.h"
#include "tests/plugin/support/processor_fixture.h"

#include <gtest/gtest.h>

#include <X11/Xatom.h>
#include <X11/Xproto.h>
#include <X11/extensions/XTest.h>
#include <X11/keysym.h>

#include <algorithm>
#include <atomic>
#include <thread>

namespace
{
using namespace orvanthelium;

// A window of another client of the X server, with a hand that works mouse and keyboard.
class HostWindow
{
public:
    explicit HostWindow (bool isAlwaysOnTop)
    {
        if (isAlwaysOnTop)
        {
            const auto state = XInternAtom (display.get(), "_NET_WM_STATE", False);
            const auto above = XInternAtom (display.get(), "_NET_WM_STATE_ABOVE", False);
            XChangeProperty (display.get(), window, state, XA_ATOM, 32, PropModeReplace,
                             reinterpret_cast<const unsigned char*> (&above), 1);
        }
        XSelectInput (display.get(), window, KeyPressMask);
        XMapWindow (display.get(), window);
        XMapWindow (display.get(), frameOfPlugin);
    }

    ~HostWindow()
    {
        XDestroyWindow (display.get(), window);
        XSync (display.get(), False);
    }

    void* handle() const { return reinterpret_cast<void*> (frameOfPlugin); }

    void pointAt (const juce::Component& target)
    {
        const auto centre =
            target.getTopLevelComponent()->getLocalPoint (&target, target.getLocalBounds().getCentre());
        for (int tries = 0; tries < 100 && ! target.isMouseOver(); ++tries)
        {
            XWarpPointer (display.get(), None, Window (target.getWindowHandle()), 0, 0, 0, 0,
                          centre.x + tries % 2, centre.y);
            runMessages (50);
        }
    }

    void click (const juce::Component& target, int times = 1)
    {
        pointAt (target);
        for (int i = 0; i < times; ++i)
            for (const bool down : { true, false })
                XTestFakeButtonEvent (display.get(), Button1, down, CurrentTime);
        XFlush (display.get());
    }

    // A child window that takes the keyboard, as some toolkits make it for a text.
    Window openTextField()
    {
        const auto field = XCreateSimpleWindow (display.get(), window, 0, 0, 10, 10, 0, 0, 0);
        XMapWindow (display.get(), field);
        XSetInputFocus (display.get(), field, RevertToParent, CurrentTime);
        XSync (display.get(), False);
        return field;
    }

    void closeTextField (Window field)
    {
        XDestroyWindow (display.get(), field);
        XSync (display.get(), False);
    }

    void press (KeySym key)
    {
        for (const bool down : { true, false })
            XTestFakeKeyEvent (display.get(), XKeysymToKeycode (display.get(), key), down, CurrentTime);
        XFlush (display.get());
    }

    // Since the last call.
    int numKeysHeard()
    {
        XSync (display.get(), False);
        int keys = 0;
        for (XEvent event; XCheckTypedWindowEvent (display.get(), window, KeyPress, &event);)
            ++keys;
        return keys;
    }

    // The window manager and the plug-in's window may each take a moment to hand over the keyboard.
    bool hearsTheSpaceBar()
    {
        for (int tries = 0; tries < 50; ++tries)
        {
            press (XK_space);
            runMessages (50);
            if (numKeysHeard() > 0)
                return true;
        }
        return false;
    }

private:
    void runMessages (int milliseconds)
    {
        XFlush (display.get());
        juce::MessageManager::getInstance()->runDispatchLoopUntil (milliseconds);
    }

    // One for all hosts: a new connection could give its window the number of the last host's, and a window
    // manager that is late to let go of the closed window would then take away the new one's state.
    static inline const std::unique_ptr<Display, decltype (&XCloseDisplay)> display { XOpenDisplay (nullptr),
                                                                                      XCloseDisplay };
    const Window window =
        XCreateSimpleWindow (display.get(), DefaultRootWindow (display.get()), 0, 0, 1000, 900, 0, 0, 0);
    const Window frameOfPlugin = XCreateSimpleWindow (display.get(), window, 0, 0, 1000, 900, 0, 0, 0);
};

class Keyboard : public testing::Test
{
protected:
    explicit Keyboard (bool hostIsAlwaysOnTop = false) : host (hostIsAlwaysOnTop) {}

    void SetUp() override
    {
        ASSERT_TRUE (host.hearsTheSpaceBar());
        fixture.start();
        window.reset (fixture.processor.createEditor());
        window->addToDesktop (0, host.handle());
        window->setVisible (true);
    }

    OrvantheliumAudioProcessorEditor& editor()
    {
        return dynamic_cast<OrvantheliumAudioProcessorEditor&> (*window);
    }

    bool isTypingGain()
    {
        return editor().leftSide.inputGainKnob.isValueBoxShown() && editor().getPeer()->isFocused();
    }

    HostWindow host;
    test::ProcessorFixture fixture { [] (auto& surroundings)
                                     { surroundings.editorFactory = makeEditorWindow; } };
    std::unique_ptr<juce::AudioProcessorEditor> window;
};

TEST_F (Keyboard, belongsToTheHostUnlessAValueIsTypedOrAMenuIsOpen)
{
    host.click (editor().bottomBar.truePhaseButton);
    ASSERT_TRUE (test::runMessagesUntil ([&] { return fixture.get ("True_Phase") == 1; }));
    EXPECT_TRUE (host.hearsTheSpaceBar());

    for (const auto& [digit, lastKey, gain] : { std::tuple (XK_7, XK_Return, 7), { XK_5, XK_Tab, 5 } })
    {
        host.click (editor().leftSide.inputGainKnob, 2);
        ASSERT_TRUE (test::runMessagesUntil ([&] { return isTypingGain(); }));
        host.press (digit);
        host.press (lastKey);
        EXPECT_TRUE (test::runMessagesUntil ([&] { return fixture.get ("Gain_In") == gain; }));
        EXPECT_EQ (host.numKeysHeard(), 0);
        EXPECT_TRUE (host.hearsTheSpaceBar());

        // Or the next two clicks would count as the third and the fourth, and each would open the box.
        juce::Thread::sleep (2 * juce::MouseEvent::getDoubleClickTimeout());
    }

    host.click (editor().rightSide.presetMenuButton);
    ASSERT_TRUE (
        test::runMessagesUntil ([] { return juce::Component::getNumCurrentlyModalComponents() == 1; }));
    host.press (XK_Escape);
    EXPECT_TRUE (
        test::runMessagesUntil ([] { return juce::Component::getNumCurrentlyModalComponents() == 0; }));
    EXPECT_EQ (host.numKeysHeard(), 0);
    EXPECT_TRUE (host.hearsTheSpaceBar());
}

TEST_F (Keyboard, choosesNoPresetThatOnlyLiesUnderTheMouse)
{
    const auto isMenuOpen = [] { return juce::Component::getNumCurrentlyModalComponents() == 1; };
    host.click (editor().rightSide.presetMenuButton);
    ASSERT_TRUE (test::runMessagesUntil (isMenuOpen));

    auto* const menu = juce::Component::getCurrentlyModalComponent();
    const auto isDefault = [] (auto* item)
    { return item->getAccessibilityHandler()->getTitle() == "Default"; };
    const auto item = std::ranges::find_if (menu->getChildren(), isDefault);
    ASSERT_NE (item, menu->getChildren().end());
    host.pointAt (**item);

    for (const auto key : { XK_space, XK_Return, XK_Escape })
        host.press (key);
    ASSERT_TRUE (test::runMessagesUntil ([&] { return ! isMenuOpen(); }));
    test::runWaitingMessages();
    EXPECT_EQ (fixture.processor.presetManager.getCurrentPreset(), "");
}

TEST_F (Keyboard, returnsToTheHostThoughTheFieldThatHadItIsClosed)
{
    host.click (editor().leftSide.inputGainKnob, 2);
    juce::Thread::sleep (200); // The window manager sees a click first, and focuses the host's window.
    const auto field = host.openTextField();
    ASSERT_TRUE (test::runMessagesUntil ([&] { return isTypingGain(); }));
    host.closeTextField (field);
    host.press (XK_Return);
    EXPECT_TRUE (host.hearsTheSpaceBar());
}

TEST_F (Keyboard, returnsToTheHostWhenTheWindowIsClosedWhileAValueIsTyped)
{
    host.click (editor().leftSide.inputGainKnob, 2);
    ASSERT_TRUE (test::runMessagesUntil ([&] { return isTypingGain(); }));
    window.reset();
    EXPECT_TRUE (host.hearsTheSpaceBar());
}

// In a host, an error of the X server may end the process.
TEST_F (Keyboard, mayBelongToAWindowThatClosesWhileThePluginLooksForIt)
{
    static std::atomic<int> errors = 0;
    auto* const usualHandler = XSetErrorHandler (
        [] (Display*, XErrorEvent* error)
        {
            errors += error->request_code == X_QueryTree;
            return 0;
        });

    {
        const std::jthread fields (
            [this] (const std::stop_token& stop)
            {
                while (! stop.stop_requested())
                    host.closeTextField (host.openTextField());
            });
        for (int i = 0; i < 1000; ++i)
            editor().getPeer()->isFocused();
    }

    XSetErrorHandler (usualHandler);
    EXPECT_EQ (errors, 0);
}

juce::TextButton* findButton (const juce::Component& parent, const juce::String& text)
{
    for (auto* child : parent.getChildren())
    {
        auto* button = dynamic_cast<juce::TextButton*> (child);
        if (button == nullptr || button->getButtonText() != text)
            button = findButton (*child, text);
        if (button != nullptr)
            return button;
    }
    return nullptr;
}

struct Dialogs : Keyboard
{
    Dialogs() : Keyboard (true) {}
};

TEST_F (Dialogs, takeClicksThoughTheHostsWindowIsAlwaysOnTop)
{
    auto& menu = editor().rightSide.presetMenu;
    const auto expectClosedBy = [this] (const char* buttonText)
    {
        const auto* dialog = juce::Component::getCurrentlyModalComponent();
        ASSERT_NE (dialog, nullptr);
        host.click (*findButton (*dialog, buttonText));
        EXPECT_TRUE (
            test::runMessagesUntil ([] { return juce::Component::getNumCurrentlyModalComponents() == 0; }));
    };

    menu.handleSaveDialogResult (juce::File ("/Save")); // a name that is refused
    expectClosedBy ("Got it");

    menu.handleResult (PresetMenuItems::saveAs);
    expectClosedBy ("Cancel");
}
} // namespace
