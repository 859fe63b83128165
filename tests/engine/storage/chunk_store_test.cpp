// What reaches the engine core of the host's chunks.
#include "engine/storage/chunk_store.h"

#include "tests/engine/storage/container_fixture.h"

#include <map>

namespace vorlan
{
namespace
{
using namespace test;
using namespace std::string_literals;

// Takes the place of the engine core behind a ChunkStore and keeps what the store hands to it. In
// one direction getChunk asks it for a state, lazy or whole depending on the mode. In the other,
// setChunk unwraps what the host gives and passes the state on to applyStateChunk, which appends
// it to a list. A question about another variable gets a wrong answer on purpose, so that it shows
// up in the results.
struct RecordingCore final : ChunkCore
{
    CoreRef<CorePool> memoryPool() override { return CoreRef<CorePool>::make(); }
    CoreString textVariable (TextId id) override
    {
        return id == TextId::userPresetPath ? presetPath : "wrong variable";
    }
    std::int16_t shortVariable (ShortId id) override
    {
        return id == ShortId::setupCount ? instances : std::int16_t (99);
    }
    void setIntVariable (IntId id, std::int32_t value) override { written[id] = value; }
    std::string_view stateChunk (bool lazy) override { return lazy ? "lazy" : "whole"; }
    void applyStateChunk (std::string_view chunk) override { applied.emplace_back (chunk); }

    std::string presetPath;
    std::int16_t instances = 1;
    std::map<IntId, std::int32_t> written;
    Texts applied;
};
} // namespace

TEST (ChunkStore, chunksAreLazyFromModeTwoAndTheCoreIsToldTheMode)
{
    struct Case
    {
        std::int32_t asked, mode;
        std::string_view chunk;
    };
    // Modes below 1 are raised to 1, and higher ones reach the core as asked. The comparison is
    // with the whole map, so no other variable may be written.
    for (const auto& c : { Case { -3, 1, "whole" },
                           { 0, 1, "whole" },
                           { 1, 1, "whole" },
                           { 2, 2, "lazy" },
                           { 6, 6, "lazy" } })
    {
        const auto core = CoreRef<RecordingCore>::make();
        EXPECT_EQ (ChunkStore (core, c.asked).getChunk(), c.chunk) << c.asked;
        EXPECT_EQ (core->written, (std::map<IntId, std::int32_t> { { IntId::chunkMode, c.mode } }))
            << c.asked;
    }
}

TEST (ChunkStore, containersAreUnpackedAndAllElseIsPassedOn)
{
    const auto state = "<SETUP></SETUP>\0"s;
    const Contents items { { "z", state }, { "a", "second item" } };
    const auto image = imageOf (items);

    struct Case
    {
        std::string marker, chunk;
        Texts applied;
    };
    // The first stored item is the state, although "a" would come first by name. The preset path
    // is taken off only in front of a container and only in the same case; before a plain state it
    // is passed on with it. A container that has lost its last byte or holds no item is refused,
    // and the core is left alone. An empty chunk is no container, so it is applied as it is.
    for (const auto& c : { Case { "", state, { state } },
                           { "", "", { "" } },
                           { "", "Vorlan2", { "Vorlan2" } },
                           { "", image, { state } },
                           { "", imageOf (items, ContainerType::type4), { state } },
                           { "path", image, { state } },
                           { "path", "path" + image, { state } },
                           { "path", "path" + state, { "path" + state } },
                           { "path", "PATH" + image, { "PATH" + image } },
                           { "", image.substr (0, image.size() - 1), {} },
                           { "", imageOf ({}), {} } })
    {
        const auto core = CoreRef<RecordingCore>::make();
        core->presetPath = c.marker;
        const ChunkStore store (core, 1);
        EXPECT_EQ (store.text(), c.marker);
        EXPECT_EQ (store.setChunk (c.chunk), ! c.applied.empty());
        EXPECT_EQ (core->applied, c.applied) << c.chunk;
    }
}

TEST (ChunkStore, theSetupDocumentCountsInstancesOnlyWhenThereAreSeveral)
{
    const auto core = CoreRef<RecordingCore>::make();
    const ChunkStore store (core, 1);
    store.applySetupDocument();
    // The same store is used again, so the count has to be read at each call. The zero byte at the
    // end belongs to both documents.
    core->instances = 3;
    store.applySetupDocument();
    EXPECT_EQ (core->applied, (Texts { "<SETUP></SETUP>\0"s, "<SETUP><MULTI> 3 </MULTI></SETUP>\0"s }));
}

TEST (ChunkStore, aFixedFieldIsTextOnlyWhenItEndsInZero)
{
    // With a zero at the end the text stops at the first zero, "ab"; without one all five bytes
    // are kept, the inner zero included.
    for (const auto& [field, expected] :
         Contents { { "ab\0cd\0"s, "ab" }, { "ab\0cd"s, "ab\0cd"s }, { "", "" } })
        EXPECT_EQ (stringFromFixedField (field).view(), expected);
}
} // namespace vorlan
