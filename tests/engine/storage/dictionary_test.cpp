// The dictionary in its three kinds.
#include "engine/storage/dictionary.h"

#include <gtest/gtest.h>

namespace vorlan
{
namespace
{
// Writes a level of the dictionary as one string, each leaf as its key and index and each category
// as its key with its children in brackets, so that order and nesting are compared at once. The
// tests fix the order of equal keys and which of them is found or removed.
std::string listing (const EntryMap& level)
{
    std::string text;
    level.forEach (
        [&] (const CoreString& key, const DictionaryEntry& entry)
        {
            text.append (key.view());
            if (entry.leaf)
                text.append (std::to_string (entry.index));
            else
                text.append ("(").append (listing (entry.children)).append (")");
        });
    return text;
}
} // namespace

TEST (Dictionary, walksInByteOrderWithEqualKeysAsTheyCame)
{
    EntryMap top;
    auto& category = top.insertEntry ("B");
    std::int32_t index = 0;
    for (const auto* key : { "\xC3", "a", "B", "a", "A", "" })
        top.insertEntry (key, "", true, index++);
    // The reference was taken before six more insertions, so entries must stay where they are as
    // the level grows.
    category.children.insertEntry ("x", "", true, 9);

    // Bytes compare as unsigned, which puts 0xC3 last. The literal is split because the 0 would
    // otherwise join the hex escape.
    EXPECT_EQ (listing (top), "5A4B(x9)B2a1a3\xC3"
                              "0");
    EXPECT_EQ (top.count(), 7);
}

TEST (Dictionary, findsAndRemovesTheLastOfEqualKeys)
{
    NamedTexts files;
    EXPECT_EQ (files.findNode ("B"), nullptr);
    files.insertEntry ("B", "first");
    files.insertEntry ("B", "second");
    for (const auto* absent : { "A", "b", "BB" })
    {
        EXPECT_EQ (files.findNode (absent), nullptr) << absent;
        EXPECT_FALSE (files.remove (absent)) << absent;
    }

    EXPECT_EQ (*files.findNode ("B"), "second");
    EXPECT_TRUE (files.remove ("B"));
    EXPECT_EQ (*files.findNode ("B"), "first");

    files.clear();
    EXPECT_EQ (files.count(), 0);
}

TEST (Dictionary, aSetHoldsEachTextOnce)
{
    StringSet set;
    for (const auto* text : { "b", "c", "a", "b", "c" })
        set.insertString (text);
    // One removal is enough, although c was inserted twice.
    EXPECT_TRUE (set.removeString ("c"));

    std::string all;
    set.forEach ([&] (const CoreString& text, auto) { all += text.view(); });
    EXPECT_EQ (all, "ab");
}
} // namespace vorlan
