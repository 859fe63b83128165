// The XML-like text form.
#include "engine/documents/formats/xml_text.h"

#include "engine/documents/formats/level_reader.h"
#include "engine/documents/formats/reader_limits.h"
#include "engine/documents/formats/tag_reader.h"
#include "engine/documents/keywords/constant_texts.h"
#include "platform/ascii.h"

#include <algorithm>

namespace vorlan
{
namespace
{
constexpr TagSyntax kXmlSyntax { .tagStart = '<',
                                 .tagEnd = '>',
                                 .closing = '/',
                                 .firstSkip = '?',
                                 .secondSkip = '!',
                                 .valuePrefix = texts::blank };

std::string withoutTagStarts (std::string_view text)
{
    std::string result (text);
    std::ranges::replace (result, kXmlSyntax.tagStart, '(');
    return result;
}

std::string readableName (std::string_view name)
{
    auto result = withoutTagStarts (name);
    std::ranges::replace (result, kXmlSyntax.tagEnd, ')');

    const auto first = result.empty() ? '\0' : result.front();
    if (first == kXmlSyntax.closing || first == kXmlSyntax.firstSkip || first == kXmlSyntax.secondSkip)
        result.front() = '(';
    return result;
}

class XmlWriter
{
public:
    XmlWriter (bool isFormatted, bool isSpaced) : formatted (isFormatted), spaced (isSpaced) {}

    // Returns whether a child was a value.
    bool writeChildren (const CoreNode& node, std::size_t depth)
    {
        const auto children = node.children();
        auto isFirst = true, wroteValue = false;

        for (std::size_t i = 0; i < children.size(); ++i)
        {
            if (isListHead (children, i))
                continue;

            if (const auto& child = *children[i]; child.isValue())
            {
                writeValue (platform::trimAscii (child.name()));
                wroteValue = true;
            }
            else
            {
                if (isFirst)
                    breakLine();
                writeElement (child, depth);
            }
            isFirst = false;
        }
        return wroteValue;
    }

    void writeElement (const CoreNode& element, std::size_t depth)
    {
        if (depth == kDeepestNesting)
            return;

        indent (depth);
        writeTag (texts::tagOpen, element);
        if (spaced && depth == 0)
            breakLine();

        if (! writeChildren (element, depth + 1))
            indent (depth);
        writeTag (texts::closingTagOpen, element);
        breakLine();
    }

    std::string text;

private:
    void writeValue (std::string_view value)
    {
        if (! value.empty())
            text.append (texts::blank).append (withoutTagStarts (value)).append (texts::blank);
    }

    void writeTag (std::string_view start, const CoreNode& element)
    {
        text.append (start).append (readableName (element.name())).append (texts::tagClose);
    }

    void indent (std::size_t depth) { text.append (formatted ? 2 * depth : 0, ' '); }
    void breakLine() { text += formatted ? "\r\n" : ""; }

    const bool formatted, spaced;
};
} // namespace

bool readXmlText (std::string_view text, CoreNode& root)
{
    return readTags (text, kXmlSyntax, texts::none, root);
}

CoreString writeXmlText (const CoreNode* node, bool formatted, bool spaced)
{
    if (node == nullptr)
        return texts::none;

    XmlWriter writer (formatted, spaced);
    orOutOfMemory ([&] { writer.writeChildren (*node, 0); });
    return writer.text;
}

CoreString writeXmlElement (const CoreNode& element)
{
    XmlWriter writer (false, false);
    orOutOfMemory ([&] { writer.writeElement (element, 0); });
    return writer.text;
}

std::string stripXmlComments (std::string_view text)
{
    return withoutComments (text, texts::commentOpen, texts::commentClose);
}
} // namespace vorlan
