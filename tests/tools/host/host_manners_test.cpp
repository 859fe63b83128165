// The built module's windows in hosts with manners of their own.
#include "tests/tools/host/bare_module.h"

#include <pluginterfaces/gui/iplugview.h>
#include <pluginterfaces/vst/ivstprocesscontext.h>

#include <X11/Xutil.h>
#include <X11/extensions/XTest.h>
#include <X11/keysym.h>

#include <list>
#include <set>
#include <thread>

namespace test
{
namespace
{
using namespace Steinberg;

struct Manners
{
    const char* host;
    bool reportsOnce = false; // each descriptor, and a call unregisters only one of them
    bool stopsWithLastTimer = false;
    bool loopGoesWithWindow = false;
    bool takesFrameFirst = false; // before it calls removed()
    bool callsRemoved = true;
    bool releasesView = true;
};

constexpr Manners allManners[] {
    { .host = "Ardour" },
    { .host = "Qtractor", .stopsWithLastTimer = true },
    { .host = "Audacity", .reportsOnce = true, .takesFrameFirst = true },
    { .host = "MuseScore", .loopGoesWithWindow = true, .takesFrameFirst = true },
    { .host = "ossia score", .loopGoesWithWindow = true, .takesFrameFirst = true, .releasesView = false },
    { .host = "Carla", .loopGoesWithWindow = true, .callsRemoved = false },
};

constexpr const char* kAudacity = "Audacity VST3 host application";

struct RunLoop : HostObject<Linux::IRunLoop>
{
    explicit RunLoop (const Manners& hostsManners) : manners (hostsManners) {}

    tresult PLUGIN_API registerEventHandler (Linux::IEventHandler* handler,
                                             Linux::FileDescriptor descriptor) override
    {
        EXPECT_FALSE (isGone);
        events.push_back ({ handler, descriptor });
        return kResultOk;
    }

    tresult PLUGIN_API unregisterEventHandler (Linux::IEventHandler* handler) override
    {
        EXPECT_FALSE (isGone);
        const auto isOfHandler = [=] (const Event& event) { return event.handler == handler; };
        if (! manners.reportsOnce)
            std::erase_if (events, isOfHandler);
        else if (const auto first = std::ranges::find_if (events, isOfHandler); first != events.end())
            events.erase (first);
        return kResultOk;
    }

    tresult PLUGIN_API registerTimer (Linux::ITimerHandler* handler, Linux::TimerInterval interval) override
    {
        EXPECT_FALSE (isGone);
        timers.emplace_back (handler, interval);
        return kResultOk;
    }

    tresult PLUGIN_API unregisterTimer (Linux::ITimerHandler* handler) override
    {
        EXPECT_FALSE (isGone);
        std::erase_if (timers, [=] (const auto& timer) { return timer.first == handler; });
        return kResultOk;
    }

    // A millisecond. Like Audacity it also reports descriptors that have nothing to read.
    void turn (int time)
    {
        if (isGone || (manners.stopsWithLastTimer && timers.empty()))
            return;

        const auto registered = events;
        for (auto& event : events)
            event.isReported = manners.reportsOnce;
        for (const auto& event : registered)
            if (! event.isReported)
                event.handler->onFDIsSet (event.descriptor);
        for (const auto& [handler, interval] : std::vector (timers))
            if (time % interval == 0)
                handler->onTimer();
    }

    struct Event
    {
        Linux::IEventHandler* handler;
        Linux::FileDescriptor descriptor;
        bool isReported = false;
    };

    const Manners& manners;
    std::vector<Event> events;
    std::vector<std::pair<Linux::ITimerHandler*, Linux::TimerInterval>> timers;
    bool isGone = false;
};

// All windows of a host share its first run loop, unless each has its own.
class RunLoops
{
public:
    explicit RunLoops (const Manners& hostsManners) : manners (hostsManners) {}

    RunLoop& loopOfNewWindow()
    {
        return loops.empty() || manners.loopGoesWithWindow ? loops.emplace_back (manners) : loops.front();
    }

