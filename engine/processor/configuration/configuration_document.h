// The configuration document as it was found: beside the module or in a text, overlaid, and redirected.
#pragma once

#include "engine/documents/keyword_document.h"
#include "engine/processor/processor_arguments.h"

namespace vorlan
{
// After the construction only the tree changes, when the setup is saved.
struct ConfigurationDocument
{
    // A document that is missing or broken is no failure here: it has no MASTER.
    explicit ConfigurationDocument (const ProcessorArguments&);

    CoreNode* master() const;

    // All three are those of the redirect's target, when there is one.
    CoreString moduleFolder, fileName, path;
    CoreString overlayPath = "";

    bool configRead = false; // it has a MASTER, and a redirect didn't fail
    bool cameFromFile = false;
    bool installerOverlayUsed = false;

    std::unique_ptr<CoreXml_> document;

private:
    void mergeInstallerOverlay();
    void followRedirect();
};
} // namespace vorlan
