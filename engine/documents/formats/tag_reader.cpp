// The reader of the text forms that are made of opening and closing tags.
#include "engine/documents/formats/tag_reader.h"

#include "engine/documents/formats/key_shift.h"
#include "engine/documents/formats/reader_limits.h"
#include "engine/runtime/engine_error.h"

#include <vector>

namespace vorlan
{
namespace
{
class TagReader
{
public:
    TagReader (std::string_view text, const TagSyntax& syntaxToUse, std::string_view keyToUse, CoreNode& root)
        : rest (text), syntax (syntaxToUse), key (keyToUse), openElements { &root }
    {
    }

    // Goes from one start mark to the next. Where a tag holds several, the last decides its kind.
    bool read()
    {
        takeUpToTagStart();
        while (takeIf (syntax.tagStart))
        {
            const auto kind = readKind();
            const auto stretch = takeUpToTagStart();
            const auto tagEnd = stretch.find (syntax.tagEnd);
            if (tagEnd == stretch.npos)
            {
                name.append (stretch).push_back (syntax.tagStart);
                continue;
            }

            if (kind == TagKind::opening)
                openElement (stretch.substr (0, tagEnd), stretch.substr (tagEnd + 1));
            else if (kind == TagKind::closing)
                closeElement();
            name.clear();
        }
        return openElements.size() == 1;
    }

private:
    enum class TagKind
    {
        opening,
        closing,
        skipped
    };

    TagKind readKind()
    {
        if (takeIf (syntax.closing))
            return TagKind::closing;
        const auto isSkipped = rest.starts_with (syntax.firstSkip) || rest.starts_with (syntax.secondSkip);
        return isSkipped ? TagKind::skipped : TagKind::opening;
    }

    void openElement (std::string_view endOfName, std::string_view textBehind)
    {
        if (std::ssize (openElements) > kDeepestNesting)
            throw CoreAnsx();

        unscramble (name.append (endOfName), key);
        openElements.push_back (&budget.addChild (*openElements.back(), name));
        textBehindOpeningTag = textBehind;
    }

    // Names aren't compared: a closing tag closes whatever is open.
    void closeElement()
    {
        if (openElements.size() == 1)
            throw CoreAnsx();

        if (auto& element = *openElements.back(); element.isValue())
            budget.addChild (element, valueName());
        openElements.pop_back();
    }

    std::string_view valueName()
    {
        if (textBehindOpeningTag.empty())
            return {};

        value.resize (syntax.valuePrefix.size());
        value += textBehindOpeningTag;
        unscramble (std::span (value).subspan (syntax.valuePrefix.size()), key);
        return value;
    }

    bool takeIf (char mark)
    {
        const auto isThere = rest.starts_with (mark);
        if (isThere)
            rest.remove_prefix (1);
        return isThere;
    }

    std::string_view takeUpToTagStart()
    {
        const auto taken = rest.substr (0, rest.find (syntax.tagStart));
        rest.remove_prefix (taken.size());
        return taken;
    }

    std::string_view rest;
    const TagSyntax syntax;
    const std::string_view key;
    std::vector<CoreNode*> openElements; // the root first
    std::string_view textBehindOpeningTag;
    std::string name, value { syntax.valuePrefix }; // reused from tag to tag
    TreeBudget budget;
};
} // namespace

bool readTags (std::string_view text, const TagSyntax& syntax, std::string_view key, CoreNode& root)
{
    return TagReader (text, syntax, key, root).read();
}

std::string withoutComments (std::string_view text, std::string_view start, std::string_view end)
{
    std::string result;
    result.reserve (text.size());

    for (std::size_t position = 0; position < text.size();)
    {
        result += text[position++];
        if (result.back() != start.back() || ! result.ends_with (start))
            continue;

        const auto endPosition = text.find (end, position);
        if (endPosition == text.npos)
            return result.append (text.substr (position));

        result.resize (result.size() - start.size());
        position = endPosition + end.size();
    }
    return result;
}
} // namespace vorlan
