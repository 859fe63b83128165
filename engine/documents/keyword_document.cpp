// Keyword documents: loading, saving and editing by path.
#include "engine/documents/keyword_document.h"

#include "engine/documents/formats/json_text.h"
#include "engine/documents/formats/xml_text.h"
#include "engine/documents/keywords/constant_texts.h"
#include "engine/runtime/engine_error.h"
#include "engine/runtime/files/text_files.h"
#include "engine/runtime/text/text_editing.h"

namespace vorlan
{
void TreeDocument::setRoot (CoreNode::Owned node)
{
    tree = node != nullptr ? std::move (node) : CoreNode::fromText (texts::root);
}

void TreeDocument::addAtPath (KeyPath keys, CoreNode::Owned node)
{
    makeRoot().makePath (keys).addChild (std::move (node));
}

CoreNode& TreeDocument::makeRoot()
{
    if (tree == nullptr)
        setRoot (nullptr);
    return *tree;
}

bool TreeDocument::isAbsent (std::string_view text)
{
    return upToZero (text.substr (0, texts::none.size() + 1)) == texts::none;
}

CoreNode* TreeDocument::readTree (std::string_view text, const Reader& reader)
{
    // The old tree is deleted after the read, since the text may be a view of one of its values.
    const auto oldTree = detachRoot();

    try
    {
        auto newTree = CoreNode::fromText (texts::root);
        reader (upToZero (text), *newTree);
        tree = std::move (newTree);
        return root();
    }
    catch (const std::exception&)
    {
        // Callers expect only CoreAnsx from a failed read, also when memory has run out.
        throw CoreAnsx();
    }
}

CoreXml_::CoreXml_ (bool stripComments) : TreeDocument (kPlainDialect), stripsComments (stripComments) {}

CoreNode* CoreXml_::load (std::string_view textOrPath, bool fromFile, bool narrowUtf16)
{
    if (fromFile)
        return load (readFileText (textOrPath), false, narrowUtf16);

    if (isAbsent (textOrPath))
    {
        freeTree();
        return nullptr;
    }

    const auto read = [this] (std::string_view text)
    { return text.starts_with ('{') ? readJson (text) : readXml (text); };
    return narrowUtf16 ? read (narrowUtf16Text (CoreString::constructCounted (textOrPath)))
                       : read (textOrPath);
}

CoreNode* CoreXml_::loadFile (std::string_view path, bool narrowUtf16)
{
    return load (path, true, narrowUtf16);
}

CoreNode* CoreXml_::parse (std::string_view text)
{
    return load (text, false, false);
}

CoreNode* CoreXml_::readXml (std::string_view text)
{
    cameFromJson = false;
    return readTree (text,
                     [this] (auto body, auto& newRoot)
                     {
                         wasFinished = stripsComments ? readXmlText (stripXmlComments (body), newRoot)
                                                      : readXmlText (body, newRoot);
                     });
}

CoreNode* CoreXml_::readJson (std::string_view text)
{
    cameFromJson = true;
    return readTree (text,
                     [this] (auto body, auto& newRoot) { wasFinished = readJsonObject (body, newRoot); });
}

CoreString CoreXml_::toText (bool formatted, bool spaced) const
{
    return writeXmlText (root(), formatted, spaced);
}

CoreString CoreXml_::toTextAs (bool formatted, bool spaced, bool json) const
{
    return json ? writeJsonText (root(), formatted) : toText (formatted, spaced);
}

bool CoreXml_::saveFile (std::string_view path, bool formatted, bool spaced, bool json) const
{
    return writeDocumentFile (path, toTextAs (formatted, spaced, json), json);
}

void CoreXml_::setRoot (CoreNode::Owned node)
{
    cameFromJson = false;
    wasFinished = true;
    TreeDocument::setRoot (std::move (node));
}

void CoreXml_::resetToElement (std::string_view name)
{
    std::string text;
    text.append (texts::tagOpen).append (name).append (texts::tagClose);
    text.append (texts::closingTagOpen).append (name).append (texts::tagClose);
    parse (text);
}

void CoreXml_::setAtPath (KeyPath keys, CoreNode::Owned child, bool replace)
{
    if (keys.empty())
        return;

    auto element = CoreNode::fromText (keys.back());
    element->addChild (std::move (child));
    makeRoot().setNodeAtPath (keys, std::move (element), replace);
}

void CoreXml_::takeGroupEntries (CoreXmlb& other)
{
    auto* const source = other.root() != nullptr ? other.root()->firstChild() : nullptr;
    if (source == nullptr || source->isValue() || &other == this)
        return;

    auto& group = makeRoot().makePath ({ source->name() });
    while (! source->isValue())
    {
        auto entry = source->takeChild (source->children().back()->name());
        group.takeChild (entry->name());
        group.takeChild (entry->name());
        group.addChild (std::move (entry));
    }
}

CoreNode::Owned readTreeOrNull (std::string_view text)
{
    try
    {
        CoreXml_ document;
        document.parse (text);
        return document.detachRoot();
    }
    catch (const CoreAnsx&)
    {
        return nullptr;
    }
}
} // namespace vorlan
