// Containers for tests: made by the engine, or put together by hand as another tool might.
#pragma once

#include "engine/storage/file_system.h"
#include "tests/support/temporary_folder.h"

#include <gtest/gtest.h>

namespace test
{
inline constexpr vorlan::ContainerType kAllTypes[] = { vorlan::ContainerType::type1,
                                                       vorlan::ContainerType::type2,
                                                       vorlan::ContainerType::type3,
                                                       vorlan::ContainerType::type4 };

// Names and data, in stored order.
using Contents = std::vector<std::pair<std::string, std::string>>;
using Texts = std::vector<std::string>;

// Bytes that cannot be compressed.
std::string noise (std::size_t size, unsigned seed = 1);

std::string littleEndian (std::uint64_t number, int bytes);

std::string imageOf (const Contents& contents, vorlan::ContainerType type = vorlan::ContainerType::type1);

// Of type 1 and with good checksums, whatever the table says. The only record lies at 24.
std::string handMadeImage (std::string_view storedBytes, std::string_view tableText);

// A table with one item, "A", at 24.
std::string tableWith (std::string_view furtherKeys);

// Loads a container that is in memory, as the item of a parent.
bool loadImage (vorlan::CoreFsys& files, const vorlan::CoreRef<vorlan::CorePool>& pool,
                std::string_view image);

// What stands for an item that cannot be read.
inline const std::string kMissing = "(missing)";

std::string textOf (const vorlan::CoreFsys& files, std::string_view name);
Contents contentsOf (vorlan::CoreFsys& files);
Texts textsIn (const vorlan::CoreNodeList<vorlan::CoreString>& list);

struct ContainerFixture : testing::Test
{
    // The returned path is that of a file with these bytes.
    std::string store (std::string_view image) const;

    vorlan::ItemId put (std::string_view name, std::string_view data);

    // Reads that many bytes, or what there is, from the item's position.
    std::string take (vorlan::ItemId id, int count);

    Contents contentsOfFile (std::string_view path) const;

    TemporaryFolder folder;
    vorlan::CoreRef<vorlan::CorePool> pool = vorlan::CoreRef<vorlan::CorePool>::make();
    vorlan::CoreFsys files { pool, folder.path() };
};
} // namespace test
