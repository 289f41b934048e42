// When and where emitters spawn particles, and how they move. ParticleTest.cpp checks the pixels.
#include "engine/world/sfx/particles/Emitter.h"
#include "engine/math3d/Angles.h"
#include "engine/utils/profiling/PerfSystem.h"
#include "engine/world/sfx/SfxRandom.h"
#include "engine/world/sfx/data/ParticleFxData.h"
#include "tests/support/AnimFile.h"
#include "tests/support/TrackFile.h"
#include "tests/support/VectorMatchers.h"
#include "tests/support/world/SfxPictureStage.h"

#include <functional>
#include <set>

namespace kivo::world {
namespace {

using namespace tests;
using math3d::Vector3;
using testing::HasSubstr;

class Emitters : public SfxPictureStage {
protected:
    static Emitter &EmitterOf(SfxGroup &effect) { return static_cast<Emitter &>(*effect.GetSubSfxByName("emitter")); }
    static const Particles &Of(SfxGroup &effect) { return EmitterOf(effect).GetParticles(); }
    static Vector3 GetDrawnPosition(SfxGroup &effect, uint32_t index = 0) {
        return EmitterOf(effect).GetReferencePlacement().TransformPoint(EmitterOf(effect).GetDrawnPositions()[index]);
    }
    static bool IsSeenAt(const Picture &picture, const Vector3 &position) {
        return picture.At(uint32_t(64 + 32 * position.x / position.z), uint32_t(32 - 32 * position.y / position.z)) ==
               Rgb(kWhite);
    }
    // Returns the number of new particles in each frame, as digits.
    std::string CountBirths(SfxGroup &effect, size_t frames) {
        std::string births;
        while (births.size() < frames) {
            const uint32_t before = Of(effect).count;
            Run();
            births += std::to_string(Of(effect).count - before);
        }
        return births;
    }
    // Runs frames in which a camera sees the effect, and moves the effect by `displacement` in each.
    void Watch(SfxGroup &effect, int frames, const Vector3 &displacement = {}) {
        while (frames-- > 0) {
            Travel(effect, 1, displacement);
            EmitterOf(effect).PrepareRender();
            EmitterOf(effect).UpdateGeometry(math3d::kIdentity, math3d::kIdentity);
        }
    }
    // The same, but off screen.
    void Travel(SfxGroup &effect, int frames, const Vector3 &displacement = {}) {
        while (frames-- > 0) {
            effect.GetSpaceNode()->SetPosition(effect.GetSpaceNode()->GetWorldPosition() + displacement);
            Step();
        }
    }
    static XmlAttributes Steady(float rate, XmlAttributes fields = {}) {
        fields.insert({{"EmitEven", true}, {"ParticlesPerSecond", rate}});
        return fields;
    }
};

// --- When

TEST_F(Emitters, KeepTheirSchedule) {
    const XmlAttributes phases = {
        {"EmitActiveMin", 0.2f}, {"EmitActiveMax", 0.2f}, {"EmitSleepMin", 0.3f}, {"EmitSleepMax", 0.3f}};
    const auto with = [](XmlAttributes fields, XmlAttributes more) { return more.merge(fields), more; };
    const struct {
        XmlAttributes fields;
        const char *births;
        float share = 1;
    } cases[] = {
        {Steady(4), "01010101"},
        {Steady(16), "11111111", 0.5f},
        {Steady(2, {{"EmitAtBegin", true}}), "10010001"},
        {Steady(0, {{"EmitAtBegin", true}}), "00000000"},
        {Steady(8, phases), "00010011"},
        {Steady(8, with(phases, {{"EmitAtBegin", true}})), "20001100"},
        {Steady(8, with(phases, {{"EmitSleepMin", 0.f}})), "11111111"},
        {Steady(8, {{"FxStartTime", 0.25f}}), "00111111"},
        {Steady(8, {{"FxLifeSpan", 1.f}, {"EarlierTime", 0.5f}}), "11100000"},
        {Steady(8, {{"EmissionLifeSpan", 0.5f}}), "11110000"},
        {Steady(8, {{"PreEmitTime", 0.5f}}), "61111111"},
        {Steady(2, {{"PreEmitTime", 5.f}}), "60100010"},
        {Steady(8, {{"EmissionType", 11}}), "00000000"},
        {{{"ParticlesPerSecond", 3.f}, {"EmitUnevenTime", 0.375f}}, "30030030", 0.5f},
        {{{"ParticlesPerSecond", 10.f}, {"EmitUnevenTime", 0.375f}}, "50050050", 0.5f},
        {{{"ParticlesPerSecond", 9.f}, {"FxLifeSpan", 0.05f}}, "90000000"},
        {{{"ParticlesPerSecond", 9.f}, {"FxLifeSpan", 0.f}}, "00000000"},
        {{{"ParticlesPerSecond", 9.f}, {"FxLifeSpan", -1.f}}, "00000000"},
    };
    for (const auto &[fields, births, share] : cases) {
        SfxGroup &effect = Play(Only(Quads(fields)));
        effect.SetSpritePercent(share);
        EXPECT_EQ(CountBirths(effect, 8), births) << testing::PrintToString(fields);
        effect.Restart();
        EXPECT_EQ(CountBirths(effect, 8), births) << "again";
        Remove(effect);
    }
    EXPECT_THAT(TakeWarnings(), testing::HasSubstr("never plays")); // the last two cases
}

TEST(EmissionSchedule, TheRateVariesRandomly) {
    ParticlePolyFxData record;
    record.emitEvenRandom = 0.5f;
    SkippingRandom random;
    random.Seed(7);
    EmissionSchedule schedule;
    schedule.Init(record, 1000, random);
    std::set<bool> ways;
    for (int period = 0; period < 40; ++period) {
        const int offset = int(schedule.Count(0.5f, 1, random)) - 500;
        EXPECT_NEAR(std::abs(offset), 187, 66);
        ways.insert(offset > 0);
    }
    EXPECT_EQ(ways.size(), 2u);
}

TEST(EmissionSchedule, DoesNotDependOnTheFrameRate) {
    ParticlePolyFxData bursts, phases;
    bursts.emitEven = false;
    phases.emitActiveMin = phases.emitActiveMax = 0.05f;
    phases.emitSleepMin = phases.emitSleepMax = 0.15f;
    for (const int framesASecond : {24, 30, 60, 144}) {
        const auto count = [&](const ParticlePolyFxData &record, float rate) {
            SkippingRandom random;
            random.Seed(7);
            EmissionSchedule schedule;
            schedule.Init(record, rate, random);
            uint32_t births = 0;
            for (int frame = 0; frame < 10 * framesASecond; ++frame)
                births += schedule.Count(1.f / float(framesASecond), 1, random);
            return births;
        };
        for (const float time : {0.05f, 0.1f, 0.2f, 0.7f}) {
            bursts.emitUnevenTime = time;
            EXPECT_NEAR(count(bursts, 1), 10 / time, 1) << framesASecond;
        }
        EXPECT_NEAR(count(phases, 1000), 2500, 10) << framesASecond;
    }
}

TEST_F(Emitters, RepeatBurstsWhenTheirEffectLoops) {
    SfxGroup &effect = Play(Only(Quads({{"FxLifeSpan", 0.5f}, {"EmitUnevenTime", 1.f}}), {{"Loop", true}}));
    Run(11);
    EXPECT_EQ(Of(effect).count, 3u);
}

// Uses emitters that spawn effects and models.
TEST_F(Emitters, SpawnNothingOutsideTheView) {
    SaveSfx(Only(Quads()), "puff.sfx");
    const XmlAttributes puffs = Steady(8, {{"SfxName", "puff.sfx"}, {"SpriteLifespan", 1.f}});
    SfxGroup &effect = Play(Only(Emitting("ParticleRes", puffs)), {0, 0, -50});
    Run(20);
    EXPECT_EQ(Of(effect).count, 0u);
    effect.GetSpaceNode()->SetPosition({0, 0, 4});
    Run(2);
    EXPECT_EQ(Of(effect).count, 8u);
}

// The reference is the same effect, seen all the time.
TEST_F(Emitters, LookAsIfTheyWereAlwaysVisible) {
    SetFrameTime(1.f / 60);
    const struct {
        const char *name;
        XmlAttributes fields, group = {};
        Vector3 displacement = {};
        const char *kind = "ParticleSystem";
    } cases[] = {
        {"fire", Steady(60)},
        {"sparks", Steady(60, {{"StepFrameCount", 0.1f}}), {}, {}, "ParticlePolyTube"},
        {"sparks of a torch", Steady(60, {{"StepFrameCount", 0.1f}}), {}, {0.05f, 0, 0}, "ParticlePolyTube"},
        {"fire that has burned before", Steady(60, {{"PreEmitTime", 2.f}})},
        {"fire of a torch", Steady(60), {}, {0.05f, 0, 0}},
        {"fire that goes out", Steady(60, {{"FxLifeSpan", 2.f}})},
        {"geyser",
         Steady(60,
                {{"EmitActiveMin", 0.3f}, {"EmitActiveMax", 0.3f}, {"EmitSleepMin", 0.9f}, {"EmitSleepMax", 0.9f}})},
        {"puffs", {{"ParticlesPerSecond", 9.f}, {"EmitUnevenTime", 0.56f}}},
        {"puffs of a loop",
         {{"ParticlesPerSecond", 9.f}, {"EmitUnevenTime", 0.75f}, {"FxLifeSpan", 0.73f}},
         {{"Loop", true}}},
    };
    for (const auto &[name, fields, group, displacement, kind] : cases) {
        for (const auto &[seen, missed] : {std::pair{0, 20}, {0, 160}, {0, 1000}, {100, 20}, {100, 80}, {100, 1000}}) {
            SCOPED_TRACE(testing::Message() << name << ", missed for " << missed << " frames after " << seen);
            const auto play = [&](bool isWatched) {
                XmlAttributes all = Flying(2, Xyz(0, 1, 0), {{"SpriteLifespan", 1.2f}, {"Gravity", -1.f}});
                for (const auto &[field, value] : fields) all.insert_or_assign(field, value);
                SfxGroup &effect = Play(Only(Emitting(kind, all, {SfxCurve("SpriteScaleFrame", {{0, 1}})}), group));
                Watch(effect, seen, displacement);
                isWatched ? Watch(effect, missed, displacement) : Travel(effect, missed, displacement);
                Watch(effect, 1, displacement);
                std::vector<Vector3> positions;
                for (uint32_t i = 0; i < Of(effect).count; ++i)
                    positions.push_back(Of(effect).position[i] - effect.GetSpaceNode()->GetWorldPosition());
                Remove(effect);
                return positions;
            };
            const std::vector<Vector3> watched = play(true), madeUp = play(false);
            EXPECT_NEAR(madeUp.size(), watched.size(), 1);
            for (const Vector3 &position : madeUp)
                EXPECT_TRUE(
                    std::ranges::any_of(watched, [&](const Vector3 &other) { return position.IsEqual(other, 0.1f); }))
                    << position.x << ' ' << position.y;
        }
    }
}

// The same for emitters that move in circles, back and forth or irregularly, and for particles that are moved by
// forces.
TEST_F(Emitters, SimulateTheirMissedPath) {
    const auto along = [](float x, float z, float turn = 0) {
        math3d::Matrix3 rotation;
        rotation.MakeAxisAngle({0, 1, 0}, turn);
        Transform place;
        place.Set({x, 0, z}, rotation, {1, 1, 1});
        return place;
    };
    const auto stay = [&](float) { return along(0, 4); };
    const auto circle = [&](float time) { return along(3 * std::sin(2 * time), 3 * std::cos(2 * time), 2 * time); };
    const SfxElement ring = {"TrackCircle", {{"Radius", 2.f}, {"TimeLen", 1.f}}};
    const auto force = [](const char *kind, const char *curve, float value) {
        return SfxRecord(kind, "force", {{"AffectEmitters", "emitter"}, {"FxLifeSpan", 100.f}},
                         {SfxCurve(curve, {{0, value}})});
    };
    const struct {
        const char *name;
        std::function<Transform(float)> way;
        XmlAttributes fields = {};
        SfxElements others = {}; // a track or a force
        float tolerance = 0.2f;
    } cases[] = {
        {"runner in a circle", circle},
        {"sprinkler", [&](float time) { return along(0, 4, 3 * time); }, Flying(1, Xyz(1, 0, 0))},
        {"hand", [&](float time) { return along(time, 0.5f * std::sin(9 * time)); }},
        {"runner who pauses",
         [&](float time) { return along(5 * (std::floor(time) / 2 + std::min(time - std::floor(time), 0.5f)), 4); }},
        {"torch at the side of a guard who turns on his heel",
         [&](float time) {
             const bool isBack = std::fmod(time, 3.f) > 1.5f;
             return along(2 * std::abs(std::fmod(time, 3.f) - 1.5f), isBack ? 4.5f : 3.5f, isBack ? math3d::kPi : 0);
         }},
        {"magic circle", stay, {}, {ring}, 0.35f},
        {"magic circle of its effect", circle, {{"TrackActionType", 2}}, {ring}, 0.35f},
        {"ship", circle, {{"IsDerive", true}, {"DeriveValue", 0.5f}}, {}, 0.3f},
        {"whirl", stay, {}, {force("PForceVortex", "VortexForce", 0.02f)}, 1},
        {"whirl on its way", circle, {}, {force("PForceMagnet", "StrengthFrame", -0.01f)}, 0.3f},
    };
    for (const float framesASecond : {24.f, 60.f, 144.f}) {
        SetFrameTime(1 / framesASecond);
        for (const auto &[name, way, fields, others, tolerance] : cases) {
            SCOPED_TRACE(testing::Message() << name << " at " << framesASecond);
            const auto play = [&](bool isWatched) {
                XmlAttributes all = Flying(0.3f, Xyz(0.2f, 1, 0), {{"SpriteLifespan", 2.f}});
                for (const auto &[field, value] : fields) all.insert_or_assign(field, value);
                SfxElement emitter = Quads(Steady(40, all));
                SfxFile file = Only(emitter);
                if (!others.empty() && others[0].name == "TrackCircle") file = Only(WithTrack(emitter, others[0]));
                if (!others.empty() && others[0].name != "TrackCircle") file = {{}, {emitter, others[0]}};
                SfxGroup &effect = Play(file);
                const int last = int(5.3f * framesASecond);
                for (int frame = 0; frame <= last; ++frame) {
                    effect.GetSpaceNode()->SetWorldTransform(way(float(frame) / framesASecond));
                    isWatched || frame == last ? Watch(effect, 1) : Step();
                }
                std::vector<Vector3> positions;
                for (uint32_t i = 0; i < Of(effect).count; ++i) positions.push_back(GetDrawnPosition(effect, i));
                Remove(effect);
                return positions;
            };
            const std::vector<Vector3> watched = play(true), madeUp = play(false);
            EXPECT_NEAR(madeUp.size(), watched.size(), 2);
            const auto countAstray = [&](const std::vector<Vector3> &some, const std::vector<Vector3> &others) {
                return std::ranges::count_if(some, [&](const Vector3 &place) {
                    return std::ranges::none_of(others,
                                                [&](const Vector3 &o) { return (o - place).Length() < tolerance; });
                });
            };
            EXPECT_LE(countAstray(madeUp, watched), 2);
            EXPECT_LE(countAstray(watched, madeUp), 2);
        }
    }
}

TEST_F(Emitters, TeleportedEmittersStartWithParticles) {
    SetFrameTime(1.f / 60);
    SfxGroup &effect = Play(Only(Quads(Steady(60, {{"SpriteLifespan", 1.f}}))), {0, 0, -50});
    Step(100);
    effect.GetSpaceNode()->SetPosition({0, 0, 4});
    Watch(effect, 1);
    EXPECT_NEAR(Of(effect).count, 60, 1);
    for (uint32_t i = 0; i < Of(effect).count; ++i) EXPECT_THAT(Of(effect).position[i], IsNear({0, 0, 4}));
}

// This also applies if the effect was in view until then. Particles that the camera still sees stay where they are.
TEST_F(Emitters, EmittersAreFullAfterACameraCut) {
    SetFrameTime(1.f / 60);
    const struct {
        const char *name;
        Vector3 before, camera, mark;
        bool comesAlong = true;
    } cases[] = {
        {"from behind the camera", {0, 0, -50}, {100, 0, 0}, {100, 0, 4}},
        {"from the last shot", {0, 0, 4}, {100, 0, 0}, {100, 0, 4}},
        {"in full view", {0, 0, 20}, {0, 0, 0}, {8, 0, 20}, false},
    };
    for (const auto &[name, before, eye, mark, comesAlong] : cases) {
        SCOPED_TRACE(name);
        camera->GetSpaceNode()->SetPosition({});
        SfxGroup &effect = Play(Only(Quads(Steady(60, {{"SpriteLifespan", 1.f}}))), before);
        for (int frame = 0; frame < 90; ++frame) {
            effect.GetSpaceNode()->SetPosition(before + Vector3{0.001f * float(frame), 0, 0});
            Run();
        }
        effect.GetSpaceNode()->SetPosition(mark);
        camera->GetSpaceNode()->SetPosition(eye);
        Run();
        EXPECT_NEAR(Of(effect).count, 60, 2);
        const Vector3 position = comesAlong ? mark : before;
        EXPECT_LT((Of(effect).position[10] - position).Length(), 0.2f);
        Remove(effect);
    }
}

// On a slow machine, some frames are not drawn.
TEST_F(Emitters, ParticlesInheritMotionAtAnyDrawRate) {
    SetFrameTime(1.f / 60);
    for (const int framesAPicture : {1, 2, 5}) {
        SfxGroup &effect =
            Play(Only(Quads(Steady(60, {{"SpriteLifespan", 4.f}, {"IsDerive", true}, {"DeriveValue", 1.f}}))));
        const Vector3 displacement = {0.05f, 0, 0};
        for (int frame = 0; frame < 300; frame += framesAPicture) {
            Travel(effect, framesAPicture - 1, displacement);
            Watch(effect, 1, displacement);
        }
        for (uint32_t i = 0; i < Of(effect).count; ++i)
            EXPECT_THAT(Of(effect).velocity[i], IsNear(displacement * 60)) << framesAPicture;
        Remove(effect);
    }
}

// Particles can inherit the speed of their emitter. A teleport does not count as speed.
TEST_F(Emitters, TeleportsGiveParticlesNoSpeed) {
    SetFrameTime(1.f / 60);
    SfxGroup &effect = Play(Only(Quads(Steady(60, {{"SpriteLifespan", 1.f}, {"IsDerive", true}}))), {0, 0, -50});
    Step(100);
    effect.GetSpaceNode()->SetPosition({0, 0, 4});
    Watch(effect, 1);
    EXPECT_NEAR(Of(effect).count, 60, 1);
    for (uint32_t i = 0; i < Of(effect).count; ++i) EXPECT_THAT(Of(effect).velocity[i], IsNear({}));
}

TEST_F(Emitters, ContinueAfterTimeRanBackwards) {
    SfxGroup &effect = Play(Only(Quads(Steady(8))));
    Watch(effect, 16);
    effect.SetPlayRate(-1);
    Watch(effect, 8);
    EXPECT_EQ(Of(effect).count, 16u);
    effect.SetPlayRate(1);
    Watch(effect, 4);
    EXPECT_EQ(Of(effect).count, 20u);
}

// A file can have 1000 living effects at once. Those that are dying out do not count.
TEST_F(Emitters, EndingEffectsDoNotCountForTheLimit) {
    SetFrameTime(1.f / 30);
    const std::string path = SaveSfx(Only(Quads(Steady(20, {{"FxLifeSpan", 0.1f}, {"SpriteLifespan", 3.f}}))));
    std::vector<SfxGroup *> shots;
    for (int frame = 0; frame < 80; ++frame) {
        for (int i = 0; i < 20; ++i) {
            ISfxBase *effect = SfxFactory::Instance().CreateFromFile(path.c_str());
            ASSERT_TRUE(effect) << shots.size();
            scene->AddObject(effect)->SetPosition({0, 0, -50});
            shots.push_back(static_cast<SfxGroup *>(effect));
        }
        Step();
    }
    Watch(*shots.front(), 1);
    EXPECT_GT(Of(*shots.front()).count, 0u);
    for (SfxGroup *effect : shots) Remove(*effect);
    EXPECT_EQ(SfxDataMgr::Instance().Load(path.c_str())->shuttingDownEffects, 0);
}

// No time passes between the frames, but a script may still move the effect.
TEST_F(Emitters, ReturnWhileTimeIsPausedOrReversed) {
    SetFrameTime(1.f / 60);
    const Vector3 displacement = {0.05f, 0, 0};
    for (const float rate : {0.f, -1.f}) {
        SfxGroup &effect = Play(Only(Quads(Steady(60, {{"SpriteLifespan", 0.5f}}))));
        Travel(effect, 100, displacement);
        effect.SetPlayRate(rate);
        Watch(effect, 1, displacement);
        EXPECT_GT(Of(effect).count, 20u);
        for (uint32_t i = 0; i < Of(effect).count; ++i)
            EXPECT_NEAR(Of(effect).position[i].x, 4.3f, 0.9f) << "at a rate of " << rate;
        Remove(effect);
    }
}

// The steps must be counted, because the engine uses them to decide how to share the work among threads.
TEST_F(Emitters, CountSimulatedMissedSteps) {
    SetFrameTime(1.f / 60);
    SfxGroup &effect = Play(Only(Quads(Steady(60, {{"SpriteLifespan", 1.f}}))));
    Watch(effect, 100);
    Step();
    EXPECT_EQ(EmitterOf(effect).EstimateWork(), Of(effect).count);
    Step(200);
    EXPECT_NEAR(EmitterOf(effect).EstimateWork(), 60 * 60, 60);
}

TEST_F(Emitters, CapacityDependsOnRateAndLifetime) {
    const auto capacity = [&](XmlAttributes fields, XmlAttributes group = {}) {
        return Play(Only(Quads(std::move(fields)), std::move(group)), {0, 0, -50}).GetParticleMaxCount();
    };
    EXPECT_EQ(capacity(Steady(5, {{"FxLifeSpan", 2.f}})), 10);
    EXPECT_EQ(capacity(Steady(5, {{"FxLifeSpan", 2.f}}), {{"Loop", true}}), 50);
    EXPECT_EQ(capacity({{"ParticlesPerSecond", 5.f}, {"EmitUnevenTime", 2.f}}), 30);
    EXPECT_EQ(capacity(Steady(1e6f)), 100'000);
    EXPECT_THAT(TakeWarnings(), HasSubstr("cut to 100000 particles"));

    WorldController::Instance().SetSfxLevel(0);
    SfxGroup &thinned = Play(Only(Quads(Steady(40, {{"SpriteLifespan", 1.25f}, {"RenderLevel", 0}}))));
    EXPECT_EQ(thinned.GetParticleMaxCount(), 20);
    EXPECT_EQ(CountBirths(thinned, 4), "2222");
}

TEST_F(Emitters, PreEmitInAFrameWithoutTime) {
    SetFrameTime(1e-9f);
    SfxGroup &effect = Play(Only(Quads(Steady(10, {{"PreEmitTime", 3.f}}))));
    Run();
    EXPECT_NEAR(Of(effect).count, 30, 1);
}

// Many emitters are simulated on several threads, except those that need information from the scene.
TEST_F(Emitters, SimulateTheSameOnSeveralThreads) {
    SetFrameTime(1.f / 60);
    const auto emitter = [](XmlAttributes fields) {
        fields.insert({{"PreEmitTime", 3.f}, {"EmissionType", 0}, {"SpriteLifespan", 1.f}, {"SpriteVelocity", 2.f}});
        return Quads(Steady(60, fields));
    };
    const SfxFile files[] = {{{}, {emitter({}), emitter({{"RandomSum", Xyz(1, 1, 1)}}), emitter({{"RenderBias", 1}})}},
                             {{}, {emitter({}), emitter({{"EmitAtGround", true}})}}};
    constexpr int kCount = 16;
    const auto play = [&](int howManyAtOnce) {
        WorldController::Instance() = {}; // resets the random seeds
        std::vector<std::vector<Vector3>> places;
        for (int made = 0; made < kCount;) {
            std::vector<SfxGroup *> effects;
            for (int i = 0; i < howManyAtOnce; ++i, ++made)
                effects.push_back(&Play(files[made % 2], {float(made % 4), 0, float(8 + made)}));
            Run();
            for (SfxGroup *effect : effects) {
                for (int part = 0; part < effect->GetSubSfxCount(); ++part) {
                    const Particles &all = static_cast<Emitter *>(effect->GetSubSfx(part))->GetParticles();
                    places.emplace_back(all.position.begin(), all.position.begin() + all.count);
                }
                Remove(*effect);
            }
        }
        return places;
    };
    const auto alone = play(1);
    EXPECT_GT(alone[0].size(), 50u);
    EXPECT_EQ(play(kCount), alone);
}

TEST_F(Emitters, ProfilerCountsTheirParticles) {
    Play(Only(Quads(Steady(8, {{"SpriteLifespan", 1.f}}))));
    Run(4);
    utils::IPerfSystem &profile = utils::PerfSystem::Instance();
    utils::IPerfSystem *const before = std::exchange(common::g_interfaces.perfSystem, &profile);
    world.Update(0);
    common::g_interfaces.perfSystem = before;
    EXPECT_EQ(profile.GetCounter("FrameProfile_TotalParticleCount")->GetValue().first, 4);
}

TEST_F(Emitters, EndWithTheirLastParticle) {
    for (const float depth : {4.f, -50.f}) {
        SfxGroup &effect = Play(Only(Quads(Steady(8, {{"SpriteLifespan", 1.f}, {"TrackActionType", 1}}))));
        Run(4);
        EXPECT_EQ(world.GetTotalParticleCount(), 4);
        effect.SetState(SfxState::ShuttingDown);
        effect.GetSpaceNode()->SetPosition({0, 0, depth});
        Run(6);
        EXPECT_EQ(effect.GetSubSfxState(0), SfxState::ShuttingDown);
        EXPECT_EQ(Of(effect).count, 1u);
        Run(3);
        EXPECT_EQ(effect.GetSubSfxState(0), SfxState::Shutdown);
        Remove(effect);
    }
}

// --- Where

// The shapes have a radius of 2, a height of 1, a thickness of 0.5, and a speed of 3.
TEST_F(Emitters, SupportAllShapes) {
    rig.folder.Write(
        "wedge.trk",
        TrackFile{.times = {0, 500, 1000}, .segments = {{.positions = {{0, 0, 0}, {1, 0, 0}, {0, 1, 0}}}}}.Bytes());
    using V = const Vector3 &;
    static const auto near = [](V a, V b) { return a.IsEqual(b, 0.01f); };
    static const auto flat = [](V v) { return Vector3{v.x, 0, v.z}; };
    static constexpr Vector3 up = {0, 3, 0};
    const struct {
        int type;
        bool inside;
        // Returns a measure of a particle, which must fill the range from least to most. NaN if its position or
        // velocity does not fit the shape.
        float (*measure)(V position, V velocity);
        float least, most;
    } cases[] = {
        {0, true, [](V p, V v) { return near(v, p.Normalized() * 3) ? p.Length() : NAN; }, 0.5f, 2},
        {0, false, [](V p, V) { return p.Length(); }, 2, 2.5f},
        {1, true, [](V p, V v) { return near(p, {}) && near(v, v.Normalized() * 3) ? v.y : NAN; }, -3, 3},
        {2, true, [](V p, V v) { return near(v, up) && near(p, flat(p)) ? p.Length() : NAN; }, 0.5f, 2},
        {3, true, [](V p, V v) { return near(p, {}) ? flat(v).Length() / v.y : NAN; }, 0, 2},
        {3, false, [](V, V v) { return flat(v).Length() / v.y; }, 2, 2},
        {4, false, [](V p, V v) { return near(v, up) && flat(p).Length() > 1.99f ? p.y : NAN; }, 0, 1},
        {5, false, [](V p, V v) { return near(v, flat(p) * 3) ? p.y : NAN; }, 0, 1},
        {6, true, [](V p, V v) { return near(p.Cross(v), {}) && v.x == 0 ? v.z / v.y : NAN; }, -2, 2},
        {6, false, [](V p, V) { return p.Length(); }, 1, 1.5f},
        {7, true, [](V p, V v) { return near(p, {}) ? v.Length() : NAN; }, 3, 3}, // there is no model
        {8, true, [](V p, V v) { return near(v, -up) && std::abs(p.z) <= 0.5f ? p.x : NAN; }, -2, 2},
        {8, false, [](V p, V) { return std::abs(p.x) > 1.99f || std::abs(p.z) > 0.49f ? p.y : NAN; }, -1, 1},
        {9, true, [](V p, V v) { return near(v, -up) && p.x > -0.01f && p.z > -0.01f ? p.x + p.z : NAN; }, 0, 2.1f},
        {10, true,
         [](V p, V v) {
             return near(v, -up) && near(p, {p.x, 0, 0}) ? p.x : NAN;
         },
         0, 2},
    };
    for (const auto &[type, inside, measure, least, most] : cases) {
        SfxGroup &effect = Play(Only(Quads({{"EmissionType", type},
                                            {"Inside", inside},
                                            {"EmissionHight", 1.f},
                                            {"RefThickerLen", 0.5f},
                                            {"SpriteVelocity", 3.f},
                                            {"ParticlesPerSecond", 600.f},
                                            {"Radius", 0.2f},
                                            {"TrackActionType", 1},
                                            {"TrkShapeFile", "wedge.trk"},
                                            {"TrkShapeSample", 40},
                                            {"TrkPoint", "3,0.25,0,0"}},
                                           {SfxCurve("EmissionRadiusFrame", {{0, 2}})})));
        SCOPED_TRACE(testing::Message() << "shape " << type << ", inside " << inside);
        effect.GetSpaceNode()->SetPosition({0, 0, 6});
        const Picture picture = Run();
        const Particles &all = Of(effect);
        ASSERT_EQ(all.count, 600u);
        std::set<float> measures;
        for (uint32_t i = 0; i < all.count; ++i) {
            const float value = measure(all.position[i] - all.velocity[i] * kFrame, all.velocity[i]);
            ASSERT_FALSE(std::isnan(value));
            ASSERT_TRUE(IsSeenAt(picture, GetDrawnPosition(effect, i)));
            measures.insert(value);
        }
        EXPECT_NEAR(*measures.begin(), least, 0.01f + 0.08f * (most - least));
        EXPECT_NEAR(*measures.rbegin(), most, 0.01f + 0.08f * (most - least));
        Remove(effect);
    }
}

TEST_F(Emitters, CanSpawnAlongATrack) {
    rig.folder.Write("line.trk",
                     TrackFile{.times = {0, 1000}, .segments = {{.positions = {{0, 0, 0}, {4, 0, 0}}}}}.Bytes());
    SfxGroup &effect = Play(Only(Quads(
        {{"EmissionType", 10}, {"TrkShapeFile", "line.trk"}, {"TrkPoint", "3,0.25,0,1"}, {"ParticlesPerSecond", 4.f}},
        {SfxCurve("EmissionRadiusFrame", {{0, 1}})})));
    Run();
    for (uint32_t i = 0; i < 4; ++i) EXPECT_THAT(GetDrawnPosition(effect, i), IsNear({float(i % 3), 0, 4}));
}

TEST_F(Emitters, CanSpawnOnBones) {
    ModelFile file = ModelFile::Of(Shape::Square(), Paint(kRed));
    file.mesh.bones = {{"root"}, Bone::At("arm", 0, {2, 0, 0}), Bone::At("hand", 1, {4, 0, 0})};
    Model &model = Add(file, {-2, 1, 4});
    const auto places = [&](XmlAttributes fields) {
        fields.insert({{"EmissionType", 7}, {"ParticlesPerSecond", 60.f}});
        auto &effect = static_cast<SfxGroup &>(*world.CreateSfx(SaveSfx(Only(Quads(fields))).c_str()));
        model.GetSpaceNode()->AddChild(&effect, false);
        Run();
        std::set<float> columns;
        for (uint32_t i = 0; i < Of(effect).count; ++i) {
            const Vector3 position = GetDrawnPosition(effect, i);
            EXPECT_THAT(position, IsNear({position.x, 1, 4}));
            columns.insert(std::floor(position.x + 0.001f));
        }
        Remove(effect);
        return columns;
    };
    using Set = std::set<float>;
    EXPECT_EQ(places({}), (Set{-2, -1, 0, 1}));
    EXPECT_EQ(places({{"SelBindBonesIdx", "2"}, {"TrackActionType", 1}}), (Set{0, 1}));
    EXPECT_EQ(places({{"BindBonesHead", true}, {"TrackActionType", 2}}), (Set{-2, 0, 2}));
    EXPECT_EQ(places({{"SelBindBonesIdx", "0,9"}}), (Set{-2}));
}

TEST_F(Emitters, ReuseTheirAnchors) {
    SfxGroup &effect = Play(Only(Quads(Steady(80, {{"EmissionType", 0}, {"AnchorSum", 3}, {"SpriteLifespan", 0.5f}}),
                                       {SfxCurve("EmissionRadiusFrame", {{0, 2}})})));
    std::set<float> places;
    for (const size_t expected : {3, 3, 3, 3, 6}) {
        Run();
        for (uint32_t i = 0; i < Of(effect).count; ++i) places.insert(Of(effect).position[i].x);
        EXPECT_EQ(places.size(), expected);
    }
}

TEST_F(Emitters, ParticlesStayInTheWorldOrFollow) {
    // The effect moves up, and the emitter moves to the right within the effect.
    for (int32_t space = 0; const Vector3 expected : {Vector3{1, 0, 4}, Vector3{2, 1, 4}, Vector3{1, 1, 4}}) {
        SfxGroup &effect = Play(Only(Quads({{"TrackActionType", space++}})));
        EmitterOf(effect).GetSpaceNode()->SetPosition({1, 0, 0});
        Run();
        EmitterOf(effect).GetSpaceNode()->SetPosition({2, 0, 0});
        effect.GetSpaceNode()->SetPosition({0, 1, 4});
        const Picture picture = Run();
        EXPECT_THAT(GetDrawnPosition(effect), IsNear(expected));
        for (const int corner : {-7, 7})
            EXPECT_EQ(picture.At(uint32_t(64 + 8 * expected.x + corner), uint32_t(32 - 8 * expected.y + corner)),
                      Rgb(kWhite));
        Remove(effect);
    }
}

TEST_F(Emitters, ParticlesInheritTheirMotion) {
    SfxGroup &spread = Play(Only(Quads({{"ParticlesPerSecond", 2.f}})));
    spread.SetEmitterSpeed({16, 0, 0});
    SfxGroup &heir = Play(Only(Quads({{"IsDerive", true}, {"DeriveValue", 0.25f}, {"FxStartTime", 0.2f}})));
    Run();
    heir.GetSpaceNode()->SetPosition({1, 0, 4});
    Run();
    EXPECT_THAT(GetDrawnPosition(spread, 0), IsNear({1, 0, 4}));
    EXPECT_THAT(GetDrawnPosition(spread, 1), IsNear({2, 0, 4}));
    EXPECT_THAT(Of(heir).velocity[0], IsNear({2, 0, 0}));
}

TEST_F(Emitters, ScaleDoesNotChangeTheSpeed) {
    SfxGroup &effect = Play(Only(Quads(Flying(3, Xyz(1, 0, 0)))));
    effect.GetSpaceNode()->SetScale({-2, 2, 2});
    Run();
    EXPECT_THAT(Of(effect).velocity[0], IsNear({-3, 0, 0}));
}

// All effects of a file share one estimate of the bounds. Recorded games depend on the random numbers that the
// particles get, so each effect must skip the numbers that the estimate has used.
TEST_F(Emitters, SkipRandomNumbersOfTheBoundsEstimate) {
    rig.folder.Write(
        "wedge.trk",
        TrackFile{.times = {0, 500, 1000}, .segments = {{.positions = {{0, 0, 0}, {1, 0, 0}, {0, 1, 0}}}}}.Bytes());
    const auto play = [&](uint32_t type, bool inside, bool disableBB) -> SfxGroup & {
        WorldController::Instance() = {}; // resets the random seed
        return Play(Only(Quads({{"EmissionType", type},
                                {"Inside", inside},
                                {"DisableBB", disableBB},
                                {"ParticlesPerSecond", 50.f},
                                {"SpriteLifespan", 2.f},
                                {"TrkShapeFile", "wedge.trk"},
                                {"TrkShapeSample", 40},
                                {"TrkPoint", "3,0.25,0,0"}})));
    };
    for (const bool inside : {false, true}) {
        for (uint32_t type = 0; type < EmissionShape::kTypeCount; ++type) {
            SfxGroup &estimated = play(type, inside, false), &plain = play(type, inside, true);
            EmissionShape shape;
            ASSERT_TRUE(shape.Init(EmitterOf(plain).GetRecord<EmitterData>()));
            utils::Random &random = plain.GetRandom();
            for (int i = 0; i < 200; ++i) shape.Sample(1, random);
            EXPECT_EQ(estimated.GetRandom().GetState(), random.GetState()) << "shape " << type;
            Remove(estimated);
            Remove(plain);
        }
    }
}

TEST_F(Emitters, AreDrawnIfOnlyTheirParticlesAreVisible) {
    Play(Only(Quads(Flying(40, Xyz(1, 0, 0), {{"SpriteLifespan", 1.f}}))), {-20, 0, 4});
    EXPECT_EQ(Middle(4), Rgb(kWhite));
}

// This must also work if the camera has looked away in the meantime.
TEST_F(Emitters, ParticlesStayVisibleUntilTheyEnd) {
    for (const bool looksAway : {false, true}) {
        SfxGroup &effect = Play(Only(Quads(Steady(8, {{"SpriteLifespan", 1.f}}))));
        const AABB reach = EmitterOf(effect).GetSpaceNode()->GetBounding(BoundsSpace::Local);
        EXPECT_EQ(Middle(2), Rgb(kWhite));
        effect.GetSpaceNode()->SetPosition({50, 0, 4});
        EXPECT_EQ(Middle(), Rgb(kWhite));
        if (looksAway) {
            camera->GetSpaceNode()->SetWorldOrientation({}, {0, 0, -1}, {0, 1, 0});
            EXPECT_EQ(Middle(4), Rgb(0xFF000000));
            camera->GetSpaceNode()->SetWorldOrientation({}, {0, 0, 1}, {0, 1, 0});
        }
        EXPECT_EQ(Middle(looksAway ? 1 : 5), Rgb(kWhite));
        EXPECT_EQ(Middle(5), Rgb(0xFF000000));
        Run(20);
        const AABB &box = EmitterOf(effect).GetSpaceNode()->GetBounding(BoundsSpace::Local);
        EXPECT_THAT(box.min, IsNear(reach.min));
        EXPECT_THAT(box.max, IsNear(reach.max));
        Remove(effect);
    }
}

// --- How they move

TEST_F(Emitters, ParticlesFallSlowDownAndBounce) {
    const struct {
        XmlAttributes fields;
        Vector3 position, velocity; // after two frames
    } cases[] = {
        {Flying(8, Xyz(1, 0, 0), {{"Gravity", -8.f}}), {2, -0.125f, 4}, {8, -2, 0}},
        {Flying(8, Xyz(1, 0, 0), {{"Gravity", 8.f}, {"AccelForward", Xyz(0, 0, 5)}}), {2, 0, 4.125f}, {8, 0, 2}},
        {Flying(8, Xyz(1, 0, 0), {{"Friction", 4.f}}), {1.5f, 0, 4}, {2, 0, 0}},
        {Flying(8, Xyz(1, 0, 0), {{"Friction", 100.f}}), {1, 0, 4}, {}},
        {Flying(10, Xyz(3, -4, 0), {{"CollisionPlane", 1}, {"CollisionPlaneOffset", -1.5f}}),
         {1.5f, -1.25f, 4},
         {3, 4, 0}},
    };
    for (auto [fields, position, velocity] : cases) {
        fields["ParticlesPerSecond"] = 7.f; // a group of four, which SIMD code handles at once, and three single ones
        SfxGroup &effect = Play(Only(Quads(fields)));
        Run(2);
        for (uint32_t i = 0; i < 7; ++i) {
            EXPECT_THAT(Of(effect).position[i], IsNear(position)) << i;
            EXPECT_THAT(Of(effect).velocity[i], IsNear(velocity)) << i;
        }
        Remove(effect);
    }
}

TEST_F(Emitters, JitterKeepsTheSpeed) {
    for (const auto &[interval, expected] : {std::pair{0, "111111"}, {2, "100100"}, {-1, "111111"}}) {
        SfxGroup &effect =
            Play(Only(Quads(Flying(1, Xyz(1, 0, 0), {{"RandomSum", Xyz(0, 1, 0)}, {"RandomSumInterval", interval}}))));
        TakeWarnings();
        std::string turns;
        for (float last = 0; turns.size() < 6;) {
            Run();
            const Vector3 velocity = Of(effect).velocity[0];
            turns += std::exchange(last, velocity.y) != velocity.y ? '1' : '0';
            EXPECT_NEAR(std::hypot(velocity.x, velocity.y), 1, 1e-4);
        }
        EXPECT_EQ(turns, expected);
        Remove(effect);
    }
}

TEST_F(Emitters, ParticlesHaveTheirOwnLifetime) {
    SfxGroup &effect =
        Play(Only(Quads({{"ParticlesPerSecond", 50.f}, {"MinSpriteLifespan", 0.2f}, {"MaxSpriteLifespan", 1.f}})));
    Run();
    const Particles &all = Of(effect);
    const std::vector<float> lifeOfSlot(all.life.begin(), all.life.begin() + 50);
    for (float time = 2 * kFrame; time <= 1; time += kFrame) {
        Run();
        EXPECT_EQ(all.count, std::ranges::count_if(lifeOfSlot, [&](float life) { return life > time; }));
        for (uint32_t i = 0; i < all.count; ++i) EXPECT_EQ(all.life[i], lifeOfSlot[all.slot[i]]);
    }
}

TEST_F(Emitters, ForcesAffectNamedEmitters) {
    const auto force = [](const char *kind, XmlAttributes fields, std::map<std::string, float> values) {
        SfxElements curves;
        for (const auto &[name, value] : values) curves.push_back(SfxCurve(name, {{0, value}}));
        fields.insert({{"AffectEmitters", "nobody,force,emitter"}, {"FxLifeSpan", 100.f}});
        return SfxRecord(kind, "force", fields, curves);
    };
    const auto magnet = [&](XmlAttributes fields) { return force("PForceMagnet", fields, {{"StrengthFrame", 5}}); };
    const auto wave = [&](XmlAttributes fields, float length) {
        return force("PForceWave", fields, {{"StrengthFrame", 1}, {"WaveLengthFrame", length / 1.5708f}});
    };
    // The particle starts at (2, 2, 0) from the force. For the force, the distance is 2.5, or 2 if only the horizontal
    // distance counts.
    const struct {
        SfxElement force;
        Vector3 velocity, shift = {};
        float size = 1;
    } cases[] = {
        {magnet({}), {-4, -4, 0}},
        {magnet({{"AffectRangeType", 1}, {"AffectRange", 5.f}}), {-2, -2, 0}},
        {magnet({{"AffectRangeType", 2}, {"AffectRange", 5.f}}), {-1, -1, 0}},
        {magnet({{"AffectRangeType", 2}, {"AffectRange", 2.f}}), {}},
        {magnet({{"FxStartTime", 1.f}}), {}},
        {magnet({{"AffectEmitters", "Emitter"}}), {}},
        {force("PForceVortex", {}, {{"VortexForce", 3}, {"RadialForce", 1}}), {-1, 0, 3}},
        {force("PForceScale", {}, {{"ScaleForce", 1.5f}}), {}, {1, 1, 0}, 1.5f},
        {force("PForceScale", {{"AffectType", 1}}, {{"ScaleForce", 1.5f}}), {}, {1, 1, 0}},
        {force("PForceScale", {{"AffectType", 2}}, {{"ScaleForce", 1.5f}}), {}, {}, 1.5f},
        {wave({}, 2.5f), {}, {0.8f, 0.8f, 0}},
        {wave({{"WaveShape", 1}}, 2), {}, {0, 1, 0}},
        {wave({{"WaveShape", 1}, {"AttenuationMode", 1}, {"AffectRange", 8.f}}, 2), {}, {0, 0.75f, 0}},
        {wave({{"WaveShape", 1}, {"AttenuationMode", 2}, {"AffectRange", 6.f}}, 2), {}, {0, 0.75f, 0}},
        {wave({{"WaveShape", 2}}, 2), {}},
        {wave({}, 0), {}},
    };
    for (const auto &[record, velocity, shift, size] : cases) {
        for (const int32_t space : {0, 1, 2}) {
            SCOPED_TRACE(testing::Message() << "space " << space << SfxFile({}, {record}).Text());
            SfxGroup &effect =
                Play({{}, {record, Quads({{"TrackActionType", space}, {"Radius", 0.25f}})}}, {-3, -3, 8});
            effect.GetSubSfxByName("force")->GetSpaceNode()->SetPosition({1, 0, 0});
            EmitterOf(effect).GetSpaceNode()->SetPosition({3, 2, 0});
            const Picture picture = Run(velocity.IsZero() ? 2 : 1); // what is only drawn does not accumulate
            const float share = space == 1 ? 0 : 1;
            EXPECT_THAT(Of(effect).velocity[0], IsNear(velocity * share));
            EXPECT_THAT(GetDrawnPosition(effect), IsNear(Vector3{0, -1, 8} + shift * share));
            EXPECT_TRUE(IsSeenAt(picture, GetDrawnPosition(effect)));
            EXPECT_EQ(EmitterOf(effect).GetDrawnScales()[0].x, 0.25f * (space == 1 ? 1 : size));
            Remove(effect);
        }
    }
}

TEST_F(Emitters, AForceMayBeDestroyed) {
    SfxGroup &effect =
        Play({{},
              {Quads(), SfxRecord("PForceScale", "force", {{"AffectEmitters", "emitter"}, {"FxLifeSpan", 9.f}},
                                  {SfxCurve("ScaleForce", {{0, 2}})})}});
    EXPECT_EQ(Run().Count(kWhite), 32u * 32);
    effect.GetSubSfxByName("force")->GetSpaceNode()->Release();
    world.ClearGarbage();
    EXPECT_EQ(Run().Count(kWhite), 16u * 16);
}

} // namespace
} // namespace kivo::world
