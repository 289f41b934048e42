/*
 * Plays particles, tubes, trails and a beam one after another and checks that shifting the whole
 * scene leaves their picture unchanged. Ribbon supplies the settings that the trails and the beam
 * share. The test pulls a running effect along, takes a picture, moves everything with
 * TranslateAll and takes another. It then removes the effect and shifts the scene back, so that
 * the next record starts from the original coordinates.
 */
#include "tests/support/world/SfxPictureStage.h"

namespace kivo::world {
namespace {

using namespace tests;
using math3d::Vector3;

class MovedScene : public SfxPictureStage {
protected:
    static SfxElement Ribbon(std::string kind, XmlAttributes fields) {
        fields.insert({{"Texture", "white.png"}, {"BlendMode", 0}, {"FxLifeSpan", 100.f}, {"Width", 2.f}});
        fields.insert({{"NodeLen", 1.f}, {"SectionLifespan", 10.f}});
        return SfxRecord(std::move(kind), "ribbon", std::move(fields));
    }
};

// Each effect moves to the right and stops.
TEST_F(MovedScene, EffectsMoveTheirParticlesAndTrails) {
    const std::pair<const char *, SfxElement> cases[] = {
        {"particles", Quads({{"ParticlesPerSecond", 8.f}, {"EmitEven", true}, {"Radius", 0.5f}})},
        {"tails", Emitting("ParticlePolyTube",
                           Flying(4, {1, 0, 0}, {{"Steps", 4}, {"StepFrameCount", kFrame}, {"Radius", 0.5f}}),
                           {SfxCurve("WidthScaleFrame", {{0, 1}})})},
        {"a trail", Ribbon("PolyTube", {})},
        {"a trail with inertia", Ribbon("PolyTubeEx", {})},
        {"a beam", Ribbon("Leading", {{"EndPos", std::vector<float>{-7, -3, 4}}, {"FaceCamera", true}})}};
    for (const auto &[what, record] : cases) {
        SfxGroup &effect = Play(Only(record), {-7, 1, 4});
        // Eight steps of one unit take the effect from x = -7 to x = 1.
        for (int step = 0; step < 8; ++step) {
            Run();
            effect.GetSpaceNode()->SetPosition(effect.GetSpaceNode()->GetPosition() + Vector3{1, 0, 0});
        }
        Run();
        // Almost no time passes between the two pictures, so nothing ages and even one different
        // pixel counts.
        SetFrameTime(1e-9f);
        const Picture before = Run();
        EXPECT_GT(before.Count(kWhite), 100) << what;
        scene->TranslateAll({256, 32, -64});
        EXPECT_EQ(CountDifferences(before, Run()), 0) << what;
        // If an effect remembered its old position, it would draw a streak across the window.
        SetFrameTime(kFrame);
        EXPECT_NEAR(Run().Count(kWhite), before.Count(kWhite), before.Count(kWhite) / 4) << what;
        Remove(effect);
        scene->TranslateAll({-256, -32, 64});
    }
}

} // namespace
} // namespace kivo::world
