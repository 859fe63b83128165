// The page that boots the engine.
#include "engine/panel/pages/system/boot_page.h"

#include "engine/panel/frame/page_flow.h"
#include "engine/runtime/text/text_editing.h"

namespace vorlan
{
namespace
{
struct BootStep
{
    std::int32_t number;
    CoreString status;
    bool isFirst, isLast, succeeded;
};

// A client's panel and its server's panel step the same boot, so either may miss steps. Only the engine's
// answers tell where the boot stands.
BootStep runBootStep (CoreHandle& handle)
{
    handle.setbb (BoolId::bootStep, false);
    return { handle.getbi (IntId::bootStep), handle.getbs (TextId::bootStatus),
             handle.getbb (BoolId::bootStepWasFirst), handle.getbb (BoolId::bootStepWasLast),
             handle.getbb (BoolId::bootStepResult) };
}

void print (PanelScreen& screen, const BootStep& step)
{
    if (! step.isFirst)
    {
        screen.writeText (CoreString (" ").append (intToText (step.number)).append (" "),
                          wrapping (Font::inverse));
        screen.writeText (" ", wrapping (Font::normal));
    }
    screen.printLine (step.status);
}

void finishBoot (PageContext& context)
{
    context.leave (context.handle.getbb (BoolId::fullPageSet) ? page_word::booted : page_word::bootedSimple);
    context.shared.selectionReady = true;
    context.reports.notifyHost (EngineOpcode::booted);
}

void stepBoot (PageContext& context)
{
    while (! context.flow.isClosed())
    {
        const auto step = runBootStep (context.handle);
        if (! step.isLast)
            print (context.screen, step);

        if (! step.succeeded)
            return context.leave (page_word::error);
        if (step.isLast)
            return finishBoot (context);
        if (! context.handle.getbb (BoolId::fastBootInForce))
            return;
    }
}
} // namespace

void BootPage::handle (PageContext& context)
{
    try
    {
        stepBoot (context);
    }
    catch (...)
    {
        context.leave (page_word::error);
        throw;
    }
}
} // namespace vorlan
