// Ring documents and announcements.
#include "engine/remote/ring/ring_node.h"

#include "engine/documents/keywords/constant_texts.h"
#include "engine/documents/keywords/keywords.h"
#include "engine/storage/container_tools.h"
#include "engine/storage/file_system.h"
#include "platform/ascii.h"

namespace vorlan
{
namespace
{
// In the order in which they are written.
template <typename Node, typename Visitor>
void forEachKey (Node& node, Visitor&& visit)
{
    visit (keyword::v4DiscoveryServerName, node.name);
    visit (keyword::v4DiscoveryServerNameSuffix, node.suffix);
    visit (keyword::v4ServerAddress, node.address);
    visit (keyword::v4ServerPort, node.port);
    visit (keyword::payload, node.payload);
    visit (keyword::alive, node.alive);
}

struct KeyWriter
{
    void operator() (std::string_view key, const CoreString& text) { element.addChild (key).addChild (text); }
    void operator() (std::string_view key, std::int32_t number)
    {
        element.addChild (key).addChild (CoreNode::fromInt (number));
    }

    CoreNode& element;
};

struct KeyReader
{
    void operator() (std::string_view key, CoreString& text) { text = element.getTextOr (key, text); }
    void operator() (std::string_view key, std::int32_t& number) { number = element.getIntOr (key, number); }

    const CoreNode& element;
};

RingNode readNode (const CoreNode& element)
{
    RingNode node;
    forEachKey (node, KeyReader { element });
    return node;
}

std::string_view partOfKey (std::string_view text)
{
    text = platform::trimAscii (text);
    return text == texts::none ? std::string_view() : text;
}
} // namespace

std::string RingNode::key() const
{
    return std::string (partOfKey (name)).append (partOfKey (suffix));
}

CoreString writeRingDocument (std::span<const RingNode> nodes)
{
    CoreXml_ document;
    document.setRoot (nullptr);
    for (const auto& node : nodes)
        forEachKey (node, KeyWriter { document.root()->addChild (keyword::node) });
    return document.toText (false, false);
}

std::vector<RingNode> readRingDocument (std::string_view text)
{
    std::vector<RingNode> nodes;
    if (const auto root = readTreeOrNull (text))
        for (const auto& child : root->children())
            if (! child->isValue() && child->isCalled (keyword::node))
                nodes.push_back (readNode (*child));
    return nodes;
}

std::optional<std::string> encodeAnnouncement (const RingNode& node)
{
    CoreXml_ document;
    document.setRoot (nullptr);
    forEachKey (node, KeyWriter { *document.root() });
    const auto item = std::string (document.toText (false, false)) + '\0';

    ByteWriter image;
    if (! packContainerImage (CoreRef<CorePool>::make(), item, image, texts::root)
        || image.size() > kLargestAnnouncement)
        return std::nullopt;
    return std::string (image.bytes());
}

std::optional<RingNode> decodeAnnouncement (std::string_view datagram)
{
    CoreFsys container (CoreRef<CorePool>::make());
    std::string_view item;
    CoreString itemName;
    if (container.unpackContainerImage (datagram, item, itemName) <= 0 || item.back() != '\0')
        return std::nullopt;

    const auto root = readTreeOrNull (item);
    return root != nullptr ? std::optional (readNode (*root)) : std::nullopt;
}
} // namespace vorlan
