// How JUCE, as we build it, behaves on a Windows desktop.
#include <juce_gui_basics/juce_gui_basics.h>

#include <gtest/gtest.h>

#include <windows.h>

#include <dxgi.h>

namespace test
{
namespace
{
struct HostWindow : juce::DocumentWindow
{
    HostWindow() : DocumentWindow ("host", juce::Colours::black, 0)
    {
        setSize (600, 400);
        setVisible (true);
        toFront (true);
        run (500);
    }

    static void run (int milliseconds)
    {
        juce::MessageManager::getInstance()->runDispatchLoopUntil (milliseconds);
    }
};

// Delivers messages until the condition holds. A busy machine may take seconds to open a window.
template <typename Condition>
bool soon (void (*run) (int milliseconds), Condition condition)
{
    for (int tries = 0; tries < 600 && ! condition(); ++tries)
        run (100);
    return condition();
}

TEST (SaveDialog, staysInFrontOfItsHostUntilItIsClosed)
{
    const juce::ScopedJuceInitialiser_GUI messageThread;
    HostWindow host;
    const auto hostHandle = static_cast<HWND> (host.getWindowHandle());
    juce::FileChooser chooser ("Save", {}, "*.preset");
    bool closed = false;

    juce::PopupMenu menu;
    menu.addItem ("Save as..",
                  [&] {
                      chooser.launchAsync (juce::FileBrowserComponent::saveMode,
                                           [&] (const auto&) { closed = true; });
                  });
    SetCursorPos (100, 100);
    menu.showMenuAsync (juce::PopupMenu::Options().withTargetComponent (host).withMousePosition());
    host.run (500);
    SetCursorPos (110, 110);
    host.run (300);
    for (const auto action : { MOUSEEVENTF_LEFTDOWN, MOUSEEVENTF_LEFTUP })
    {
        mouse_event (action, 0, 0, 0, 0);
        host.run (100);
    }

    HWND dialog = nullptr;
    const auto isInFront = [&]
    {
        dialog = FindWindowW (L"#32770", nullptr);
        return dialog != nullptr && GetForegroundWindow() == dialog;
    };
    ASSERT_TRUE (soon (host.run, isInFront));
    EXPECT_EQ (GetWindow (dialog, GW_OWNER), hostHandle);

    // A click beside the dialog, as some hosts pass it on although their window is disabled.
    SetWindowPos (dialog, nullptr, host.getRight(), 0, 0, 0, SWP_NOSIZE | SWP_NOZORDER | SWP_NOACTIVATE);
    PostMessageW (hostHandle, WM_LBUTTONDOWN, MK_LBUTTON, MAKELPARAM (100, 100));
    host.run (500);
    EXPECT_EQ (GetForegroundWindow(), dialog);

    PostMessageW (dialog, WM_CLOSE, 0, 0);
    EXPECT_TRUE (soon (host.run, [&] { return closed; }));
}

// Delivers messages as a host does. JUCE's own loop would tell the menu of every click.
void runInHost (int milliseconds)
{
    for (const auto end = GetTickCount() + DWORD (milliseconds); GetTickCount() < end; Sleep (1))
        for (MSG message; PeekMessageW (&message, nullptr, 0, 0, PM_REMOVE);)
            DispatchMessageW (&message);
}

void clickInHost (int x, int y, int heldMilliseconds = 200)
{
    SetCursorPos (x, y);
    runInHost (300);
    mouse_event (MOUSEEVENTF_LEFTDOWN, 0, 0, 0, 0);
    runInHost (heldMilliseconds);
    mouse_event (MOUSEEVENTF_LEFTUP, 0, 0, 0, 0);
    runInHost (200);
}

// A plug-in's button in a host's window, with its menu open under the mouse.
class OpenMenu : public testing::Test
{
protected:
    OpenMenu()
    {
        menu.addItem ("Default", [this] { isChosen = true; });
        plugin.onClick = [this]
        {
            const auto options = juce::PopupMenu::Options().withTargetComponent (plugin).withMousePosition();
            menu.showMenuAsync (options);
        };
        plugin.setWantsKeyboardFocus (false);
        plugin.setSize (300, 400);
        plugin.addToDesktop (0, host);
        plugin.setVisible (true);
        clickInHost (100, 100);
    }

    ~OpenMenu() override
    {
        plugin.removeFromDesktop();
        DestroyWindow (host);
    }

    static bool isOpen() { return juce::Component::getNumCurrentlyModalComponents() == 1; }
    static bool opens() { return soon (runInHost, isOpen); }
    static bool closes() { return soon (runInHost, std::not_fn (isOpen)); }

