// Loads from outside the panel.
#include "engine/panel/frame/load_actions.h"

#include "engine/documents/keyword_document.h"
#include "engine/documents/keywords/constant_texts.h"
#include "engine/documents/keywords/keywords.h"
#include "engine/panel/frame/panel_log.h"
#include "engine/runtime/numbers/levels.h"
#include "engine/runtime/text/text_editing.h"
#include "platform/clock.h"
#include "platform/number_text.h"

namespace vorlan
{
namespace
{
constexpr std::int16_t kNoMidiChannel = -1;

// The document's "PROGRAM" holds "MIX1", "MIX2" ... from -1 to 1.
void applyMixValues (CoreHandle& handle, std::string_view text)
{
    const auto root = readTreeOrNull (text);
    const auto* program = root != nullptr ? root->findChild (keyword::program) : nullptr;
    if (program == nullptr)
        return;

    for (const auto& child : program->children())
    {
        const auto key = normalizeName (child->name());
        if (! key.view().starts_with (keyword::mix))
            continue;

        if (const auto number = platform::parseInt (key.view().substr (keyword::mix.size())); number > 0)
            handle.setbd (DoubleId::parameterBase, bipolarToUnipolar (program->getDouble (key)),
                          element (number - 1));
    }
}
} // namespace

LoadActions::~LoadActions()
{
    while (callers > 0)
        platform::sleepMilliseconds (1);
}

bool LoadActions::loadProgram (std::int32_t number, std::int16_t midiChannel)
{
    return whenAtRest ([&] { postLoad (number, midiChannel); }) == Outcome::posted;
}

bool LoadActions::reloadProgram (std::string_view step)
{
    return whenAtRest ([&] { postReload (step); }) == Outcome::posted;
}

bool LoadActions::selectProgram (std::string_view text, int slot)
{
    if (flow.isClosed() || (parts.settings.gateSelections && ! parts.shared.selectionReady))
        return false;

    if (slot > SkinDescription::kAddonSlots)
        return true;

    if (slot > 0)
        return menus.addonMenu (slot) != nullptr
               && whenAtRest ([&] { selectAddon (text, slot); }) == Outcome::posted;

    const auto select = [&]
    {
        noteChoice (text, slot);
        if (parts.shared.slotsPublished)
            selectFromLibrary (text);
    };
    return whenAtRest (select) != Outcome::failed;
}

LoadActions::Outcome LoadActions::whenAtRest (const std::function<void()>& action)
{
    ++callers;
    auto outcome = unlessBusy (action);
    while (! outcome)
    {
        flow.waitForRestOrClose();
        outcome = unlessBusy (action);
    }
    --callers;
    return *outcome;
}

// A host may answer the report `booted` with a load at once, while the boot page is still the current one. So
// the next page tells whether the boot is over.
std::optional<LoadActions::Outcome> LoadActions::unlessBusy (const std::function<void()>& action)
{
    const CoreLock::Hold hold (flow.pageLock);
    if (flow.isClosed())
        return Outcome::failed;
    if (flow.nextPage() == PageNumber::boot || flow.nextPage() == PageNumber::error)
        return Outcome::nothingPosted;
    if (flow.isBusy())
        return {};

    const auto succeeded = attempt ("load",
                                    [&]
                                    {
                                        if (! parts.handle.getbb (BoolId::bootPending))
                                            action();
                                    });

    if (flow.nextPage() == PageNumber::reload)
        return Outcome::posted;
    return succeeded ? Outcome::nothingPosted : Outcome::failed;
}

void LoadActions::postLoad (std::int32_t number, std::int16_t midiChannel)
{
    auto request = loadRequest (number);
    request.actions.push_back ({ batch_key::midiChannel, intToText (midiChannel) });
    sendBatch (parts.handle, request);

    parts.reports.notifyHost (EngineOpcode::programChange);
    goToReloadPage();
}

void LoadActions::postReload (std::string_view step)
{
    engineLog ("DYNAMIC RELOAD SETDR ", 3, kPanelLogLevel);
    sendBatch (parts.handle, reloadRequest (step));
    goToReloadPage();
}

void LoadActions::postChunk (std::string_view chunk)
{
    parts.handle.coreVariables().setck (chunk, true);
    postReload (batch_step::delayedChunk);
}

void LoadActions::goToReloadPage()
{
    flow.goTo (PageNumber::reload);
    parts.host.loadPosted();
}

// The engine saves the choice with its state.
void LoadActions::noteChoice (std::string_view text, int slot)
{
    parts.handle.coreVariables().setbs (TextId::popupMenu, text, element (slot));
}

// An entry reads "12 - Strings".
void LoadActions::selectFromLibrary (std::string_view text)
{
    const auto dashPosition = int (text.find ('-') + 1); // 0 without one
    const auto number = midText (text, 1, dashPosition).toInt();

    if (! parts.settings.presetsMenu)
        return postLoad (number, kNoMidiChannel);

    if (! parts.settings.presetsByName)
        return selectPreset (number, midText (text, dashPosition + 2, 0));

    parts.handle.setbs (TextId::nameToLocate, text);
    selectPreset (parts.handle.getbi (IntId::locationOfName), text);
}

// When the audio analysis knows a program of that name, the MIX values that it suggests are applied, and the
// preset isn't loaded.
void LoadActions::selectPreset (std::int32_t number, std::string_view name)
{
    const auto chunk = parts.handle.getbs (TextId::presetDocument, element (number));

    auto& core = parts.handle.coreVariables();
    core.setbs (TextId::analysisProgram, name, inInstance (0));
    const auto analysed = core.getbs (TextId::analysisProgram, inInstance (0));

    if (analysed.isEmpty())
        postChunk (chunk);
    else
        applyMixValues (parts.handle, analysed);
}

// The item names a list of programs. The engine answers whether that changes the loaded program.
void LoadActions::selectAddon (std::string_view text, int slot)
{
    auto& addon = *menus.addonMenu (slot);
    if (! addon.isPersistent())
        noteChoice (text, slot);

    parts.handle.setbs (TextId::listFileName, addon.apply (text));
    parts.shared.menusPending = true;
    if (parts.handle.getbb (BoolId::applyListFile))
        postChunk (texts::noChunk);

    if (parts.skin.elements.imageStore.imagesChanged())
        parts.host.imagesChanged();
}
} // namespace vorlan
