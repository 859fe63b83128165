// The reader of the text forms that are made of nested groups of named members.
#include "engine/documents/formats/level_reader.h"

#include "engine/documents/formats/key_shift.h"
#include "engine/documents/formats/reader_limits.h"
#include "engine/documents/keywords/constant_texts.h"
#include "engine/runtime/engine_error.h"
#include "engine/runtime/text/text_editing.h"
#include "platform/ascii.h"

#include <string>

namespace vorlan
{
namespace
{
constexpr char kListStart = '[', kListEnd = ']', kEscape = '\\';

bool startsWithLetter (std::string_view name)
{
    const auto trimmed = platform::trimAscii (name);
    const auto first = trimmed.empty() ? '\0' : platform::toUpperAscii (trimmed.front());
    return first >= 'A' && first <= 'Z';
}

enum class ListState
{
    none,
    firstItem,
    laterItem,
    closed
};

struct Member
{
    CoreNode* parent = nullptr;
    CoreNode* element = nullptr; // null when the member is read but not kept
    ListState list = ListState::none;

    bool isListOpen() const { return list == ListState::firstItem || list == ListState::laterItem; }

    CoreNode* elementForItem (TreeBudget& budget) const
    {
        if (element == nullptr || list == ListState::none || list == ListState::firstItem)
            return element;
        if (element->name().view().size() > kLongestListName)
            throw CoreAnsx();
        return &budget.addChild (*parent, element->name());
    }
};

// A member's value, or one item of its list.
struct Item
{
    std::string text;
    bool isCollecting = false, isQuoted = false, isGroup = false;

    void collect (char character)
    {
        if (isCollecting)
            text += character;
    }

    void meetQuote()
    {
        if (isQuoted)
            isQuoted = isCollecting = false;
        else if (isCollecting)
        {
            isQuoted = true;
            text.clear();
        }
    }
};

class LevelReader
{
public:
    LevelReader (std::string_view text, const LevelSyntax& syntaxToUse, std::string_view keyToUse)
        : rest (text), syntax (syntaxToUse), key (keyToUse)
    {
    }

    // Whether a group's end mark has stopped the reader.
    bool foundEnd() const { return ! rest.empty(); }

    // Stops in front of the group's end mark. Without a parent, all that is read is dropped.
    void readGroup (CoreNode* parent, int depth)
    {
        if (depth > kDeepestNesting)
            throw CoreAnsx();

        auto isEmpty = true;
        while (! rest.empty() && ! isAtGroupEnd())
        {
            const auto character = take();
            if (character == syntax.quote)
                readMember (parent, depth);
            else if (character == syntax.groupStart)
                readGroup (parent, depth + 1);
            else
                continue;
            isEmpty = false;
        }

        if (isEmpty && isAtGroupEnd() && parent != nullptr)
            budget.addChild (*parent, "");
    }

private:
    void readMember (CoreNode* parent, int depth)
    {
        Member member { .parent = parent };
        if (const auto name = readName(); parent != nullptr && startsWithLetter (name))
            member.element = &budget.addChild (*parent, name);

        while (readItem (member, depth) && member.isListOpen())
            member.list = ListState::laterItem;
    }

    std::string readName()
    {
        std::string name;
        while (! rest.empty())
        {
            const auto character = take();
            if (character == syntax.quote)
                break;
            if (character == kEscape)
                skip();
            else
                name += character;
        }
        unscramble (name, key);
        return name;
    }

    // False when the group or the text has ended with this item.
    bool readItem (Member& member, int depth)
    {
        Item item { .text = {}, .isCollecting = member.isListOpen() };
        const auto groupGoesOn = scanItem (member, item, depth);

        if (! item.isGroup && member.element != nullptr)
            budget.addChild (*member.elementForItem (budget), valueName (item.text));
        return groupGoesOn && ! rest.empty();
    }

    bool scanItem (Member& member, Item& item, int depth)
    {
        while (! rest.empty())
        {
            const auto seesBrackets = ! (item.isQuoted && syntax.quotesHideBrackets);
            if (seesBrackets && isAtGroupEnd())
            {
                if (syntax.groupEndJoinsValues)
                    item.collect (syntax.groupEnd);
                return false;
            }

            const auto character = take();
            if (character == syntax.quote)
                item.meetQuote();
            else if (character == syntax.valueStart && ! item.isQuoted)
                item.isCollecting = true;
            else if (character == syntax.valueEnd && ! item.isQuoted)
                break;
            else if (character == kListStart && seesBrackets)
                member.list = ListState::firstItem;
            else if (character == kListEnd && seesBrackets)
            {
                member.list = ListState::closed;
                break;
            }
            else if (character == syntax.groupStart && seesBrackets)
            {
                item.isGroup = true;
                readGroup (member.elementForItem (budget), depth + 1);
                skip();
            }
            else
                item.collect (character);
        }
        return true;
    }

    CoreString valueName (std::string& text) const
    {
        if (text.empty())
            return text;

        unscramble (text, key);
        return CoreString::concat (texts::blank,
                                   replaceAll (text, texts::escapedBackslash, texts::backslash));
    }

    bool isAtGroupEnd() const { return rest.starts_with (syntax.groupEnd); }
    void skip() { rest.remove_prefix (rest.empty() ? 0 : 1); }

    char take()
    {
        const auto character = rest.front();
        rest.remove_prefix (1);
        return character;
    }

    std::string_view rest;
    const LevelSyntax syntax;
    const std::string_view key;
    TreeBudget budget;
};
} // namespace

bool readLevels (std::string_view text, const LevelSyntax& syntax, std::string_view key, CoreNode& root)
{
    LevelReader reader (text, syntax, key);
    reader.readGroup (&root, 0);
    return reader.foundEnd();
}

bool isListHead (std::span<const CoreNode::Owned> siblings, std::size_t index)
{
    if (! siblings[index]->isValue() || index + 1 == siblings.size())
        return false;

    const auto& next = *siblings[index + 1];
    return ! next.isValue() && next.name() == siblings[index]->name().view();
}
} // namespace vorlan
