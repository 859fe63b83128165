// Reads the two stored forms of a state, whoever wrote them.
#include "plugin/processor/parameters/stored_trees.h"

#include <algorithm>
#include <optional>

namespace orvanthelium
{
namespace
{
// A state of ours is two levels deep, has 95 tags as XML and takes under 5 KB in either form.
constexpr int kMaximumDepth = 16;
constexpr int kMaximumTags = 512;
constexpr int kMaximumBytes = 256 * 1024;

bool isUtf8 (std::string_view text)
{
    return juce::CharPointer_UTF8::isValidString (text.data(), int (text.size()));
}

// Walks the stream form without building anything. Every step uses up bytes, so a wild count ends at
// the input's end.
class StreamCheck
{
public:
    explicit StreamCheck (std::string_view bytes) : rest (bytes) {}

    bool isOneTree() { return tree (0) && rest.empty(); }

private:
    // The first byte of a value is its type, in JUCE's numbering.
    enum Marker
    {
        int32 = 1,
        boolTrue,
        boolFalse,
        float64,
        text,
        int64,
        array
    };

    bool tree (int depth)
    {
        return depth < kMaximumDepth && name() && counted ([&] { return name() && value (depth); })
               && counted ([&] { return tree (depth + 1); });
    }

    bool name()
    {
        const auto length = rest.find ('\0');
        if (length == 0 || length == rest.npos)
            return false;
        return isUtf8 (*take (length + 1));
    }

    bool value (int depth)
    {
        const auto size = count();
        const auto bytes = size ? take (*size) : std::nullopt;
        if (! bytes || bytes->empty())
            return bytes.has_value();

        const auto payload = bytes->substr (1);
        switch (bytes->front())
        {
            case int32:
                return payload.size() == 4;
            case boolTrue:
            case boolFalse:
                return payload.empty();
            case float64:
            case int64:
                return payload.size() == 8;
            case text:
                return isUtf8 (payload);
            case array:
                return StreamCheck (payload).isOneArray (depth + 1);
            default:
                return true;
        }
    }

    bool isOneArray (int depth)
    {
        return depth < kMaximumDepth && counted ([&] { return value (depth); }) && rest.empty();
    }

    template <typename Item>
    bool counted (Item&& item)
    {
        auto left = count();
        while (left && *left > 0 && item())
            --*left;
        return left == 0u;
    }

    // JUCE's compressed integer: a byte that says how many follow, with the sign in its top bit, and then the
    // number in little-endian order.
    std::optional<std::size_t> count()
    {
        const auto length = take (1);
        if (! length || std::uint8_t (length->front()) > 4)
            return std::nullopt;

        const auto digits = take (std::uint8_t (length->front()));
        if (! digits)
            return std::nullopt;

        char padded[4] {};
        digits->copy (padded, sizeof (padded));
        return juce::ByteOrder::littleEndianInt (padded);
    }

    std::optional<std::string_view> take (std::size_t size)
    {
        if (size > rest.size())
            return std::nullopt;

        const auto taken = rest.substr (0, size);
        rest.remove_prefix (size);
        return taken;
    }

    std::string_view rest;
};

// The parser recurses once per open tag, expands entities without end, accepts a text that is cut within
// its first tag, and never gets past text that follows a processing instruction inside an element.
bool isSafeToParse (const juce::String& xml)
{
    return std::ranges::count (xml.toStdString(), '<') <= kMaximumTags
           && ! xml.containsIgnoreCase ("<!ENTITY") && xml.lastIndexOf ("<?") <= 0
           && xml.trimEnd().endsWithChar ('>');
}

// An attribute named "base64:..." states a size, which the conversion to a tree would allocate unseen.
bool isPlainTree (const juce::XmlElement& element, int depth)
{
    for (int i = 0; i < element.getNumAttributes(); ++i)
        if (element.getAttributeName (i).startsWith ("base64:"))
            return false;

    for (const auto* child : element.getChildIterator())
        if (! isPlainTree (*child, depth + 1))
            return false;

    return depth < kMaximumDepth;
}
} // namespace

juce::ValueTree readStreamedTree (std::string_view bytes)
{
    if (bytes.size() > kMaximumBytes || ! StreamCheck (bytes).isOneTree())
        return {};
    return juce::ValueTree::readFromData (bytes.data(), bytes.size());
}

juce::ValueTree readXmlTree (const juce::File& file)
{
    if (file.getSize() > kMaximumBytes)
        return {};

    const auto xml = file.loadFileAsString();
    const auto root = isSafeToParse (xml) ? juce::parseXML (xml) : nullptr;
    if (root == nullptr || ! isPlainTree (*root, 0))
        return {};
    return juce::ValueTree::fromXml (*root);
}
} // namespace orvanthelium
