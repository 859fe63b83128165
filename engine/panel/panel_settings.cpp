// What the panel takes from skin and engine once, when it is built.
#include "engine/panel/panel_settings.h"

#include <algorithm>

namespace vorlan
{
namespace
{
constexpr int kLargestScreenSide = 512, kWidestStrip = 32767;
constexpr int kFewestFullRows = 11;
constexpr int kLookupByName = 2;

int screenSide (int fromSkin, int fallback)
{
    return fromSkin >= 1 && fromSkin <= kLargestScreenSide ? fromSkin : fallback;
}

void readGeometry (PanelSettings& settings, const SkinLayout& layout)
{
    settings.displayColumns = screenSide (layout.displayMiniCharsX, settings.displayColumns);
    settings.displayRows = screenSide (layout.displayMiniCharsY, settings.displayRows);
    settings.compact = settings.displayRows < kFewestFullRows;

    if (layout.displayAddChars > 0)
        settings.stripColumns = std::min (layout.displayAddChars, kWidestStrip);
    if (settings.compact)
        settings.stripRows = 0;
}
} // namespace

PanelSettings readPanelSettings (CoreHandle& handle, const SkinDescription& skin)
{
    PanelSettings settings;
    readGeometry (settings, skin.layout);
    settings.skinEdit = skin.editMode;
    settings.presetsMenu = skin.layout.presetsMenuMinX >= 0;

    handle.setbb (BoolId::instanceSelectable, skin.editMode);
    settings.gateSelections = handle.getbb (BoolId::lazyLoadControl);
    if (handle.getbb (BoolId::editVdsp))
        handle.setbb (BoolId::instanceSelectable, true);

    settings.hidesSkinField = handle.getbb (BoolId::skinChoiceHidden);
    settings.browser = handle.getbb (BoolId::browser);
    settings.hidesMasterButton = handle.getbb (BoolId::settings);
    settings.presetMenuOff = handle.getbb (BoolId::lazyScanMenu) || settings.browser;

    // A menu that comes as a document has the numbers in any case.
    settings.presetsByName =
        handle.getbi (IntId::presetsMenuType) == kLookupByName && ! handle.getbb (BoolId::coreH);
    settings.maxUnits = handle.getbh (ShortId::maxUnits);
    return settings;
}

platform::ThreadPriority optionIndexToMode (int option)
{
    using enum platform::ThreadPriority;
    constexpr std::array priorities { lowest, belowNormal, normal, aboveNormal, highest };
    return option >= 0 && option < int (priorities.size()) ? priorities[std::size_t (option)] : belowNormal;
}
} // namespace vorlan
