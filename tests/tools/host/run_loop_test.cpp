// The built module's window in hosts whose run loops differ: Audacity's reports each descriptor only once.
#include "tests/tools/host/bare_module.h"

#include <pluginterfaces/gui/iplugview.h>

#include <X11/Xutil.h>
#include <X11/extensions/XTest.h>

#include <set>
#include <thread>

namespace test
{
namespace
{
using namespace Steinberg;

struct RunLoop : HostObject<Linux::IRunLoop>
{
    explicit RunLoop (bool once) : reportsOnlyOnce (once) {}

    tresult PLUGIN_API registerEventHandler (Linux::IEventHandler* handler,
                                             Linux::FileDescriptor descriptor) override
    {
        events.emplace_back (handler, descriptor);
        return kResultOk;
    }

    tresult PLUGIN_API unregisterEventHandler (Linux::IEventHandler* handler) override
    {
        std::erase_if (events, [=] (const auto& event) { return event.first == handler; });
        return kResultOk;
    }

    tresult PLUGIN_API registerTimer (Linux::ITimerHandler* handler, Linux::TimerInterval interval) override
    {
        timers.emplace_back (handler, interval);
        return kResultOk;
    }

    tresult PLUGIN_API unregisterTimer (Linux::ITimerHandler* handler) override
    {
        std::erase_if (timers, [=] (const auto& timer) { return timer.first == handler; });
        return kResultOk;
    }

    // Like Audacity it also reports descriptors that have nothing to read.
    void run (int milliseconds)
    {
        for (int time = 0; time < milliseconds; ++time)
        {
            std::this_thread::sleep_for (std::chrono::milliseconds (1));
            for (const auto& [handler, descriptor] : reportsOnlyOnce ? std::exchange (events, {}) : events)
                handler->onFDIsSet (descriptor);
            for (const auto& [handler, interval] : timers)
                if (time % interval == 0)
                    handler->onTimer();
        }
    }

    const bool reportsOnlyOnce;
    std::vector<std::pair<Linux::IEventHandler*, Linux::FileDescriptor>> events;
    std::vector<std::pair<Linux::ITimerHandler*, Linux::TimerInterval>> timers;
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
    explicit ShownWindow (RunLoop& loop) : frame (loop)
    {
        XSetWindowAttributes attributes {};
        attributes.override_redirect = true; // so that no window manager moves it
        XChangeWindowAttributes (display.get(), parent, CWOverrideRedirect, &attributes);
        XMapWindow (display.get(), parent);
        XSync (display.get(), false);

        view->setFrame (&frame);
        view->attached (reinterpret_cast<void*> (parent), kPlatformTypeX11EmbedWindowID);
        frame.runLoop.run (1000);
    }

    ~ShownWindow()
    {
        view->removed();
        view->setFrame (nullptr);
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

    void click (int x, int y)
    {
        XTestFakeMotionEvent (display.get(), -1, x, y, CurrentTime);
        for (const bool down : { true, false })
        {
            XTestFakeButtonEvent (display.get(), Button1, down, CurrentTime);
            XFlush (display.get());
            frame.runLoop.run (200);
        }
    }

    double value (std::u16string_view name)
    {
        Vst::ParameterInfo parameter;
        for (int i = 0; module.controller->getParameterInfo (i, parameter) == kResultOk; ++i)
            if (name == parameter.title)
                return module.controller->getParamNormalized (parameter.id);
        return -1;
    }

private:
    static constexpr int kWidth = 985, kHeight = 826;

    BareModule module;
    Frame frame;
    const std::unique_ptr<Display, decltype (&XCloseDisplay)> display { XOpenDisplay (nullptr),
                                                                        XCloseDisplay };
    const Window parent = XCreateSimpleWindow (display.get(), DefaultRootWindow (display.get()), 0, 0, kWidth,
                                               kHeight, 0, 0, 0xffffff);
    const IPtr<IPlugView> view = owned (module.controller->createView (Vst::ViewType::kEditor));
};

TEST (RunLoop, mayReportEachDescriptorOnlyOnce)
{
    RunLoop runLoop (true);
    {
        ShownWindow window (runLoop);
        EXPECT_GT (window.numberOfColours(), 50u);
        window.click (353, 777);
        EXPECT_EQ (window.value (u"LinearPhase"), 1);
    }
    EXPECT_TRUE (runLoop.timers.empty()) << "a closed window still costs time";
}

TEST (RunLoop, thatReportsEveryEventCallsNoTimerForLong)
{
    RunLoop runLoop (false);
    ShownWindow window (runLoop);
    EXPECT_TRUE (runLoop.timers.empty());
}
} // namespace
} // namespace test
