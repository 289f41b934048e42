/*
 * Drives track and colour animations from Python and compares the state of the animated object
 * after a number of frames. The fixture's play helper builds the keys, applies the settings,
 * attaches an object and registers a listener; run then advances time and told returns what the
 * listener heard. Most expected numbers rest on keys at 0 and 100 ms and frames of 10 ms, so one
 * frame of slide moves the object by 10. Other tests cover key sharing, loading and saving,
 * callbacks and error messages.
 */
#include "engine/world2d/anim/Track2D.h"
#include "tests/engine/world2d/ScriptRig.h"

namespace kivo::world2d {
namespace {

using namespace tests;

class Animations : public ScriptRig {
protected:
    // play spreads its keys evenly over 100 ms and divides by the number of keys less one, so it
    // needs at least two. Settings are applied before attach_obj, so they hold from the first
    // frame. xs relies on Python building tuples from left to right: the frames run before the
    // position is read. hue masks the colour because scripts read it as a signed number.
    Animations() {
        Run("root = '" + folder.Path().string() + R"(/'
def key(kind, time, **values):
    frame = keyframe(kind)
    frame.time = time
    for name, value in values.items(): setattr(frame, name, value)
    return frame

# 100 ms from the first key to the last; on a new object `o` unless one is given.
def play(made, keys, on=None, **settings):
    global o, t
    t, o = made, on or put(spaceobject())
    t.init_edit()
    for i, values in enumerate(keys):
        assert t.add_frame(key(1 if isinstance(t, track) else 2, 100.0 * i / (len(keys) - 1), **values)) is None
    for name, value in settings.items(): setattr(t, name, value)
    t.attach_obj(o)
    t.register_event(hear, 'end')
def slide(**settings):
    c.clear(); del heard[:]
    play(track(), [{}, dict(pos=V(100, 0))], **settings)
def xs(*frames): return [(run(count), int(round(o.position.x)))[1] for count in frames]
def hue(thing): return '%08x' % (thing.color & 0xffffffff)
)");
    }
};

// A plain track stays at 90, since the end is reported one frame ahead. reset leaves the object
// where it is, and the next frame adds 10 to that. With TRACK_ACCUM_POS each round starts from the
// last position shown: frame 10 is 90 + 0, frame 20 is 180 and frame 22 is 200. Without it, frame
// 22 is at 20. Turning back, frame 13 stands at 200 - 130 = 70.
TEST_F(Animations, TracksSupportAllCycleAndAccumulationTypes) {
    ExpectResults({
        {"slide(), xs(3, 6, 20), told(), t.is_playing", "(None, [30, 90, 90], ['end'], True)"},
        {"t.reset(), xs(0, 1)", "(None, [90, 100])"},
        {"slide(cycle_type=TRACK_CYCLE_LOOP), xs(9, 1, 12), len(told())", "(None, [90, 0, 20], 2)"},
        {"slide(cycle_type=1, accum_type=TRACK_ACCUM_POS), xs(9, 1, 12)", "(None, [90, 90, 200])"},
        {"slide(cycle_type=1, accum_type=TRACK_ACCUM_ROT), xs(12)", "(None, [20])"},
        {"slide(cycle_type=7, accum_type=TRACK_ACCUM_ALL), xs(12)", "(None, [20])"},
        {"slide(cycle_type=TRACK_CYCLE_TURNBACK), xs(9, 4, 4, 2), len(told())", "(None, [90, 70, 30, 10], 2)"},
        {"slide(speed_rate=2), xs(2), slide(is_playing=False), xs(2)", "(None, [40], None, [0])"},
        {"slide(attach_type=TRACK_ATTACH_ROT), xs(2)", "(None, [0])"},
    });
}

// After 80 ms, a frame of 40 ms ends at 120. A plain track is held at 100, a track that turns back
// is at 80 and a loop at 20, and one more frame gives 70 and 30. In the last case a frame of 1000
// ms counts as 50, so time goes from 90 to 340 and passes 200 and 300 after the end already
// reported at 100.
TEST_F(Animations, ReportTheEndOnceWithFramesOfAnyLength) {
    ExpectResults({
        // The clock reports the end one frame ahead. A long frame can pass the end before that.
        {"slide(), run(8), run(1, 40), xs(5), len(told())", "(None, None, None, [100], 1)"},
        {"slide(cycle_type=2), run(8), run(1, 40), xs(1), len(told())", "(None, None, None, [70], 1)"},
        {"slide(cycle_type=1), run(8), run(1, 40), xs(1), len(told())", "(None, None, None, [30], 1)"},
        // After a frame that was shorter than expected, the end must not be reported a second time.
        {"slide(cycle_type=1), run(9), run(1, 6), xs(1), len(told())", "(None, None, None, [6], 1)"},
        // Each frame covers half of the distance.
        {"slide(cycle_type=2), run(9), run(5, 1000), len(told())", "(None, None, None, 3)"},
    });
}

// Tracks apply their change since the first key, not their values. Halfway, the first track adds
// 50 to x = 5, and the second adds 10 to y = 5 although its own keys start at 7. Scale is a ratio:
// 2 to 4 doubles the 3 to 6. Half of 120 degrees points right to (0.5, 0.87).
TEST_F(Animations, TracksAddToEachOtherAndToScripts) {
    Run("slide(); o.position, o.scale = V(5, 5), V(3, 1)\n"
        "play(track(), [dict(pos=V(7, 7), scale=V(2, 2)), dict(pos=V(7, 27), rot=math.pi * 2 / 3, scale=V(6, 2))], o)\n"
        "run(5)");
    // A scale component that is zero in either key gives no usable ratio and leaves the object's
    // component alone, while the other one still works: 1 to -1 reaches -0.8 at 90 ms.
    ExpectResults({
        {"xy(o.position), xy(o.scale), xy(o.rot_mat.right)", "('55 15', '6 1', '0.5 0.87')"},
        {"play(track(), [dict(scale=V(0, 1)), dict(scale=V(1, 0))]), run(9), xy(o.scale)", "(None, None, '1 1')"},
        {"play(track(), [dict(scale=V(1, 0)), dict(scale=V(-1, 0))]), run(9), xy(o.scale)", "(None, None, '-0.8 1')"},
        {"play(track(), [{}, dict(scale=V(2, 1), rot=1)], cycle_type=1, accum_type=TRACK_ACCUM_SCALE), run(10), "
         "xy(o.scale), xy(o.rot_mat.right)",
         "(None, None, '1.9 1', '1 0')"},
    });
}

// Halfway between 0xFF000000 and 0x00FFFFFF every byte is 7f, and the attach type picks which
// bytes replace those of 0x11223344. The inheriting child keeps ffffffff until the parent's colour
// changes. All four effects report their end, even the one that changes nothing and those that t
// no longer names.
TEST_F(Animations, ColorEffectsChangeOnlyTheirAttachTypes) {
    Run(R"(
def fade(attach):
    parent = put(spaceobject(), color=0x11223344)
    children = put(rectangle(), parent, inherit_type=OBJ_INHERIT_COLOR), put(rectangle(), parent)
    play(sfxcolor(), [dict(color=0xFF000000), dict(color=0x00FFFFFF)], parent, attach_type=attach)
    run(5)
    return ' '.join(map(hue, (parent,) + children))
)");
    ExpectResults({
        {"fade(SFXCOLOR_ATTACH_ALL)", "'7f7f7f7f 7f7f7f7f ffffffff'"},
        {"fade(SFXCOLOR_ATTACH_ALPHA)", "'7f223344 7f223344 ffffffff'"},
        {"fade(SFXCOLOR_ATTACH_COLOR)", "'117f7f7f 117f7f7f ffffffff'"},
        {"fade(0)", "'11223344 ffffffff ffffffff'"},
        {"run(20), len(told())", "(None, 4)"},
    });
}

// Keys can be edited only after init_edit and only while no copy shares them, so both a and b
// refuse changes until b is deleted. Keys may arrive in any order, but a time can be used once.
// Removal allows a small tolerance: 999.99995 finds the key at 1000, 999 does not.
TEST_F(Animations, CopiesShareReadOnlyKeys) {
    Run("a = track('a'); a.cycle_type = 2; first, last = key(1, 0), key(1, 1000)");
    ExpectResults({
        {"a.add_frame(first), a.init_edit(), a.init_edit()", "(False, True, False)"},
        {"a.add_frame(last), a.add_frame(first), a.add_frame(first)", "(None, None, False)"},
        {"a.add_frame(key(1, float('nan'))), a.add_frame(key(1, 5, pos=V(1e39, 0)))", "(False, False)"},
        {"do('b = track(a, \"b\")'), b.save_to_str() == a.save_to_str()", "(None, True)"},
        {"a.remove_frame(0), b.add_frame(key(1, 5))", "(False, False)"},
        {"do('del b'), a.remove_frame(999), a.remove_frame(999.99995), a.remove_frame(1000)",
         "(None, False, None, False)"},
    });
    const common::Held<Track2D> source(new Track2D(nullptr));
    source->InitEdit(), source->AddFrame({});
    EXPECT_EQ(common::Held<Track2D>(new Track2D(*source))->GetKeys().data(), source->GetKeys().data());
}

// The frames are out of order, one has no time and two claim 100. Loading sorts them, reads the
// missing time as 0 and keeps the first of the two. Values left out become position 0, no rotation
// and scale 1, and the tiny scale 0.00005 is written as 0.
TEST_F(Animations, LoadTextAndBinaryFilesAndSaveText) {
    const BinaryXmlNode file = InFile(MakeAnimation(
        "Track", {{"CycleType", "turn_back"}, {"AccumType", "positionscale"}},
        {{{"Time", 100.f}, {"Position", std::vector{1.f, 2.f, 3.f}}, {"Rotation", std::vector{0.f, 0.f, 1.f, 0.f}}},
         {{"Scale", std::vector{2.f, 0.00005f, 1.f}}},
         {{"Time", 100.f}}}));
    folder.Write("text.xml", EncodeTextXml(file));
    folder.Write("binary.xml", EncodeBinaryXml(file));
    folder.Write("bare.xml", EncodeTextXml(file.children[0]));
    Run("a, b, e = track('n'), track('n'), sfxcolor()\n"
        "def body(thing): return ''.join(thing.save_to_str().split('?>')[-1].split()).replace('\"', "
        "'').replace('.000000', '')");
    // A file that cannot be loaded leaves the track as it was. Saving with cycle type 3 fails
    // without harming the saved.xml written just before, which the next entry loads. In the colour
    // text, 300 wraps to 44, and the frame with an infinite time is dropped.
    ExpectResults({
        {"a.load_from_file('text.xml'), b.load_from_file('binary.xml'), body(a) == body(b)", "(True, True, True)"},
        {"body(a)",
         "'<TrackVersion=0.0Name=nCycleType=turn_backAccumType=position|scale|AttachType=position|scale|rotation|>"
         "<FrameTime=0Position=0,0,0Rotation=0,0,0,1Scale=2,0,1/>"
         "<FrameTime=100Position=1,2,3Rotation=0,0,1,0Scale=1,1,1/></Track>'"},
        {"a.load_from_file('none.xml'), a.load_from_file('bare.xml'), body(a) == body(b)", "(False, False, True)"},
        {"a.save_to_file(root + 'saved.xml'), do('a.cycle_type = 3'), a.save_to_file(root + 'saved.xml'), "
         "a.save_to_str()",
         "(True, None, False, False)"},
        {"a.load_from_file('saved.xml'), body(a) == body(b), a.load_from_str(b.save_to_str())", "(True, True, True)"},
        {"a.load_from_str('<Track CycleType=\"x\"/>'), a.cycle_type, 'Frame' in body(a)", "(False, 2, False)"},
        {"a.load_from_str('<Kivo/>'), a.init_edit(), a.load_from_str('<')", "(False, True, False)"},
        {"e.load_from_str('<Color AttachType=\"\"><!-- first --><a Color=\"300,1,2,3\"/><b Time=\"inf\"/>'"
         "'<c Time=\"5\" Color=\"00000000000000000001,2,3,4\"/></Color>'), body(e)",
         "(True, "
         "'<ColorVersion=0.0CycleType=noneAttachType=><FrameTime=0Color=44,1,2,3/><FrameTime=5Color=0,0,0,0/></"
         "Color>')"},
        {"e.load_from_str('<Color/>'), e.attach_type, e.load_from_file('text.xml'), e.load_from_str('<Track/>')",
         "(True, 24, False, False)"},
    });
    ExpectLogged({"track file none.xml open failed!", "track file bare.xml format failed!", "unsupport cicle type",
                  "load track with not track doc", "sfxcolor key frame 1 is not finite",
                  "sfxcolor file text.xml format failed!", "load sfxcolor with not sfxcolor file"});
}

TEST_F(Animations, CallbacksMayChangeAnythingAndAreCalledOnce) {
    // Forty frames of a loop would report several ends, so a single None shows that each deed
    // stopped the calls from inside the callback. The canvas is made anew each time because some
    // deeds leave c inactive or None.
    for (const std::string deed :
         {"source.detach_obj()", "c.remove_object(o)", "release(o)", "c.clear()", "c.active = False",
          "source.unregister_event()", "source.load_from_str('')", "globals().update(c=None, o=None, t=None)"}) {
        Run("c = canvas(); slide(cycle_type=1); t.unregister_event()\n"
            "def act(source, data):\n  heard.append(data); " +
            deed + "\nt.register_event(act); run(40)");
        EXPECT_EQ(Evaluate("told()"), "[None]") << deed;
    }
    // The third argument False makes a listener hear one end only. Two ends in 20 frames therefore
    // give end, once, end.
    Run("c = canvas(); slide(cycle_type=1); t.register_event(hear, 'once', False); t.register_event(len)");
    // A reference count of 2 is the global t plus the call's own argument. After del t the
    // attached track goes on moving its object, to 30 after three frames.
    ExpectResults({
        {"t.unregister_event(len), t.unregister_event(len), run(20), told()",
         "(True, False, None, ['end', 'once', 'end'])"},
        {"t.unregister_event(), t.unregister_event(), sys.getrefcount(t)", "(True, False, 2)"},
        {"c.remove_object(o), t.is_attached(), t.attach_obj(put(spaceobject('next')))", "(True, False, True)"},
        {"do('del t'), run(3), xy(c.get_object('next').position)", "(None, None, '30 0')"},
    });
}

TEST_F(Animations, MistakesRaiseExceptions) {
    Run("slide(); fresh, e, k, tint = track(), sfxcolor(), keyframe(1), keyframe(2); e.init_edit()\n"
        "class Lazy(track):\n  def __init__(self): pass");
    // Angles are brought back into one turn: 4 - 2 * pi is -2.28.
    EXPECT_EQ(
        Evaluate("key(2, 0, color=0xFF00FF00).color, key(2, 0, color=-1).color, round(key(1, 0, rot=3.1416).rot, 4), "
                 "round(key(1, 0, rot=4).rot, 2)"),
        "(4278255360, 4294967295, 3.1416, -2.28)");
    const std::pair<const char *, const char *> cases[] = {
        {"t.attach_obj(o)", "RuntimeError: attach twice to the same track!"},
        {"fresh.attach_obj(o)", "RuntimeError: track attach before init!"},
        {"e.attach_obj(5)", "RuntimeError: not space object was attach to sfx!"},
        {"e.attach_obj(rectangle())", "RuntimeError: space object must first be add to canvas before attach to sfx!"},
        {"e.detach_obj()", "RuntimeError: detach while no obj on the sfx!"},
        {"e.add_frame(k)", "RuntimeError: Invalid args while add frame,not sfxcolor key frame!"},
        {"t.add_frame(5)", "TypeError: a world2d.keyframe is required!"},
        {"t.remove_frame('')", "TypeError: a float or int is required!"},
        {"t.register_event(None)", "TypeError: Invalid callback"},
        {"t.cycle_type = 2.0", "TypeError: int is needed!"},
        {"e.cycle_type = 2.0", "RuntimeError: int is needed!"},
        {"e.is_playing = 1", "RuntimeError: bool is needed!"},
        {"t.speed_rate = float('nan')", "ValueError: a finite number is required!"},
        {"t.__init__()", "RuntimeError: world2d.track has been initialised already"},
        {"track(Lazy())", "RuntimeError: Lazy has not been initialised"},
        {"track(e)", "TypeError: argument 1 must be string, not world2d.sfxcolor"},
        {"keyframe(3)", "RuntimeError: unknown keyframe type"},
        {"keyframe('').time", "RuntimeError: unknown keyframe type"},
        {"tint.rot = ''", "RuntimeError: only track key frame can operate on Rotation"},
        {"k.color", "RuntimeError: only sfxcolor key frame can operate on color"},
        {"k.pos = 1", "TypeError: a math3d.vector2 is required!"},
        {"tint.color = 1L << 32", "OverflowError: long int too large to convert"},
    };
    for (const auto &[code, error] : cases) EXPECT_EQ(Execute(code), error) << code;
}

} // namespace
} // namespace kivo::world2d
