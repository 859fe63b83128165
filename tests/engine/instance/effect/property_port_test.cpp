// The effect object's records, as a client in the same process reaches them.
#include "tests/engine/instance/effect/fake_effect.h"
#include "tests/support/mutation_fuzzer.h"

#include <gtest/gtest.h>

namespace test
{
namespace
{
struct Port : testing::Test, FakeEffect
{
    // An empty span asks for the size alone. Any result but done gives -1, which keeps an unknown
    // code apart from a known record of size 0, such as 100304.
    int sizeOf (PortCode code)
    {
        std::int32_t size = 0;
        return effect->getPropertyLocked (code, 0, {}, size) == PortResult::done ? size : -1;
    }

    PanelHost& panelHost() { return effect->parts()->records; }
};

TEST_F (Port, tellsTheSizesThatClientsRelyOn)
{
    for (const auto& [code, size] : { std::pair (100005, 32),
                                      { 100127, 32 },
                                      { 100100, 28 },
                                      { 100101, 12 },
                                      { 100102, 1192 },
                                      { 100103, 1 },
                                      { 100105, 1 },
                                      { 100106, 1 },
                                      { 100107, 8 },
                                      { 100108, 1 },
                                      { 100204, 20 },
                                      { 100304, 0 },
                                      { 100400, 132 },
                                      { 99999, -1 },
                                      { 100128, -1 },
                                      { 100205, -1 },
                                      { 100401, -1 } })
        EXPECT_EQ (sizeOf (PortCode (code)), size) << code;

    // This size is not fixed: it follows the panel's grid, at eight bytes for each value.
    EXPECT_EQ (sizeOf (PortCode::cellGrid), int (panel().buildCellGrid().values.size()) * 8);
    effect->close();
    // The pointer record still answers with its size once the effect is closed.
    EXPECT_EQ (sizeOf (PortCode::pointer), 12);
}

TEST_F (Port, keepsARecordAndCutsOrCompletesWhatDoesNotFit)
{
    using Four = std::array<std::int32_t, 4>;
    // Sixteen bytes go to a record of twelve, so the 99 is cut off and the call still succeeds.
    EXPECT_EQ (setRecord (*effect, PortCode::pointer, Four { 1, 2, 1, 99 }), PortResult::done);
    // Four bytes replace only the first field; the 2 and the 1 from the call before stay.
    setRecord (*effect, PortCode::pointer, 7);

    const std::int32_t ignored = 8;
    // The same code with a second argument of 1 instead of 0 is refused, and the 8 must not reach
    // the record.
    EXPECT_EQ (effect->setPropertyLocked (PortCode::pointer, 1, std::as_bytes (std::span (&ignored, 1))),
               PortResult::notHandled);

    // The last -1 is the caller's own, since only twelve of the sixteen bytes are written.
    EXPECT_EQ (getRecord (*effect, PortCode::pointer, Four { -1, -1, -1, -1 }), (Four { 7, 2, 1, -1 }));
    const auto pointer = panelHost().pointerState();
    EXPECT_EQ (std::tuple (pointer.x, pointer.y, pointer.down), std::tuple (7, 2, true));
    // This record has eight bytes, so two zeros come back and two of the caller's values remain.
    EXPECT_EQ (getRecord (*effect, PortCode::parameterSteps, Four { -1, -1, -1, -1 }),
               (Four { 0, 0, -1, -1 }));
}

TEST_F (Port, aParameterRecordWritesWhatItsFlagsSay)
{
    const auto code = PortCode::firstParameter + 5;
    // With neither write flag set the record is refused, although both of its values are 1.
    EXPECT_EQ (setRecord (*effect, code, ParameterRecord { .confirmed = 1, .value = 1 }),
               PortResult::notHandled);
    setRecord (
        *effect, code,
        ParameterRecord {
            .takesWheel = 1, .writesConfirmed = 1, .confirmed = 0.25, .writesValue = 1, .value = 0.5 });
    // The cell grid's code also takes a parameter record when written; it arrives as parameter 104
    // in the lines below.
    setRecord (*effect, PortCode::cellGrid, ParameterRecord { .writesValue = 1, .value = 1 });

    // The wheel line has no "@" part: the parameter's number, 5, is the value itself.
    EXPECT_EQ (fakes.take (LongId::wheelParameter), Lines { "0=5" });
    EXPECT_EQ (fakes.take (DoubleId::parameter), (Lines { "0=0.5@5,-1", "0=1@104,-1" }));
    EXPECT_EQ (getRecord<ParameterRecord> (*effect, code).confirmed, 0.25);

    // Parameters -1 and 128 are out of range and leave no line, so only the 3 is noted.
    for (const std::int16_t parameter : { -1, 128, 3 })
        setRecord (*effect, PortCode::parameterSteps,
                   ParameterStepsRecord { .parameter = parameter, .steps = 2 });
    EXPECT_EQ (fakes.take (IntId::parameterSteps), Lines { "0=2@3,-1" });
}

TEST_F (Port, passesEventsOnAndCountsAttachments)
{
    setRecord (*effect, PortCode::panelEvent, PanelEvent::of (KeyEvent { 'x' }));
    // Taking the event gives an optional, and value() throws if nothing was queued, which fails
    // the test.
    EXPECT_EQ (panel().eventQueue().take (PanelEventKind::key).value().as<KeyEvent>().character, 'x');

    // A detach at zero leaves the count at zero. Two attaches then raise it to 2, and one detach
    // takes it back to 1. The char makes each record a single byte.
    for (const auto& [attaches, count] : { std::pair<char, int> (0, 0), { 1, 1 }, { 1, 2 }, { 0, 1 } })
    {
        setRecord (*effect, PortCode::attachment, attaches);
        EXPECT_EQ (controller().attachCount(), count);
    }
}

TEST_F (Port, subscribersHearWhatThePanelPublishes)
{
    const auto listener = CoreRef<PortListener>::make();
    // The third argument comes back with each notice; the subscription below gives none and gets a
    // null pointer.
    effect->subscribe (PortCode::firstMenuRecord + 2, listener, this);
    effect->subscribe (PortCode::wantsKeyboard, listener);

    using Table = std::array<MenuTableEntry, 2>;
    panelHost().publishMenu (2, { .shown = 1, .itemCount = 2 },
                             Table { { { 0, { "Head" } }, { 0, { "Tail" } } } });
    // Nobody subscribed to menu 3 or to the images, so the listener must end with exactly two
    // notices.
    panelHost().publishMenu (3, {}, {});
    panelHost().setWantsKeyboard (true);
    panelHost().imagesChanged();

    EXPECT_EQ (listener->takeAll(), (std::vector<PortNotice> { { PortCode::firstMenuRecord + 2, this },
                                                               { PortCode::wantsKeyboard, nullptr } }));
    EXPECT_EQ (getRecord<MenuRecord> (*effect, PortCode::firstMenuRecord + 2).itemCount, 2);
    // Two entries of 132 bytes each.
    EXPECT_EQ (sizeOf (PortCode::firstMenuEntries + 2), 264);
    EXPECT_EQ (getRecord<Table> (*effect, PortCode::firstMenuEntries + 2)[1].textView(), "Tail");
    EXPECT_EQ (getRecord<char> (*effect, PortCode::wantsKeyboard), 1);
}

TEST_F (Port, aChoicesTextEndsWithItsRow)
{
    boot();
    std::array<MenuTableEntry, 2> choice;
    // No byte is zero, so the text has no terminator. Its length of 128 below shows that reading
    // stopped at the end of the first row and did not run on into the second, which is filled the
    // same way.
    std::ranges::fill (std::as_writable_bytes (std::span (choice)), std::byte ('7'));
    panelHost().publishMenu (0, {}, choice);

    EXPECT_EQ (setRecord (*effect, PortCode::firstMenuChoice, choice), PortResult::done);
    EXPECT_EQ (effect->parts()->core().getbs (TextId::popupMenu, element (0)).length(), 128);
}

TEST_F (Port, fuzzedCodesAndSizesDoNoHarm)
{
    effect->attachBridge();
    // The first byte picks the hundred, the second the offset within it, and the rest is the
    // record. Seeds with zero bytes inside pass their length, as a plain literal would end at the
    // first zero.
    const std::string calls[] { "\x01\x01" + std::string (12, 'a'), "\x01\x04" + std::string (40, '\1'),
                                std::string ("\x04\x00....1-A", 9), "\x03\x01" + std::string (300, '\xff'),
                                std::string ("\x01\x00\x04\x00", 4) + std::string (26, '\0') };

    fuzz ({ .seeds = { std::begin (calls), std::end (calls) }, .rounds = 2000 },
          [&] (const std::string& input)
          {
              if (input.size() < 2)
                  return;

              // The bytes 3 and 1 give firstParameter + 301. The second byte is a plain char, so
              // where char is signed, high values give negative offsets and reach codes below the
              // first parameter too.
              const auto code = PortCode::firstParameter + (std::uint8_t (input[0]) % 6 * 100 + input[1]);
              const auto given = std::as_bytes (std::span (input).subspan (2));
              // A copy of its own, because the read below writes into the same bytes that were
              // just sent.
              std::vector<std::byte> data (given.begin(), given.end());
              std::int32_t size = 0;

              // Done and not handled are both fine for a random code; only disabled counts as a
              // failure.
              EXPECT_NE (effect->setPropertyLocked (code, 0, data), PortResult::disabled);
              EXPECT_NE (effect->getPropertyLocked (code, 0, data, size), PortResult::disabled);
              EXPECT_GE (size, 0);
          });
}
} // namespace
} // namespace test
