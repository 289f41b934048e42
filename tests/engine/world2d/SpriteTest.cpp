/*
 * Checks sprite playback through scripts: which frame is current after a given time, which
 * keyframe events arrive, what is drawn and what is logged. The tests put a sprite on the rig's
 * canvas, advance it with `run` or `after`, and compare evaluated expressions with expected text.
 * In the playback and event tests, rows build on the state that earlier rows left, so their order
 * matters.
 */
#include "tests/engine/world2d/ScriptRig.h"

namespace kivo::world2d {
namespace {

using namespace tests;

class Sprites : public ScriptRig {
protected:
    Sprites() {
        // The group has no clip "none", so four frames remain of the five names, and 400 ms make
        // 100 ms per frame.
        folder.Write("once.xml",
                     EncodeTextXml(InFile(MakeSprite("dots.txg", {"r", "g", "none", "b", "w"}, 400, false))));
        folder.Write("loop.xml", EncodeBinaryXml(InFile(MakeSprite("dots.txg", {"r", "g", "b", "w"}, 400, true))));
        // `start` clears the canvas and the heard events, so a test can switch files midway. Its
        // one frame does not count toward playback: 100 ms later the sprite is still on frame 0,
        // and after 150 more it is 50 ms into frame 2.
        Run(R"(
def start(file):
    global s
    c.clear(); del heard[:]
    s = put(sprite2d('', file))
    for i in range(4): s.register_keyframe_event(i, hear, i)
    s.play(); run(1)
def after(ms): return run(1, ms) or s.get_frame()
)");
    }
    std::string GetShown() { return ShowFrame().Letters(64, 32).substr(0, 1); }
};

// A frame's event comes when the frame ends, so the last one of a file that does not loop is heard
// when playback stops. A single step of 550 ms ends frame 0 twice but reports it once. Setting the
// current time moves neither the frame nor the events.
TEST_F(Sprites, PlayFilesAndReportEachFinishedFrame) {
    ExpectResults({
        {"start('once.xml'), s.get_frame_count(), s.frequence, round(s.duration, 3), s.loop, s.width",
         "(None, 4, 10.0, 0.4, False, 1)"},
        {"after(100), told(), after(150), told(), s.get_since_last_frame()", "(0, [], 2, [0, 1], 50.0)"},
        {"s.suspend(), after(500), s.resume(), after(60), s.is_playing(), told()", "(None, 2, None, 3, True, [2])"},
        {"after(1000), s.is_playing(), after(1000), told()", "(3, False, 3, [3])"},
        {"start('loop.xml'), after(550), s.is_playing(), told()", "(None, 1, True, [0, 1, 2, 3])"},
        {"s.set_current_time(9000), after(10), s.get_current_time(), told()", "(None, 1, 9010.0, [])"},
        {"s.set_frame(3), s.set_since_last_frame(95), after(10), told()", "(None, None, 0, [3])"},
        {"do('s.frequence = -5'), s.frequence, do('s.frequence = 0'), s.is_playing()", "(None, 10.0, None, False)"},
        {"s.play(), do('s.frequence = 1e30'), s.set_since_last_frame(1e38), after(1e6) < 4, told()",
         "(None, None, None, True, [0, 1, 2, 3])"},
    });
    ExpectLogged({"[WARNING] invalid setting! the fps cannot be negative!"});
}

TEST_F(Sprites, ShowFramesFromScripts) {
    Run("s = put(sprite2d()); s.play()");
    // Indices past the end append, so the first step builds r, g, b, whereas set_frame ignores 3
    // and -1. Deleting the current last frame falls back to the one before it. Creating from a
    // second file appends: 4 + 4 = 8 frames.
    const std::pair<const char *, const char *> steps[] = {
        {"pass", "."},
        {"s.insert_texture(9, tex('r')); s.insert_texture(-1, tex('g')); s.set_texture(5, tex('b')); run(50)", "r"},
        {"s.set_frame(2); s.set_frame(3); s.set_frame(-1)", "b"},
        {"s.set_texture(2, tex('w'))", "w"},
        {"s.delete_texture(2); s.delete_texture(7); assert s.get_frame() == 1", "g"},
        {"s.frequence = 20; s.play(); run(10)", "r"},
        {"s.delete_texture(0); s.delete_texture(0); assert not s.is_playing(); s.play(); run(9)", "."},
        {"s.create('once.xml'); s.create('loop.xml'); s.stop(); assert s.get_frame_count() == 8", "r"},
    };
    for (const auto &[code, shown] : steps) {
        Run(code);
        EXPECT_EQ(GetShown(), shown) << code;
    }
    EXPECT_EQ(GetWarnings(), "");
    Run("s.insert_texture(0, render.texture('rgbw.png'))");
    ExpectLogged({"[WARNING] the size of added texture is different from the size of sprite2d"});
}

TEST_F(Sprites, LogWhatIsWrongWithAFile) {
    folder.Write("wide.txg",
                 EncodeTextXml(InFile(MakeTextureGroup("rgbw.png", {{"a", 0, 0, 1, 1}, {"b", 0, 0, 2, 1}}))));
    folder.Write("timeless.xml", EncodeTextXml(InFile(MakeSprite("wide.txg", {"a", "b"}, 0, false))));
    folder.Write("empty.xml", EncodeTextXml(InFile(MakeSprite("none.txg", {"a"}, 10, false))));
    // A clip of another size is logged but kept, as the size (2, 1) shows. 1e39 is beyond the
    // range of a float and is refused, while the playback test may pass 1e38.
    ExpectResults({
        {"[sprite2d('', name).get_frame_count() for name in 'none.xml', 'empty.xml', 'dots.txg']", "[0, 0, 0]"},
        {"start('timeless.xml'), after(500), s.get_frame_count(), s.loop", "(None, 0, 2, True)"},
        {"s.get_texture(1).size, str(s.get_texture(2))", "((2, 1), '')"},
        {"s.insert_texture(0)", "TypeError: a render.texture is required!"},
        {"s.set_since_last_frame(1e39)", "ValueError: a finite number is required!"},
        {"sprite2d(5)", "TypeError: argument 1 must be string, not int"},
    });
    ExpectLogged({"Sprite none.xml open failed!", "sprite2d has no texture frame!",
                  "Invalid args while init pysprite2d!", "the size of the wide.txgth texture of 1 is different",
                  "the length of sprite2d cannot be negative!"});
}

TEST_F(Sprites, EventsEndWhenUnregisteredOrWithTheSprite) {
    Run("start('loop.xml'); s.register_keyframe_event(0, hear, 'once', False)");
    // Frame 4 does not exist. Unregistering `len` leaves `hear` on frame 1, while leaving out the
    // callback clears frame 2. In steps of 10 ms, frame 0 is heard again in the second round, but
    // 'once' is not.
    ExpectResults({
        {"s.register_keyframe_event(4, hear), s.unregister_keyframe_event(4)", "(False, False)"},
        {"s.unregister_keyframe_event(1, len), s.unregister_keyframe_event(2), s.unregister_keyframe_event(3, hear)",
         "(True, True, True)"},
        {"run(55), told()", "(None, [0, 'once', 1, 0])"},
        {"s.register_keyframe_event(0, 5)", "TypeError: Invalid callback"},
        {"s.register_keyframe_event(1, lambda sprite, data: release(sprite)), run(90), told()", "(True, None, [1])"},
    });
    // The callback released the sprite while its event was being delivered; its remaining events
    // must have left the queue with it.
    EXPECT_EQ(game.events.FindIf([](common::IEvent *) { return true; }), nullptr);
}

} // namespace
} // namespace kivo::world2d
