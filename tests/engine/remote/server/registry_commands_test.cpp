// The way from a client's variables to a registry that is installed in a server's hub, and back.
#include "engine/remote/client/remote_engine.h"
#include "tests/engine/remote/support/loopback_server.h"

#include <gtest/gtest.h>

namespace test
{
namespace
{
using namespace vorlan;

// Keeps the last of each kind, and finds it under its id.
struct LastStored final : CoreOriv
{
    bool storeInfo (const InstanceInfo& stored) override { return keep (info, stored); }
    bool fetchInfo (InstanceInfo& asked) override { return asked.id == info.id && keep (asked, info); }
    bool storeRecord (const InstanceRecord& stored) override { return keep (record, stored); }

    bool fetchRecord (InstanceRecord& asked) override
    {
        asked.current = record.entry;
        asked.current.scale = record.level;
        asked.current.flag = true;
        return asked.id == record.id;
    }

    bool storePair (const InstanceInfo& owner, const InfoPair& stored) override
    {
        return keep (info, owner) && keep (pair, stored);
    }

    bool fetchPair (const InstanceInfo& owner, InfoPair& asked) override
    {
        return owner.id == info.id && asked.key == pair.key && keep (asked, pair);
    }

    template <typename Record>
    static bool keep (Record& kept, const Record& given)
    {
        kept = given;
        return true;
    }

    InstanceInfo info;
    InstanceRecord record;
    InfoPair pair;
};

TEST (RegistryCommands, whatAClientStoresItFindsAgainUnderThatIdOnly)
{
    LastStored registry;
    LoopbackServer server;
    server.pair->hub().installOrivPart (&registry);
    RemoteEngine client;
    ASSERT_TRUE (client.connect (server.kHost, server.port));
    const auto here = element (3, 0), elsewhere = element (4, 0);

    for (const auto& [id, unknown] : { std::pair { 449, 0 },
                                       { 451, -1 },
                                       { 457, -1 },
                                       { 458, -1 },
                                       { 459, -1 },
                                       { 464, 0 },
                                       { 465, 0 },
                                       { 473, -1 },
                                       { 476, -1 } })
    {
        client.setbi (IntId (id), 1000 * id, here);
        EXPECT_EQ (client.getbi (IntId (id), here), 1000 * id);
        EXPECT_EQ (client.getbi (IntId (id), elsewhere), unknown) << id;
    }

    for (const int id : { 461, 462, 463 })
    {
        client.setbd (DoubleId (id), id / 7.0, here);
        EXPECT_EQ (client.getbd (DoubleId (id), here), id / 7.0);
        EXPECT_EQ (client.getbd (DoubleId (id), elsewhere), -1) << id;
    }

    for (const int id : { 450, 471 })
    {
        client.setbs (TextId (id), "kept", here);
        EXPECT_EQ (client.getbs (TextId (id), here), "kept") << id;
        EXPECT_EQ (client.getbs (TextId (id), elsewhere), "") << id;
    }

    // In these the range's second number is a value.
    EXPECT_TRUE (client.getbb (BoolId::storeInfo, element (3, 21)));
    EXPECT_EQ (client.getbi (IntId::infoA1, here), 21);
    client.setbi (IntId::recordValueCOrD, 5, element (3, 22));
    EXPECT_EQ (client.getbi (IntId::recordValueCOrD, element (3, 1)), 22);

    EXPECT_TRUE (client.getbb (BoolId::recordFlag, here));
    EXPECT_FALSE (client.getbb (BoolId::recordFlag, elsewhere));
    client.setbb (BoolId::pairFlag, true, here);
    EXPECT_TRUE (client.getbb (BoolId::pairFlag, here));
    EXPECT_FALSE (client.getbb (BoolId::pairFlag, element (3, 1)));
}
} // namespace
} // namespace test
