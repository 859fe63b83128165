// The configuration document, from a file or a text, after the installer's overlay and a redirect.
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

    // Reads the file again for a save, since other instances write it too. An installer's overlay that hasn't
    // been saved yet is merged in, or else left for the next start. Null when the file has no MASTER.
    std::unique_ptr<CoreXml_> readAgain();

    // Deletes the overlay once a save has merged it into the file. Until then, no other file has its keys.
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
