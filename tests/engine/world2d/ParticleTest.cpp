/*
 * Tests when an emitter spawns particles, how they move and look, and how scripts set, save and
 * load its settings. Start adds an emitter to the canvas, applies the settings and resets it;
 * RunFrames then advances time, by 10 ms a frame unless told otherwise. The tests read the
 * particles, the bounds or the picture afterwards. Motion is computed in steps, so the expected
 * numbers depend on the length of the frames.
 */
#include "engine/render/FrameCounters.h"
#include "engine/world2d/anim/SfxColor.h"
#include "engine/world2d/anim/Track2D.h"
#include "engine/world2d/particle/Emitter2D.h"
#include "tests/engine/world2d/ScriptRig.h"
#include "tests/support/heap/HeapCalls.h"

namespace kivo::world2d {
namespace {

using namespace tests;
using math3d::Vector2;

class Particles : public ScriptRig {
protected:
    Emitter2D &Start(const EmitterSettings &settings, float x = 0, float y = 0) {
        Emitter2D &emitter = Add(world.CreateEmitter(nullptr), x, y);
        emitter.SetSettings(settings);
        emitter.Reset();
        return emitter;
    }
    // Creates an emitter that spawns a single particle, in the first frame of 10 ms.
    Emitter2D &StartOne(EmitterSettings settings, float x = 0, float y = 0) {
        // 150 per second make 1.5 particles in 10 ms, so one appears. The second frame ends at 20
        // ms, past the emitTime of 15, and such a frame spawns nothing.
        settings.particlePerSec = 150, settings.emitTime = 15;
        settings.lifeTimeMin = settings.lifeTimeMax = 100;
        return Start(settings, x, y);
    }
};

// A macro, so that a failure reports the line of the test that uses it.
#define EXPECT_AT(point, wantedX, wantedY) EXPECT_NEAR((point - Vector2{wantedX, wantedY}).Length(), 0, 1e-3)

TEST_F(Particles, SpawnAtTheirRateDuringTheEmitTime) {
    const EmitterSettings lasting = {.particlePerSec = 1000, .lifeTimeMin = 1e6, .lifeTimeMax = 1e6, .emitTime = 40};
    Emitter2D &once = Start(lasting), &shortLived = Start({.particlePerSec = 1000}), &late = Start({});
    EmitterSettings looping = lasting;
    looping.cycleType = 1;
    Emitter2D &again = Start(looping);
    // One particle is due per millisecond, but the one due at the very end of a frame waits: 15
    // after 16 ms, 31 after 32. The third frame passes the emitTime of 40 and adds none. The
    // looping emitter starts over there and gains 16 in the fourth.
    const std::pair<size_t, size_t> counts[] = {{15, 15}, {31, 31}, {31, 31}, {31, 47}};
    for (const auto &[onceCount, againCount] : counts) {
        RunFrames(1, {16});
        EXPECT_EQ(once.GetParticles().size(), onceCount);
        EXPECT_EQ(again.GetParticles().size(), againCount);
    }
    EXPECT_EQ(again.GetParticles()[0].age, 48) << "no time passes in the frame that begins a loop";
    EXPECT_TRUE(shortLived.GetParticles().empty());
    shortLived.Flush();
    EXPECT_EQ(shortLived.GetBounds(), math3d::Rect());

    // The four frames before left 64 ms without a rate. One more makes 65 ms, and the particle due
    // last waits again, hence 64.
    late.SetSettings({.particlePerSec = 1000, .lifeTimeMin = 1e9, .lifeTimeMax = 1e9});
    RunFrames(1, {1});
    EXPECT_EQ(late.GetParticles().size(), 64u) << "time without a rate is kept";
    late.SetSettings({.particlePerSec = ~0u, .lifeTimeMin = 1e9, .lifeTimeMax = 1e9});
    RunFrames(2, {1e7});
    EXPECT_EQ(late.GetParticles().size(), Emitter2D::kMaxParticles);
}

TEST_F(Particles, UseNineRandomNumbersInAFixedOrder) {
    // Ranges of width 1 make the fields equal the drawn numbers. Gravity is kept per square
    // millisecond, so 1e6 per square second becomes 1. A rate of 250 gives 2 particles in 10 ms.
    Emitter2D &emitter = Start({.randSeed = 7,
                                .particlePerSec = 250,
                                .lifeTimeMin = 1000,
                                .lifeTimeMax = 2000,
                                .gravityMax = 1e6,
                                .startSize = 0,
                                .endSize = 1,
                                .sizeVar = 1,
                                .startColor = 0,
                                .endColor = 0xff000000,
                                .colorVar = 1});
    RunFrames(1, {});
    ASSERT_EQ(emitter.GetParticles().size(), 2u);
    utils::Random random;
    random.Seed(7);
    for (const Particle2D &particle : emitter.GetParticles()) {
        float drawn[9];
        // Nine numbers are taken even where no check reads them, as the second particle starts
        // with the tenth.
        for (float &number : drawn) number = random.NextFloat(0, 1);
        EXPECT_FLOAT_EQ(particle.life, 1000 + 1000 * drawn[0]);
        EXPECT_FLOAT_EQ(particle.gravity, drawn[5]);
        // Takes back 10 ms of growth to get the size at birth.
        EXPECT_NEAR(particle.scale.x - 10 * particle.sizeRate, drawn[6], 1e-5);
        EXPECT_EQ(particle.birthColor >> 24, uint32_t(255 * drawn[8]));
    }
}

TEST_F(Particles, MoveGrowAndSpin) {
    constexpr float kQuarter = std::numbers::pi_v<float> / 2;
    const auto first = [](const Emitter2D &emitter) { return emitter.GetParticles()[0]; };
    Emitter2D &thrown =
        StartOne({.speedMin = 1000, .speedMax = 1000, .gravityDir = {0, 2}, .gravityMin = 1e4, .gravityMax = 1e4});
    Emitter2D &whirled = StartOne({.speedMin = 1000,
                                   .speedMax = 1000,
                                   .emitDirection = kQuarter,
                                   .radialAccelMin = 1e4,
                                   .radialAccelMax = 1e4,
                                   .tangentialAccelMin = 2e4,
                                   .tangentialAccelMax = 2e4},
                                  5, 5);
    Emitter2D &spun = StartOne({.startSize = 1, .endSize = 11, .endSpin = 5 * kQuarter});
    spun.SetScale({2, 1, 1}), spun.RotateTo(kQuarter);
    Emitter2D &still = StartOne({.startSize = 10, .endSize = 10});
    RunFrames(2, {});
    // A speed of 1 per ms gives x = 20. The gravity direction is not normalized, so each frame
    // adds 0.01 * 2 * 10 = 0.2 to the speed before the move: y = 2 + 4.
    EXPECT_AT(first(thrown).position, 20, 6);
    // The first frame leads straight to (5, 15), as there is no radial direction at the center. In
    // the second, the radial part adds 0.1 along y and the tangential part 0.2 along -x: (5 - 2,
    // 15 + 11).
    EXPECT_AT(first(whirled).position, 3, 26);
    // The emitter's scale applies to the start size but not to the growth of 2 in 20 ms: x = 1 * 2
    // + 2, y = 1 + 2.
    EXPECT_AT(first(spun).scale, 4, 3);
    // A fifth of the life spins the particle by a quarter turn, and the emitter's own rotation
    // adds another.
    EXPECT_AT(first(spun).xAxis, -1, 0);
    still.Flush();
    EXPECT_FLOAT_EQ(still.GetBounds().left, -14.15f);
    // The particle survives the frame in which its age equals its life of 100 ms and goes in the
    // next.
    RunFrames(8, {});
    EXPECT_EQ(still.GetParticles().size(), 1u);
    RunFrames(1, {});
    EXPECT_EQ(still.GetParticles().size(), 0u);
}

TEST_F(Particles, FollowTheEmitterOrStayAndAreBlendedOrAdded) {
    SpaceObject2D &parent = Add(new SpaceObject2D(nullptr), 0, 16);
    Emitter2D &stays = StartOne({.startColor = 0xffff0000, .endColor = 0xffff0000}, 8, 8);
    Emitter2D &follows = StartOne({.startColor = 0xff000000, .endColor = 0xff0000fa, .followMode = 1}, 8, 8);
    StartOne({.startColor = 0x8000ff00, .endColor = 0x8000ff00}, 9, 8).SetRenderLevel(1);
    StartOne({.startColor = 0x8000ff00, .endColor = 0x8000ff00, .blendMode = 1}, 7, 8).SetRenderLevel(1);
    StartOne({.startColor = 0x0000ff00, .endColor = 0x0000ff00, .blendMode = -1}, 30, 8);
    for (Emitter2D *child : {&stays, &follows}) canvas->AttachToParent(*child, parent);
    canvas->SetGui(true);
    RunFrames(4, {});
    // The particle of stays keeps its place at (8, 8), without the parent's 16, while that of
    // follows moves to (20, 8 + 16).
    stays.SetPosition({20, 8, 0}), follows.SetPosition({20, 8, 0});
    const Picture picture = ShowFrame();
    // Half transparent green over red gives 7f8000 when blended and ff8000 when added. At x = 30
    // the green shows in spite of alpha 0, as blendMode -1 ignores it.
    EXPECT_EQ(picture.At(8, 8), Rgb(0x7f8000, 1));
    EXPECT_EQ(picture.At(7, 8), Rgb(0xff8000, 1));
    EXPECT_EQ(picture.At(30, 8), Rgb(0x00ff00));
    // Five frames are half of the life, so the blue has reached 0xfa / 2 = 0x7d.
    EXPECT_EQ(picture.At(20, 24), Rgb(0x00007d));
    EXPECT_EQ(canvas->Pick(20, 24, true, ~0u), Canvas::Objects{&follows});
    follows.SetSettings({});
    EXPECT_TRUE(follows.GetParticles().empty());
}

TEST_F(Particles, DrawManyWithoutAllocations) {
    Emitter2D &emitter = Start({.particlePerSec = 100000, .lifeTimeMin = 100, .lifeTimeMax = 100}, 9, 9);
    const common::Held<Track2D> track(new Track2D(nullptr));
    const common::Held<SfxColor> fade(new SfxColor(nullptr));
    track->LoadFromString("<Track CycleType='loop'><a/><b Time='99' Position='1,1,0' Scale='2,2,2'/></Track>");
    fade->LoadFromString("<Color CycleType='turn_back'><a/><b Time='99' Color='1,2,3,4'/></Color>");
    emitter.GetNode()->Attach(*track), emitter.GetNode()->Attach(*fade);
    // 200 ms are twice the lifetime, so births and deaths balance and the buffers have grown
    // before the counting starts.
    RunFrames(20, {});
    ShowFrame();
    EXPECT_EQ(render::g_frameCounters.drawCalls, 1);
    const size_t before = heapCalls;
    for (int i = 0; i < 20; ++i) Queue();
    EXPECT_EQ(heapCalls, before);

    emitter.SetSettings({.particlePerSec = ~0u, .lifeTimeMin = 100, .lifeTimeMax = 100});
    emitter.ClearParticles();
    ShowFrame();
    EXPECT_EQ(render::g_frameCounters.primitives, 2 * 16384);
}

TEST_F(Particles, SetSaveAndLoadSettings) {
    folder.Write("fire.xml", EncodeBinaryXml(InFile(MakeEmitter("dots.txg|r", {{"GravityDir", std::vector{3.f, 4.f}},
                                                                               {"StartColor", "128,255,0,0"}}))));
    // The script's settings list gathers attributes with the same descriptor type as speed_min.
    // body strips the XML declaration, line breaks and quotes from a saved text.
    Run("root = '" + folder.Path().string() + R"(/'
p, q = particle(), particle('q')
settings = [name for name in particle.__dict__ if name != 'texture' and type(particle.__dict__[name]) is type(particle.speed_min)]
def values(thing): return [round(getattr(thing, name), 4) for name in settings]
def body(thing): return ' '.join(thing.save_to_str().split('?>')[-1].split()).replace('"', '')
)");
    // The rows run in order and share p and q, so later results depend on earlier rows.
    // gravity_dir is an angle, and 4 reads back as 4 - 2 * pi = -2.283. Saving leaves out
    // defaults, and a text without a texture does not load. The settings get the values 2, 3 and
    // so on, so that 28 distinct results would expose two that were mixed up. A failed load leaves
    // the values of q as they were.
    ExpectResults({
        {"len(settings), body(p), round(p.gravity_dir, 4), p.end_color", "(28, '<Emiter Version=0.0 />', 1.5708, -1)"},
        {"do('p.gravity_max = 980; p.gravity_dir = 4; p.rand_seed = 4294967295L'), p.gravity_max, round(p.gravity_dir, "
         "3), "
         "p.rand_seed",
         "(None, 980.0, -2.283, -1)"},
        {"q.load_from_str(p.save_to_str()), q.gravity_max", "(False, 0.0)"},
        {"do('p.texture = tex(\"g\")'), [setattr(p, name, 2 + i) for i, name in enumerate(settings)] and None",
         "(None, None)"},
        {"q.load_from_str(p.save_to_str()), values(q) == values(p), len(set(values(q))), q.texture",
         "(True, True, 28, dots.txg|g)"},
        {"p.save_to_file(root + 'p.xml'), q.load_from_file('fire.xml'), body(q)",
         "(True, True, '<Emiter Version=0.0 Texture=dots.txg|r GravityDir=3.000000,4.000000 StartColor=128,255,0,0 "
         "/>')"},
        {"q.load_from_file('p.xml'), values(q) == values(p)", "(True, True)"},
        {"[q.load_from_str(text) for text in '<Kivo/>', '<Emiter Texture=\"none.png\"/>', '<Emiter Texture=\"%s\"/>' % "
         "('x' * 300)]",
         "[False, False, False]"},
        {"q.load_from_file('none.xml'), q.load_from_file('dots.txg'), values(q) == values(p)", "(False, False, True)"},
        {"q.load_from_str('<Emiter Texture=\"rgbw.png\" ParticlePerSec=\"-1\" EndSize=\"nan\" EndColor=\"1,2,3\"/>'), "
         "body(q)",
         "(True, '<Emiter Version=0.0 Texture=rgbw.png ParticlePerSec=4294967295 />')"},
        {"do('p.cycle_type = 1L')", "TypeError: int is needed!"},
        {"do('p.follow_mode = \"\"')", "TypeError: a long or int is required!"},
        {"do('p.speed_min = 1L')", "TypeError: a float or int is required!"},
        {"do('del p.speed_min')", "TypeError: a float or int is required!"},
        {"do('p.speed_min = 1e39')", "ValueError: a finite number is required!"},
        {"do('p.texture = None')", "TypeError: a render.texture is required!"},
        {"release(p), p.speed_min",
         "AttributeError: world2d.particle c++ obj has been release, maybe world2d.release(obj) has been called!!"},
    });
    ExpectLogged({"load EMITTER with not emiter file", "load texture error none.png",
                  "emiter file none.xml open failed!", "emiter file dots.txg format failed!",
                  "emiter setting EndSize is not finite", "[ERROR] int is needed!"});
}

} // namespace
} // namespace kivo::world2d
