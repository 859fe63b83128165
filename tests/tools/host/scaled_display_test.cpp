// The built module's window on scaled Windows displays, in hosts that resize it each in their own way.
#include "tests/tools/host/bare_module.h"

#include <pluginterfaces/gui/iplugview.h>
#include <pluginterfaces/gui/iplugviewcontentscalesupport.h>

#include <windows.h>

namespace test
{
namespace
{
using Size = std::pair<int, int>;

Size sizeOf (const Steinberg::ViewRect& area)
{
    return { area.getWidth(), area.getHeight() };
}

Size sizeOf (HWND window)
{
    RECT area {};
    GetClientRect (window, &area);
    return { area.right, area.bottom };
}

// When a host does as the view asks for another size.
enum class Resizes
{
    atOnce,
    later,
    unlessGetSizeTellsIt, // as the SDK's example host
    unlessItsWindowHasIt,
    laterToASizeOfItsOwn
};

class HostWithView : HostObject<Steinberg::IPlugFrame>
{
    const juce::ScopedJuceInitialiser_GUI messageThread;
    const Resizes resizes;
    BareModule module;
    const Steinberg::IPtr<Steinberg::IPlugView> view =
        Steinberg::owned (module.controller->createView (Steinberg::Vst::ViewType::kEditor));
    const HWND window =
        CreateWindowW (L"STATIC", L"host", WS_POPUP, 0, 0, 0, 0, nullptr, nullptr, nullptr, nullptr);

public:
    HostWithView (Resizes when, float scale) : resizes (when)
    {
        moveToDisplay (scale);
        resizeWindow (wantedSize());
        view->setFrame (this);
        view->attached (window, Steinberg::kPlatformTypeHWND);
    }

    ~HostWithView()
    {
        view->setFrame (nullptr);
        view->removed();
        DestroyWindow (window);
    }

    int numRequests = 0;

    void moveToDisplay (float scale)
    {
        const Steinberg::FUnknownPtr<Steinberg::IPlugViewContentScaleSupport> scaling (view);
        scaling->setContentScaleFactor (scale);
    }

    // As getSize tells it, of the host's window, and of the module's within.
    std::array<Size, 3> sizes()
    {
        juce::MessageManager::getInstance()->runDispatchLoopUntil (200);
        return { wantedSize(), sizeOf (window), sizeOf (GetWindow (window, GW_CHILD)) };
    }

    // The sizes as they are at last: a busy machine may take a while to resize them.
    std::array<Size, 3> awaitSizes (const std::array<Size, 3>& expected)
    {
        auto current = sizes();
        for (int tries = 0; tries < 50 && current != expected; ++tries)
            current = sizes();
        return current;
    }

private:
    Size wantedSize()
    {
        Steinberg::ViewRect area;
        view->getSize (&area);
        return sizeOf (area);
    }

    void resizeWindow (Size size)
    {
        SetWindowPos (window, nullptr, 0, 0, size.first, size.second, SWP_NOMOVE | SWP_NOZORDER);
    }

    void resize (Steinberg::ViewRect area)
    {
        resizeWindow (sizeOf (area));
        view->onSize (&area);
    }

    Steinberg::tresult PLUGIN_API resizeView (Steinberg::IPlugView*, Steinberg::ViewRect* area) override
    {
        const auto known = resizes == Resizes::unlessGetSizeTellsIt   ? wantedSize()
                           : resizes == Resizes::unlessItsWindowHasIt ? sizeOf (window)
                                                                      : Size();
        ++numRequests;
        if (resizes == Resizes::later)
            juce::MessageManager::callAsync ([this, wanted = *area] { resize (wanted); });
        else if (resizes == Resizes::laterToASizeOfItsOwn)
            juce::MessageManager::callAsync ([this] { resize ({ 0, 0, 800, 600 }); });
        else if (sizeOf (*area) != known)
            resize (*area);
        return Steinberg::kResultTrue;
    }
};

TEST (ScaledDisplay, showsTheWholeWindowInEveryHost)
{
    const float scales[] { 1.5f, 1.0f, 2.0f, 1.25f, 1.0f };
    for (const auto when :
         { Resizes::atOnce, Resizes::later, Resizes::unlessGetSizeTellsIt, Resizes::unlessItsWindowHasIt })
    {
        HostWithView host (when, scales[0]);
        for (const auto scale : scales)
        {
            host.moveToDisplay (scale);
            const Size scaled (std::ceil (985 * scale), std::ceil (826 * scale));
            const std::array expected { scaled, scaled, scaled };
            EXPECT_EQ (host.awaitSizes (expected), expected) << int (when) << " at " << scale;
        }
    }
}

TEST (ScaledDisplay, asksAHostAtMostTwiceForASize)
{
    HostWithView host (Resizes::laterToASizeOfItsOwn, 1.0f);
    host.sizes();
    EXPECT_EQ (host.numRequests, 1);
    host.moveToDisplay (1.5f);
    host.sizes();
    EXPECT_LE (host.numRequests, 1 + 2);
}
} // namespace
} // namespace test
