/*
 * Checks the script side of tracks, scenes and IK bones by running Python snippets and comparing
 * the printed form of their results. SetUp writes the track files and defines the Python helpers
 * and the track t that the tests build on. Entries passed to ExpectResults depend on their order,
 * because keys, pauses and attachments made by one entry are still there for the next.
 */
#include "engine/scriptmodules/MathValues.h"
#include "engine/world/script/PyIKBone.h"
#include "engine/world/script/WorldModule.h"
#include "tests/engine/world/track/TrackFixture.h"
#include "tests/support/Script.h"

namespace kivo::world {
namespace {

using namespace tests;

const bool usesScripts = UseInterpreter(python::CreateMath3dModule) && UseInterpreter(CreateWorldModule);

class TrackScriptTest : public TrackTest {
protected:
    // way.trk runs from the origin to (10, 0, 0) in 1000 ms while turning a quarter about z and
    // growing from scale 1 to 3. cut.trk holds only its first 70 bytes and must fail to load. In
    // xyz, adding 0 after rounding turns -0.0 into 0, which %g would print as -0.
    void SetUp() override {
        TrackFile file = LineTrack({}, {10, 0, 0});
        file.segments[0].rotations = {{}, Turn(kZ, kQuarterTurn)};
        file.segments[0].scales = {{1, 1, 1}, {3, 3, 3}};
        folder.Write("way.trk", file.Bytes());
        folder.Write("cut.trk", file.Bytes().substr(0, 70));
        folder.Write("up.trk", LineTrack({}, {0, 10, 0}).Bytes());
        ASSERT_EQ(Execute("import math3d, world\n"
                          "def xyz(v): return '%g %g %g' % tuple(round(c, 3) + 0 for c in (v.x, v.y, v.z))\n"
                          "def moved(*to):\n"
                          "    m = math3d.matrix()\n"
                          "    m.translation = math3d.vector(*to)\n"
                          "    return m\n"
                          "t = world.track('way.trk')"),
                  "");
    }
    // Assigning None also works in tests that never set s or c.
    void TearDown() override { EXPECT_EQ(Execute("t = s = c = None"), ""); }
};

// Times past the end wrap: 1750 ms is read as 750 ms and gives x = 7.5. The end itself does not
// wrap, so at 1000 ms (1, 0, 0) is scaled by 3, turned to (0, 3, 0) and moved to (10, 3, 0).
TEST_F(TrackScriptTest, ReadsTracksAtAnyTime) {
    ExpectResults({
        {"t, t.duration, t.get_key_count(), t.get_key_time(1), t.get_key_index(999)",
         "(world.track, 1000.0, 2, 1000.0, 0)"},
        {"xyz(t.get_position(250)), xyz(t.get_position(1750)), xyz(t.get_scale(500))",
         "('2.5 0 0', '7.5 0 0', '2 2 2')"},
        {"xyz(math3d.vector(1, 0, 0) * t.get_transform(1000))", "'10 3 0'"},
        {"xyz(t.get_rotation(1000).right), t.get_rotation(0).get(3, 3)", "('0 1 0', 0.0)"},
        {"[0 <= t.get_position(float(x)).x <= 10 for x in ('nan', 'inf', '1e38', '-1e38')]",
         "[True, True, True, True]"},
        {"t.set_name('n' * 999), t.build_spline(), t.spline_type", "(True, None, -1)"},
    });
}

// After three add_key calls the keys lie at 0, 500, 1000 and 3000 ms. Moving key 3 to 2000 and
// removing key 1 leaves 0, 1000 and 2000, so 1500 ms is halfway between (10, 0, 0) and (0, 0, 8).
// Index 65537 would pass for key 1 if it were cut to 16 bits. The last entry opens way.trk again
// and sees the edits, though only saved.trk was written.
TEST_F(TrackScriptTest, EditsAndSavesKeys) {
    ExpectResults({
        {"t.add_key(500), t.add_key(500), t.add_key(3000)", "(1, -1, 3)"},
        {"t.set_key_transform(3, moved(0, 0, 8)), t.set_key_time(3, 2000), t.remove_key(1)", "(None, None, None)"},
        {"[(t.remove_key(i), t.set_key_time(i, 5), t.set_key_transform(i, moved(9, 9, 9)), t.get_key_time(i),"
         "  xyz(t.get_key_transform(i).translation)) for i in (-1, 3, 65537)] == [(None, None, None, 0, '0 0 0')] * 3",
         "True"},
        {"t.save('saved.trk'), t.save('saved.trk/no')", "(True, False)"},
        {"xyz(t.get_position(1500)), xyz(world.track('saved.trk').get_position(1500))", "('5 0 4', '5 0 4')"},
        {"xyz(world.track('way.trk').get_key_transform(2).translation)", "'0 0 8'"},
    });
    EXPECT_THAT(Evaluate("t.set_key_transform(0, None)"), testing::StartsWith("TypeError"));
}

TEST_F(TrackScriptTest, InvalidTracksRaiseExceptions) {
    for (const char *source : {"None", "'none.trk'", "'cut.trk'", "5", "65536 + 256", "256L", "u'none.trk'"})
        EXPECT_EQ(Evaluate(std::string("world.track(") + source + ")"), "ValueError: Track not found!") << source;
    // Calling __init__ again replaces the track inside t. duration is set in seconds but read in
    // milliseconds, so 2 comes back as 2000.0.
    ExpectResults({
        {"world.track(u'way.trk').duration == world.track('way.trk').duration > 0", "True"},
        {"world.track.__new__(world.track).duration", "RuntimeError: Invalid track!"},
        {"t.__init__(world.TRACK_TYPE_SAMPLED)", "None"},
        {"xyz(t.get_position(5)), t.get_key_count(), t.add_key(5), t.get_key_index(5), t.remove_key(1), t.save('x')",
         "('0 0 0', 0, -1, -1, None, False)"},
        {"t.__init__(world.TRACK_TYPE_SPLINE), setattr(t, 'duration', 2), t.duration", "(None, None, 2000.0)"},
        {"setattr(t, 'duration', float('nan')), xyz(t.get_position(5))", "(None, '0 0 0')"},
    });
    // Only the track that t now holds is still counted. After DropScriptTracks the Python object
    // remains, but its calls raise.
    EXPECT_EQ(factory.GetTrackCount(), 1);
    DropScriptTracks();
    EXPECT_EQ(factory.GetTrackCount(), 0);
    EXPECT_EQ(Evaluate("t.get_position(0)"), "RuntimeError: Invalid track!");
}

TEST_F(TrackScriptTest, ScenesMoveObjectsAlongTracks) {
    ASSERT_EQ(Execute("s = world.scene()\n"
                      "c = s.create_camera(True)\n"
                      "def frames(count):\n"
                      "    for _ in range(count): s.update()\n"
                      "    return xyz(c.world_position)"),
              "");
    // An update shows the time reached before it, so three frames show x = 0, 1 and 2. A paused
    // track shows 3 and holds, then continues with 3 and 4. Given 500, the camera passes to up.trk
    // over 500 ms: the first frame still shows (4, 0, 0), the sixth y = 5.
    ExpectResults({
        {"[s.create_track(p) for p in ('way.trk', 'way.trk', 'up.trk', 'none.trk')]", "[True, False, True, True]"},
        {"s.attach_to_track(c, 'way.trk'), frames(3)", "(True, '2 0 0')"},
        {"s.attach_to_track(s.create_camera(), 'way.trk'), s.attach_to_track(c, 'way.trk')", "(False, True)"},
        {"s.pause_track('way.trk'), frames(3), s.play_track('way.trk'), frames(2)", "(True, '3 0 0', True, '4 0 0')"},
        {"s.attach_to_track(c, 'up.trk', 500), frames(1), frames(5)", "(True, '4 0 0', '0 5 0')"},
        {"c.detach_from_track(), setattr(c, 'position', math3d.vector(0, 0, 1)), frames(2)", "(None, None, '0 0 1')"},
        {"s.attach_to_track(c, 'a'), s.play_track('b'), s.pause_track('c')", "(False, False, False)"},
        {"s.create_track(1)", "TypeError: create_track: invalid parameters"},
        {"s.attach_to_track(c)", "TypeError: attach_to_track: invalid parameters"},
        {"s.play_track()", "TypeError: play_track: invalid parameters"},
        {"s.pause_track(None)", "TypeError: pause_track: invalid parameters"},
        {"s.attach_to_track(t, 'up.trk')", "TypeError: a space object is required!"},
        {"s.attach_to_track(world.light(world.LIGHT_TYPE_POINT, None), 'up.trk')",
         "RuntimeError: Space object doesn't have node!"},
        {"c.destroy(), s.attach_to_track(c, 'up.trk')", "RuntimeError: Invalid space object!"},
    });
    for (const char *warning : {"track with path way.trk already exists!", "no specified track named a was found!",
                                "no track named b was found!", "no specified track named c was found!"})
        EXPECT_TRUE(log.Has(warning)) << warning;
}

TEST_F(TrackScriptTest, IKBonesStoreTheirValues) {
    // local_pos hands out a copy, so setting its x to 9 does not reach the bone, which keeps 1.
    ASSERT_EQ(Execute("c = world.ikbone(3, -10, max_z=45.0)\n"
                      "c.local_pos = math3d.vector(1, 2, 3)\n"
                      "c.local_rot = math3d.rotation(0, 1, 0, 0)\n"
                      "c.local_pos.x = 9"),
              "");
    // PyDict_GetItemString lends its reference, so bone is valid only while the global c holds the
    // object.
    const IKBone &bone = python::Instance<IKBone>::Of(PyDict_GetItemString(Globals(), "c"));
    EXPECT_EQ(bone.boneIndex, 3);
    // Limits that the constructor is not given read 10000, in minAngles as well as in maxAngles.
    EXPECT_EQ(bone.minAngles, (math3d::Vector3{-10, 10000, 10000}));
    EXPECT_EQ(bone.maxAngles, (math3d::Vector3{10000, 10000, 45}));
    ExpectResults({
        {"c, xyz(c.local_pos), c.local_rot.y, xyz(c.position), c.rotation.w", "(ikbone, '1 2 3', 1.0, '0 0 0', 0.0)"},
        {"setattr(c, 'local_pos', 1)", "TypeError: a math3d.vector is required!"},
        {"setattr(c, 'local_rot', c.local_pos)", "TypeError: a math3d.rotation is required!"},
    });
    EXPECT_NE(Evaluate("setattr(c, 'position', c.local_pos)"), "None");
}

} // namespace
} // namespace kivo::world
