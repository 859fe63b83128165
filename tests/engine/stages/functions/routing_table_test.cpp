// The routing operations, and the line that "debug" leaves in its mailbox.
#include "engine/stages/functions/routing_table.h"
#include "tests/support/allocation_watch.h"

#include <gtest/gtest.h>

namespace vorlan
{
namespace
{
// Channels of two frames. The inputs hold 1, 2, 3 and so on, the outputs 10, 20, 30.
template <typename Sample>
struct Block
{
    explicit Block (int present)
    {
        samples.reserve (2 * present);
        for (int i = 1; i <= present; ++i)
        {
            in.push_back (samples.emplace_back (2, Sample (i)).data());
            out.push_back (samples.emplace_back (2, Sample (10 * i)).data());
        }
    }

    std::vector<double> lastFrame() const
    {
        std::vector<double> frame;
        for (const auto* channel : out)
            frame.push_back (channel[1]);
        return frame;
    }

    std::vector<std::vector<Sample>> samples;
    std::vector<Sample*> in, out;
};

struct Case
{
    const char* name;
    int channels;
    std::vector<double> expected; // as many as there really are
    RoutingParams params = {};
};

template <typename Sample>
std::vector<double> routed (const Case& c)
{
    Block<Sample> block (int (c.expected.size()));
    const RoutingCall<Sample> call { block.in, block.out, 2, c.channels, c.params };
    EXPECT_EQ (test::allocationsDuring ([&] { RoutingTable::find (c.name).run (call); }), 0);
    return block.lastFrame();
}

TEST (Routing, movesChannelsAtBothPrecisions)
{
    const Case cases[] = {
        { "swap", 4, { 2, 1, 30, 40 } },
        { "swap", 1, { 1 } },
        { "no such operation", 2, { 2, 1 } },
        { "from side", 4, { 3, 4, 30, 40 } },
        { "from side", 3, { 3, 3, 30 } },
        { "from side", 2, { 1, 2, 30, 40 } },
        { "from side", 1, { 1, 20 } },
        { "to side", 2, { 10, 20, 1, 2 } },
        { "to side", 1, { 10, 20, 1, 1 } },
        { "from side left", 2, { 30, 0, 30, 40 } },
        { "from side right", 2, { 0, 40, 30, 40 } },
        { "from side M", 2, { 70, 0, 30, 40 } },
        { "from side M", 1, { 10, 20, 30, 40 } },
        { "from side S", 2, { 0, -10, 30, 40 } },
        { "MS to stereo", 2, { 15, -5 } },
        { "from side stereo", 1, { 3, 4, 30, 40 } },
        { "true dummy replacing", 2, { 1, 2, 30 } },
        { "true dummy sum", 2, { 11, 22, 30 } },
        { "debug", 4, { 10, 20, 30, 40 } },
        { "from a copy b into c", 2, { 10, 20, 3, 40 }, { 2, 2 } },
        { "from a copy b into c", 2, { 10, 20, 30, 40 }, { 0, 3 } },
        { "test", 2, { 10, 0, 30, 40 }, { 3, 1 } },
        { "fastgain+-", 2, { 0.25, 0.5, 30 }, { .gain = 4 } },
        { "fastgain+-", 2, { 4, 8 }, { .gain = -4 } },
        { "fastgain+-", 2, { 0, 0 }, { .gain = 0 } },
        { "from a copy b into c unsafe", 1, { 10, 20, 30, 2 }, { 257, 259 } },

        // Channels that aren't there.
        { "to side", 2, { 10, 20 } },
        { "from side", 4, { 10, 20, 30 } },
        { "from side S", 2, { 10, 20 } },
        { "true dummy sum", 4, { 11, 22 } },
        { "test", 2, { 0, 20 }, { 2, 0 } },
        { "test", 2, { 0, 20 }, { -1, 0 } },
        { "test", 2, { 10, 20 }, { 0, 2 } },
        { "from a copy b into c unsafe", 2, { 10, 20 }, { -1, 0 } },
    };
    for (const auto& c : cases)
    {
        EXPECT_EQ (routed<float> (c), c.expected) << c.name << ", case " << &c - cases;
        EXPECT_EQ (routed<double> (c), c.expected) << c.name << ", case " << &c - cases;
    }
}

TEST (Routing, swapsInPlace)
{
    Block<float> block (2);
    RoutingTable::find ("swap").run (RoutingCall<float> { block.out, block.out, 2, 2 });
    EXPECT_EQ (block.lastFrame(), (std::vector<double> { 20, 10 }));
}

// The address sanitizer is the judge of this one.
TEST (Routing, staysWithinTheChannelsThatAreThere)
{
    DebugMailbox mailbox;
    for (const auto& entry : RoutingTable::entries())
        for (int present = 0; present < 4; ++present)
            for (const int channels : { -1, 0, 1, 2, 3, 4, INT32_MAX })
                for (const int index : { INT32_MIN, -1, 0, present, 255 })
                {
                    Block<double> block (present);
                    entry.run (
                        RoutingCall<double> { block.in, block.out, 2, channels, { index, 0 }, &mailbox });
                    entry.run (
                        RoutingCall<double> { block.in, block.out, 2, channels, { 0, index }, &mailbox });
                }
    EXPECT_FALSE (mailbox.take());
}

TEST (Routing, debugLeavesOneLineInTheMailbox)
{
    Block<float> block (4);
    block.in[3][0] = -1;
    DebugMailbox mailbox;
    const auto debug = [&] (int frames, int channels)
    {
        RoutingTable::find ("debug").run (
            RoutingCall<float> { block.in, block.out, frames, channels, {}, &mailbox });
    };

    EXPECT_EQ (test::allocationsDuring ([&] { debug (0, 1), debug (2, 2), debug (2, 3); }), 0);
    EXPECT_EQ (mailbox.take().value().text().view(),
               "DEBUG CHANNELS(2) A(0.000000 6.020600 9.542425 -192.640000) B(20.000000 26.020600 29.542425 "
               "32.041200)\n");
    EXPECT_FALSE (mailbox.take());

    debug (2, 4);
    EXPECT_EQ (mailbox.take().value().channels, 4);
}
} // namespace
} // namespace vorlan
