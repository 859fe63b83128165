// What reaches the engine core of the host's chunks.
#include "engine/instance/effect/chunk_store.h"

#include "tests/engine/instance/fake_processor.h"
#include "tests/engine/storage/container_fixture.h"

namespace test
{
namespace
{
using namespace std::string_literals;

struct RecordingCore final : FakeProcessor
{
    CoreString getck (bool lazy, bool) override { return lazy ? lazyChunk : "whole"; }
    void setck (std::string_view chunk, bool) override { applied.emplace_back (chunk); }

    CoreString lazyChunk = "lazy";
    Texts applied;
};

ChunkStore storeOf (RecordingCore& core, int mode = 1)
{
    return { core, CoreRef<CorePool>::make(), mode };
}
} // namespace

TEST (ChunkStore, chunksAreLazyFromModeTwoAndTheCoreIsToldTheMode)
{
    struct Case
    {
        std::int32_t asked, mode;
        std::string chunk;
    };
    for (const auto& c : { Case { -3, 1, "whole\0"s },
                           { 0, 1, "whole\0"s },
                           { 1, 1, "whole\0"s },
                           { 2, 2, "lazy\0"s },
                           { 6, 6, "lazy\0"s } })
    {
        RecordingCore core;
        EXPECT_EQ (storeOf (core, c.asked).getChunk(), c.chunk) << c.asked;
        EXPECT_EQ (core.getbi (IntId::chunkMode), c.mode);
    }

    RecordingCore core;
    core.lazyChunk = "";
    EXPECT_EQ (storeOf (core, 2).getChunk(), "");
}

TEST (ChunkStore, containersAreUnpackedAndAllElseIsPassedOn)
{
    const auto state = "<SETUP></SETUP>\0"s;
    const Contents items { { "z", state }, { "a", "second item" } };
    const auto image = imageOf (items);

    struct Case
    {
        std::string path, chunk;
        Texts applied;
    };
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
        RecordingCore core;
        core.put (TextId::userPresetPath, c.path);
        EXPECT_EQ (storeOf (core).setChunk (c.chunk), ! c.applied.empty());
        EXPECT_EQ (core.applied, c.applied) << c.chunk;
    }
}

TEST (ChunkStore, theSetupDocumentCountsInstancesOnlyWhenThereAreSeveral)
{
    RecordingCore core;
    storeOf (core).applySetupDocument();
    core.put (ShortId::setupCount, 3);
    storeOf (core).applySetupDocument();
    EXPECT_EQ (core.applied, (Texts { "<SETUP></SETUP>\0"s, "<SETUP><MULTI> 3 </MULTI></SETUP>\0"s }));
}
} // namespace test
