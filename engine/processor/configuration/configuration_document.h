// The configuration document as it was found: beside the module or in a text, overlaid, and redirected.
#pragma once

#include "engine/documents/keyword_document.h"
#include "engine/processor/processor_arguments.h"

namespace vorlan
{
struct ConfigurationDocument
{
    // A document that is missing or broken is no failure here: it has no MASTER.
    explicit ConfigurationDocument (const ProcessorArguments&);

    const CoreNode* master() const;

    // What the file holds by now, for a save: others write it too. The installer's overlay is merged into it,
    // unless that has been saved already. Null when there is no MASTER any more.
    std::unique_ptr<CoreXml_> readAgain() const;

    // Once that has been saved. Until then, the overlay is the only place that has its keys.
    void deleteOverlay();

    // All three are those of the redirect's target, when there is one.
    CoreString moduleFolder, fileName, path;

    bool configRead = false; // it has a MASTER, and a redirect didn't fail
    bool cameFromFile = false;
    bool installerOverlayUsed = false; // its keys are among those that were read

private:
    void mergeInstallerOverlay();
    void followRedirect();

    std::unique_ptr<CoreXml_> document;
    CoreString overlayPath = ""; // empty when there is nothing of it to save
};
} // namespace vorlan
