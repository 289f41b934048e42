// Runs the same scene at many frame rates, with one frame of half a second in the middle. The results must be the same.

#include "engine/world/track/ITrack.h"
#include "tests/engine/world/model/CharacterFixture.h"
#include "tests/support/TrackFile.h"
#include "tests/support/world/Probe.h"

namespace kivo::tests {
namespace {

using namespace world;

class FrameRates : public Character {
protected:
    static constexpr AnimIndex kRun = 0, kHit = 1;
    static constexpr const char *kSteps = "abcdefghijklmnopqrst"; // one event every 50 ms

    // The final state of everything that moves.
    struct Outcome {
        std::string steps;
        int ends = 0;
        float runner = 0, fighter = 0, late = 0, lamp = 0, spark = 0;
    };

    FrameRates() {
        // "run" moves 10 units per second, "hit" 7 units in its 700 ms.
        anims = {{{"run", {0, 1000}, {Stay("hand")}}, {"hit", {0, 700}, {Stay("hand")}, false}}, 0x40005};
        anims.clips[kRun].pivotTrack = MakeTrack(1000, {0, 0, 10}, Accumulate::kZ);
        anims.clips[kHit].pivotTrack = MakeTrack(700, {0, 0, 7}, 0);
        std::vector<AnimFile::Event> steps;
        for (float time = 0; const char step : std::string_view(kSteps)) {
            steps.push_back({{step}, time});
            time += 50;
        }
        anims.AddEvents("run", steps);
        rig.folder.Write("way.trk", MakeTrack(1000, {10, 0, 0}, Accumulate::kX).Bytes());
    }
    static Clip::Track Stay(std::string bone) { return {std::move(bone), {.positions = {{4, 0, 0}}}}; }
    static TrackFile MakeTrack(float duration, const math3d::Vector3 &to, uint16_t accumulate) {
        return {.accumulate = accumulate, .times = {0, duration}, .segments = {{.positions = {{}, to}}}};
    }

    Outcome Play(int rate) {
        Outcome outcome;
        ModelSkeletal &runner = AddHero(), &fighter = AddHero(), &late = AddHero();
        const auto pass = [&](float milliseconds, int frames = 1) {
            while (frames-- > 0) {
                SetFrameTime(milliseconds / 1000);
                world.Update(0);
                for (const AnimEventRecord &event : runner.GetAnimPlayer().GetEvents()) outcome.steps += event.name;
                outcome.ends += fighter.GetAnimPlayer().IsEndPending();
                fighter.GetAnimPlayer().AcknowledgeEnd();
            }
        };
        ISpaceNode &lamp = *scene->AddObject(new Probe);
        lamp.AttachToTrack(world.LoadTrack("way.trk").get(), {});
        SfxGroup &spark = SfxStage::Play({{{"FxLifeSpan", 60.f}},
                                          {WithTrack(SfxRecord("Dummy", "core", {{"FxLifeSpan", 60.f}}),
                                                     {"TrackLine", {{"EndPos", Xyz(8, 0, 0)}, {"TimeLen", 0.8f}}})}},
                                         {});
        runner.PlayAnimation(kRun, {.rate = 1.2f});
        fighter.PlayAnimation(kHit);

        pass(1000.f / float(rate), rate);
        // Scripts start these during the long frame.
        SetFrameTime(0.5f);
        late.PlayAnimation(kRun, {.rate = 1.2f});
        spark.SetPlayRate(2);
        pass(500);
        pass(1000.f / float(rate), rate);
        pass(20);
        pass(1e-6f); // tracks apply a step in the following frame

        const auto way = [](const ISpaceObject &object) { return object.GetSpaceNode()->GetWorldPosition(); };
        outcome.runner = way(runner).z - Cell(1).z;
        outcome.fighter = way(fighter).z - Cell(1).z;
        outcome.late = way(late).z - Cell(1).z;
        outcome.lamp = lamp.GetWorldPosition().x;
        outcome.spark = way(*spark.GetSubSfx(0)).x;
        for (ISpaceObject *object : std::vector<ISpaceObject *>{&runner, &fighter, &late, lamp.GetObject(), &spark})
            SafeReleaseWithChildren(*object);
        return outcome;
    }
};

TEST_F(FrameRates, GiveTheSameResult) {
    for (const int rate : {20, 30, 48, 50, 60, 72, 100, 144, 240}) {
        SCOPED_TRACE(rate);
        const Outcome outcome = Play(rate);
        // In a long frame, clips and tracks advance by at most half of their length. After that they play at normal
        // speed.
        EXPECT_EQ(outcome.steps, std::string(kSteps) + kSteps + "abcdefghijklmnopqrs");
        EXPECT_NEAR(outcome.runner, 29.24, 0.01);
        EXPECT_EQ(outcome.ends, 1);
        EXPECT_NEAR(outcome.fighter, 7, 0.01);
        EXPECT_NEAR(outcome.late, 17.24, 0.01);
        EXPECT_NEAR(outcome.lamp, 25.2, 0.01);
        EXPECT_NEAR(outcome.spark, 6.4, 0.01);
    }
}

} // namespace
} // namespace kivo::tests
