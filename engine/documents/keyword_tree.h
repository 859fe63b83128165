// The tree of named nodes that every keyword document holds, and the lookups on it.
#pragma once

#include "engine/runtime/memory/engine_allocator.h"
#include "engine/runtime/text/engine_string.h"
#include "engine/runtime/text/runtime_texts.h"

#include <cstdint>
#include <initializer_list>
#include <memory>
#include <span>
#include <string_view>

namespace vorlan
{
// Keys from the top down. Only a view, for arguments: root.findPath ({ "SETUP", "GAIN" }).
struct KeyPath : std::span<const std::string_view>
{
    using span::span;
    KeyPath (std::initializer_list<std::string_view> keys) : span (keys.begin(), keys.size()) {}
};

// A node with children is an element, named by its key. A node without is a value, named by its text;
// the value of a key is the first child of the key's element. A node stays at its address for life.
//
// Keys match names without regard to case and surrounding white space. Among equal names, findChild and
// all value reads take the last; paths and takeChild take the first.
//
// No lock: one thread at a time uses a tree.
class CoreNode
{
public:
    using Owned = std::unique_ptr<CoreNode>;

    explicit CoreNode (std::string_view name) : nodeName (name) {}
    ~CoreNode();
    CoreNode (const CoreNode&) = delete;
    CoreNode& operator= (const CoreNode&) = delete;

    static Owned fromText (std::string_view name);
    static Owned fromInt (std::int32_t value);
    static Owned fromByte (std::uint8_t value);
    static Owned fromDouble (double value);

    const CoreString& name() const { return nodeName; }
    std::span<const Owned> children() const { return childList; }
    CoreNode* firstChild() const { return isValue() ? nullptr : childList.front().get(); }
    bool isValue() const { return childList.empty(); }

    // Both append, and return the new child: item.addChild ("DIM").addChild (CoreNode::fromInt (40)).
    CoreNode& addChild (Owned child);
    CoreNode& addChild (std::string_view name) { return addChild (fromText (name)); }

    // What is taken out is the caller's: dropping the result deletes it. Null when it isn't there.
    Owned takeChild (std::string_view key);
    Owned removeChild (const CoreNode* child);
    void moveChildFrom (CoreNode& other, std::string_view key);
    void clearChildren() { childList.clear(); }

    const CoreNode* findChild (std::string_view key) const;
    CoreNode* findChild (std::string_view key);

    // These treat the name "0" as the empty name. The search goes depth first, from this node on.
    bool isCalled (std::string_view name) const;
    const CoreNode* findDescendant (std::string_view name) const;
    CoreNode* findDescendant (std::string_view name);

    // These two take the key as it is: pass it trimmed and in upper case, or it matches nothing.
    int countChildren (std::string_view upperCaseKey) const;
    CoreString getNthValue (std::string_view upperCaseKey, int index) const; // trimmed, in upper case

    // All path functions create missing elements above the last key; makePath creates the last one too.
    CoreNode* findPath (KeyPath keys);
    Owned takePath (KeyPath keys);
    CoreNode& makePath (KeyPath keys);

    // Deletes every child called key of the group, and returns the group.
    CoreNode& clearPairPath (std::string_view group, std::string_view key);

    // Appends the node to the parent of the path's last element. With replace, the first child there that the
    // last key matches is deleted.
    void setNodeAtPath (KeyPath keys, Owned node, bool replace);

    // A key counts as absent when its raw value is exactly "0". XML-like text and JSON are read with a blank
    // in front of every value, so a 0 from a text is present, whereas fromInt (0) is absent until it has
    // been through text.
    CoreString getValue (std::string_view key) const { return rawValue (key); }
    bool hasValue (std::string_view key) const { return rawValue (key) != texts::none; }

    CoreString getText (std::string_view key) const { return getTextOr (key, {}); } // trimmed
    double getDouble (std::string_view key) const { return getDoubleOr (key, 0); }  // "1.5" or "1,5"
    std::int32_t getInt (std::string_view key) const;                               // the leading digits
    bool getFlag (std::string_view key) const { return getInt (key) != 0; }

    // Integers are read as a double and truncated; a value out of the int32 range reads as the lowest int32.
    CoreString getTextOr (std::string_view key, std::string_view fallback) const;
    double getDoubleOr (std::string_view key, double fallback) const;
    std::int32_t getIntOr (std::string_view key, std::int32_t fallback) const;
    std::uint16_t getUInt16 (std::string_view key, std::int32_t fallback) const;
    bool getBool (std::string_view key) const { return getIntOr (key, 0) != 0; }

private:
    using Position = EngineVector<Owned>::iterator;

    Position firstMatch (std::string_view key);
    Owned takeAt (Position position);
    CoreNode& makeParentOf (KeyPath keys);
    std::string_view rawValue (std::string_view key) const;

    CoreString nodeName;
    EngineVector<Owned> childList;
};
} // namespace vorlan
