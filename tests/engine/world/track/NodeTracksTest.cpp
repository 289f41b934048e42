/*
 * Checks how tracks move the nodes of a scene. A node is attached to a track, the scene is updated
 * in frames of 100 ms, and the world position is compared after each run of frames. An absolute
 * track is combined with the node's own transform, while a relative one moves the node on from
 * where it is. Further tests blend between tracks, seek, change the parent of a node and count who
 * still holds a track. Most tracks here cover one unit per frame, so expected positions can be
 * counted in frames.
 */
#include "tests/engine/world/track/TrackFixture.h"
#include "tests/support/heap/HeapCalls.h"

namespace kivo::world {
namespace {

using namespace tests;
using math3d::Vector3;

class NodeTracksTest : public TrackTest {
protected:
    NodeTracksTest() { AddCamera(); }

    // Returns the position of the node after `count` frames.
    const Vector3 &Frames(int count) {
        while (count-- > 0) scene->Update(100);
        // Reads the node after the last update, so it must not be called once a test has released
        // the node.
        return node.GetWorldPosition();
    }
    // A track that moves one unit per frame.
    Track Along(const Vector3 &direction, const Vector3 &start = {}) {
        // 100 units in 10000 ms are one unit per 100 ms.
        return Load({.times = {0, 10000}, .segments = {{.positions = {start, start + direction * 100}}}});
    }

