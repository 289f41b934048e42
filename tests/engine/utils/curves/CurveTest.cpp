/*
 * Checks the easing functions and the keyframe curves that are loaded from XML. The ease tests
 * compare mode numbers and sampled values with a table. The curve tests share kFile, which mixes
 * usable and broken curves: one test evaluates its first usable curve, the other counts which
 * curves survive loading from text or a file. A change to kFile therefore affects both.
 */
#include "engine/utils/curves/InterpCurve.h"

#include "tests/support/TempFolder.h"

#include <gtest/gtest.h>

#include <filesystem>

namespace curve {
namespace {

TEST(Ease, ModesHaveTheirNumbersAndCurves) {
    // A row's position is its mode number, so the order must match EaseModeFromName. As an
    // example, inQuad after 0.3 of 2 seconds is 1 + 2 * 0.15 * 0.15 = 1.045.
    struct {
        const char *name;
        float values[3];
    } const modes[] = {
        // Values of a change from 1 to 3 in 2 seconds, after 0.3, 0.9, and 1.7 seconds.
        {"linear", {1.300000f, 1.900000f, 2.700000f}},       {"inQuad", {1.045000f, 1.405000f, 2.445000f}},
        {"outQuad", {1.555000f, 2.395000f, 2.955000f}},      {"inOutQuad", {1.090000f, 1.810000f, 2.910000f}},
        {"outInQuad", {1.510000f, 1.990000f, 2.490000f}},    {"inCubic", {1.006750f, 1.182250f, 2.228250f}},
        {"outCubic", {1.771750f, 2.667250f, 2.993250f}},     {"inOutCubic", {1.027000f, 1.729000f, 2.973000f}},
        {"outInCubic", {1.657000f, 1.999000f, 2.343000f}},   {"inQuart", {1.001013f, 1.082013f, 2.044013f}},
        {"outQuart", {1.955988f, 2.816987f, 2.998988f}},     {"inOutQuart", {1.008100f, 1.656100f, 2.991900f}},
        {"outInQuart", {1.759900f, 1.999900f, 2.240100f}},   {"inQuint", {1.000152f, 1.036906f, 1.887411f}},
        {"outQuint", {2.112589f, 2.899343f, 2.999848f}},     {"inOutQuint", {1.002430f, 1.590490f, 2.997570f}},
        {"outInQuint", {1.831930f, 1.999990f, 2.168070f}},   {"inSine", {1.055260f, 1.479188f, 2.533109f}},
        {"outSine", {1.466891f, 2.298896f, 2.944740f}},      {"inOutSine", {1.108993f, 1.843566f, 2.891007f}},
        {"outInSine", {1.453990f, 1.987688f, 2.546010f}},    {"inExpo", {1.003524f, 1.042194f, 1.705107f}},
        {"outExpo", {2.294186f, 2.913523f, 2.996470f}},      {"inOutExpo", {1.006813f, 1.499000f, 2.993184f}},
        {"outInExpo", {1.875875f, 1.999045f, 2.124000f}},    {"inCirc", {1.022628f, 1.213943f, 1.946435f}},
        {"outCirc", {2.053565f, 2.670329f, 2.977372f}},      {"inOutCirc", {1.046061f, 1.564110f, 2.953939f}},
        {"outInCirc", {1.714143f, 1.994987f, 2.285857f}},    {"inElastic", {0.998851f, 1.017975f, 1.672499f}},
        {"outElastic", {2.327501f, 2.948047f, 3.001149f}},   {"inOutElastic", {1.000817f, 1.489074f, 2.999183f}},
        {"outInElastic", {1.898873f, 2.000604f, 2.101127f}}, {"inBack", {0.941665f, 0.803223f, 1.859433f}},
        {"outBack", {2.140567f, 3.130505f, 3.058335f}},      {"inOutBack", {0.777694f, 1.408464f, 3.222306f}},
        {"outInBack", {1.907132f, 2.014314f, 2.092868f}},    {"inBounce", {1.109688f, 1.499688f, 2.659687f}},
        {"outBounce", {1.340313f, 2.637812f, 2.890312f}},    {"inOutBounce", {1.069375f, 1.924375f, 2.930625f}},
        {"outInBounce", {1.680625f, 1.988125f, 2.319375f}},
    };
    const C_Vector4 from = {1, 1, 0, 0}, to = {3, 1, 0, 0};
    for (int mode = 0; mode < 41; ++mode) {
        SCOPED_TRACE(modes[mode].name);
        EXPECT_EQ(EaseModeFromName(modes[mode].name), mode);
        const float times[] = {0.3f, 0.9f, 1.7f};
        for (int i = 0; i < 3; ++i) EXPECT_NEAR(Ease(mode, times[i], from, to, 2).x, modes[mode].values[i], 2e-6f);
        EXPECT_NEAR(Ease(mode, 0, from, to, 2).x, 1, 0.0021f); // exponential modes do not start and end exactly
        // The inExpo row fits 1 + 2 * (2^(10 * (t / 2 - 1)) - 0.001), which gives 2.998 at 2
        // seconds, just within this tolerance.
        EXPECT_NEAR(Ease(mode, 2, from, to, 2).x, 3, 0.0021f);
    }
    EXPECT_EQ(EaseModeFromName("Linear"), -1);
    EXPECT_EQ(EaseModeFromName(""), -1);
    // The table ends at mode 40. A mode outside it gives a zero vector, not the start or end
    // value.
    EXPECT_EQ(Ease(41, 1, from, to, 2), C_Vector4());
    EXPECT_EQ(Ease(-1, 1, from, to, 2), C_Vector4());
}

TEST(Ease, ElasticModesOscillateWithoutAChange) {
    const int mode = EaseModeFromName("inElastic");
    // The arguments are time, start, change and duration, as plain numbers. The offset expected
    // here is below 0.000005, so a tolerance like the one above would hide it.
    EXPECT_NEAR(GetEaseFunction(mode)(0.5, 1, 0.0005, 2), 1.0000047841596538, 1e-12);
}

// The keys of the first "move" curve are out of order on purpose, and its value lists hold more or
// fewer numbers than its dim. The second "move" has the same name but no keys, and "last" is a
// valid curve without keys.
constexpr char kFile[] = R"(<curves>
    <curve name="no dimensions"/>
    <curve name="move" dim="2">
        <key time="3" value="8,8,8,8,"/>
        <key time="0" value="0,0," mode="linear"/>
        <key time="1" value="2,1,x,4,5," rh="9,0,9,0,9,0,9,8," mode="linear"/>
        <key value="-1,1" time="-1"/>
        <key time="2" value="2,1," lh="0,2,0,1,0,0,0,4"/>
    </curve>
    <curve name="move" dim="1"/>
    <curve name="too many" dim="5"/>
    <curve name="last" dim="4"/>
</curves>)";

TEST(InterpCurve, InterpolatesBetweenKeys) {
    const CurvePtr curve = LoadCurveFromText(kFile, "move");
    ASSERT_TRUE(curve);
    // Five keys mean that the first of the two curves with this name was chosen. Finding time -1
    // in front shows that loading sorts the keys, as the file starts with time 3.
    ASSERT_EQ(curve->keys.size(), 5u);
    // Without a comma at the end of the list, the last digit is lost.
    EXPECT_EQ(curve->keys[0].value, (C_Vector4{-1, 0, 0, 0}));
    struct {
        float time;
        C_Vector4 value;
        // The time that was really sampled. It equals the requested time between the first and
        // last key and is clamped outside: -5 gives -1, and 9 gives 3.
        float valueTime;
    } const cases[] = {
        {-5, {-1, 0, 0, 0}, -1},
        {-1, {-1, 0, 0, 0}, -1},
        {0, {0, 0, 0, 0}, 0},
        {0.5f, {1, 0.5f, 0, 2}, 0.5f},
        {1, {2, 1, 0, 4}, 1},
        // A Bezier segment; the handle's last number has lost its last digit.
        {1.5f, {1.25f, 0.625f, 0, 3.5f}, 1.5f},
        {3, {8, 8, 8, 8}, 3},
        {9, {8, 8, 8, 8}, 3},
    };
    // At 1.5 the key at 2 has no mode, so the segment leading to it is a Bezier curve although the
    // key at 1 is linear. The second number of each handle pair is an absolute control value; the
    // first does not affect the result. For x this is (2 + 3 * 0 + 3 * 2 + 2) / 8 = 1.25, and for
    // the fourth component (4 + 3 * 8 + 3 * 0 + 0) / 8 = 3.5.
    for (const auto &[time, value, valueTime] : cases) {
        SCOPED_TRACE(time);
        C_Vector4 sample;
        float sampleTime;
        ASSERT_TRUE(curve->Evaluate(time, sample, &sampleTime));
        EXPECT_EQ(sample, value);
        EXPECT_EQ(sampleTime, valueTime);
    }
}

TEST(InterpCurve, SkipsInvalidCurves) {
    EXPECT_FALSE(LoadCurveFromText(kFile, nullptr)); // loads the first curve, which is broken
    EXPECT_FALSE(LoadCurveFromText(kFile, "too many"));
    EXPECT_FALSE(LoadCurveFromText(kFile, "missing"));
    EXPECT_FALSE(LoadCurveFromText("<curves><curve", nullptr));
    EXPECT_FALSE(LoadCurveFromText({}, nullptr));
    EXPECT_FALSE(LoadCurveFromText("<curves/>", nullptr));
    C_Vector4 value;
    // The curve loads, but without keys there is nothing to evaluate.
    EXPECT_FALSE(LoadCurveFromText(kFile, "last")->Evaluate(0, value));

    // Must outlive the loads below, which use the same relative path as Write.
    const kivo::tests::TempFolder folder;
    const std::string path = "curves.xml";
    folder.Write(path, kFile);
    EXPECT_EQ(LoadCurveFromFile(path, "last")->name, "last");
    const std::vector<CurvePtr> curves = LoadCurves(path);
    // Both "move" curves and "last" remain: duplicate names are kept, while a missing dim or one
    // of 5 drops the curve.
    ASSERT_EQ(curves.size(), 3u);
    EXPECT_EQ(curves[0]->keys.size(), 5u);
    EXPECT_EQ(curves[1]->name, "move");
    EXPECT_EQ(curves[2]->name, "last");
    // With the file gone, loading has to fail, so results must not come from an earlier load.
    std::filesystem::remove(path);
    EXPECT_FALSE(LoadCurveFromFile(path, "last"));
    EXPECT_TRUE(LoadCurves(path).empty());
}

} // namespace
} // namespace curve
