// Trees in one line, with their raw values in view.
#include "tests/engine/documents/tree_notation.h"

namespace test
{
using vorlan::CoreNode;

std::string shown (const CoreNode* node)
{
    if (node == nullptr)
        return "no tree";

    std::string text;
    for (const auto& child : node->children())
    {
        const std::string name (child->name().view());
        text += text.empty() ? "" : " ";
        text += child->isValue() ? "'" + name + "'" : name + "{" + shown (child.get()) + "}";
    }
    return text;
}

CoreNode::Owned tree (std::string_view notation)
{
    auto root = CoreNode::fromText ("ROOT");
    std::vector<CoreNode*> open { root.get() };

    for (std::size_t at = 0; at < notation.size(); ++at)
    {
        const auto start = at;
        if (notation[at] == '}')
            open.pop_back();
        else if (notation[at] == '\'')
        {
            at = notation.find ('\'', start + 1);
            open.back()->addChild (notation.substr (start + 1, at - start - 1));
        }
        else if (notation[at] != ' ')
        {
            at = notation.find ('{', start);
            open.push_back (&open.back()->addChild (notation.substr (start, at - start)));
        }
    }
    return root;
}

std::string repeated (std::string_view piece, int times)
{
    std::string text;
    while (times-- > 0)
        text += piece;
    return text;
}
} // namespace test
