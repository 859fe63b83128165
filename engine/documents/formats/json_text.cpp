// The JSON text form: its marks and its writer. The reader is in level_reader.cpp.
#include "engine/documents/formats/json_text.h"

#include "engine/documents/formats/level_reader.h"
#include "engine/documents/keywords/constant_texts.h"
#include "engine/runtime/text/text_editing.h"
#include "platform/ascii.h"

#include <algorithm>
#include <string>

namespace vorlan
{
namespace
{
constexpr LevelSyntax kJsonSyntax { .quote = '"',
                                    .groupStart = '{',
                                    .groupEnd = '}',
                                    .valueStart = ':',
                                    .valueEnd = ',',
                                    .quotesHideBrackets = true,
                                    .groupEndJoinsValues = false };

struct Member
{
    std::string_view name; // trimmed
    const CoreNode* node;

    bool isValue() const { return node->isValue(); }
};

std::vector<Member> sortedMembers (const CoreNode& node)
{
    std::vector<Member> members;
    const auto children = node.children();
    for (std::size_t i = 0; i < children.size(); ++i)
        if (! isListHead (children, i))
            members.push_back ({ platform::trimAscii (children[i]->name()), children[i].get() });

    // An element that was read empty and filled later still begins with an empty value. If that were written,
    // the element would become a string and lose its members.
    if (! std::ranges::all_of (members, &Member::isValue))
        std::erase_if (members,
                       [] (const Member& member) { return member.isValue() && member.name.empty(); });

    std::ranges::stable_sort (members, {}, &Member::name);
    return members;
}

class JsonWriter
{
public:
    explicit JsonWriter (bool isFormatted) : formatted (isFormatted) {}

    void writeDocument (const CoreNode& root)
    {
        text += '{';
        writeMembers (sortedMembers (root), 0);
        text += '}';
    }

    std::string text;

private:
    void writeMembers (std::span<const Member> members, std::size_t depth)
    {
        for (std::size_t i = 0; i < members.size(); ++i)
        {
            if (members[i].isValue())
                writeString (members[i].name);
            else
                writeMember (members, i, depth);
        }
    }

    void writeMember (std::span<const Member> members, std::size_t index, std::size_t depth)
    {
        const auto& member = members[index];
        const auto isLast = index + 1 == members.size();
        const auto continuesArray = index > 0 && members[index - 1].name == member.name;
        const auto arrayGoesOn = ! isLast && members[index + 1].name == member.name;

        if (index == 0)
            breakLine();
        indent (depth);

        if (! continuesArray)
            text.append ("\"").append (member.name).append (texts::jsonKeyEnd);
        if (! continuesArray && arrayGoesOn)
        {
            text += '[';
            startLine (depth);
        }

        writeContent (*member.node, depth, formatted && (continuesArray || arrayGoesOn) ? texts::blank : "");

        if (continuesArray && ! arrayGoesOn)
        {
            startLine (depth);
            text += ']';
        }
        if (! isLast)
            text += ',';
        breakLine();
    }

    void writeContent (const CoreNode& element, std::size_t depth, std::string_view arrayIndent)
    {
        const auto members = sortedMembers (element);
        const auto isObject = std::ranges::none_of (members, &Member::isValue);

        text += arrayIndent;
        if (isObject)
            text += '{';
        writeMembers (members, depth + 1);
        if (isObject)
        {
            indent (depth);
            text.append (arrayIndent).append ("}");
        }
    }

    // The reader doesn't know escaped quotes: a quote inside a value would end the value, and members behind
    // it could be lost.
    void writeString (std::string_view value)
    {
        const auto escaped =
            replaceAll (replaceChar (value, '"', '\''), texts::backslash, texts::escapedBackslash);
        text.append ("\"").append (escaped.view()).append ("\"");
    }

    void startLine (std::size_t depth)
    {
        breakLine();
        indent (depth);
    }

    void indent (std::size_t depth) { text.append (formatted ? 2 * depth + 1 : 0, ' '); }
    void breakLine() { text += formatted ? "\r\n" : ""; }

    const bool formatted;
};
} // namespace

bool readJsonObject (std::string_view text, CoreNode& root)
{
    return readLevels (text, kJsonSyntax, texts::none, root);
}

CoreString writeJsonText (const CoreNode* node, bool formatted)
{
    if (node == nullptr)
        return texts::none;

    JsonWriter writer (formatted);
    orOutOfMemory ([&] { writer.writeDocument (*node); });
    return writer.text;
}
} // namespace vorlan
