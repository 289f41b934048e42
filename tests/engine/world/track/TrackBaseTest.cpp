/*
 * Checks what tracks have in common whatever their movement: the clock, the chain of parents, the
 * offset, and what a loop carries over. A test loads a small line track from a file, then moves it
 * by frames of 100 ms or by jumping to a time. The expected placement comes from the parent's
 * movement, then the track's own, then its offset. Later steps of a test start from the time and
 * offset that earlier steps left behind.
 */
#include "tests/engine/world/track/TrackFixture.h"

namespace kivo::world {
namespace {

using namespace tests;
using math3d::Vector3;

using TrackBaseTest = TrackTest;

TEST_F(TrackBaseTest, PlaysPausesAndFinishes) {
    const Track track = Load(LineTrack({}, {10, 0, 0}));
    track->SetLoop(false);
    track->SetSpeed(2);
    // Two frames of 100 ms at speed 2 give 400 of the 1000 ms, so x is 4. Nine more frames would
    // reach 2200 ms, but without a loop the track stops at its end.
    EXPECT_THAT(After(*track, 2).position, IsNear({4, 0, 0}));
    track->Pause();
    EXPECT_FALSE(track->Update());
    EXPECT_FALSE(track->GetTransformParts(nullptr, nullptr, nullptr));
    EXPECT_TRUE(track->Play());
    EXPECT_FALSE(track->IsFinished());
    EXPECT_THAT(After(*track, 9).position, IsNear({10, 0, 0}));
    EXPECT_TRUE(track->IsFinished() && !track->IsPlaying());

    track->SetRange(200, 600);
    track->SetReverse(true);
    track->Play();
    // Playing in reverse starts from the end of the range: 600 ms less 200 ms is 400 ms.
    EXPECT_THAT(After(*track, 1).position, IsNear({4, 0, 0}));
    for (float wild : {NAN, INFINITY, 3e38f, -3e38f})
        EXPECT_THAT(At(*track, wild).position.x, testing::AllOf(testing::Ge(1.99f), testing::Le(6.01f)));
}

TEST_F(TrackBaseTest, CombinesParentTrackAndOffset) {
    const Track turning = Make(TrackType::Rotate, TrackRotateParams{.axis = kZ, .timing = {.duration = 2000}});
    ASSERT_TRUE(turning->SetParent(Load(LineTrack({}, {10, 0, 0})).get(), false));
    turning->SetOffset(Placement({0, 0, 1}, {}, {2, 2, 2}));
    // After 500 ms the parent is at x = 5. A quarter turn takes that to y = 5, and the offset
    // doubles it and adds the height of 1.
    EXPECT_THAT(After(*turning, 5).position, IsNear({0, 10, 1}));
    math3d::Matrix matrix;
    turning->GetMatrix(matrix, true);
    EXPECT_THAT(matrix.GetRow(3), IsNear({0, 5, 0}));

    turning->Pause();
    EXPECT_THAT(After(*turning, 1).position, IsNear({0, 12, 1})) << "the parent's clock is its own";
    turning->DetachParent(false);
    // Losing the parent counts as a change even while the track is paused, so one update reports
    // it and the next does not.
    EXPECT_TRUE(turning->Update());
    EXPECT_THAT(turning->GetTransform().position, IsNear({0, 0, 1}));
    EXPECT_FALSE(turning->Update());
}

TEST_F(TrackBaseTest, ParentsCanBeReplacedButNotCyclic) {
    TrackFile twoSegments = LineTrack({}, kX);
    twoSegments.segments.emplace_back();
    const Track track = Load(twoSegments), a = Load(twoSegments), b = Load(LineTrack({}, kY));
    EXPECT_EQ(track->GetParent(true), nullptr);
    EXPECT_EQ(track->DetachParent(false), nullptr);
    EXPECT_TRUE(track->SetParent(b.get(), false) && track->SetParent(a.get(), false));
    EXPECT_EQ(b->GetRefCount(), 1);
    // With true, the new parent goes to the far end of the chain, behind a, instead of replacing
    // a.
    EXPECT_TRUE(track->SetParent(b.get(), true));
    EXPECT_EQ(track->GetParent(false), a.get());
    EXPECT_EQ(track->GetParent(true), b.get());

    EXPECT_FALSE(track->SetParent(nullptr, false));
    EXPECT_FALSE(track->SetParent(track.get(), false));
    // b is already an ancestor of track, so this link would close a circle. The same holds for
    // adding a at the far end of the chain below.
    EXPECT_FALSE(b->SetParent(track.get(), false));
    EXPECT_FALSE(track->SetParent(a.get(), true));
    EXPECT_TRUE(log.Lines().empty());
    EXPECT_FALSE(a->SetParent(a.get(), false));
    EXPECT_TRUE(log.Has("do not use track instance for multiple target! ref count: 2"));

    EXPECT_EQ(track->DetachParent(true).get(), b.get());
    EXPECT_EQ(track->GetParent(true), a.get());
}

TEST_F(TrackBaseTest, LoopsAccumulateTheChosenAxes) {
    TrackFile file = LineTrack({}, {10, 20, 30});
    file.segments[0].rotations = {{}, Turn(kY, 1)};
    // After 2100 ms, two loops are complete and the third is at 100 ms. A chosen axis carries
    // twice its end value, for example 2 * 10 = 20 for X.
    const std::pair<uint16_t, Vector3> cases[] = {
        {0, {}}, {0x1000, {20, 0, 0}}, {0xA000, {0, 40, 60}}, {0x4007, {}}, {0xB007, {20, 40, 60}}};
    for (auto [flags, carried] : cases) {
        file.accumulate = flags;
        const Track track = Load(file);
        EXPECT_THAT(After(*track, 21).position, IsNear(carried + Vector3{1, 2, 3})) << flags;
        EXPECT_FALSE(track->GetOffset().HasRotation());
    }

    const Track track = Load(file);
    track->SetReverse(true);
    // Setting reverse again must not flip the direction back. From 100 ms, two frames lead to 900
    // ms of the previous loop: 9 - 10 = -1 for X.
    track->SetReverse(true);
    track->SetTime(100);
    EXPECT_THAT(After(*track, 2).position, IsNear({-1, -2, -3}));
}

TEST_F(TrackBaseTest, ALoopCountsOnceWhilePaused) {
    const Track track = Load(LineTrack({}, {10, 0, 0}));
    track->SetAccumulate(Accumulate::kX);
    track->SetParent(Load(LineTrack({}, {0, 10, 0})).get(), false);
    After(*track, 10);
    track->Pause();
    // The loop that ended before the pause adds 10 once, not again with each update. The parent
    // has wrapped to 300 ms.
    EXPECT_THAT(After(*track, 3).position, IsNear({10, 3, 0}));
}

TEST_F(TrackBaseTest, FacesItsDirection) {
    const Vector3 up = Vector3{0, 1, 1}.Normalized(), right = Vector3{1, 0, -1}.Normalized();
    const struct {
        Vector3 direction;
        bool keepsUp;
        Vector3 side;
    } cases[] = {
        {kX, true, -kZ},  {kY, true, kX}, // moves along the up vector
        {kX, false, -kZ},                 // moves along the side vector
        {up, false, kX},  {{1, 1, 1}, true, right}, {{1, 1, 1}, false, Vector3{2, -1, -1}.Normalized()},
    };
    for (const auto &c : cases) {
        TrackFile file = LineTrack({}, c.direction);
        file.facesForward = true, file.keepsUp = c.keepsUp;
        file.times.push_back(2000), file.segments[0].positions.push_back(c.direction);
        const Track track = Load(file);
        // At 1500 ms the track rests between two equal positions, so the direction must come from
        // the movement before.
        const Transform &resting = After(*track, 15);
        EXPECT_THAT(resting.rotation.GetRow(2), IsNear(c.direction.Normalized())) << &c - cases;
        EXPECT_THAT(resting.rotation.GetRow(0), IsNear(c.side)) << &c - cases;
    }
}

TEST_F(TrackBaseTest, ContinuesFromANewPosition) {
    TrackFile file = LineTrack({}, {10, 0, 0});
    file.segments[0].rotations = {Turn(kX, 1)};
    file.segments[0].scales = {{1, 2, 3}};
    const Track track = Load(file);
    track->SetOffset(Placement({5, 5, 5}, Turn(kY, 2)));
    Transform turned = At(*track, 300);
    // The file contributes the turn about X itself, which leaves a quarter turn about Z for the
    // new offset.
    turned.rotation = Placement({}, UnitProduct(Turn(kZ, kQuarterTurn), Turn(kX, 1))).rotation;
    turned.position = {0, 0, 7};
    track->SetTransform(turned);
    EXPECT_THAT(track->GetTransform().TransformPoint({1, 1, 1}), IsNear(turned.TransformPoint({1, 1, 1})));
    // Two frames move the track by 2 along its own X, which the new offset turns to Y.
    EXPECT_THAT(After(*track, 2).position, IsNear({0, 2, 7}));

    track->SetTransformParts(&kX, nullptr, nullptr);
    EXPECT_THAT(After(*track, 1).position, IsNear({1, 1, 0}));
}

TEST_F(TrackBaseTest, TruncatesLongNames) {
    const Track track = Load(LineTrack({}, kX));
    track->SetName(std::string(300, 'n').c_str());
    EXPECT_EQ(track->GetName(), std::string(259, 'n'));
    EXPECT_STREQ(track->GetFileName(), "track1.trk");
}

} // namespace
} // namespace kivo::world
