// The waveforms, the operators and the envelope kinds.
#include "engine/stages/functions/envelope_kinds.h"
#include "engine/stages/functions/function_table.h"

#include <gtest/gtest.h>

#include <array>

namespace vorlan
{
namespace
{
struct Values
{
    std::string_view name;
    std::array<double, 3> expected;
};

const FunctionEntry& waveform (std::string_view name)
{
    return FunctionTable::find (FunctionTable::waveforms, name);
}

const FunctionEntry& function (std::string_view name)
{
    return FunctionTable::find (FunctionTable::operators, name);
}

TEST (FunctionTable, findsByShortNameOnly)
{
    EXPECT_EQ (waveform ("Triang").longName(), "Triangle");
    EXPECT_EQ (function ("RESERVED").longName(), "RESERVED");
    for (const auto* name : { "", "0", "Triangle", "A+B", "StoreBipolarInv" })
    {
        EXPECT_EQ (waveform (name).key, "Sine") << name;
        EXPECT_EQ (function (name).key, "a") << name;
    }
}

TEST (FunctionTable, hasTheWaveformsInTheirOrder)
{
    const double phases[] = { -0.9, 0, 0.7 };
    const Values cases[] = {
        { "Sine", { -0.3090169944, 0, 0.8090169944 } },
        { "+Sine", { 0.3454915028, 0.5, 0.9045084972 } },
        { "Square", { -1, 0, 1 } },
        { "+Squar", { 0, 0.5, 1 } },
        { "Triang", { -0.2, 0, 0.6 } },
        { "+Trian", { 0.4, 0.5, 0.8 } },
        { "Rise S", { -0.9, 0, 0.7 } },
        { "+Rise", { 0.05, 0.5, 0.85 } },
        { "Fall S", { 0.9, 0, -0.7 } },
        { "+Fall", { 0.95, 0.5, 0.15 } },
        { "3 Step", { -1.333333333, 0, 0.6666666667 } },
        { "+3 Ste", { -0.1666666667, 0.5, 0.8333333333 } },
        { "4 Step", { -1, 0, 0.5 } },
        { "+4 Ste", { 0, 0.5, 0.75 } },
        { "5 Step", { -1.2, 0, 0.4 } },
        { "+5 Ste", { -0.1, 0.5, 0.7 } },
        { "6 Step", { -1, 0, 0.6666666667 } },
        { "+6 Ste", { 0, 0.5, 0.8333333333 } },
        { "7 Step", { -1.142857143, 0, 0.5714285714 } },
        { "+7 Ste", { -0.07142857143, 0.5, 0.7857142857 } },
        { "8 Step", { -1, 0, 0.5 } },
        { "+8 Ste", { 0, 0.5, 0.75 } },
        { "10 Ste", { -1, 0, 0.6 } },
        { "+10 St", { 0, 0.5, 0.8 } },
        { "12 Ste", { -1, 0, 0.6666666667 } },
        { "+12 St", { 0, 0.5, 0.8333333333 } },
        { "Ramp", { -0.9, 0, 0.7 } },
    };

    const auto row = FunctionTable::entries (FunctionTable::waveforms);
    ASSERT_EQ (row.size(), 33u);
    for (auto entry = row.begin(); const auto& c : cases)
    {
        EXPECT_EQ (entry++->key, c.name);
        for (int i = 0; i < 3; ++i)
            EXPECT_NEAR (waveform (c.name).callback (phases[i], 0, nullptr), c.expected[i], 1e-9)
                << c.name << ' ' << i;
    }
}

TEST (FunctionTable, randomStepsDrawOnceInEachCell)
{
    for (auto [name, cells] : { std::pair ("3 Rand", 6),
                                { "4 Rand", 8 },
                                { "5 Rand", 10 },
                                { "8 Rand", 16 },
                                { "10 Ran", 20 },
                                { "12 Ran", 24 } })
    {
        FunctionState state;
        int draws = 0;
        for (double phase = 0; phase < 0.999; phase += 0.01)
        {
            const auto result = waveform (name).callback (phase, 0, &state);
            EXPECT_LE (std::abs (result), 1);
            draws += result != state.previousResult;
            state.previousInput = phase;
            state.previousResult = result;
        }
        EXPECT_EQ (draws, cells - 1) << name; // the first cell holds what the state began with
    }
}

// The expected values were worked out from the formulas, apart from this code.
TEST (FunctionTable, hasTheOperatorsInTheirOrder)
{
    const std::pair<double, double> operands[] = { { 0.25, -0.5 }, { -0.3, 0.6 }, { 0.8, 1.5 } };
    const Values cases[] = {
        { "a", { 0.25, -0.3, 0.8 } },
        { "Db(a)-Db(b)", { 0.08262873934, -0.07454774557, -0.02962365107 } },
        { "ScaleDb a to b", { -0.9960913211, -0.8880897166, 2.482009853 } },
        { "a+b", { -0.25, 0.3, 2.3 } },
        { "a-b", { 0.75, -0.9, -0.7 } },
        { "(a+b)/2", { -0.125, 0.15, 1.15 } },
        { "a/2+b", { -0.375, 0.45, 1.9 } },
        { "a/4+b/2", { -0.1875, 0.225, 0.95 } },
        { "(a+2b)/3", { -0.25, 0.3, 1.266666667 } },
        { "a*b", { -0.125, -0.18, 1.2 } },
        { "-a*b", { 0.125, 0.18, -1.2 } },
        { "a*10^b", { 0.0790569415, -1.194321512, 25.29822128 } },
        { "|a+b|", { 0.25, 0.3, 2.3 } },
        { "|a-b|", { 0.75, 0.9, 0.7 } },
        { "min(a,b)", { -0.5, -0.3, 0.8 } },
        { "max(a,b)", { 0.25, 0.6, 1.5 } },
        { "Quantize b to a", { -0.5, 0.6, 1.5 } },
        { "b/(1-a)", { -0.6666666667, 0.4615384615, 7.5 } },
        { "(a+b)^2", { 0.0625, 0.09, 5.29 } },
        { "sin(a+b)", { -0.7071067812, 0.8090169944, 0.8090169944 } },
        { "cos(a+b)", { 0.7071067812, 0.5877852523, 0.5877852523 } },
        { "tri(a+b)", { -0.5, 0.6, -2.6 } },
        { "warp(a,b)", { -0.6666666667, 0.5714285714, -2.5 } },
        { "a AND b", { 0, 0, 1 } },
        { "a OR b", { 1, 1, 1 } },
        { "ramp(f=a+b)", { -6.25, 7.5, 57.5 } },
        { "ramp(f=a-b)", { 18.75, -22.5, -17.5 } },
        { "ramp(f=(a+b)/4)", { -1.5625, 1.875, 14.375 } },
        { "ramp(f=a*b)", { -3.125, -4.5, 30 } },
        { "ramp(f=-a*b)", { 3.125, 4.5, -30 } },
        { "ramp(f=a*10^b)", { 1.976423538, -29.85803779, 632.455532 } },
        { "Diode(a-b)", { 0.75, 0, 0 } },
        { "Diode(a-b+.5)", { 1.25, 0, 0 } },
        { "Diode(a-b-.5)", { 0.25, 0, 0 } },
        { "Diode(a-b+.25)", { 1, 0, 0 } },
        { "a(*unipolar)b", { -0.6875, -0.44, 1.25 } },
        { "a(/unipolar)b", { 4, -0.125, 0.44 } },
        { "Db(a)", { 0.9576162827, 0.9053297434, 0.9904988599 } },
        { "gainpad+", { -0.08105718, -0.3501516877, 0.8194785395 } },
        { "gainpad-", { 0.5454714463, -0.2487171002, 0.7793276854 } },
        { "ScaleDb(a,b)", { -0.1591035847, 0.84974342, 1.444831921 } },
        { "exp(a,1/b)", { -0.6948242188, -0.4615876029, 0.8383322377 } },
        { "a*unipolar(b)", { 0.0625, -0.24, 1 } },
        { "TeskII", { 0.25, -0.3, 0.8 } },
        { "StoreBipolarDb", { -0.9999567939, -0.9999714269, -0.9999744435 } },
        { "a(/unipolarl)b", { 1, -0.125, 0.44 } },
        { "bipolar", { -0.5, -1.6, 0.6 } },
        { "gainpad", { 0, 5.5, -1.8 } },
        { "gainpadunip", { 1, 12, -2.6 } },
        { "BipolarLogSemilin", { 0.1900974566, -0.3, 0.6272850315 } },
        { "BipolarLogLin", { 0.1900974566, -0.3000009728, 0.6272850315 } },
        { "-a(bound)b", { -1, 0.125, -0.44 } },
        { "FaderLogLin", { 0.1900974566, -0.8854439917, 0.6272850315 } },
        { "sign(a,b)", { 1, -1, -1 } },
        { "StoreBipolarDbInv", { -0.999978397, -0.9999673335, -0.9999634777 } },
        { "StoreBipolarDbHalf", { -0.9999567939, -0.9999694487, -0.9999744435 } },
        { "StoreBipolarDbHalfInv", { -0.9999694487, -0.9999673335, -0.9999694487 } },
        { "a-symmetric(b)", { 0.75, -0.9, 0.2 } },
        { "move b to middle", { 0.5, -0.5625, -0.28 } },
        { "a-boundedb", { 0.75, -0.9, -0.2 } },
        { "a-boundedsymmetric(b)", { -0.75, -1.3, 0.2 } },
        { "symmetricdeform(a,b)", { 0.625, 0.12, 0.5 } },
        { "deform(a,b)", { 0.25, 0.12, 0.8 } },
        { "RESERVED", { -0.25, 0.3, 1.266666667 } },
    };

    const auto row = FunctionTable::entries (FunctionTable::operators);
    ASSERT_EQ (row.size(), std::size (cases));
    for (auto entry = row.begin(); const auto& c : cases)
    {
        EXPECT_EQ (entry++->key, c.name);
        for (int i = 0; i < 3; ++i)
            EXPECT_NEAR (function (c.name).callback (operands[i].first, operands[i].second, nullptr),
                         c.expected[i], 1e-9 * std::max (1.0, std::abs (c.expected[i])))
                << c.name << ' ' << i;
    }
}

TEST (FunctionTable, operatorsKeepTheirSpecialCases)
{
    struct Case
    {
        const char* name;
        double a, b, expected;
    };
    for (auto& c : { Case { "a(/unipolar)b", 0.5, -1, -1 },
                     { "gainpad+", 0.3, 1, -1 },
                     { "gainpad-", 0.3, 1, -1 },
                     { "gainpad", 0, 1, 0 },
                     { "a AND b", 0, 1, 0 },
                     { "a OR b", 0, 0, 0 },
                     { "(a+2b)/3", 1, 1, 0.99999999999999 },
                     { "Db(a)", -1, 0, -1 },
                     { "Db(a)", 1, 0, 1 },
                     { "warp(a,b)", 0.5, 0.25, 0.5 } })
        EXPECT_NEAR (function (c.name).evaluate (c.a, c.b, nullptr, true), c.expected, 1e-15) << c.name;
}

TEST (FunctionTable, boundsWrapTheOperandsAndHoldTheResult)
{
    for (auto [value, wrapped] :
         { std::pair (1.0, 1.0), { -1, -1 }, { 1.5, -0.5 }, { 3, -1 }, { -1.25, 0.75 } })
        EXPECT_EQ (function ("a+b").evaluate (value, 0), wrapped) << value;

    EXPECT_EQ (function ("a+b").evaluate (0, -1.5), 0.5);
    EXPECT_EQ (function ("a+b").evaluate (0.75, 0.5), 1);
    EXPECT_EQ (function ("a+b").evaluate (1.5, 0.5, nullptr, true), 2);
}

TEST (EnvelopeKinds, turnSingleValuesIntoSignals)
{
    struct Case
    {
        const char* key;
        double value;
        bool unbounded;
        double expected;
    };
    const double second = 0.002;
    for (auto& c : { Case { "RSINGLE", 0.5, false, std::exp (-1) - 0.5 },
                     { "rmulti", 0, false, -0.5 },
                     { "RSINGLE", -0.5, false, 1 },
                     { "RSINGLE(ks)", 0.0005, false, std::exp (-1) - 0.5 },
                     { "RSINGLEADD(ks)", 0.0005, false, std::exp (-0.25) + std::exp (-1) - 0.5 },
                     { "first(c)", -3, true, 1 },
                     { "first(c)unbound", -3, true, 3 },
                     { "first(c)unbound", -3, false, 1 },
                     { "first(c)bipolar", -0.25, false, -0.25 } })
    {
        const EnvelopeInput input {
            .value = { &c.value, 1 }, .second = { &second, 1 }, .rate = 2, .unbounded = c.unbounded
        };
        EXPECT_NEAR (EnvelopeKindTable::find (c.key).evaluate (input), c.expected, 1e-15) << c.key;
    }
}

TEST (EnvelopeKinds, multiReadsBetweenAllValuesButTheFirst)
{
    const double values[] = { 0.9, 0.1, 0.2, 0.3, 0.4 };
    for (auto [position, expected] : { std::pair (1.5, 0.25),
                                       { 0.25, 0.125 },
                                       { 2.5, 0.35 },
                                       { 3, 0.4 },
                                       { 2e9, 0.4 },
                                       { -0.5, 0.1 },
                                       { 3e9, 0.1 },
                                       { std::nan (""), 0.1 } })
        EXPECT_NEAR (
            EnvelopeKindTable::find ("RMULTI").evaluate ({ .a = position * 2e-8, .b = 0.5, .value = values }),
            expected, 1e-12)
            << position;
}

TEST (EnvelopeKinds, sayWhatTheyNeed)
{
    const double one[] = { 1 }, two[] = { 1, 2 };
    const auto accepts = [] (const char* key, std::span<const double> value, std::span<const double> second)
    { return EnvelopeKindTable::find (key).canEvaluate ({ .value = value, .second = second }); };

    EXPECT_FALSE (accepts ("RSINGLE", {}, one));
    EXPECT_TRUE (accepts ("RSINGLE", one, {}));
    EXPECT_FALSE (accepts ("RMULTI", one, two));
    EXPECT_TRUE (accepts ("RMULTI", two, {}));
    EXPECT_FALSE (accepts ("RSINGLEADD(ks)", two, {}));
    EXPECT_TRUE (accepts ("RSINGLEADD(ks)", one, one));
}
} // namespace
} // namespace vorlan