    void run (int milliseconds)
    {
        for (int time = 0; time < milliseconds; ++time)
        {
            std::this_thread::sleep_for (std::chrono::milliseconds (1));
            for (auto& loop : loops)
                loop.turn (time);
        }
    }

    const Manners& manners;
    std::list<RunLoop> loops;
};

struct Frame : HostObject<IPlugFrame>
{
    explicit Frame (RunLoop& loop) : runLoop (loop) {}

    tresult PLUGIN_API queryInterface (const TUID id, void** object) override
    {
        return FUnknownPrivate::iidEqual (id, Linux::IRunLoop::iid) ? runLoop.queryInterface (id, object)
                                                                    : HostObject::queryInterface (id, object);
    }

    tresult PLUGIN_API resizeView (IPlugView* view, ViewRect* size) override { return view->onSize (size); }

    RunLoop& runLoop;
};

class ShownWindow
{
public:
    explicit ShownWindow (RunLoops& loops, const char* hostName = "host")
        : module (hostName), runLoops (loops), frame (loops.loopOfNewWindow())
    {
        module.activate (48000);
        XSetWindowAttributes attributes {};
        attributes.override_redirect = true; // so that no window manager moves it
        XChangeWindowAttributes (display.get(), parent, CWOverrideRedirect, &attributes);
        open();
    }

    void open()
    {
        XMapWindow (display.get(), parent);
        XSync (display.get(), false);

        view = owned (module.controller->createView (Vst::ViewType::kEditor));
        view->setFrame (&frame);
        view->attached (reinterpret_cast<void*> (parent), kPlatformTypeX11EmbedWindowID);
        runLoops.run (700);
    }

    void close()
    {
        const auto& manners = runLoops.manners;
        if (manners.takesFrameFirst)
            view->setFrame (nullptr);
        if (manners.callsRemoved)
            view->removed();
        if (! manners.takesFrameFirst)
            view->setFrame (nullptr);
        if (manners.releasesView)
            view = nullptr;
        frame.runLoop.isGone = manners.loopGoesWithWindow;
        XUnmapWindow (display.get(), parent);
        XFlush (display.get());
        runLoops.run (100);
    }

    // Across the middle of the editor.
    size_t numberOfColours()
    {
        std::set<unsigned long> colours;
        auto* row = XGetImage (display.get(), parent, 0, kHeight / 2, kWidth, 1, AllPlanes, ZPixmap);
        for (int x = 0; x < kWidth; ++x)
            colours.insert (XGetPixel (row, x, 0));
        XDestroyImage (row);
        return colours.size();
    }

    // The X server keeps the time, so that a busy machine doesn't make two clicks of a double-click.
    void click (int x, int y, int times = 1)
    {
        XTestFakeMotionEvent (display.get(), -1, x, y, CurrentTime);
        for (int i = 0; i < times; ++i)
            for (const bool down : { true, false })
                XTestFakeButtonEvent (display.get(), Button1, down, 20);
        XFlush (display.get());
        runLoops.run (200);
    }

    void type (KeySym key)
    {
        for (const bool down : { true, false })
            XTestFakeKeyEvent (display.get(), XKeysymToKeycode (display.get(), key), down, CurrentTime);
        XFlush (display.get());
        runLoops.run (200);
    }

    void playBlock (bool isPlaying)
    {
        Vst::ProcessContext context {};
        context.state = isPlaying ? context.kPlaying : 0;
        Block block (512);
        block.processContext = &context;
        module.processor->process (block);
    }

    void playBlockThatSets (std::string_view name, double value)
    {
        Automation automation (module.parameter (name).id, value);
        Block block (512);
        block.inputParameterChanges = &automation;
        module.processor->process (block);
    }

    void restoreOnTwoThreads()
    {
        const auto restoreOften = [this, state = module.state()]
        {
            for (int round = 0; round < 500; ++round)
                module.restore (state);
        };
        const std::jthread other (restoreOften);
        restoreOften();
    }

    double value (std::string_view name) const
    {
        return module.controller->getParamNormalized (module.parameter (name).id);
    }

    void tellControllerWhatPlays()
    {
        MemoryStream state;
        module.component->getState (&state);
        module.controller->setComponentState (&state);
    }

