// The engine's panel.
#include "engine/panel/panel.h"

#include "engine/panel/frame/batch_thread.h"
#include "engine/panel/frame/load_actions.h"
#include "engine/panel/frame/page_cycle.h"

namespace vorlan
{
struct CoreDsif::Parts
{
    PanelCore& core;
    PanelHost& host;
    const CoreRef<Skin> skin;
    const BlinkTiming blinkTiming;
    HostReports reports;

    CoreHandle handle { core };
    const PanelSettings settings = readPanelSettings (handle, skin->description);
    PanelEventQueue eventQueue {};

    PanelScreen screen { settings.displayColumns, settings.displayRows, settings.stripRows };
    ValueFieldSet valueFields { screen, handle, host };
    EditFieldSet editFields { screen, host };
    PanelMenus menus { core, host, skin->description };
    SharedPageState shared { .addonFiles = menus.addonFiles(),
                             .batchPriority = optionIndexToMode (handle.getbh (ShortId::loaderPriority)) };

    PageFlow flow {};
    BatchThread batchThread { handle, flow, settings.displayColumns };

    const PageParts forPages {
        settings, skin->description, screen, handle,      valueFields, editFields, menus.popupMenus,
        shared,   reports,           host,   batchThread, flow
    };
    PageCycle cycle { forPages, flow, eventQueue };
    LoadActions actions { forPages, flow, menus };

    Parts (PanelCore& engineCore, PanelHost& panelHost, CoreRef<Skin> panelSkin, BlinkTiming timing,
           bool notifyEnabled)
        : core (engineCore), host (panelHost), skin (std::move (panelSkin)), blinkTiming (timing),
          reports (host, notifyEnabled)
    {
    }
};

CoreDsif::CoreDsif (PanelCore& core, PanelHost& host, CoreRef<Skin> skin, BlinkTiming blinkTiming,
                    bool notifyEnabled)
    : parts (std::make_unique<Parts> (core, host, std::move (skin), blinkTiming, notifyEnabled))
{
}

CoreDsif::~CoreDsif()
{
    close();
}

void CoreDsif::update (bool stripOff)
{
    parts->cycle.update (stripOff);
}

bool CoreDsif::isBusy() const
{
    return parts->flow.isBusy();
}

PageNumber CoreDsif::currentPage() const
{
    return parts->flow.currentPage();
}

bool CoreDsif::loadProgram (std::int32_t number, std::int16_t midiChannel)
{
    return parts->actions.loadProgram (number, midiChannel);
}

bool CoreDsif::reloadProgram (std::string_view step)
{
    return parts->actions.reloadProgram (step);
}

bool CoreDsif::selectProgram (std::string_view text, int slot)
{
    return parts->actions.selectProgram (text, slot);
}

void CoreDsif::restoreState (const std::function<void()>& restore)
{
    parts->cycle.restoreState (restore);
}

void CoreDsif::close()
{
    parts->flow.close();
}

bool CoreDsif::notifyHost (EngineOpcode opcode)
{
    return parts->reports.notifyHost (opcode);
}

void CoreDsif::setBridgeAttached (bool attached)
{
    parts->reports.bridgeAttached = attached;
}

PanelEventQueue& CoreDsif::eventQueue()
{
    return parts->eventQueue;
}

CoreHandle& CoreDsif::handle()
{
    return parts->handle;
}

DisplayCellGrid CoreDsif::buildCellGrid() const
{
    return vorlan::buildCellGrid (parts->screen);
}

void CoreDsif::fillCellGrid (DisplayCellGrid& grid, std::int64_t milliseconds) const
{
    vorlan::fillCellGrid (grid, parts->screen, parts->blinkTiming.isLit (milliseconds));
}

const BlinkTiming& CoreDsif::blinkTiming() const
{
    return parts->blinkTiming;
}
} // namespace vorlan
