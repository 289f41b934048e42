/*
 * Checks how key curves turn a time into a value. A time is first mapped into the range of the
 * keys, by clamping, wrapping or going back and forth, and then the value is interpolated between
 * the neighbouring keys. The cases cover empty curves, single keys, replaced keys and times that
 * are not finite. The last test repeats the basics for colors, vectors and switches.
 */
#include "engine/world/track/KeyCurve.h"

#include "tests/support/world/WorldFixture.h"

namespace kivo::world {
namespace {

using enum ChangeType;

KeyCurve Curve(ChangeType type, std::initializer_list<KeyCurve::Key> keys) {
    KeyCurve curve;
    curve.changeType = type;
    for (auto [time, value] : keys) curve.AddKey(time, value);
    return curve;
}

TEST(KeyCurve, MapsTimesByItsChangeType) {
    const struct {
        ChangeType type;
        float first, last;
        // A float near 1e7 has steps of 1 and would lose the fraction of 0.3.
        double time;
        float mapped;
    } cases[] = {
        {Clamp, 0, 1, -1, 0},
        {Clamp, 2, 4, 7, 4},
        {Clamp, 2, 4, 1, 1}, // because the range contains 0
        {Wrap, 0, 1, 1.25f, 0.25f},
        {Wrap, 0, 1, -0.25f, 0.75f},
        {Wrap, -1, 1, 1.5f, -0.5f},
        {Wrap, 0, 1, 1e7 + 0.3, 0.3f}, // after months of play
        {PingPong, 0, 1, 1.25f, 0.75f},
        {PingPong, 0, 1, 2.5f, 0.5f},
        {PingPong, 2, 4, 5, 3},
        {PingPong, -1, 1, -0.5f, 0.5f}, // the start of the range is not added again
        {NormalizedWrap, 0, 1, 5, 0},
        {NormalizedWrap, 0, 0.75f, 5, 0.25f},
        {NormalizedPingPong, 0, 0.75f, 5, 0.5f},
        {ChangeType(9), 0, 1, 5, 5},
        {Wrap, 0, 0, 5, 0}, // the period is 0
        {PingPong, 0, 0, 5, 0},
    };
    // Only the key times matter to MapTime. If both are equal, the curve has a single key.
    for (const auto &c : cases)
        EXPECT_FLOAT_EQ(Curve(c.type, {{c.first, 1}, {c.last, 3}}).MapTime(c.time), c.mapped) << &c - cases;
}

TEST(KeyCurve, InterpolatesLinearly) {
    // The clamped keys are added out of order on purpose, as AddKey must sort them.
    const KeyCurve clamped = Curve(Clamp, {{3, 0}, {1, 1}, {2, 3}}), wrapped = Curve(Wrap, {{0, 1}, {2, 3}});
    for (auto [time, value] : {KeyCurve::Key{-1, 1}, {0.5f, 1}, {1.5f, 2}, {2, 3}, {2.5f, 1.5f}, {7, 0}})
        EXPECT_FLOAT_EQ(clamped.Sample(time), value) << time;
    // Half of the last time 3 is 1.5, which lies midway between the values 1 and 3.
    EXPECT_EQ(clamped.SampleNormalized(0.5f), 2);
    EXPECT_EQ(wrapped.SampleNormalized(-0.5f), 1);
    EXPECT_EQ(wrapped.SampleNormalized(1.25f), 1) << "cut to the end, which wraps to the start";
    EXPECT_EQ(wrapped.NormalizedTime(2.5f), 0.25f);
    EXPECT_EQ(KeyCurve().NormalizedTime(7), 7);
    // Times that are not finite must still give the value of one of the ends.
    for (float wild : {NAN, INFINITY, -INFINITY}) EXPECT_THAT(wrapped.Sample(wild), testing::AnyOf(1, 3));
    EXPECT_EQ(Curve(Wrap, {{0, 4}}).Sample(9), 4);
}

TEST(KeyCurve, AnotherKeyAtTheSameTimeReplacesTheValue) {
    const KeyCurve curve = Curve(Clamp, {{1, 9}, {2, 5}, {1, 4}, {NAN, 100}});
    float time = -1, value = -1;
    // Only two keys exist, because the NAN key is dropped. A failed GetKey leaves its outputs
    // untouched.
    EXPECT_FALSE(curve.GetKey(2, time, value));
    EXPECT_EQ(time, -1);
    EXPECT_TRUE(curve.GetKey(0, time, value));
    EXPECT_EQ(std::pair(time, value), std::pair(1.f, 4.f));
    // The value range never shrinks: the replaced 9 still counts, but the 100 of the dropped key
    // does not.
    EXPECT_EQ(std::pair(curve.GetMinValue(), curve.GetMaxValue()), std::pair(4.f, 9.f));
}

TEST(KeyCurve, SupportsColorsVectorsAndSwitches) {
    ColorKeyCurve color;
    VectorKeyCurve vector;
    BoolCurve flag;
    EXPECT_EQ(KeyCurve().Sample(1), 0);
    EXPECT_EQ(color.Sample(1).value, 0xFFFFFFFF);
    EXPECT_FALSE(flag.Sample(1));

    color.AddKey(0, 0xFF000080), color.AddKey(1, 0x7F804000);
    vector.AddKey(0, {2, 0, 9}), vector.AddKey(1, {2, 4, 1});
    flag.AddKey(0, false), flag.AddKey(1, true);
    EXPECT_EQ(color.Sample(0.5f).value, 0xBF402040);
    // Colors are compared as whole numbers, as a minimum per channel would be 0x7F000000.
    EXPECT_EQ(color.GetMinValue().value, 0x7F804000u);
    EXPECT_THAT(vector.Sample(0.25f), tests::IsNear({2, 1, 7}));
    // Vectors are compared as a whole too: x is equal, so y decides, and z stays 1.
    EXPECT_EQ(vector.GetMaxValue(), (math3d::Vector3{2, 4, 1}));
    // A switch keeps its value until the next key is reached.
    EXPECT_FALSE(flag.Sample(0.99f));
    EXPECT_TRUE(flag.Sample(1));
}

} // namespace
} // namespace kivo::world