    Probe &probe = *new Probe;
    // Must be declared after the probe, because members are initialized in this order.
    SpaceNode &node = *SpaceNode::Of(scene->AddObject(&probe));
};

TEST_F(NodeTracksTest, ATrackMovesTheNodeAndItsChildren) {
    const ISpaceNode &child = *node.AddChild(new Probe, false);
    node.SetLocalTransform(Placement(kZ, Turn(kZ, kQuarterTurn)));
    const Track track = Along(kX);
    ASSERT_TRUE(node.AttachToTrack(track.get(), {.startPosition = 200}));
    // The first frame shows the start position of 200 ms, which is 2 units, and only then advances
    // the time. The node's own quarter turn takes the track's X direction to Y.
    EXPECT_THAT(Frames(1), IsNear({0, 2, 1}));
    EXPECT_THAT(Frames(2), IsNear({0, 4, 1}));
    // The time is one frame ahead of the shown position, which belongs to 400 ms.
    EXPECT_EQ(track->GetTime(), 500);
    EXPECT_THAT(child.GetWorldPosition(), IsNear({0, 4, 1}));
    // The track does not change the node's own position, so setting it below shifts the whole
    // path.
    EXPECT_EQ(node.GetPosition(), kZ);
    node.SetPosition({0, 0, 9});
    EXPECT_THAT(Frames(1), IsNear({0, 5, 9}));

    EXPECT_EQ(node.DetachFromTrack().get(), track.get());
    EXPECT_EQ(track->GetRefCount(), 1);
    node.SetPosition(kX);
    EXPECT_EQ(Frames(2), kX);
    EXPECT_EQ(node.DetachFromTrack(), nullptr);
}

TEST_F(NodeTracksTest, PausedOrDisabledTracksDoNotMoveTheNode) {
    node.AttachToTrack(Along(kX).get(), {});
    Frames(2);
    node.GetTrack()->Pause();
    // This frame still moves the node from 1 to 2, the place of the paused time. The moves are
    // counted only after it.
    Frames(1);
    const int moves = probe.moves;
    EXPECT_THAT(Frames(5), IsNear({2, 0, 0}));
    node.GetTrack()->Play();
    node.SetTrackEnabled(false);
    Frames(3);
    EXPECT_EQ(probe.moves, moves);
    node.SetTrackEnabled(true);
    // The clock of a disabled track keeps running: 200 ms plus the three hidden frames give 5
    // units.
    EXPECT_THAT(Frames(1), IsNear({5, 0, 0}));
    EXPECT_EQ(node.DetachFromTrack()->GetTime(), 600) << "the node was its last holder";
}

TEST_F(NodeTracksTest, ATrackChangesOnlyItsChannels) {
    const TrackFile file = {.times = {0, 1000}, .segments = {{{kZ}, {Turn(kZ, kQuarterTurn)}, {{2, 2, 2}}}}};
    // Bit 1 is the position, bit 2 the rotation and bit 4 the scale. The value 9 contains a bit
    // beyond these, and the node stays as it was.
    const std::pair<uint16_t, Vector3> cases[] = {{1, {1, 0, 1}}, {2, kY}, {4, kX * 2}, {7, {0, 2, 1}}, {9, kX}};
    for (auto [channels, point] : cases) {
        node.AttachToTrack(Load(file).get(), {.channels = channels});
        Frames(1);
        EXPECT_THAT(node.GetWorldTransform().TransformPoint(kX), IsNear(point)) << channels;
        node.DetachFromTrack();
        node.SetPosition({});
    }
}

TEST_F(NodeTracksTest, NodesFaceTheDirectionOfTheTrack) {
    TrackFile file = {.facesForward = true, .times = {0, 1000, 2000}, .segments = {{{{}, kX * 10, kY * 10}}}};
    const Track track = Load(file);
    // The forward direction of a node is its Z axis.
    const auto ahead = [&] { return node.GetWorldTransform().TransformPoint(kZ) - node.GetWorldPosition(); };
    for (const int framesBefore : {0, 15}) { // the second time, it comes from another direction
        Frames(framesBefore);
        node.DetachFromTrack();
        node.AttachToTrack(track.get(), {});
        Frames(1);
        EXPECT_THAT(ahead(), IsNear(kX)) << framesBefore;
    }
    // The track time is now 2000, the end, which wraps to the start. The jump back must not be
    // taken for a direction.
    EXPECT_THAT(Frames(20), IsNear({})) << "the next round";
    EXPECT_THAT(ahead(), IsNear(kX));
}

TEST_F(NodeTracksTest, ATrackMovesOnlyOneNode) {
    const Track track = Along(kX);
    ISpaceNode &other = *scene->AddObject(new Probe);
    EXPECT_FALSE(node.AttachToTrack(track.get(), {.channels = 0}));
    EXPECT_TRUE(node.AttachToTrack(track.get(), {}));
    // Attaching the same track to the same node again is refused quietly, while another node gets
    // a message. The two references are those of the test and of the node.
    EXPECT_FALSE(node.AttachToTrack(track.get(), {}));
    EXPECT_TRUE(log.Lines().empty());
    EXPECT_FALSE(other.AttachToTrack(track.get(), {}));
    EXPECT_TRUE(log.Has("Do not use track instance for multiple target! ref count: 2"));

    node.AttachToTrack(Along(kY).get(), {.blendTime = 1000});
    // The first track is still being blended out and belongs to its node until that ends.
    EXPECT_FALSE(other.AttachToTrack(track.get(), {}));
    node.DetachFromTrack();
    EXPECT_TRUE(other.AttachToTrack(track.get(), {})) << "what was being blended out is free too";
    other.Release();
    EXPECT_EQ(track->GetRefCount(), 1);
}

TEST_F(NodeTracksTest, ATrackRestartsForItsNextNode) {
    TrackFile file = LineTrack({}, kX * 10);
    file.accumulate = Accumulate::kX;
    const Track track = Load(file);
    // Accumulation adds the length of each round, so the node goes past 10 instead of jumping
    // back. Each attachment must start without the rounds of the previous one. The absolute track
    // shows its start in the first frame, but the relative one already moves, hence 35 and 36.
    for (const bool relative : {false, true, false}) {
        const Vector3 start = relative ? kY : Vector3{};
        node.SetPosition(start);
        node.AttachToTrack(track.get(), {.relative = relative});
        EXPECT_THAT(Frames(36), IsNear(start + kX * (relative ? 36 : 35)));
        node.DetachFromTrack();
    }
}

TEST_F(NodeTracksTest, BlendsBetweenTracksWithoutAJump) {
    node.SetPosition(kZ);
    const Track first = Along(kX), second = Along(kY, {0, 8, 0});
    node.AttachToTrack(first.get(), {});
    Frames(8);
    node.AttachToTrack(second.get(), {.blendTime = 400});
    // The weight of the second track grows by 100 / 400 per frame, and both tracks keep running.
    // In the first frame, x is 8 * 0.75 = 6 and y is 8 * 0.25 = 2.
    for (Vector3 expected : {Vector3{6, 2, 1}, {4.5f, 4.5f, 1}, {2.5f, 7.5f, 1}, {0, 11, 1}, {0, 12, 1}})
        EXPECT_THAT(Frames(1), IsNear(expected));
    EXPECT_EQ(node.GetPosition(), kZ);
    EXPECT_EQ(first->GetRefCount(), 1);
    EXPECT_FALSE(first->IsPlaying());
}

TEST_F(NodeTracksTest, ANewBlendStartsAtTheCurrentPosition) {
    node.AttachToTrack(Along({}, {100, 0, 0}).get(), {.blendTime = 1000});
    EXPECT_THAT(Frames(2), IsNear({20, 0, 0}));
    node.AttachToTrack(Along({}, {0, 8, 0}).get(), {.blendTime = 400});
    // The interrupted blend stands still at x = 20 and is the start of the new one: 20 * 0.75 = 15
    // and 8 * 0.25 = 2.
    EXPECT_THAT(Frames(1), IsNear({15, 2, 0}));
    EXPECT_THAT(Frames(3), IsNear({0, 8, 0}));
}

TEST_F(NodeTracksTest, ABlendWithoutAPreviousTrackUsesTheTrackSpeed) {
    const Track track = Along(kX, {8, 0, 0});
    track->SetSpeed(2);
    node.AttachToTrack(track.get(), {.blendTime = 800});
    // Pausing stops the track but not the blend. At speed 2, its 800 ms pass in four frames.
    track->Pause();
    for (float x : {2.f, 4.f, 6.f, 8.f, 8.f}) EXPECT_THAT(Frames(1), IsNear(kX * x));
}

TEST_F(NodeTracksTest, CanReturnToThePreviousTrackDuringABlend) {
    node.AttachToTrack(Along(kX).get(), {});
    ITrack *const first = node.GetTrack();
    node.AttachToTrack(Along(kY).get(), {.blendTime = 500});
    ASSERT_TRUE(node.AttachToTrack(first, {.blendTime = 200}));
    // The first track was never restarted, so the fourth frame shows 300 ms. The second track is
    // gone once the blend of 200 ms is over.
    EXPECT_THAT(Frames(4), IsNear({3, 0, 0}));
    EXPECT_EQ(factory.GetTrackCount(), 1);

    // Detaching over time leaves the node in its place, and the track still exists two frames
    // later.
    node.DetachFromTrack(500);
    EXPECT_THAT(Frames(2), IsNear({3, 0, 0}));
    EXPECT_EQ(factory.GetTrackCount(), 1);
    // A blend time of NAN counts as no blend, so the second frame is already on the new track.
    node.AttachToTrack(Along(kY).get(), {.blendTime = NAN});
    EXPECT_THAT(Frames(2), IsNear(kY));
}

TEST_F(NodeTracksTest, ARelativeTrackContinuesFromTheNodePosition) {
    node.SetLocalTransform(Placement({5, 5, 5}, {}, {2, 2, 2}));
    node.AttachToTrack(Along(kX, {70, 70, 70}).get(), {.relative = true, .startPosition = 300});
    // Only the movement of the track counts, not its offset of 70. The node's scale of 2 doubles
    // each step: 5 + 2 * 2 = 9.
    EXPECT_THAT(Frames(2), IsNear({9, 5, 5}));
    node.SetPosition(kZ);
    EXPECT_THAT(Frames(1), IsNear({2, 0, 1}));
    for (Vector3 expected : {Vector3{2, 2, 1}, {0, 2, 1}, {0, 0, 1}}) {
        node.RotateZ(kQuarterTurn);
        EXPECT_THAT(Frames(1), IsNear(expected)) << "steered in every frame";
    }
    EXPECT_THAT(node.GetWorldScale(), IsNear({2, 2, 2}));
}

TEST_F(NodeTracksTest, ARelativeTrackKeepsOtherChannels) {
    TrackFile file = LineTrack({}, {10, 0, 0});
    file.segments[0].rotations = {Turn(kX, 1), Turn(kY, 2)};
    node.SetLocalTransform(Placement(kZ, Turn(kZ, kQuarterTurn)));
    node.AttachToTrack(Load(file).get(), {.relative = true, .channels = TransChannel::kPosition});
    EXPECT_THAT(Frames(3), IsNear({0, 3, 1}));
    EXPECT_THAT(node.GetWorldRotation().GetRow(0), IsNear(kY));
}

TEST_F(NodeTracksTest, SeekingARelativeTrackMayMoveTheNode) {
    for (const float blendTime : {0.f, 1000.f}) {
        for (const bool takesNodeAlong : {false, true}) {
            node.AttachToTrack(Along(kY).get(), {.relative = true});
            node.AttachToTrack(Along(kX).get(), {.blendTime = blendTime, .relative = true});
            Frames(5);
            // From 500 to 7000 ms, the track covers 65 units. The node makes this jump only if it
            // is taken along.
            const Vector3 position = node.GetPosition() + kX * (takesNodeAlong ? 65 : 0);
            node.SetTrackTime(7000, takesNodeAlong);
            EXPECT_THAT(node.GetPosition(), IsNear(position));
            // No share of the old Y movement remains, so seeking also ends a blend that was only
            // half done.
            EXPECT_THAT(Frames(2), IsNear(position + kX * 2));
        }
    }
}

TEST_F(NodeTracksTest, ARelativeBlendCombinesTheMovements) {
    for (bool wasRelative : {true, false}) {
        node.DetachFromTrack();
        node.SetPosition({});
        node.AttachToTrack(Along(kX).get(), {.relative = wasRelative});
        Frames(3);
        node.AttachToTrack(Along(kY, {50, 50, 50}).get(), {.blendTime = 400, .relative = true});
        // Each step is split between the tracks by the current weight. The first has 0.75 of X and
        // 0.25 of Y, the next 0.5 of both. Before the blend, the relative track had made three
        // steps and the absolute one two.
        const float x = wasRelative ? 3.75f : 2.75f;
        for (Vector3 expected :
             {Vector3{x, 0.25f, 0}, {x + 0.5f, 0.75f, 0}, {x + 0.75f, 1.5f, 0}, {x + 0.75f, 2.5f, 0}})
            EXPECT_THAT(Frames(1), IsNear(expected)) << wasRelative;
    }
}

TEST_F(NodeTracksTest, WorldValuesCanBeSetOnATrack) {
    const TrackFile file = {.times = {0, 1000}, .segments = {{{kX * 3}, {Turn(kY, 1)}, {{2, 2, 2}}}}};
    node.AttachToTrack(Load(file).get(), {});
    Frames(1);
    // World values are converted so that the node, combined with its track, ends up at them. They
    // must still hold after the next frame and under another parent.
    node.SetWorldPosition(kY);
    node.SetWorldRotation(Placement({}, Turn(kZ, kQuarterTurn)).rotation);
    node.SetWorldScale({4, 4, 4});
    ISpaceNode &carrier = *scene->AddObject(new Probe);
    carrier.SetPosition({9, 9, 9});
    node.RemoveFromParent();
    carrier.AddChild(&node, true);
    Frames(1);
    EXPECT_THAT(node.GetWorldTransform().TransformPoint(kX), IsNear({0, 5, 0}));
}

TEST_F(NodeTracksTest, TracksMoveANodeOncePerFrame) {
    node.RemoveFromParent();
    node.AttachToTrack(Along(kX).get(), {});
    Frames(2);
    // Without a parent the node is not updated, so its track stands still.
    EXPECT_EQ(node.GetTrack()->GetTime(), 0);
    scene->AddObject(new Probe)->AddChild(&node, false);
    node.AttachToTrack(Along(kY).get(), {});
    // Three frames show 0, 1 and 2. A second update per frame would take the node further.
    EXPECT_THAT(Frames(3), IsNear({0, 2, 0}));
    // Moving nodes along tracks must not allocate memory in each frame.
    const size_t calls = heapCalls;
    Frames(3);
    EXPECT_EQ(heapCalls, calls);
    node.RemoveFromParent();
    Frames(2);
    EXPECT_EQ(node.GetTrack()->GetTime(), 600);

    struct ParentReleaser : Probe {
        void OnMoved() override {
            // The parent is the node on the track itself. It is released from the callback of its
            // child when y reaches 7, in the middle of the movement that its track has started.
            if (GetSpaceNode()->GetWorldPosition().y > 6.5f) GetSpaceNode()->GetParent()->Release();
        }
    };
    scene->AddNode(&node);
    node.AddChild(new ParentReleaser, false);
    // Updates the scene directly, because Frames would read the node after its release.
    for (int frame = 0; frame < 3; ++frame) scene->Update(100);
    EXPECT_EQ(factory.GetTrackCount(), 0);
}

TEST_F(NodeTracksTest, ASceneKeepsTracksByName) {
    folder.Write("way.trk", LineTrack({}, kX).Bytes());
    ITrack *made = scene->CreateTrack(TrackType::Spline, nullptr), *loaded = scene->LoadTrack("way.trk");
    // Neither the absent file nor the unknown type leaves an entry behind, as the count below
    // shows.
    EXPECT_FALSE(scene->LoadTrack("none.trk") || scene->CreateTrack(TrackType(5), nullptr));
    EXPECT_EQ(scene->GetTrackCount(), 2);
    EXPECT_EQ(scene->FindTrack("way.trk"), loaded);
    EXPECT_EQ(scene->FindTrack("Way.trk"), nullptr);

    // The scene gives its track away. The returned pointer keeps it alive, so `made` can be used
    // again below.
    const TrackPtr removed = scene->RemoveTrack(made);
    EXPECT_EQ(removed.get(), made);
    EXPECT_TRUE(log.Has("Track in scene is not finished!"));
    EXPECT_EQ(scene->RemoveTrack(made), nullptr);
    // The remaining track has moved up to index 0.
    EXPECT_EQ(scene->GetTrack(0), loaded);
    EXPECT_EQ(scene->GetTrack(1), nullptr);
}

} // namespace
} // namespace kivo::world
