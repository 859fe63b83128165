// The tree of named nodes that every keyword document holds, and the lookups on it.
#include "engine/documents/keyword_tree.h"

#include "engine/runtime/text/text_editing.h"
#include "platform/ascii.h"
#include "platform/letter_case.h"
#include "platform/number_text.h"

#include <algorithm>
#include <ranges>
#include <utility>

namespace vorlan
{
namespace
{
using platform::equalsIgnoringCase;
using platform::toUpperAscii;
using platform::trimAscii;

// Compares names without making strings: a program's elements have hundreds of children, and a load searches
// all of them for each key.
class MatchesKey
{
public:
    explicit MatchesKey (std::string_view anyKey)
        : key (trimAscii (anyKey)), initial (key.empty() ? '\0' : toUpperAscii (key.front()))
    {
    }

    bool operator() (const CoreNode::Owned& node) const
    {
        // The first character rules out nearly all names. In an empty name, the terminator is read.
        const auto first = *node->name().text();
        if (toUpperAscii (first) != initial && ! platform::isSpaceAscii (first))
            return false;
        return equalsIgnoringCase (trimAscii (node->name()), key);
    }

private:
    std::string_view key;
    char initial;
};

auto childrenSpelled (std::span<const CoreNode::Owned> children, std::string_view upperCaseKey)
{
    const auto isSpelledSo = [upperCaseKey] (const CoreNode::Owned& child)
    { return std::ranges::equal (trimAscii (child->name()), upperCaseKey, {}, toUpperAscii); };
    return children | std::views::filter (isSpelledSo);
}
} // namespace

// Deletes a tree of any depth by pointer reversal: recursion could overflow the stack, and an allocation
// could fail, since trees are also deleted when memory has run out. childList always holds the children of
// the current level. wayUp is the node that they were taken from; in exchange it keeps the list of the level
// above, whose last place holds the next node up.
CoreNode::~CoreNode()
{
    const auto holdsOnlyValues = [] (const CoreNode& node)
    { return std::ranges::all_of (node.childList, &CoreNode::isValue); };
    if (holdsOnlyValues (*this))
        return;

    Owned wayUp;
    while (! childList.empty() || wayUp != nullptr)
    {
        if (childList.empty())
        {
            childList.swap (wayUp->childList);
            wayUp = std::move (childList.back());
            childList.pop_back();
        }
        else if (holdsOnlyValues (*childList.back()))
            childList.pop_back();
        else
        {
            wayUp.swap (childList.back());
            childList.swap (wayUp->childList);
        }
    }
}

CoreNode::Owned CoreNode::fromText (std::string_view name)
{
    return orOutOfMemory ([name] { return std::make_unique<CoreNode> (name); });
}

CoreNode::Owned CoreNode::fromInt (std::int32_t value)
{
    return fromText (CoreString::constructFromInt (value));
}

CoreNode::Owned CoreNode::fromByte (std::uint8_t value)
{
    return fromInt (value);
}

CoreNode::Owned CoreNode::fromDouble (double value)
{
    return fromText (CoreString::constructFromDouble (value));
}

CoreNode& CoreNode::addChild (Owned child)
{
    return *childList.emplace_back (std::move (child));
}

CoreNode::Position CoreNode::firstMatch (std::string_view key)
{
    return std::ranges::find_if (childList, MatchesKey (key));
}

CoreNode::Owned CoreNode::takeAt (Position position)
{
    if (position == childList.end())
        return nullptr;

    auto child = std::move (*position);
    childList.erase (position);
    return child;
}

CoreNode::Owned CoreNode::takeChild (std::string_view key)
{
    return takeAt (firstMatch (key));
}

CoreNode::Owned CoreNode::removeChild (const CoreNode* child)
{
    return takeAt (std::ranges::find (childList, child, &Owned::get));
}

void CoreNode::moveChildFrom (CoreNode& other, std::string_view key)
{
    if (auto child = other.takeChild (key))
        addChild (std::move (child));
}

const CoreNode* CoreNode::findChild (std::string_view key) const
{
    const auto found = std::find_if (childList.rbegin(), childList.rend(), MatchesKey (key));
    return found != childList.rend() ? found->get() : nullptr;
}

CoreNode* CoreNode::findChild (std::string_view key)
{
    return const_cast<CoreNode*> (std::as_const (*this).findChild (key));
}

bool CoreNode::isCalled (std::string_view name) const
{
    const auto normalized = [] (std::string_view text)
    { return text == texts::none ? "" : trimAscii (text); };
    return equalsIgnoringCase (normalized (nodeName), normalized (name));
}

const CoreNode* CoreNode::findDescendant (std::string_view name) const
{
    if (isCalled (name))
        return this;

    for (const auto& child : childList)
        if (const auto* found = std::as_const (*child).findDescendant (name))
            return found;
    return nullptr;
}

CoreNode* CoreNode::findDescendant (std::string_view name)
{
    return const_cast<CoreNode*> (std::as_const (*this).findDescendant (name));
}

int CoreNode::countChildren (std::string_view upperCaseKey) const
{
    return int (std::ranges::distance (childrenSpelled (childList, upperCaseKey)));
}

CoreString CoreNode::getNthValue (std::string_view upperCaseKey, int index) const
{
    auto position = 0;
    for (const auto& child : childrenSpelled (childList, upperCaseKey))
        if (position++ == index && ! child->isValue())
            return child->firstChild()->name().trimmed().toUpper();
    return "";
}

CoreNode& CoreNode::makePath (KeyPath keys)
{
    auto* node = this;
    for (const auto key : keys)
    {
        const auto match = node->firstMatch (key);
        node = match != node->childList.end() ? match->get() : &node->addChild (key);
    }
    return *node;
}

CoreNode& CoreNode::makeParentOf (KeyPath keys)
{
    return keys.empty() ? *this : makePath ({ keys.data(), keys.size() - 1 });
}

CoreNode* CoreNode::findPath (KeyPath keys)
{
    if (keys.empty())
        return nullptr;

    auto& parent = makeParentOf (keys);
    const auto match = parent.firstMatch (keys.back());
    return match != parent.childList.end() ? match->get() : nullptr;
}

CoreNode::Owned CoreNode::takePath (KeyPath keys)
{
    return keys.empty() ? nullptr : makeParentOf (keys).takeChild (keys.back());
}

CoreNode& CoreNode::clearPairPath (std::string_view group, std::string_view key)
{
    auto& groupNode = makePath ({ group });
    std::erase_if (groupNode.childList, MatchesKey (key));
    return groupNode;
}

void CoreNode::setNodeAtPath (KeyPath keys, Owned node, bool replace)
{
    auto& parent = makeParentOf (keys);
    if (replace && ! keys.empty())
        parent.takeChild (keys.back());
    parent.addChild (std::move (node));
}

std::string_view CoreNode::rawValue (std::string_view key) const
{
    const auto* element = findChild (key);
    return element != nullptr && ! element->isValue() ? element->firstChild()->name().view() : texts::none;
}

std::int32_t CoreNode::getInt (std::string_view key) const
{
    return platform::parseInt (rawValue (key));
}

CoreString CoreNode::getTextOr (std::string_view key, std::string_view fallback) const
{
    const auto value = rawValue (key);
    return value != texts::none ? trimAscii (value) : fallback;
}

double CoreNode::getDoubleOr (std::string_view key, double fallback) const
{
    const auto value = rawValue (key);
    return value != texts::none ? replaceChar (value, ',', '.').toDouble() : fallback;
}

std::int32_t CoreNode::getIntOr (std::string_view key, std::int32_t fallback) const
{
    return platform::truncateToInt (getDoubleOr (key, fallback));
}

std::uint16_t CoreNode::getUInt16 (std::string_view key, std::int32_t fallback) const
{
    return std::uint16_t (getIntOr (key, fallback));
}
} // namespace vorlan
