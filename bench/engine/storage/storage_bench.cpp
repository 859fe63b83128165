// Containers against the work that they cannot avoid: parsing the table, compressing and checksums.
#include "bench/support/goal.h"
#include "engine/documents/document_factory.h"
#include "engine/storage/container/encoding.h"
#include "engine/storage/file_system.h"
#include "tests/support/temporary_folder.h"

#include <snappy.h>

#include <cmath>
#include <malloc.h>
#include <random>

namespace
{
using namespace vorlan;

constexpr int kManyItems = 10000;

// Fresh pages can cost more than the work itself, and by default it is a matter of history whether malloc
// keeps freed ones. This way both sides of a comparison pay for every large block.
const int largeBlocksAreAlwaysFresh = mallopt (M_MMAP_THRESHOLD, 512 * 1024);

std::string nameOf (int item)
{
    return "Vectors/Program " + std::to_string (item / 100) + "/kernel " + std::to_string (item) + ".wav";
}

std::string imageOfManyItems()
{
    CoreFsys files (CoreRef<CorePool>::make());
    for (int item = 0; item < kManyItems; ++item)
        files.setItemData (nameOf (item), std::string (1000, 'x') + nameOf (item));

    ByteWriter writer;
    files.save (writer);
    return std::string (writer.bytes());
}

void parseTableAlone (benchmark::State& state)
{
    const auto image = imageOfManyItems();
    const auto table = image.substr (numberAt<std::uint64_t> (image, 8));
    for (auto _ : state)
        benchmark::DoNotOptimize (parseTocText (table)->root());
}

void openAndReadTen (benchmark::State& state)
{
    const test::TemporaryFolder folder;
    const auto path = folder.write ("many.v2v", imageOfManyItems());
    const auto pool = CoreRef<CorePool>::make();
    for (auto _ : state)
    {
        CoreFsys files (pool);
        files.loadFile (path);
        for (int item = 0; item < kManyItems; item += kManyItems / 10)
            if (! files.readItemText (nameOf (item)))
                state.SkipWithError ("an item is missing");
    }
}

// 100 MB in that many kernels of 32-bit floats: noise that decays, and silence for the last quarter.
std::vector<std::string> kernels (std::int64_t count)
{
    std::mt19937 random;
    std::uniform_real_distribution<float> noise (-1, 1);
    std::vector<float> samples (std::size_t (25'000'000 / count));

    std::vector<std::string> all;
    while (std::ssize (all) < count)
    {
        for (std::size_t i = 0; i < samples.size() * 3 / 4; ++i)
            samples[i] = noise (random) * std::exp (-10.0f * float (i) / float (samples.size()));
        all.emplace_back (reinterpret_cast<const char*> (samples.data()), samples.size() * sizeof (float));
    }
    return all;
}

// Like a container it ends up holding all that is compressed and all that is uncompressed again.
void compressAndCheckAlone (benchmark::State& state)
{
    const auto audio = kernels (state.range());
    for (auto _ : state)
    {
        std::vector<std::string> stored (audio.size()), plain (audio.size());
        for (std::size_t i = 0; i < audio.size(); ++i)
        {
            snappy::Compress (audio[i].data(), audio[i].size(), &stored[i]);
            benchmark::DoNotOptimize (checksumOf (stored[i]));
        }
        for (std::size_t i = 0; i < audio.size(); ++i)
        {
            benchmark::DoNotOptimize (checksumOf (stored[i]));
            snappy::Uncompress (stored[i].data(), stored[i].size(), &plain[i]);
        }
    }
}

// A container in memory is read in one of two ways: as the image of a single item, as chunks and datagrams
// are, or as an item of a parent, as a program in a setup is.
std::size_t bytesReadBack (const CoreRef<CorePool>& pool, std::string_view image, std::int64_t itemCount)
{
    CoreFsys copy (pool);
    if (itemCount == 1)
    {
        std::string_view data;
        CoreString name;
        copy.unpackContainerImage (image, data, name);
        return data.size();
    }

    const auto parent = CoreFsys::constructBare (pool);
    parent->setItemData ("kernels.v2v", image);
    copy.load ("kernels.v2v", texts::none, false, parent);

    std::size_t bytes = 0;
    for (int item = 0; item < itemCount; ++item)
        bytes += copy.itemBytes (copy.openItem (nameOf (item))).size();
    return bytes;
}

void saveAndLoadInMemory (benchmark::State& state)
{
    const auto audio = kernels (state.range());
    const auto pool = CoreRef<CorePool>::make();
    CoreFsys original (pool);
    for (int item = 0; item < std::ssize (audio); ++item)
        original.setItemData (nameOf (item), audio[std::size_t (item)]);

    for (auto _ : state)
    {
        ByteWriter writer;
        original.save (writer);
        if (bytesReadBack (pool, writer.bytes(), state.range()) != audio.size() * audio.front().size())
            state.SkipWithError ("an item is missing");
    }
}

BENCHMARK (parseTableAlone)->Unit (benchmark::kMillisecond);
BENCHMARK (openAndReadTen)->Unit (benchmark::kMillisecond);
BENCHMARK (compressAndCheckAlone)->Arg (1)->Arg (100)->Repetitions (5)->Unit (benchmark::kMillisecond);
BENCHMARK (saveAndLoadInMemory)->Arg (1)->Arg (100)->Repetitions (5)->Unit (benchmark::kMillisecond);

bench::Goal::Figure shareOfBareSpeed (std::string items)
{
    return [items] (const auto& run)
    { return run.seconds ("compressAndCheckAlone/" + items) / run.seconds ("saveAndLoadInMemory/" + items); };
}

const bench::Goal opening ("opening 10,000 items and reading ten, against parsing their table",
                           bench::Bound::atMost, 5, "times",
                           [] (const auto& run)
                           { return run.seconds ("openAndReadTen") / run.seconds ("parseTableAlone"); });
const bench::Goal oneItem ("saving and loading 100 MB in one item, against snappy and the checksum",
                           bench::Bound::atLeast, 0.5, "of their speed", shareOfBareSpeed ("1"));
const bench::Goal manyItems ("saving and loading 100 MB in 100 items, against snappy and the checksum",
                             bench::Bound::atLeast, 0.5, "of their speed", shareOfBareSpeed ("100"));
} // namespace
