// The hub's instances, members and parts.
#include "engine/remote/hub/instance_hub.h"

#include "tests/engine/remote/support/loopback_server.h"

#include <gtest/gtest.h>

namespace vorlan
{
namespace
{
using namespace test;
using Calls = std::vector<std::string>;

class Hub : public testing::Test
{
protected:
    std::int32_t add (InstanceKind kind = InstanceKind::member)
    {
        return hub.addInstance (maker.make ("", {}), kind, "name " + std::to_string (maker.count()));
    }

    void addAttachedMembers (int count)
    {
        while (count-- > 0)
            hub.attachInstance (add());
    }

    // What each engine has been told since the last time.
    Calls calls()
    {
        Calls all;
        for (int i = 0; i < maker.count(); ++i)
            for (const auto& call : maker.made (i).engine.takeCalls())
                all.push_back (std::to_string (i) + ": " + call);
        return all;
    }

    std::vector<int> indexesByPosition()
    {
        std::vector<int> indexes;
        for (int position = 0; position < hub.positionCount(); ++position)
            indexes.push_back (hub.getMember (position).instanceIndex);
        return indexes;
    }

    StandInMaker maker;
    InstanceHub hub;
};

TEST_F (Hub, releasesAnInstanceWithItsLastUserAndNoSooner)
{
    const auto index = add();
    hub.detachInstance (index, false); // by one who never attached
    EXPECT_EQ (hub.getMember (0).kind, InstanceKind::none);
    EXPECT_EQ (hub.getMember (0).name, "0");

    EXPECT_TRUE (hub.attachInstance (index).first);
    EXPECT_FALSE (hub.attachInstance (index).first);
    EXPECT_EQ (hub.getMember (0).kind, InstanceKind::member);
    EXPECT_TRUE (hub.getMember (0).name.view().starts_with ("name"));

    hub.detachInstance (index, true);
    EXPECT_EQ (hub.getMember (0).instanceIndex, -1);
    EXPECT_TRUE (hub.isPositionAttached (0));
    EXPECT_EQ (hub.getInstanceEffect (index), &maker.made (0));

    hub.detachInstance (index, false);
    EXPECT_FALSE (hub.isPositionAttached (0));
    EXPECT_FALSE (hub.attachInstance (index).instance.isSet());
    EXPECT_TRUE (becomesTrue ([&] { return maker.made (0).released.load(); }));
    EXPECT_EQ (hub.instanceCount(), 1);
    EXPECT_EQ (hub.changeCount(), 7);
}

TEST_F (Hub, takesAnUnusedInstanceBackButNoneThatSomebodyHasAttachedTo)
{
    addAttachedMembers (1);
    add();
    for (const int index : { -1, 0, 1, 1, 2 })
        hub.releaseUnusedInstance (index);

    EXPECT_TRUE (becomesTrue ([&] { return maker.made (1).released.load(); }));
    EXPECT_EQ (hub.getInstanceEffect (0), &maker.made (0));
    addAttachedMembers (1);
    EXPECT_EQ (indexesByPosition(), (std::vector { 0, 2 }));
}

TEST_F (Hub, givesANewMemberTheFirstFreePositionAndAPlainInstanceNone)
{
    addAttachedMembers (3);
    hub.setMemberMute (1, true);
    hub.detachInstance (1, true);
    EXPECT_FALSE (hub.attachInstance (add (InstanceKind::plain)).first);
    addAttachedMembers (2);

    EXPECT_EQ (indexesByPosition(), (std::vector { 0, 4, 2, 5 }));
    EXPECT_EQ (hub.getMember (1).serial, 4);
    EXPECT_FALSE (hub.getMember (1).mute);
}

TEST_F (Hub, soloBypassesTheOthersOfItsGroupAndMuteTakesItsPlace)
{
    addAttachedMembers (4);
    hub.setInstanceGroup (3, "B");
    EXPECT_EQ (calls(), Calls { "3: setbs 408 B" });

    EXPECT_TRUE (hub.setMemberSolo (0, true));
    EXPECT_EQ (calls(), (Calls { "1: setbb 392 1", "2: setbb 392 1" }));
    EXPECT_TRUE (hub.getMember (0).solo && hub.getMember (1).bypassed);

    EXPECT_TRUE (hub.setMemberMute (0, true));
    EXPECT_EQ (calls(), (Calls { "0: setbb 392 1", "1: setbb 392 0", "2: setbb 392 0" }));

    hub.setMemberSolo (0, false);
    EXPECT_EQ (calls(), Calls {});
    hub.setMemberSolo (0, true);
    EXPECT_EQ (calls(), (Calls { "0: setbb 392 0", "1: setbb 392 1", "2: setbb 392 1" }));
}

TEST_F (Hub, aSoloEndsWhenItsMemberGoes)
{
    addAttachedMembers (2);
    for (const bool attached : { true, false })
    {
        const auto soloist = add();
        if (attached)
            hub.attachInstance (soloist);
        hub.setMemberSolo (2, true);
        EXPECT_EQ (calls(), (Calls { "0: setbb 392 1", "1: setbb 392 1" }));

        attached ? hub.detachInstance (soloist, true) : hub.releaseUnusedInstance (soloist);
        EXPECT_EQ (calls(), (Calls { "0: setbb 392 0", "1: setbb 392 0" }));
    }
}

TEST_F (Hub, aMemberTakesItsSoloAlongToAnotherGroup)
{
    addAttachedMembers (4);
    hub.setInstanceGroup (3, "B");
    hub.setMemberSolo (0, true);
    calls();

    hub.setInstanceGroup (1, "B");
    EXPECT_EQ (calls(), (Calls { "1: setbs 408 B", "1: setbb 392 0" }));
    hub.setInstanceGroup (0, "B");
    EXPECT_EQ (calls(), (Calls { "0: setbs 408 B", "1: setbb 392 1", "2: setbb 392 0", "3: setbb 392 1" }));
}

TEST_F (Hub, movesMembersAndTellsOnlyThoseThatLive)
{
    addAttachedMembers (3);
    hub.attachInstance (add (InstanceKind::plain));
    hub.detachInstance (2, true);

    struct Move
    {
        int index, to;
        Calls told;
        std::vector<int> order;
    };
    for (const auto& move : { Move { 0, 1, { "0: setbi 383 1", "1: setbi 383 0" }, { 1, 0, -1 } },
                              { 0, -5, { "0: setbi 383 1" }, { 1, 0, -1 } },
                              { 0, 2, { "0: setbi 383 2" }, { 1, -1, 0 } },
                              { 1, 4, { "1: setbi 383 4" }, { -1, -1, 0, -1, 1 } },
                              { 1, 4096, {}, { -1, -1, 0, -1, 1 } },
                              { 2, 0, {}, { -1, -1, 0, -1, 1 } },
                              { 3, 0, {}, { -1, -1, 0, -1, 1 } } })
    {
        hub.moveInstance (move.index, move.to);
        EXPECT_EQ (calls(), move.told) << move.index << " to " << move.to;
        EXPECT_EQ (indexesByPosition(), move.order) << move.index << " to " << move.to;
    }

    hub.moveInstance (1, 4095);
    EXPECT_EQ (hub.positionCount(), 4096);
}

TEST_F (Hub, asksTheEngineAtAPositionOrIndex)
{
    add (InstanceKind::plain);
    addAttachedMembers (1);

    const auto changes = hub.changeCount();
    EXPECT_TRUE (hub.queryMemberFlag (0, true));
    EXPECT_EQ (hub.changeCount(), changes);
    EXPECT_FALSE (hub.queryMemberFlag (0, false));
    EXPECT_EQ (hub.changeCount(), changes + 1);

    EXPECT_TRUE (hub.setMemberSwitch (0, true) && hub.getMember (0).switchOn);
    EXPECT_EQ (hub.getMemberLevel (0), 412.5);
    EXPECT_EQ (hub.getInstancePosition (1), 383);
    EXPECT_EQ (hub.getInstanceLabel (1), "text 383");
    EXPECT_EQ (hub.getInstanceGroup (1), "text 408");
    hub.setInstanceLabel (0, "label");
    hub.setInstanceGroup (0, "not a member");
    EXPECT_EQ (calls(), (Calls { "0: setbs 383 label", "1: getbb 407", "1: getbb 410", "1: setbb 434 1",
                                 "1: getbd 412", "1: getbi 383", "1: getbs 383", "1: getbs 408" }));

    // Only an instance that is in use has a load.
    EXPECT_EQ (hub.sumInstanceValue (1), 166);
    EXPECT_EQ (calls(), Calls { "1: getbi 166 [1 -1]" });
    EXPECT_EQ (hub.sumPoolBytes(), 2 * 85);
}

TEST_F (Hub, answersEmptyForWhatIsReleasedFailedOrUnknown)
{
    addAttachedMembers (1);
    maker.opens = false;
    addAttachedMembers (1);
    hub.detachInstance (0, true);

    for (const auto number : { 0, 1, 2, -1, INT32_MIN, INT32_MAX })
    {
        EXPECT_EQ (hub.getInstancePosition (number), -2);
        EXPECT_EQ (hub.getInstanceLabel (number), "");
        EXPECT_EQ (hub.getInstanceGroup (number), "A");
        EXPECT_EQ (hub.getMemberLevel (number), -1);
        EXPECT_FALSE (hub.queryMemberFlag (number, true));
        EXPECT_EQ (hub.setMemberMute (number, true), number == 1);
        EXPECT_EQ (hub.setMemberSwitch (number, true), number == 1);
        hub.setInstanceLabel (number, "x");
        hub.setInstanceGroup (number, "x");
        hub.moveInstance (number, -1);
    }
    EXPECT_EQ (hub.sumInstanceValue (0) + hub.sumPoolBytes(), 0);
    EXPECT_EQ (calls(), Calls {});
}

struct DyingInstance final : ServedInstance
{
    explicit DyingInstance (std::function<void()> action) : onDeath (std::move (action)) {}
    ~DyingInstance() override { onDeath(); }

