/*
 * Checks the kinds of tracks that the factory can create, from parameters, from effect records and
 * from arrays of keys. Effect records give times in seconds and angles in degrees, while the
 * tracks count in milliseconds. A kind that lacks something it needs, such as a duration, becomes
 * static instead of failing. Where the play mode goes there and back, the duration reported is
 * twice the length of one way.
 */
#include "engine/world/track/SfxTrackData.h"
#include "engine/world/track/TrackCurveBoxed.h"
#include "tests/engine/world/track/TrackFixture.h"

namespace kivo::world {
namespace {

using namespace tests;
using math3d::Vector3;
using enum PlayMode;

// Rises evenly over the keys 0 to 1. Circles read such a curve by the fraction of their duration,
// not by seconds.
KeyCurve Ramp(float from, float to) {
    KeyCurve curve;
    curve.AddKey(0, from), curve.AddKey(1, to);
    return curve;
}

class TrackKindsTest : public TrackTest {
protected:
    Track Effect(const SfxTrackData &record) { return factory.CreateFromEffectData(record); }
};

TEST(TrackMotion, SupportsAllMotionTypes) {
    using enum MotionType;
    // The value runs from 1 to 11. Swing goes there and back within one duration, so it reaches 11
    // at 500 ms. Accelerated starts at 2 per second and must cover 10 in 2 seconds, which takes an
    // acceleration of 3: after one second, 1 + 2 + 1.5 = 4.5. An unknown play mode and a duration
    // of 0 or NaN stay at the start value.
    const struct {
        MotionTiming timing;
        float time, value;
    } cases[] = {
        {{1000}, 250, 3.5f},
        {{1000}, 1250, 3.5f},
        {{1000, 0, Steady, PingPong}, 1250, 8.5f},
        {{1000, 0, Steady, Once}, 1500, 11},
        {{1000, 0, Steady, PlayMode(7)}, 500, 1},
        {{1000, 0, Swing}, 250, 6},
        {{1000, 0, Swing}, 500, 11},
        {{2000, 2, Accelerated, Once}, 1000, 4.5f},
        {{2000, 2, Accelerated, Once}, 2000, 11},
        {{1000, 0, None}, 500, 1},
        {{0}, 500, 1},
        {{NAN}, 500, 1},
    };
    for (const auto &c : cases) {
        TrackMotion motion;
        motion.Setup(1, 11, c.timing);
        EXPECT_NEAR(motion.Evaluate(c.time), c.value, 1e-4f) << &c - cases;
    }
}

TEST_F(TrackKindsTest, WithoutParametersTracksStayAtTheirOffset) {
    for (int type : {1, 2, 3, 4, 8, 9, 16, 256, 512}) {
        SCOPED_TRACE(type);
        const Track track = factory.CreateByType(TrackType(type));
        ASSERT_TRUE(track);
        EXPECT_TRUE(track->IsStatic() && !track->IsFinished() && !track->Play() && !track->Update());
        EXPECT_EQ(track->GetDuration(), 0);
        track->SetOffset(Placement(kX));
        for (float time : {0.f, 500.f, 1e30f}) {
            // The offset still applies to a static track, and the result is exact even for a huge
            // time.
            EXPECT_EQ(At(*track, time).TransformPoint({1, 2, 3}), (Vector3{2, 2, 3}));
        }
    }
    EXPECT_FALSE(factory.CreateByType(TrackType(5)));
}

TEST_F(TrackKindsTest, WithoutDurationTracksStayAtTheirStart) {
    folder.Write("way.trk", LineTrack(kX, kY).Bytes());
    VectorKeyCurve path;
    path.AddKey(0, kX), path.AddKey(1, kY);
    // Each record is arranged to start at X = 1. A circle starts at minus its radius on the X
    // axis, hence the radius of -1.
    const SfxTrackData records[] = {
        SfxTrackLineData{.startPos = kX, .endPos = kY},
        SfxTrackLineData{.startPos = kX, .endPos = kX, .timeLen = 1},
        SfxTrackCircleData{.radius = Ramp(-1, 5)},
        SfxTrackCircleData{.timeLen = 1, .endAngle = 0, .radius = Ramp(-1, 5)},
        SfxTrackSampleData{.trackSampledName = "way.trk", .timeLen = 0},
        SfxTrackSplineData{.trans = path, .timeLen = 0},
    };
    for (const SfxTrackData &record : records) {
        const Track track = Effect(record);
        EXPECT_TRUE(track->IsStatic() && !track->IsPlaying()) << &record - records;
        EXPECT_EQ(At(*track, 500).position, kX) << &record - records;
    }
    // Rotations and scales without a duration are left out altogether, instead of showing their
    // start value.
    EXPECT_FALSE(At(*Effect(SfxTrackRotateData{.startAngle = 90}), 500).HasRotation());
    EXPECT_FALSE(At(*Effect(SfxTrackScaleData{.xScale = Ramp(2, 3)}), 500).IsScaled());
    EXPECT_EQ(At(*Load({.times = {0}, .segments = {{.positions = {kX}}}}), 500).position, kX);
}

TEST_F(TrackKindsTest, LinesCanReturnAndFaceTheirDirection) {
    const Track line = Effect(SfxTrackLineData{.startPos = kY, .endPos = {10, 1, 0}, .timeLen = 1, .rotByTan = true});
    EXPECT_EQ(line->GetDuration(), 2000);
    EXPECT_THAT(After(*line, 3).position, IsNear({3, 1, 0}));
    EXPECT_THAT(line->GetTransform().rotation.GetRow(2), IsNear(kX));
    // 1300 ms is 300 ms into the way back, so x is 10 - 3 = 7 and the track faces the other way.
    EXPECT_THAT(After(*line, 10).position, IsNear({7, 1, 0}));
    EXPECT_THAT(line->GetTransform().rotation.GetRow(2), IsNear(-kX));

    const Track once = Make(TrackType::Translate, TrackLineParams{.timing = {.duration = 500, .playMode = Once},
                                                                  .orientation = {.facesForward = true}});
    EXPECT_THAT(After(*once, 7).position, IsNear({10, 0, 0}));
    EXPECT_FALSE(once->GetTransform().HasRotation());
    EXPECT_FALSE(once->InitFromEffectData(SfxTrackLineData{}));
}

TEST_F(TrackKindsTest, RotationsAndCirclesUseTheirAxes) {
    // The axis need not have unit length. After 1500 ms a track that plays once stays at 90
    // degrees, while the looping one below is back at 0 after 1000 ms.
    const Track once = Effect(SfxTrackRotateData{.timeLen = 1, .cycleType = Once, .axesDir = kZ * 5, .endAngle = 90});
    EXPECT_THAT(After(*once, 15).TransformPoint(kX), IsNear(kY));
    const Track looping = Effect(SfxTrackRotateData{.timeLen = 1, .axesDir = kZ, .endAngle = 90});
    EXPECT_THAT(After(*looping, 10).TransformPoint(kX), IsNear(kX));
    // Without an axis there is no rotation, but the offset must still move the point.
    const Track axisless = Effect(SfxTrackRotateData{.timeLen = 1, .axesDir = {}});
    axisless->SetOffset(Placement(kX));
    EXPECT_EQ(After(*axisless, 3).TransformPoint(kY), (Vector3{1, 1, 0}));

    const Track circle = Effect(SfxTrackCircleData{.axesDir = {}, .timeLen = 4, .radius = Ramp(2, 6)});
    Vector3 axis;
    circle->GetAxis(axis);
    EXPECT_EQ(axis, kY);
    EXPECT_THAT(At(*circle, 0).position, IsNear({-2, 0, 0}));
    // A quarter of the time gives a quarter of the circle, and the radius has grown from 2 to 2 +
    // 4 / 4 = 3.
    EXPECT_THAT(At(*circle, 1000).position, IsNear({0, 0, 3}));
    EXPECT_THAT(circle->GetTransform().rotation.GetRow(2), IsNear(kX));
    const Track wheel = Effect(SfxTrackCircleData{.axesDir = kX, .timeLen = 4, .radius = Ramp(2, 2)});
    EXPECT_THAT(At(*wheel, 1000).position, IsNear({0, 0, 2}));
    EXPECT_TRUE(Make(TrackType::Circle, TrackRotateParams{})->IsStatic());
}

TEST_F(TrackKindsTest, ScalesFollowALineOrCurves) {
    const Track line = Make(TrackType::Scale, TrackLineParams{.start = {1, 1, 1}, .end = {5, 1, 3}, .timing = {1000}});
    EXPECT_THAT(At(*line, 500).scale, IsNear({3, 1, 2}));
    const Track curves = Effect(SfxTrackScaleData{.xScale = Ramp(1, 5), .zScale = Ramp(2, 2), .timeLen = 1});
    EXPECT_FALSE(curves->IsStatic());
    EXPECT_THAT(At(*curves, 250).scale, IsNear({2, 1, 2}));
    // The way back has begun: 1250 ms corresponds to 750 ms, and 1 + 4 * 0.75 = 4. The missing Y
    // curve counts as a scale of 1.
    EXPECT_THAT(At(*curves, 1250).scale, IsNear({4, 1, 2}));
    EXPECT_TRUE(Effect(SfxTrackScaleData{.timeLen = 1})->IsStatic());
    const Track growing = Effect(SfxTrackScaleData{Ramp(0, 1), Ramp(0, 1), Ramp(0, 1), 1, Loop});
    // A scale of 0 is raised to a tiny value, because a transform scaled by 0 could not be
    // inverted.
    EXPECT_EQ(At(*growing, 0).scale, (Vector3{1e-5f, 1e-5f, 1e-5f}));
    EXPECT_THAT(At(*growing, 750).scale, IsNear({0.75f, 0.75f, 0.75f}));
}

TEST_F(TrackKindsTest, ADirectionIsFixed) {
    // The level has to be lowered before the tracks are created, as the messages expected below
    // are logged on the way.
    log.SetLevel(common::LogLevel::FrameTrace);
    EXPECT_THAT(At(*Effect(SfxTrackDirectionData{.forward = kX * 3}), 100).TransformPoint(kZ), IsNear(kX));
    const Track rolled = Effect(SfxTrackDirectionData{.forward = {}, .roll = kQuarterTurn});
    EXPECT_TRUE(log.Has("track.forward(0, 0, 0) having been rejust to (0, 0, 1)"));
    // The roll turns about the forward axis, here Z by default, so X goes to Y and Z stays.
    EXPECT_THAT(rolled->GetTransform().TransformPoint({1, 0, 1}), IsNear({0, 1, 1}));
    EXPECT_FALSE(rolled->Init(TrackLineParams{}));
    EXPECT_TRUE(log.Has(" TrackDirection::Init"));
}

TEST_F(TrackKindsTest, ASplinePassesItsKeys) {
    SfxTrackSplineData record = {.timeLen = 2};
    record.trans.AddKey(0, {}), record.trans.AddKey(1, {10, 0, 0}), record.trans.AddKey(4, {10, 30, 0});
    const Track spline = Effect(record);
    EXPECT_THAT(After(*spline, 5).position, IsNear({5, 0, 0}));
    // The keys are in seconds and are not stretched. The track stops at 2 seconds, a third of the
    // way from the key at 1 to the key at 4, so y is 10.
    EXPECT_THAT(After(*spline, 30).position, IsNear({10, 10, 0}));
    spline->SetDuration(4);
    spline->SetPlayMode(PingPong);
    EXPECT_EQ(spline->GetDuration(), 8000);
    // A longer duration opens up the rest of the curve. 5000 ms on the way there and back is
    // second 3, two thirds of the last part, so y is 20.
    EXPECT_THAT(At(*spline, 5000).position, IsNear({10, 20, 0}));
    EXPECT_FALSE(spline->Init(TrackLineParams{}));
}

TEST_F(TrackKindsTest, AnEffectCanStretchATrackFile) {
    TrackFile file = LineTrack({}, {10, 0, 0});
    file.segments[0].scales = {{3, 3, 3}};
    folder.Write("way.trk", file.Bytes());
    // About Y takes X to -Z, which about X takes to Y.
    const Track track =
        Effect(SfxTrackSampleData{"way.trk", 4, kZ, {kQuarterTurn, kQuarterTurn, 0}, {2, 2, 2}, PingPong});
    EXPECT_EQ(track->GetDuration(), 8000);
    // The file's one second is stretched to four, so 1000 ms gives x = 2.5. The record doubles
    // that to 5, turns it to Y and adds its position.
    EXPECT_THAT(At(*track, 1000).position, IsNear({0, 5, 1}));
    EXPECT_THAT(At(*track, 5000).position, IsNear({0, 15, 1}));
    // Neither the scale in the file nor the one in the record may reach the object. The latter
    // just enlarges the path.
    EXPECT_FALSE(track->GetTransform().IsScaled());

    EXPECT_FALSE(Effect(SfxTrackSampleData{}));
    EXPECT_TRUE(log.Has("TrackSampled created failed, TrackSampledName, key element created from xmlDoc, is empty"));
    EXPECT_FALSE(Effect(SfxTrackSampleData{"missing.trk"}));
}

TEST_F(TrackKindsTest, ASampledTrackUsesArrays) {
    const float times[] = {0, 500};
    const Vector3 positions[] = {{}, {10, 0, 0}, {}}, scale[] = {{2, 2, 2}};
    TrackSampledParams keys = {
        .playMode = PingPong, .times = times, .positions = std::span(positions).first(2), .scales = scale};
    const Track track = Make(TrackType::Sampled, keys);
    // 600 ms is 100 ms into the way back, which gives x = 8. The single scale applies to all
    // times.
    EXPECT_THAT(After(*track, 6).TransformPoint(kY), IsNear({8, 2, 0}));
    EXPECT_FALSE(track->Init(TrackSampledParams{}));
    keys.positions = positions;
    // Three positions do not fit two times.
    EXPECT_FALSE(track->Init(keys));
}

TEST_F(TrackKindsTest, BoxedTracksMoveRandomlyInTheirBox) {
    const Track first = Make(TrackType::CurveBoxed, TrackLineParams{}), second = Make(TrackType::CurveBoxed, {});
    auto &boxed = static_cast<TrackCurveBoxed &>(*first), &other = static_cast<TrackCurveBoxed &>(*second);
    // The last value must not be 0, otherwise the path is refused.
    EXPECT_FALSE(boxed.SetPath({{10, 2, 10}, 0.001f, 0}));
    ASSERT_TRUE(boxed.SetPath({{10, 2, 10}, 0.001f, 0.05f}) && other.SetPath({{10, 2, 10}, 0.001f, 0.05f}));
    float walked = 0, alongItsFace = 0;
    for (int frame = 0; frame < 2000; ++frame) {
        const Vector3 before = boxed.GetTransform().position, step = After(boxed, 1).position - before;
        // A speed of 0.001 per ms gives 0.1 per frame, and 200 over the 2000 frames. The straight
        // steps are a little shorter than the curve, which the tolerances below allow for.
        ASSERT_LT(step.Length(), 0.1001f);
        ASSERT_TRUE(boxed.IsInsideBox(boxed.GetTransform().position * 0.8f)) << "a curve may bulge out a little";
        walked += step.Length();
        alongItsFace += step.Dot(boxed.GetTransform().rotation.GetRow(2));
    }
    EXPECT_NEAR(walked, 200, 2);
    EXPECT_NEAR(alongItsFace, 200, 4);
    // Equal settings and equal times must still give different paths.
    EXPECT_GT((At(other, boxed.GetTime()).position - boxed.GetTransform().position).Length(), 0.01f);
    EXPECT_TRUE(boxed.IsInsideBox(At(boxed, 1e30f).position * 0.8f));
}

} // namespace
} // namespace kivo::world
