// Finding and reading the configuration document.
#include "engine/processor/configuration/configuration_document.h"

#include "engine/documents/keywords/constant_texts.h"
#include "engine/documents/keywords/keywords.h"
#include "engine/library/library_names.h"
#include "engine/runtime/files/folders.h"
#include "engine/runtime/files/paths.h"
#include "engine/runtime/files/text_files.h"
#include "platform/files.h"

namespace vorlan
{
namespace
{
// Without a tree when it can't be read.
std::unique_ptr<CoreXml_> readDocument (std::string_view textOrPath, bool fromFile)
{
    auto document = std::make_unique<CoreXml_> (true);
    try
    {
        document->load (textOrPath, fromFile, true);
    }
    catch (const CoreAnsx&)
    {
        document->freeTree();
    }
    return document;
}

CoreNode* masterOf (const CoreXml_& document)
{
    return document.root() != nullptr ? document.root()->findChild (keyword::master) : nullptr;
}

// The reader takes an empty element, <KEY/> or <KEY />, for one that stays open, and any closing tag ends it.
std::string withEmptyElementsClosed (std::string text)
{
    constexpr std::string_view startsOfOtherTags = "/?!";
    for (auto end = text.find ("/>"); end != text.npos; end = text.find ("/>", end + 1))
        if (const auto mark = text.find_last_of ("<>", end);
            mark != text.npos && text[mark] == '<' && startsOfOtherTags.find (text[mark + 1]) == text.npos)
            text.replace (end, 2, "></>");
    return text;
}

// False when the overlay can't be read, has no MASTER, or was only partly written.
bool mergeOverlay (CoreXml_& document, std::string_view path)
{
    const auto overlay = readDocument (withEmptyElementsClosed (readFileText (path).text()), false);
    const auto* group = overlay->root() != nullptr ? overlay->root()->firstChild() : nullptr;
    if (group == nullptr || ! group->isCalled (keyword::master) || ! overlay->isFinished())
        return false;

    document.takeGroupEntries (*overlay);
    return true;
}

// The name may lack its extension, and the dot of "Preamp 1.5" starts none.
CoreString documentNameOf (const CoreString& name)
{
    const auto whole =
        hasExtension (name, texts::xmlExtension) ? name : CoreString::concat (name, texts::xmlExtension);
    return replaceExtension (whole, texts::xmlExtension);
}

// Cuts the path off at the given number of separators from its end. A path with fewer stays whole.
CoreString parentAt (std::string_view folder, int level)
{
    const auto path = forwardSlashes (folder);
    for (auto end = path.view().size(); end-- > 0 && level > 0;)
        if (path.view()[end] == '/' && --level == 0)
            return path.view().substr (0, end);
    return path;
}
} // namespace

ConfigurationDocument::ConfigurationDocument (const ProcessorArguments& arguments)
    : moduleFolder (arguments.moduleFolder),
      fileName (arguments.configFileName == texts::none ? CoreString (texts::defaultConfigurationFile)
                                                        : documentNameOf (arguments.configFileName)),
      path (CoreString::concat (moduleFolder, fileName)), cameFromFile (arguments.configText == texts::none),
      document (readDocument (cameFromFile ? path : arguments.configText, cameFromFile))
{
    if (master() == nullptr)
        return;

    configRead = true;
    mergeInstallerOverlay();
    followRedirect();
}

const CoreNode* ConfigurationDocument::master() const
{
    return masterOf (*document);
}

std::unique_ptr<CoreXml_> ConfigurationDocument::readAgain()
{
    auto current = readDocument (path, true);
    if (masterOf (*current) == nullptr)
        return nullptr;

    // An installer may be writing it anew.
    if (! overlayPath.isEmpty() && ! mergeOverlay (*current, overlayPath))
        overlayPath = "";
    return current;
}

void ConfigurationDocument::deleteOverlay()
{
    if (! overlayPath.isEmpty())
        platform::deleteFile (std::exchange (overlayPath, ""));
}

void ConfigurationDocument::mergeInstallerOverlay()
{
    const auto overlay = insertBeforeExtension (path, texts::installerSuffix);
    if (! mergeOverlay (*document, overlay))
        return;

    installerOverlayUsed = true;
    overlayPath = overlay;
}

void ConfigurationDocument::followRedirect()
{
    const auto& section = *master();
    if (! section.hasValue (keyword::redirect) && ! section.hasValue (keyword::redirectParentLevel))
        return;

    const auto level = section.getIntOr (keyword::redirectParentLevel, 0);
    const auto targetPath = section.getTextOr (
        keyword::redirect, replaceExtension (parentAt (moduleFolder, level), texts::xmlExtension));

    auto target = readDocument (targetPath, true);
    configRead = masterOf (*target) != nullptr;
    if (! configRead)
        return;

    document = std::move (target);
    cameFromFile = true;
    installerOverlayUsed = false;
    overlayPath = "";
    path = targetPath;
    fileName = vorlan::fileName (path, true);
    moduleFolder = fileFolder (path);
}
} // namespace vorlan
