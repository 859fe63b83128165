// Ring documents, announcements, and the table that they fill. Nothing here has a socket.
#include "engine/remote/ring/ring_table.h"

#include "engine/remote/ring/discovery.h"
#include "engine/storage/container_tools.h"
#include "engine/storage/file_system.h"
#include "tests/support/mutation_fuzzer.h"

#include <gtest/gtest.h>

namespace vorlan
{
namespace
{
using Keys = std::vector<std::string>;

RingNode node (const char* name, int port, const char* suffix = "")
{
    return { name, suffix, "127.0.0.1", port, "127.0.0.1:" + std::to_string (port) };
}

Keys keysOf (const std::vector<RingNode>& nodes)
{
    Keys keys;
    for (const auto& each : nodes)
        keys.push_back (each.key());
    return keys;
}

std::string imageOf (std::string_view item)
{
    ByteWriter image;
    packContainerImage (CoreRef<CorePool>::make(), item, image, "ROOT");
    return std::string (image.bytes());
}

const std::string kKeys = "<V4DISCOVERYSERVERNAME> A </V4DISCOVERYSERVERNAME>"
                          "<V4DISCOVERYSERVERNAMESUFFIX> x </V4DISCOVERYSERVERNAMESUFFIX>"
                          "<V4SERVERADDRESS> 127.0.0.1 </V4SERVERADDRESS><V4SERVERPORT> 7 </V4SERVERPORT>"
                          "<PAYLOAD> 127.0.0.1:7 </PAYLOAD><ALIVE> -1 </ALIVE>";
const std::string kDocument = "<NODE>" + kKeys + "</NODE>";

TEST (RingDocument, holdsSixKeysForEachNodeAndNoRoot)
{
    EXPECT_EQ (writeRingDocument (std::vector (2, node ("A", 7, "x"))).view(), kDocument + kDocument);
    EXPECT_EQ (writeRingDocument (readRingDocument (kDocument)).view(), kDocument);
    EXPECT_EQ (writeRingDocument ({}), "");

    const auto sparse = readRingDocument ("<OTHER>1</OTHER><node><PAYLOAD>p</PAYLOAD></node>");
    ASSERT_EQ (sparse.size(), 1u);
    EXPECT_TRUE (sparse[0].address == "0" && sparse[0].port == 0 && sparse[0].alive == -1);

    for (const auto* text : { "", "0", "</NODE></NODE>", "NODE" })
        EXPECT_TRUE (readRingDocument (text).empty()) << text;
}

TEST (RingDocument, keepsAKeyWhoseNameOrSuffixIsEmpty)
{
    for (const auto& written : { node ("A", 1), node ("", 1, "A"), node (" A ", 1, "0") })
        EXPECT_EQ (keysOf (readRingDocument (writeRingDocument ({ &written, 1 }))), Keys { "A" });
    EXPECT_EQ (node (" A ", 1, "0").key(), "A");
}

TEST (Announcement, isAContainerOfOneTerminatedDocument)
{
    const auto announcement = encodeAnnouncement (node ("A", 7, "x"));
    ASSERT_TRUE (announcement);

    CoreFsys container (CoreRef<CorePool>::make());
    std::string_view item;
    CoreString name;
    container.unpackContainerImage (*announcement, item, name);
    EXPECT_EQ (name, "ROOT");
    EXPECT_EQ (item, kKeys + '\0');

    EXPECT_EQ (decodeAnnouncement (imageOf (kKeys + '\0')).value().payload, "127.0.0.1:7");
    for (const auto& bad :
         { imageOf (kKeys), imageOf (""), imageOf (std::string ("</A></A>") + '\0'), kKeys })
        EXPECT_FALSE (decodeAnnouncement (bad));

    std::string noise;
    for (unsigned i = 0; noise.size() < 3000; ++i)
        noise += std::to_string (i * 2654435761u);
    EXPECT_FALSE (encodeAnnouncement (node (noise.c_str(), 1)));
}

TEST (Announcement, goesToAnAddressMadeOfTheOwnOne)
{
    EXPECT_EQ (substituteAddressParts ("$1.$2.$3.255", "127.8.9.20"), "127.8.9.255");
    EXPECT_EQ (substituteAddressParts ("$1.$4.$4.$5", "127.8.9.20"), "127.20.20.$5");
    EXPECT_EQ (substituteAddressParts ("127.0.0.1", "127.8.9.20"), "127.0.0.1");
}

TEST (RingTable, keepsOneEntryForEachServerUnderItsLatestKey)
{
    RingTable table (node ("B", 2));
    for (const auto& heard :
         { node ("a", 3), node ("B", 2), node ("A", 1), node ("A", 1), node ("B", 2, "0") })
        EXPECT_EQ (table.accept (heard, 0), Keys {});
    EXPECT_EQ (keysOf (table.nodes (false)), (Keys { "A", "B", "a" }));

    EXPECT_EQ (table.accept (node ("A", 1, "2"), 0), Keys { "A" });
    EXPECT_TRUE (table.collidesWith (node ("", 4, "B")));
    EXPECT_FALSE (table.collidesWith (node ("B", 2)));

    EXPECT_EQ (table.changeOwnSuffix ("7"), Keys { "B" });
    EXPECT_EQ (table.accept (node ("B", 2), 0), Keys {}); // from a peer that doesn't know yet
    EXPECT_EQ (keysOf (table.nodes (false)), (Keys { "A2", "B7", "a" }));
    EXPECT_EQ (keysOf (table.nodes (true)), Keys { "B7" });
}

TEST (RingTable, holdsAThousandServersAndAlwaysItsOwn)
{
    RingTable table (node ("own", 1));
    for (int port = 2; port < 1500; ++port)
        table.accept (node ("made up ", port, std::to_string (port).c_str()), 0);
    EXPECT_FALSE (table.contains (node ("made up ", 1499, "1499")));

    table.accept (node ("own", 1), 0);
    EXPECT_EQ (keysOf (table.nodes (true)), Keys { "own" });
    EXPECT_EQ (table.nodes (false).size(), 1000u);

    EXPECT_EQ (table.accept (node ("renamed", 2), 0), Keys { "made up2" });
    EXPECT_EQ (table.nodes (false).size(), 1000u);
}

TEST (RingTable, tellsTheLongestSilenceThatAnybodyHasSeen)
{
    struct Contact
    {
        std::int64_t atMilliseconds;
        std::int32_t told, expected;
    };
    RingTable table (node ("B", 2));
    for (const auto& c : { Contact { 100, -1, 0 },
                           { 130, -1, 30'000 },
                           { 140, 5, 30'000 },
                           { 150, 45'000, 45'000 },
                           { 3'000'000, -1, INT32_MAX } })
    {
        for (auto heard : { node ("A", 1), node ("B", 2) })
        {
            heard.alive = c.told;
            table.accept (heard, c.atMilliseconds);
        }
        EXPECT_EQ (table.nodes (false)[0].alive, c.expected);
        EXPECT_EQ (table.nodes (false)[1].alive, -1);
    }
}

TEST (RingTable, countsReplicasFromItsOwnPlaceRoundTheEnd)
{
    RingTable table (node ("C", 3));
    table.accept (node ("D", 4), 0);
    EXPECT_EQ (keysOf (table.replicas (2)), Keys {});

    table.accept (node ("C", 3), 0);
    EXPECT_EQ (table.listing (1),
               "RING #(0) THIS(1) PAYLOAD(127.0.0.1:3)-> SGA(127.0.0.1:3) = NAME_SUFFIX(C_) ALIVE(-1) C\n"
               "RING #(1) THIS(0) PAYLOAD(127.0.0.1:4)-> SGA(127.0.0.1:4) = NAME_SUFFIX(D_) ALIVE(0) D\n"
               "REPL #(0) -> C\n\n");

    table.accept (node ("A", 1), 0);
    table.accept (node ("B", 2), 0);
    EXPECT_EQ (keysOf (table.replicas (0)), Keys {});
    EXPECT_EQ (keysOf (table.replicas (3)), (Keys { "C", "D", "A" }));
    EXPECT_EQ (keysOf (table.replicas (INT32_MAX)), (Keys { "C", "D", "A", "B" }));
}

TEST (RingTable, survivesDamagedDocuments)
{
    const std::vector three { node ("A", 1), node ("B", 2, "x"), node ("", 3) };
    test::fuzz (
        { { std::string (writeRingDocument (three)), R"({"NODE":{"PAYLOAD":"p","ALIVE":5}})" },
          { kDocument, "<NODE>", "</NODE>", "<ALIVE>1e99</ALIVE>", "<PAYLOAD>127.0.0.1:2</PAYLOAD>", "0" },
          2000 },
        [] (const std::string& input)
        {
            RingTable table (node ("B", 2));
            for (const auto& heard : readRingDocument (input))
                table.accept (heard, std::int64_t (input.size()));

            EXPECT_LE (table.nodes (true).size(), 1u);
            table.listing (2);
            readRingDocument (writeRingDocument (table.nodes (false)));
        });
}

TEST (Announcement, isWholeOrNothingWhenDamaged)
{
    const auto sound = *encodeAnnouncement (node ("A", 7, "x"));
    test::fuzz ({ { sound }, { "<DIM>", "2147483647", "-1" }, 2000 },
                [] (const std::string& input)
                {
                    if (const auto heard = decodeAnnouncement (input))
                    {
                        EXPECT_EQ (writeRingDocument ({ &*heard, 1 }).view(), kDocument);
                    }
                });
}
} // namespace
} // namespace vorlan
