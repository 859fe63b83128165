// The lists that are laid over a processor's library while it runs, which is how an add-on item changes the
// program. Merged, they are the setup document, which travels with the state chunk.
#pragma once

#include "engine/processor/audio/audio_gate.h"
#include "engine/processor/configuration/libraries.h"
#include "engine/processor/processor_status.h"

namespace vorlan
{
// The calls take programLock themselves, and leave the audio alone.
class SetupLists
{
public:
    SetupLists (const Configuration&, const ProcessorStatus&, AudioGate&, ProgramLibrary&);

    // True when the current location waits to be loaded again: it has another file by this list, or by an
    // earlier one. A quiet call asks for no reload, and is false.
    bool applySetupText (std::string_view text, bool quiet);

    // Applies a list file of the setup folder or the add-on folder, and returns what applySetupText does.
    // False when there is no such file.
    bool reloadLibraryList (std::string_view name);

    // Whether a reload is due, which is then the caller's to do.
    bool takePendingReload() { return reloadPending.exchange (false); }

    // programLock guards it. Empty until a list has been applied.
    const CoreRef<CoreXml_>& setupDocument() const { return document; }

private:
    void remember (std::string_view text);
    CoreString readList (std::string_view name) const;
    CoreString readListOfContainer (const CoreString& path) const;

    const Configuration& configuration;
    const ProcessorStatus& status;
    AudioGate& gate;
    ProgramLibrary& library;

    CoreRef<CoreXml_> document;
    std::atomic<bool> reloadPending { false };
};
} // namespace vorlan
