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
    struct Story {
        std::string steps;
        int ends = 0;
        float runner = 0, fighter = 0, latecomer = 0, lamp = 0, spark = 0;
    };

    FrameRates() {
        // "run" moves 10 units per second, "hit" 7 units in its 700 ms.
        anims = {{{"run", {0, 1000}, {Stay("hand")}}, {"hit", {0, 700}, {Stay("hand")}, false}}, 0x40005};
        anims.clips[kRun].pivotTrack = Way(1000, {0, 0, 10}, Accumulate::kZ);
        anims.clips[kHit].pivotTrack = Way(700, {0, 0, 7}, 0);
        std::vector<AnimFile::Event> steps;
        for (float time = 0; const char step : std::string_view(kSteps)) {
            steps.push_back({{step}, time});
            time += 50;
        }
        anims.AddEvents("run", steps);
        rig.folder.Write("way.trk", Way(1000, {10, 0, 0}, Accumulate::kX).Bytes());
    }
    static Clip::Track Stay(std::string bone) { return {std::move(bone), {.positions = {{4, 0, 0}}}}; }
    static TrackFile Way(float duration, const math3d::Vector3 &to, uint16_t accumulate) {
        return {.accumulate = accumulate, .times = {0, duration}, .segments = {{.positions = {{}, to}}}};
    }

    Story Play(int rate) {
        Story story;
        ModelSkeletal &runner = AddHero(), &fighter = AddHero(), &latecomer = AddHero();
        const auto pass = [&](float milliseconds, int frames = 1) {
            while (frames-- > 0) {
                SetFrameTime(milliseconds / 1000);
                world.Update(0);
                for (const AnimEventRecord &event : runner.GetAnimPlayer().GetEvents()) story.steps += event.name;
                story.ends += fighter.GetAnimPlayer().IsEndPending();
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
        latecomer.PlayAnimation(kRun, {.rate = 1.2f});
        spark.SetPlayRate(2);
        pass(500);
        pass(1000.f / float(rate), rate);
        pass(20);
        pass(1e-6f); // tracks apply a step in the following frame

        const auto way = [](const ISpaceObject &object) { return object.GetSpaceNode()->GetWorldPosition(); };
        story.runner = way(runner).z - Cell(1).z;
        story.fighter = way(fighter).z - Cell(1).z;
        story.latecomer = way(latecomer).z - Cell(1).z;
        story.lamp = lamp.GetWorldPosition().x;
        story.spark = way(*spark.GetSubSfx(0)).x;
        for (ISpaceObject *object :
             std::vector<ISpaceObject *>{&runner, &fighter, &latecomer, lamp.GetObject(), &spark})
            SafeReleaseWithChildren(*object);
        return story;
    }
};

TEST_F(FrameRates, GiveTheSameResult) {
    for (const int rate : {20, 30, 48, 50, 60, 72, 100, 144, 240}) {
        SCOPED_TRACE(rate);
        const Story story = Play(rate);
        // In a long frame, clips and tracks advance by at most half of their length. After that they play at normal
        // speed.
        EXPECT_EQ(story.steps, std::string(kSteps) + kSteps + "abcdefghijklmnopqrs");
        EXPECT_NEAR(story.runner, 29.24, 0.01);
        EXPECT_EQ(story.ends, 1);
        EXPECT_NEAR(story.fighter, 7, 0.01);
        EXPECT_NEAR(story.latecomer, 17.24, 0.01);
        EXPECT_NEAR(story.lamp, 25.2, 0.01);
        EXPECT_NEAR(story.spark, 6.4, 0.01);
    }
}

} // namespace
} // namespace kivo::tests
