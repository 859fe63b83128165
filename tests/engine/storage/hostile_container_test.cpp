// Damaged and hostile containers, as files and as images.
#include "engine/storage/container/encoding.h"
#include "tests/engine/documents/dialect_spelling.h"
#include "tests/engine/storage/container_fixture.h"
#include "tests/support/mutation_fuzzer.h"

namespace vorlan
{
namespace
{
using namespace test;

// Feeds damaged containers to the reader, as files and as images, and demands that it neither
// leaks nor asks for memory out of proportion. Inputs grow from the seeds and tokens given here.
// Each is tried as it comes and again with its checksums repaired, and whatever opens is read,
// saved and loaded again. Memory is measured on the one pool that all readers of a test share.
FuzzPlan planOf (int rounds)
{
    const Contents contents { { "Programs/a.xml",
                                "<P><N>aaaaaaaaaaaaaaaaaaaaaaaa</N><N>bbbbbbbbbbbbbbbbbb</N></P>" },
                              { "b.wav", noise (20) },
                              { "inner.v2p", imageOf ({ { "c", std::string (90, 'c') } }) } };
    // The hand-made table breaks off after its DIM, with no end tags at all.
    FuzzPlan plan { .seeds = { imageOf ({ contents[0] }),
                               handMadeImage (
                                   "data",
                                   "$020@" + inDialect (2, "<TOC><ITEM><ENTRY>A<<><ADDRESS>24<<><DIM>4")) },
                    .tokens = { "<ITEM>", "</ITEM>", "<CRYPTED>1</CRYPTED>", "<COMPDIM>3</COMPDIM>",
                                "<DIM>0</DIM>", "<ADDRESS>0</ADDRESS>", "<ENTRY>0</ENTRY>", "2147483647",
                                "18446744073709551615", "-", "9", "../", "$03@" },
                    .rounds = rounds };
    for (const auto type : kAllTypes)
        plan.seeds.push_back (imageOf (contents, type));
    return plan;
}

// Keeps the length of the image as long as the whole field lies inside it. An offset past the end
// makes std::string throw.
void overwrite (std::string& image, std::size_t offset, std::uint64_t number, int bytes = 4)
{
    image.replace (offset, std::size_t (bytes), littleEndian (number, bytes));
}

// Makes the header agree with whatever has become of the table.
void repairHeader (std::string& image)
{
    const ContainerHeader header { .type = containerTypeOf (image).value_or (ContainerType::type1) };
    if (image.size() < header.size())
        return;

    // Inserted or removed bytes move the table, and in type1 it can be found again by its text.
    // The last match is taken because a record may hold a container with a table of its own.
    if (const auto start = image.rfind ("<TOC>"); header.type == ContainerType::type1 && start != image.npos)
        overwrite (image, 8, start, 8);

    // A damaged start can lie far past the end, where substr would throw. Capped to the image
    // size, it gives an empty table.
    const auto table =
        image.substr (std::min<std::uint64_t> (numberAt<std::uint64_t> (image, 8), image.size()));
    overwrite (image, 16, table.size());
    overwrite (image, 20, checksumOf (table));
    if (header.hasTotals())
    {
        overwrite (image, 28, image.size(), 8);
        // Must come last, since it covers the fields written above.
        overwrite (image, 40, checksumOf (image.substr (0, 40)));
    }
}

struct HostileContainer : ContainerFixture
{
    // Checksums stop nearly all damage at the door, so each input is tried again with them put right.
    void fuzzWith (int rounds, const std::function<bool (CoreFsys&, const std::string&)>& open)
    {
        int tried = 0, opened = 0;
        fuzz (planOf (rounds),
              [&] (const std::string& input)
              {
                  for (const auto& image : { input, repaired (input) })
                  {
                      CoreFsys target (pool);
                      ++tried;
                      if (open (target, image))
                      {
                          ++opened;
                          useAsTheEngineDoes (target);
                      }
                      largestImage = std::max (largestImage, image.size());
                  }
                  // Each target is gone by now, so anything still allocated has leaked.
                  EXPECT_EQ (pool->allocated(), 0);
                  // Both sides are the highest values so far, so a small input after a large one
                  // is judged by the large one.
                  EXPECT_LE (std::size_t (pool->peakRequest()), 32 * (largestImage + 1000));
              });

        RecordProperty ("tried", tried);
        RecordProperty ("opened", opened);
        // With 2000 tries more than 80 must open, or the run would have tested little beyond the
        // checksums.
        EXPECT_GT (opened, tried / 25) << "too few inputs get past the checks";
    }

    std::string repaired (std::string image) const
    {
        repairHeader (image);
        // The header has to be repaired first, or the container would not open. Each overwrite
        // swaps four bytes for four, so the borrowed image keeps its size during the loop.
        if (const auto opened = openContainer (pool, SharedBytes::borrow (image)))
            for (const auto& [name, layout] : opened->table)
                overwrite (image, layout.address,
                           checksumOf (image.substr (layout.address + 4, layout.storedSize)));
        return image;
    }

    // A copy must hold what the original holds, be that sound or damaged.
    void useAsTheEngineDoes (CoreFsys& target) const
    {
        ByteWriter image;
        const bool saved = target.save (image, ContainerType::type3);
        // Read before the early return, so that containers which cannot be saved are read as well.
        const auto contents = contentsOf (target);
        if (! saved)
            return;

        const auto copy = CoreFsys::constructBare (pool);
        EXPECT_TRUE (loadImage (*copy, pool, image.bytes()));
        EXPECT_EQ (contentsOf (*copy), contents);

        // The copy serves as its own parent here. The inner container may be damaged or gone, so
        // no result is demanded.
        if (copy->load ("inner.v2p", "c", true, copy))
            copy->readItemText ("c");
    }

    std::size_t largestImage = 0;
};
} // namespace

TEST_F (HostileContainer, asAFile)
{
    fuzzWith (1000, [this] (CoreFsys& target, const std::string& image)
              { return target.loadFile (store (image)); });
}

TEST_F (HostileContainer, asAnImage)
{
    fuzzWith (10000,
              [this] (CoreFsys& target, const std::string& image)
              {
                  CoreFsys receiver (pool);
                  std::string_view data;
                  CoreString name;
                  const auto size = receiver.unpackContainerImage (image, data, name);
                  EXPECT_EQ (std::ssize (data), std::max (size, 0));

                  const bool loaded = loadImage (target, pool, image);
                  // An image that does not load must not give an item either. The reverse is
                  // allowed, as a container may load although its first record is bad.
                  EXPECT_TRUE (loaded || size < 0);
                  return loaded;
              });
}

TEST_F (HostileContainer, recordsThatTogetherAreLongerThanTheImageAreDamage)
{
    const auto imageWithCopies = [] (int copies)
    {
        std::string table = "<TOC>";
        for (int copy = 0; copy < copies; ++copy)
            table += "<ITEM><ENTRY>A" + std::to_string (copy)
                     + "</ENTRY><ADDRESS>24</ADDRESS><DIM>1000</DIM></ITEM>";
        return handMadeImage (noise (1000), table + "</TOC>");
    };
    // Every copy points at the same 1000 bytes and fits on its own. Two add up to 2000, more than
    // the whole image, so a small file cannot pass for much data.
    EXPECT_TRUE (files.loadFile (store (imageWithCopies (1))));
    EXPECT_FALSE (files.loadFile (store (imageWithCopies (2))));
}
} // namespace vorlan