    // After the last window has closed.
    bool tellsOfARestore()
    {
        listener.numRestarts = 0;
        tellControllerWhatPlays();
        for (int tries = 0; tries < 100 && listener.numRestarts == 0; ++tries)
            std::this_thread::sleep_for (std::chrono::milliseconds (20));
        return listener.numRestarts > 0;
    }

    BareModule module;
    Listener& listener = module.listener;

private:
    static constexpr int kWidth = 985, kHeight = 826;

    RunLoops& runLoops;
    Frame frame;
    const std::unique_ptr<Display, decltype (&XCloseDisplay)> display { XOpenDisplay (nullptr),
                                                                        XCloseDisplay };
    const Window parent = XCreateSimpleWindow (display.get(), DefaultRootWindow (display.get()), 0, 0, kWidth,
                                               kHeight, 0, 0, 0xffffff);
    IPtr<IPlugView> view;
};

struct HostManners : testing::Test
{
    void TearDown() override { EXPECT_FALSE (BareModule::isLoaded()) << "after its windows have closed"; }
};

TEST_F (HostManners, leaveAWindowAliveWhenAnotherCloses)
{
    for (const auto& manners : allManners)
    {
        SCOPED_TRACE (manners.host);
        RunLoops runLoops (manners);
        ShownWindow older (runLoops), window (runLoops);
        older.close();
        window.click (353, 777);
        EXPECT_EQ (window.value ("LinearPhase"), 1);
        EXPECT_GT (window.numberOfColours(), 50u);

        ShownWindow newer (runLoops);
        newer.close();
        window.click (353, 777);
        EXPECT_EQ (window.value ("LinearPhase"), 0);

        window.close();
        for (const auto& loop : runLoops.loops)
            EXPECT_EQ (loop.events.size() + loop.timers.size(), 0u) << "a closed window still costs time";
        EXPECT_TRUE (window.tellsOfARestore());
    }
}

TEST_F (HostManners, mayIncludeTwoRestoresAtOnce)
{
    RunLoops runLoops (allManners[0]);
    ShownWindow window (runLoops);
    window.restoreOnTwoThreads();
    window.click (353, 777);
    EXPECT_EQ (window.listener.numEdits, 1) << "the host hears nothing of a click";
}

// Ardour 7.3 holds a lock until a restore ends, and the news would wait for it.
TEST_F (HostManners, letArdourHearOfARestoredLatencyAfterTheRestore)
{
    RunLoops runLoops (allManners[0]);
    ShownWindow window (runLoops, "Ardour");
    window.click (353, 777); // linear phase, which adds latency
    window.listener.numRestarts = 0;
    window.module.restore (window.module.state());
    EXPECT_EQ (window.listener.numRestarts, 0);
    runLoops.run (100);
    EXPECT_EQ (window.listener.numRestarts, 1);
}

// While it plays, Audacity repeats all edits of a window with each block, also just after it has closed.
TEST_F (HostManners, keepATypedValueFromAudacityUntilItsWindowHasClosed)
{
    for (const bool isAudacity : { false, true })
    {
        RunLoops runLoops (allManners[isAudacity ? 2 : 0]);
        ShownWindow window (runLoops, isAudacity ? kAudacity : "host");
        window.click (895, 415, 2);
        window.type (XK_5);

        const auto repeatAnEdit = [&] (auto...)
        {
            if (isAudacity)
                window.playBlockThatSets ("Gain_Out", 0.25);
        };
        window.listener.numEdits = 0;
        window.listener.onEndEdit = repeatAnEdit;
        window.close();
        repeatAnEdit();
        EXPECT_EQ (window.listener.numEdits, isAudacity ? 0 : 1);
        EXPECT_TRUE (window.tellsOfARestore());
        EXPECT_NEAR (window.value ("Gain_Out"), (12 + 5) / 24.0, 1e-4);
    }
}

TEST_F (HostManners, letAudacityBeHeardAgainOnceItDoesMoreThanRepeatEdits)
{
    const std::function<void (ShownWindow&)> deeds[] {
        [] (auto& window) { window.tellControllerWhatPlays(); },
        [] (auto& window) { window.open(); },
        [] (auto& window) { window.module.controller->setParamNormalized (window.module.bypass(), 0); },
    };
    for (const auto& deed : deeds)
    {
        RunLoops runLoops (allManners[2]);
        ShownWindow window (runLoops, kAudacity);
        window.close();
        deed (window);
        window.playBlockThatSets ("Gain_Out", 0.25);
        window.tellControllerWhatPlays();
        EXPECT_EQ (window.value ("Gain_Out"), 0.25);
    }
}

// Some hosts write automation only during a gesture, and note the old value when it begins.
TEST_F (HostManners, includeAGestureForEachEditOfALoadedPreset)
{
    struct Case
    {
        const char* host;
        int gesturesOfPreset;
    };

    for (const auto& c : { Case { "host", 2 }, Case { "ossia score", 0 } })
    {
        RunLoops runLoops (allManners[0]);
        ShownWindow window (runLoops, c.host);
        window.click (353, 777);
        window.click (895, 621);
        ASSERT_EQ (window.value ("LinearPhase") + window.value ("Mid_Solo"), 2);

        int numGestures = 0;
        window.listener.numEdits = 0;
        window.listener.onBeginEdit = [&] (auto id)
        { EXPECT_EQ (window.module.controller->getParamNormalized (id), 1); };
        window.listener.onEndEdit = [&] (auto id)
        {
            EXPECT_EQ (window.module.controller->getParamNormalized (id), 0);
            EXPECT_EQ (window.listener.numEdits, ++numGestures);
        };
        window.click (895, 202);
        runLoops.run (300);      // the menu opens
        window.click (850, 252); // "Default"
        EXPECT_EQ (window.listener.numEdits, 2) << c.host;
        EXPECT_EQ (numGestures, c.gesturesOfPreset) << c.host;
    }
}

TEST_F (HostManners, includeARestoreOnAnotherThreadDuringAGesture)
{
    RunLoops runLoops (allManners[0]);
    ShownWindow window (runLoops);
    const auto restoreOften = [&, state = window.module.state()] (const std::stop_token& end)
    {
        while (! end.stop_requested())
            window.module.restore (state);
    };
    int numOpen = 0;
    std::jthread other;
    window.listener.onBeginEdit = [&] (auto)
    {
        ++numOpen;
        other = std::jthread (restoreOften);
        std::this_thread::sleep_for (std::chrono::milliseconds (20));
    };
    window.listener.onEndEdit = [&] (auto) { --numOpen; };
    window.click (353, 777);
    EXPECT_EQ (numOpen, 0) << "the host takes the control as held for ever";
}

// While it plays in Touch mode, it notes a control's value every 30 ms, and forgets what it hasn't noted. A
// switch whose gesture ends meanwhile stays touched until it stops.
TEST_F (HostManners, letArdourNoteAValueBeforeItsGestureEnds)
{
    using Clock = std::chrono::steady_clock;
    RunLoops runLoops (allManners[0]);
    ShownWindow window (runLoops, "Ardour");
    int numOpen = 0;
    Clock::time_point beginning;
    window.listener.onBeginEdit = [&] (auto)
    {
        ++numOpen;
        beginning = Clock::now();
    };
    for (const bool isPlaying : { false, true })
    {
        window.playBlock (isPlaying);
        window.listener.onEndEdit = [&, isPlaying] (auto)
        {
            --numOpen;
            EXPECT_EQ (Clock::now() - beginning > std::chrono::milliseconds (60), isPlaying);
        };
        window.listener.numEdits = 0;
        window.click (353, 777);
        runLoops.run (200);
        EXPECT_EQ (window.listener.numEdits, 1);
        EXPECT_EQ (numOpen, 0);
    }

    window.click (895, 415, 2);
    window.type (XK_5);
    window.listener.onEndEdit = [&, host = std::this_thread::get_id()] (auto)
    {
        --numOpen;
        EXPECT_EQ (std::this_thread::get_id(), host) << "a closed window's gesture ends later";
    };
    window.close();
    EXPECT_EQ (window.listener.numEdits, 2);
    EXPECT_EQ (numOpen, 0);
}
} // namespace
} // namespace test
