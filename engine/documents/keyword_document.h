// Keyword documents: a tree under a root named "ROOT", read from and written to text.
#pragma once

#include "engine/documents/keyword_tree.h"

#include <functional>

namespace vorlan
{
// The dialect of CoreXml_, and the only one that can be written.
inline constexpr std::uint32_t kPlainDialect = 1;

// The interface of all documents. An object of this class itself is a document of an unknown dialect, which
// never has a tree. No lock: one thread at a time uses a document.
class CoreXmlb
{
public:
    explicit CoreXmlb (std::uint32_t dialect) : type (dialect) {}
    virtual ~CoreXmlb() = default;
    CoreXmlb (const CoreXmlb&) = delete;
    CoreXmlb& operator= (const CoreXmlb&) = delete;

    std::uint32_t documentType() const { return type; }

    // "0" when there is no tree, or when the dialect can't be written.
    virtual CoreString toText (bool /*formatted*/, bool /*spaced*/) const { return texts::none; }

    // Replaces the tree and returns its root; the text "0" leaves none. A text that can't be read throws
    // CoreAnsx and leaves the document empty and usable.
    virtual CoreNode* parse (std::string_view /*text*/) { return nullptr; }

    // Null stands for a new, empty root.
    virtual void setRoot (CoreNode::Owned) {}
    virtual void setKey (std::string_view) {}
    virtual CoreNode* root() const { return nullptr; }
    virtual CoreNode::Owned detachRoot() { return nullptr; }

    // Replaces the tree by one that holds a single element.
    virtual void resetToElement (std::string_view /*name*/) {}

    // Appends the node to the element at the path. Missing elements of the path are created.
    virtual void addAtPath (KeyPath, CoreNode::Owned) {}

private:
    std::uint32_t type;
};

// What all documents that can hold a tree have in common.
class TreeDocument : public CoreXmlb
{
public:
    void setRoot (CoreNode::Owned node) override;
    CoreNode* root() const override { return tree.get(); }
    CoreNode::Owned detachRoot() override { return std::move (tree); }
    void addAtPath (KeyPath keys, CoreNode::Owned node) override;

protected:
    using CoreXmlb::CoreXmlb;

    CoreNode& makeRoot();

    static bool isAbsent (std::string_view text);

    // The reader gets the text up to its first zero byte, and a new root to fill.
    using Reader = std::function<void (std::string_view text, CoreNode& root)>;
    CoreNode* readTree (std::string_view text, const Reader& reader);

private:
    CoreNode::Owned tree;
};

// The plain document, in XML-like text or JSON: configuration, programs, skins, host state.
class CoreXml_ final : public TreeDocument
{
public:
    explicit CoreXml_ (bool stripComments = false);

    // A text is JSON when its very first byte is "{". A file that can't be opened leaves no tree.
    CoreNode* load (std::string_view textOrPath, bool fromFile, bool narrowUtf16);
    CoreNode* loadFile (std::string_view path, bool narrowUtf16 = false);
    CoreNode* parse (std::string_view text) override;
    CoreNode* readXml (std::string_view text);
    CoreNode* readJson (std::string_view text);

    // Whether the tree came from JSON, for callers that write it back in the same form.
    bool isJson() const { return cameFromJson && root() != nullptr; }

    // False when the text broke off: its last element then has only a part of its content.
    bool isFinished() const { return wasFinished && root() != nullptr; }

    CoreString toText (bool formatted, bool spaced) const override;
    CoreString toTextAs (bool formatted, bool spaced, bool json) const;

    // XML-like text goes behind the declaration. On failure the file stays as it was.
    bool saveFile (std::string_view path, bool formatted, bool spaced, bool json) const;

    void freeTree() { detachRoot(); }
    void setRoot (CoreNode::Owned node) override;

    // The element holds an empty value, which stays in front of whatever is added to it.
    void resetToElement (std::string_view name) override;

    // Stores an element, named by the last key, that holds the child.
    void setAtPath (KeyPath keys, CoreNode::Owned child, bool replace);

    // Moves the children of the other document's first element to the end of this document's element of that
    // name, last child first. Each moved child first deletes up to two children of its own name here, so of
    // equal names the last one stays.
    void takeGroupEntries (CoreXmlb& other);

private:
    bool stripsComments;
    bool cameFromJson = false, wasFinished = true;
};

// The root of the plain document in the text, or null when the text is "0" or can't be read.
CoreNode::Owned readTreeOrNull (std::string_view text);
} // namespace vorlan
