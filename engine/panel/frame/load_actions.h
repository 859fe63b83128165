// Loads from outside the panel: each posts a batch and leads the panel to its reload page.
#pragma once

#include "engine/panel/frame/page_flow.h"
#include "engine/panel/frame/panel_menus.h"
#include "engine/panel/pages/page_context.h"

#include <functional>

namespace vorlan
{
// Any number of threads may call at once; see CoreDsif for the answers. An action does all its work under the
// page lock and while the panel is at rest, so it meets neither a cycle, nor a batch, nor another action.
class LoadActions
{
public:
    LoadActions (const PageParts& pageParts, PageFlow& pageFlow, PanelMenus& panelMenus)
        : parts (pageParts), flow (pageFlow), menus (panelMenus)
    {
    }

    // Waits until the callers that closing has woken have left.
    ~LoadActions();

    bool loadProgram (std::int32_t number, std::int16_t midiChannel);
    bool reloadProgram (std::string_view step);
    bool selectProgram (std::string_view text, int slot);

private:
    enum class Outcome
    {
        failed,
        nothingPosted,
        posted
    };

    Outcome whenAtRest (const std::function<void()>& action);
    std::optional<Outcome> unlessBusy (const std::function<void()>& action);

    // These run under the page lock, with the panel at rest.
    void postLoad (std::int32_t number, std::int16_t midiChannel);
    void postReload (std::string_view step);
    void postChunk (std::string_view chunk);
    void goToReloadPage();

    void noteChoice (std::string_view text, int slot);
    void selectFromLibrary (std::string_view text);
    void selectPreset (std::int32_t number, std::string_view name);
    void selectAddon (std::string_view text, int slot);

    const PageParts parts;
    PageFlow& flow;
    PanelMenus& menus;
    std::atomic<int> callers { 0 };
};
} // namespace vorlan