    const juce::ScopedJuceInitialiser_GUI messageThread;
    const HWND host = CreateWindowW (L"STATIC", L"host", WS_POPUP | WS_VISIBLE | SS_NOTIFY, 0, 0, 600, 400,
                                     nullptr, nullptr, nullptr, nullptr);
    juce::PopupMenu menu;
    juce::TextButton plugin;
    bool isChosen = false;
};

TEST_F (OpenMenu, closesOnAClickInTheHostsWindow)
{
    for (const int heldMilliseconds : { 200, 10, 10 }) // a menu looks every 50 ms
    {
        ASSERT_TRUE (opens());
        SetCursorPos (110, 110);
        runInHost (300);
        EXPECT_TRUE (isOpen());
        clickInHost (500, 300, heldMilliseconds);
        EXPECT_TRUE (closes()) << heldMilliseconds;
        clickInHost (100, 100);
    }
}

TEST_F (OpenMenu, closesOnAClickWhereItWasOpenedAndChoosesElsewhere)
{
    ASSERT_TRUE (opens());
    clickInHost (104, 104);
    EXPECT_TRUE (closes());
    EXPECT_FALSE (isChosen);

    clickInHost (100, 100);
    ASSERT_TRUE (opens());
    clickInHost (110, 110);
    EXPECT_TRUE (closes());
    EXPECT_TRUE (isChosen);
}

TEST_F (OpenMenu, closesWhenAnotherProgramComesToTheFront)
{
    ASSERT_TRUE (opens());
    SetCursorPos (110, 110);
    runInHost (300);
    ASSERT_TRUE (isOpen());

    STARTUPINFOW start {};
    start.cb = sizeof start;
    PROCESS_INFORMATION other {};
    wchar_t command[] = L"notepad";
    ASSERT_TRUE (
        CreateProcessW (nullptr, command, nullptr, nullptr, FALSE, 0, nullptr, nullptr, &start, &other));
    const auto isInFront = [&]
    {
        DWORD inFront = 0;
        GetWindowThreadProcessId (GetForegroundWindow(), &inFront);
        return inFront == other.dwProcessId;
    };
    EXPECT_TRUE (soon (runInHost, isInFront));
    EXPECT_TRUE (closes());

    TerminateProcess (other.hProcess, 0);
    CloseHandle (other.hThread);
    CloseHandle (other.hProcess);
}

std::atomic<int> numWaits = 0;

HRESULT STDMETHODCALLTYPE returnAtOnce (IDXGIOutput*)
{
    ++numWaits;
    return S_OK;
}

// All outputs share one table of functions.
void putDisplaysToSleep()
{
    IDXGIFactory* factory = nullptr;
    IDXGIAdapter* adapter = nullptr;
    IDXGIOutput* output = nullptr;
    CreateDXGIFactory (IID_IDXGIFactory, reinterpret_cast<void**> (&factory));
    ASSERT_EQ (factory->EnumAdapters (0, &adapter), S_OK);
    ASSERT_EQ (adapter->EnumOutputs (0, &output), S_OK);

    constexpr int waitForVBlank = 10;
    auto** const function = *reinterpret_cast<void***> (output) + waitForVBlank;
    DWORD protection = 0;
    ASSERT_TRUE (VirtualProtect (function, sizeof *function, PAGE_READWRITE, &protection));
    *function = reinterpret_cast<void*> (returnAtOnce);
}

TEST (SleepingDisplay, leavesTheProcessorAlone)
{
    ASSERT_NO_FATAL_FAILURE (putDisplaysToSleep());
    const juce::ScopedJuceInitialiser_GUI messageThread;
    HostWindow host;
    numWaits = 0;
    host.run (1000);
    EXPECT_GT (numWaits, 0);
    EXPECT_LT (numWaits, 200);
}

// Takes the request out of the queue, as a host's loop does.
bool isAskedToQuit()
{
    for (MSG message; PeekMessageW (&message, nullptr, 0, 0, PM_REMOVE); DispatchMessageW (&message))
        if (message.message == WM_QUIT)
            return true;
    return false;
}

TEST (RequestToQuit, reachesTheHostAfterARepaint)
{
    const juce::ScopedJuceInitialiser_GUI messageThread;
    HostWindow host;
    PostQuitMessage (0);
    host.getPeer()->performAnyPendingRepaintsNow();
    EXPECT_TRUE (isAskedToQuit());
}

TEST (RequestToQuit, reachesTheHostAfterAnOpenSaveDialogWasClosed)
{
    const juce::ScopedJuceInitialiser_GUI messageThread;
    HostWindow host;
    std::optional<juce::FileChooser> chooser (std::in_place, "Save");
    chooser->launchAsync (juce::FileBrowserComponent::saveMode, nullptr);
    ASSERT_TRUE (soon (host.run, [] { return FindWindowW (L"#32770", nullptr) != nullptr; }));

    PostQuitMessage (0);
    chooser.reset();
    EXPECT_TRUE (isAskedToQuit());
}
} // namespace
} // namespace test