    EngineVariables* variables() override { return nullptr; }
    const void* address() const override { return this; }

    std::function<void()> onDeath;
};

TEST (HubRelease, goesOnServingWhileAnEngineDiesAndThenTakesTheNewestFirst)
{
    SharedEvent dying, mayDie, allDead;
    std::vector<int> deaths;
    {
        InstanceHub hub;
        const auto addAndLeave = [&] (std::function<void()> onDeath)
        {
            const auto index =
                hub.addInstance (CoreRef<DyingInstance>::make (onDeath), InstanceKind::plain, "");
            EXPECT_TRUE (hub.attachInstance (index).instance.isSet());
            hub.detachInstance (index, false);
        };

        addAndLeave (
            [&]
            {
                dying.signal();
                EXPECT_TRUE (mayDie.wait (20'000));
            });
        ASSERT_TRUE (dying.wait (20'000));

        for (const int number : { 1, 2, 3 })
            addAndLeave (
                [&, number]
                {
                    deaths.push_back (number);
                    if (deaths.size() == 3)
                        allDead.signal();
                });
        mayDie.signal();
        EXPECT_TRUE (allDead.wait (20'000));

        // This one may still be queued when the hub goes.
        addAndLeave ([&] { deaths.push_back (4); });
    }
    EXPECT_EQ (deaths, (std::vector { 3, 2, 1, 4 }));
}

TEST_F (Hub, servesManySessionsAtOnce)
{
    std::vector<std::jthread> sessions;
    for (int session = 0; session < 4; ++session)
        sessions.emplace_back (
            [this]
            {
                for (int round = 0; round < 100; ++round)
                {
                    const auto index = add();
                    const bool first = hub.attachInstance (index).first;
                    hub.setMemberSolo (round % 4, round % 3 == 0);
                    hub.moveInstance (index, round % 4);
                    hub.sumInstanceValue (0);
                    hub.detachInstance (index, first);
                }
            });
    sessions.clear();

    EXPECT_EQ (indexesByPosition(), std::vector (4, -1));
    for (int i = 0; i < 400; ++i)
        ASSERT_TRUE (becomesTrue ([&] { return maker.made (i).released.load(); }));
}

struct NotingRegistries final : CoreOriv, CoreOrav
{
    bool note (const char* name, int a, int b)
    {
        last = name + (' ' + std::to_string (a) + ' ' + std::to_string (b));
        return true;
    }

    bool commandA (std::int32_t a, std::int32_t b) override { return note ("commandA", a, b); }
    bool commandB (std::int32_t a, std::int32_t b) override { return note ("commandB", a, b); }
    bool pairValues (std::int32_t a, std::int32_t b) override { return note ("pairValues", a, b); }
    bool attachRegistry (CoreOriv& given, std::int32_t b) override
    {
        return note ("attach", &given == this, b);
    }
    bool selectMode (std::int32_t a, std::int32_t b) override { return note ("selectMode", a, b); }
    bool infoEvent (const InstanceInfo& info, bool on) override { return note ("infoEvent", info.id, on); }
    bool genericCommand (std::int32_t a, std::int32_t b) override { return note ("generic", a, b); }
    std::int32_t queryValue (std::int32_t a, std::int32_t b) override { return a + b; }

    std::string last;
};

TEST_F (Hub, handsCommandsToItsRegistriesByType)
{
    const char* const expected[] = { "generic 50 6",       "commandA 50 7",   "commandB 50 8",
                                     "pairValues 105 103", "attach 1 10",     "selectMode 3 11",
                                     "selectMode 0 12",    "selectMode 1 13", "selectMode 2 14",
                                     "infoEvent 50 1",     "infoEvent 50 0",  "generic 50 17" };
    NotingRegistries registries;
    hub.installOravPart (&registries);
    EXPECT_EQ (hub.command (50, 9), 0); // There is no value to pair.

    for (int type = 6; const auto* call : expected)
    {
        hub.installOrivPart (&registries);
        hub.installOravPart (&registries);
        EXPECT_EQ (hub.command (50, type), 1);
        EXPECT_EQ (registries.last, call);

        hub.installOrivPart (nullptr);
        hub.installOravPart (nullptr);
        EXPECT_EQ (hub.command (50, type++), 0);
    }
}

// It notes what its sessions ask of it.
struct NotingRing final : CoreDrnv
{
    bool mergeRing (std::string_view document) override
    {
        merges += document == "document";
        return true;
    }

    NextServer nextServer() override { return next; }

    std::atomic<int> merges { 0 };
    NextServer next;
};

TEST_F (Hub, losesAPeerThatHasGoneAndFindsItAgainTwoTouchesLater)
{
    NotingRing ring;
    LoopbackServer leaving, staying;
    staying.pair->hub().installDrnvPart (&ring);
    auto& peers = hub.peers();
    const auto touch = [&] (const char* name, LoopbackServer& server)
    { return peers.touchPeer (name, server.kHost, server.port); };

    EXPECT_TRUE (touch ("a", leaving) && touch ("b", staying) && touch ("b", staying));
    EXPECT_EQ (peers.count(), 2);

    leaving.pair.reset();
    peers.broadcastToPeers ("document");
    EXPECT_EQ (ring.merges, 1);
    EXPECT_EQ (peers.count(), 2);

    EXPECT_FALSE (touch ("a", staying));
    EXPECT_EQ (peers.count(), 1);
    EXPECT_FALSE (peers.touchPeer ("a", "nowhere", 1));
    EXPECT_EQ (peers.count(), 1);
    EXPECT_TRUE (touch ("a", staying));

    // A touch notices it too.
    staying.pair.reset();
    EXPECT_FALSE (touch ("a", staying));
    EXPECT_EQ (peers.count(), 2);
    EXPECT_FALSE (touch ("a", staying));
    EXPECT_EQ (peers.count(), 1);
}

TEST_F (Hub, probesTheServerThatItsRingNames)
{
    EXPECT_FALSE (hub.probeNextServer());

    LoopbackServer server;
    NotingRing ring;
    ring.next = { server.kHost, server.port };
    hub.installDrnvPart (&ring);
    EXPECT_TRUE (hub.probeNextServer());

    server.pair.reset();
    EXPECT_FALSE (hub.probeNextServer());
}
} // namespace
} // namespace vorlan
