// Fills the library's pop-up menu from the engine.
#include "engine/panel/pages/programs/library_menu.h"

#include "engine/documents/keyword_document.h"
#include "engine/documents/keywords/keywords.h"
#include "engine/panel/frame/panel_log.h"
#include "engine/panel/pages/common/engine_lists.h"
#include "engine/panel/pages/common/page_texts.h"

namespace vorlan
{
namespace
{
constexpr int kPathLevels = 5;
constexpr std::int32_t kNoChild = -1;

// `room` is how many entries the whole menu may still get. A broken link ends the walk, since its sets throw.
void browseLevel (CoreHandle& handle, const BrowserVariables& variables, int level, CoreNode& parent,
                  std::int32_t& room)
{
    handle.setbi (variables.select, kNoChild, element (level));
    const auto count = handle.getbi (variables.count);

    for (std::int32_t child = 0; child < count && room > 0; ++child)
    {
        --room;
        handle.setbi (variables.select, child, element (level));
        for (auto deeper = level + 1; deeper < kPathLevels; ++deeper)
            handle.setbi (variables.select, kNoChild, element (deeper));

        const auto name = handle.getbs (variables.name);
        if (handle.getbb (variables.isLeaf))
        {
            parent.addChild (name);
            continue;
        }

        const auto displayName = handle.getbs (variables.displayName);
        auto& category = parent.addChild (displayName == name ? joined ({ name })
                                                              : joined ({ displayName, " (", name, ")" }));
        if (level + 1 < kPathLevels)
            browseLevel (handle, variables, level + 1, category, room);
    }
}

void addSection (const CoreNode& section, CoreNode& parent)
{
    auto* parentOfChildren = &parent;
    if (section.hasValue (keyword::category))
        parentOfChildren = &parent.addChild (section.getText (keyword::category));
    else if (section.hasValue (keyword::name))
        parent.addChild (section.getText (keyword::name));

    for (const auto& child : section.children())
        if (child->name() == keyword::node)
            addSection (*child, *parentOfChildren);
}
} // namespace

void buildBrowserMenu (CoreHandle& handle, const BrowserVariables& variables, CoreNode& menuRoot)
{
    logPanelStep ({ "CoreDsif popupmenu building" });
    auto room = kLongestList;
    browseLevel (handle, variables, 0, menuRoot, room);
}

void buildSetupMenu (std::string_view document, CoreNode& menuRoot)
{
    const auto root = readTreeOrNull (document);
    if (const auto* setup = root != nullptr ? root->findChild (keyword::setup) : nullptr)
        addSection (*setup, menuRoot);
}
} // namespace vorlan
