// Counted handles, arrays and lists.
#include "engine/runtime/containers/counted_handle.h"
#include "engine/runtime/containers/named_list.h"
#include "engine/runtime/containers/plain_array.h"
#include "engine/runtime/containers/pointer_list.h"
#include "engine/runtime/engine_error.h"
#include "tests/engine/runtime/threads/on_threads.h"
#include "tests/support/allocation_watch.h"

#include <gtest/gtest.h>

#include <span>

namespace vorlan
{
namespace
{
struct Mortal
{
    ~Mortal() { ++*deaths; }

    CoreString name;
    std::atomic<int>* deaths = nullptr;
};

template <typename Item>
std::string namesOf (const CoreNodeList<Item>& list)
{
    std::string names;
    for (int i = 0; i < list.size(); ++i)
        names += list.nameAt (i);
    return names;
}
} // namespace

TEST (CoreRef, theLastHandleDestroysTheObjectOnWhicheverThread)
{
    std::atomic<int> deaths = 0;
    auto handle = CoreRef<Mortal>::wrap (std::make_unique<Mortal>());
    handle->deaths = &deaths;

    test::onThreads (4,
                     [&] (int)
                     {
                         for (int i = 0; i < 5000; ++i)
                         {
                             auto copy = handle;
                             copy = handle;
                         }
                     });
    auto last = handle;
    handle.reset();
    EXPECT_FALSE (handle.isSet());
    EXPECT_EQ (deaths, 0);

    test::onThreads (1, [&] (int) { last.reset(); });
    EXPECT_EQ (deaths, 1);
}

TEST (CoreRef, convertsToABaseAndStillDestroysTheWholeObject)
{
    struct Base
    {
        int value = 7;
    };
    struct Derived : Mortal, Base
    {
    };

    std::atomic<int> deaths = 0;
    auto derived = CoreRef<Derived>::make();
    derived->deaths = &deaths;

    CoreRef<const Base> base = std::move (derived);
    EXPECT_FALSE (derived.isSet());

    const auto& same = base;
    base = same;
    EXPECT_EQ (base->value, 7);
    EXPECT_EQ (deaths, 0);

    base = CoreRef<const Base>::make();
    EXPECT_EQ (deaths, 1);
}

TEST (CoreRef, anEmptyHandleAllocatesNothing)
{
    CoreRef<Mortal> copy;
    EXPECT_EQ (test::allocationsDuring ([&] { (copy = CoreRef<Mortal>()).reset(); }), 0);
    EXPECT_EQ (copy.get(), nullptr);
}

TEST (CoreArray, growKeepsTheContentAndResizeDropsIt)
{
    CoreArray<std::uint8_t> array;
    array.grow (3);
    array.at (2) = 7;
    array.grow (1000);
    array.grow (2);
    EXPECT_EQ (std::span<const std::uint8_t> (array).size(), 1000u);
    EXPECT_EQ (array.at (2), 7);

    array.resizeZeroed (3);
    EXPECT_EQ (std::vector (array.begin(), array.end()), std::vector<std::uint8_t> (3, 0));

    EXPECT_THROW (array.allocate (std::size_t (-1)), CoreAnsx);
    EXPECT_TRUE (array.isEmpty());
}

TEST (CoreArray, holdsElementsThatCannotMove)
{
    CoreArray<CoreNodeList<CoreString>> lists (1);
    lists[0].insert ("old");
    lists.resize (2);
    EXPECT_EQ (lists[0].size(), 0);
}

TEST (PointerList, appendsAtANegativeIndexAndIgnoresRemovalsOutOfRange)
{
    const char* letters = "abcd";
    PointerList<const char> list;
    list.insertAt (-1, letters + 1);
    list.insertAt (0, letters);
    list.insertAt (2, letters + 2);
    list.insertAt (-1, letters + 3);
    for (const int index : { -1, 4, 1 })
        list.removeAt (index);
    EXPECT_EQ (std::vector (list.begin(), list.end()), (std::vector { letters, letters + 2, letters + 3 }));

    list.setCount (100);
    list.clear();
    EXPECT_EQ (test::allocationsDuring ([&] { list.setCount (100); }), 0);
}

TEST (CoreNodeList, sortsNamesAsUnsignedBytes)
{
    CoreNodeList<CoreString> list;
    EXPECT_EQ (list.upperBound ("a"), -1);
    EXPECT_EQ (list.findByName ("a"), nullptr);

    for (const char* name : { "f", "\xE9", "d", "b", "d" })
        list.insertSortedString (name);
    EXPECT_EQ (namesOf (list), "bddf\xE9");

    for (auto [name, position] : { std::pair { "a", 0 }, { "d", 3 }, { "e", 3 }, { "g", 4 }, { "\xFF", 5 } })
        EXPECT_EQ (list.upperBound (name), position) << name;

    for (const int index : { -1, 5 })
    {
        EXPECT_EQ (list.at (index), nullptr);
        EXPECT_EQ (list.nameAt (index).view(), "0");
    }
}

TEST (CoreNodeList, findsAndRemovesTheLastOfEqualNames)
{
    CoreNodeList<NamedText> list;
    for (auto [name, text] : { std::pair { "d", "first" }, { "f", "" }, { "d", "second" }, { "b", "" } })
        list.insert (name).text = text;

    for (const char* text : { "second", "first" })
    {
        EXPECT_EQ (list.findByName ("d")->text.view(), text);
        EXPECT_TRUE (list.removeByName ("d"));
    }
    for (const char* name : { "a", "d" })
    {
        EXPECT_EQ (list.findByName (name), nullptr);
        EXPECT_FALSE (list.removeByName (name));
    }
    EXPECT_EQ (namesOf (list), "bf");
}

TEST (CoreNodeList, insertUniqueKeepsOneOfEachNameAndNoZero)
{
    CoreNodeList<CoreString> list;
    for (const char* name : { "b", "0", "a", "b" })
        list.insertUnique (name);
    EXPECT_EQ (namesOf (list), "ab");

    list.append ("Z");
    list.appendNew() = "A";
    list.removeAt (0);
    EXPECT_EQ (namesOf (list), "bZA");
}

TEST (CoreNodeList, ownsItsItemsAndKeepsItsRoom)
{
    std::atomic<int> deaths = 0;
    {
        CoreNodeList<Mortal> list;
        const auto fill = [&]
        {
            for (int i = 0; i < 20; ++i)
                list.insert ("x").deaths = &deaths;
        };
        fill();
        list.clear();
        EXPECT_EQ (deaths, 20);
        EXPECT_EQ (test::allocationsDuring (fill), 20); // the items themselves
    }
    EXPECT_EQ (deaths, 40);
}

TEST (CoreNodeList, staysSortedWhileThreadsChangeIt)
{
    CoreNodeList<CoreString> list;
    test::onThreads (4,
                     [&] (int thread)
                     {
                         for (int i = 0; i < 400; ++i)
                         {
                             const auto name = CoreString::constructFromInt (i * 4 + thread);
                             list.insert (name);
                             list.insertUnique ("shared");
                             if (i % 2 == 0)
                             {
                                 EXPECT_TRUE (list.removeByName (name));
                             }
                         }
                     });

    std::vector<std::string_view> names;
    list.forEach ([&] (CoreString& name) { names.push_back (name); });
    EXPECT_EQ (names.size(), 801u);
    EXPECT_TRUE (std::ranges::is_sorted (names));
}
} // namespace vorlan
