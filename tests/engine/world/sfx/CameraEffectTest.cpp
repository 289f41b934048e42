// Camera shakes, lens flares, and the effects that switch post-process stages.

#include "engine/render/effect/IParamTable.h"
#include "engine/render/material/IMaterial.h"
#include "engine/render/pipeline/ICameraBase.h"
#include "engine/world/sfx/PostProcessSwitches.h"
#include "tests/engine/world/sfx/SfxTest.h"
#include "tests/support/TrackFile.h"

namespace kivo::tests {
namespace {

using namespace world;
using math3d::Vector3;

class SfxShakes : public SfxStage {
protected:
    // A shake of one second with a constant amplitude.
    static SfxElement Shake(XmlAttributes fields, float amplitude = 2) {
        fields.insert({{"MoveDuration", 1.f}, {"MoveDirection", Xyz(1, 0, 0)}});
        return SfxRecord("FxCamera", "shake", fields, {SfxCurve("DistFrame", {{0, amplitude}})});
    }
    // Keeps the camera moved to the right by `distance`.
    SfxGroup &Push(float distance, XmlAttributes fields = {}, const Vector3 &position = {}) {
        fields["Frequency"] = 0.f;
        return Play({{}, {Shake(fields, distance)}}, position);
    }
    // Returns the camera position after two frames, because the camera uses the shakes of the frame before.
    Vector3 Eye() {
        Step(2);
        math3d::Matrix world = camera->GetRenderCamera().GetViewMatrix();
        world.Inverse();
        return world.GetRow(3);
    }
};

TEST_F(SfxShakes, EachTypeMovesTheCameraAndRestoresIt) {
    rig.folder.Write("way.trk",
                     TrackFile{.times = {0, 4000}, .segments = {{.positions = {{0, 0, 0}, {0, 8, 0}}}}}.Bytes());
    const SfxElement line = {"TrackLine", {{"EndPos", Xyz(0, 0, 16)}, {"TimeLen", 1.f}}};
    const Vector3 noise = Vector3{0.70711f, 0.76041f, 0.64945f} * 2;
    const std::pair<SfxElement, Vector3> cases[] = {
        {Shake({}), {1.41421f, 0, 0}},
        {Shake({{"ShakeType", 0}}), noise},
        {Shake({{"ShakeType", 2}, {"TrackName", "way.trk"}}), {0, 1, 0}},
        {Shake({{"ShakeType", 2}, {"TrackName", "gone.trk"}}), noise},
        {Shake({{"ShakeType", 3}, {"FxLifeSpan", 1.f}}), {}},
        {WithTrack(Shake({{"ShakeType", 4}}), line), {0, 0, 2}},
        {Shake({{"ShakeType", 5}}), {3, 2, 1}},
    };
    const math3d::Matrix view = camera->GetRenderCamera().GetViewMatrix(), projection = camera->GetProjectionMatrix();
    for (auto [shake, offset] : cases) {
        shake.children.push_back(SfxCurve("FovScaleFrame", {{0, 1}, {1, 0.2f}}));
        SfxGroup &effect = Play({{}, {shake}});
        TakeWarnings();
        effect.SetCustomShakeOffset({3, 2, 1});
        EXPECT_THAT(Eye(), IsNear(offset)) << EncodeTextXml(shake);
        EXPECT_FLOAT_EQ(camera->GetFov(), 81);
        Step(9);
        EXPECT_EQ(StatesOf(effect), "3:3");
        EXPECT_EQ(camera->GetRenderCamera().GetViewMatrix(), view);
        EXPECT_EQ(camera->GetProjectionMatrix(), projection);
    }
}

TEST_F(SfxShakes, EndlessShakesStayPrecise) {
    const SfxElement line = {"TrackLine", {{"EndPos", Xyz(0, 0, 16)}, {"TimeLen", 1.f}}};
    for (const SfxElement &shake : {Shake({}), Shake({{"ShakeType", 0}}), WithTrack(Shake({{"ShakeType", 4}}), line)}) {
        SfxGroup &effect = Play({{{"EndLessPlay", true}}, {shake}});
        const Vector3 first = Eye();
        EXPECT_FALSE(first.IsZero());
        effect.SetCurTime(30 * 86400);
        EXPECT_THAT(Eye(), IsNear(first)) << EncodeTextXml(shake);
        effect.Shutdown();
    }
}

TEST_F(SfxShakes, MoveTheImage) {
    Add(ModelFile::Of(Shape::Square(), Paint(kRed)), Cell(4));
    EXPECT_EQ(Row(), "....r...");
    SfxGroup &effect = Push(4);
    Step();
    EXPECT_EQ(Row(), "..r.....");
    effect.SetShakePercent(0.5f);
    Step();
    EXPECT_EQ(Row(), "...r....");
    scene->RemoveObject(&effect);
    EXPECT_EQ(Row(), "....r...");
    SafeReleaseWithChildren(effect);
}

TEST_F(SfxShakes, HiddenOrRemovedEffectsRestoreTheCamera) {
    WorldController::Instance().SetShakeWorkDist(20);
    Model &foe = Add(ModelFile::Of(Shape::Square(), Paint(kRed)), {0, 0, -9});
    for (const XmlAttributes &fields : {XmlAttributes{}, {{"IsAttenuated", true}, {"Attenuation", Xyz(1, 0, 0)}}}) {
        SfxGroup &effect = Push(4, fields);
        effect.GetSpaceNode()->RemoveFromParent();
        foe.GetSpaceNode()->AddChild(&effect, false);
        effect.Restart();
        Step();
        EXPECT_THAT(Eye(), IsNear({4, 0, 0}));
        foe.SetVisible(false);
        EXPECT_THAT(Eye(), IsNear({}));
        foe.SetVisible(true);
        EXPECT_THAT(Eye(), IsNear({4, 0, 0}));
        SafeReleaseWithChildren(effect);
    }
    Push(4);
    EXPECT_THAT(Eye(), IsNear({4, 0, 0}));
    Scene &next = *Scene::Of(world.CreateScene({}));
    scene->RemoveObject(camera);
    next.AddObject(camera);
    next.SetActiveCamera(camera);
    for (int i = 0; i < 2; ++i) next.Update(100);
    math3d::Matrix transform = camera->GetRenderCamera().GetViewMatrix();
    transform.Inverse();
    EXPECT_THAT(transform.GetRow(3), IsNear({}));
    next.Release();
}

TEST_F(SfxShakes, AddUpOrUseTheStrongest) {
    const std::pair<float, float> cases[] = {{2, 2 + 3 + 0.25f}, {1, 9}, {0, 2}, {-1, 6}};
    for (const auto &[base, sum] : cases) {
        CameraShakeSet::s_attenuationBase = base;
        for (const float distance : {2.f, 6.f, 1.f}) Push(distance);
        EXPECT_FLOAT_EQ(Eye().x, sum) << base;
        Step(9);
    }
}

TEST_F(SfxShakes, FadeWithTheDistance) {
    WorldController::Instance().SetShakeWorkDist(20);
    WorldController::Instance().SetShakeRecvPos({0, 0, 5});
    const auto eyeAt = [&](float distance, XmlAttributes fields, SfxElements curves = {}) {
        fields.insert({{"IsAttenuated", true}, {"Frequency", 0.f}});
        SfxElement shake = Shake(fields, 1);
        shake.children.insert(shake.children.end(), curves.begin(), curves.end());
        SfxGroup &effect = Play({{}, {shake}}, {distance, 0, 5});
        const float x = Eye().x;
        SafeReleaseWithChildren(effect);
        return x;
    };
    EXPECT_FLOAT_EQ(eyeAt(0, {}), 2);
    EXPECT_FLOAT_EQ(eyeAt(10, {}), 1 / 0.56f);
    EXPECT_EQ(eyeAt(21, {}), 0);
    EXPECT_EQ(eyeAt(10, {{"AtteType", 1}}), 1);
    EXPECT_FLOAT_EQ(eyeAt(5, {{"AtteType", 1}}, {SfxCurve("CustomAtteFrame", {{0, 1}, {8, 0}})}), 0.75f);
    EXPECT_EQ(eyeAt(0, {{"Attenuation", Xyz(0, 0, 0)}}), 0) << "not infinitely far";
}

TEST_F(SfxShakes, SupportWorldCameraAndGroupSpace) {
    camera->GetSpaceNode()->SetWorldOrientation({}, {1, 0, 0}, {0, 1, 0});
    const Vector3 offsets[] = {{1, 0, 0}, {0, 0, -1}, {-1, 0, 0}};
    for (int32_t space = 0; space < 3; ++space) {
        SfxGroup &effect = Push(1, {{"MoveSpace", space}});
        effect.GetSpaceNode()->SetWorldOrientation({}, {0, 0, -1}, {0, 1, 0});
        EXPECT_THAT(Eye(), IsNear(offsets[space]));
        effect.Shutdown();
    }
    Push(1).SetControlFlag(true);
    EXPECT_THAT(Eye(), IsNear({}));
}

TEST_F(SfxShakes, TheCameraMayBeDeletedFirst) {
    CameraShakeSet::s_attenuationBase = -1;
    SfxGroup &listed = Push(2, {{"MoveSpace", 1}});
    Push(1, {{"MoveSpace", 1}});
    EXPECT_EQ(Eye().x, 2);
    SafeReleaseWithChildren(*camera);
    camera = scene->CreateCamera(true);
    EXPECT_EQ(Eye().x, 0);
    listed.Restart();
    EXPECT_EQ(Eye().x, 2);
    Step(9);
}

class SfxFlares : public SfxStage {
protected:
    SfxFlares() { rig.renderer.InitPostProcess(); }

    SfxGroup &Flare(const Vector3 &position, math3d::Color32 color, float strength = 1, float bias = 0) {
        return Play(
            {{{"EndLessPlay", true}},
             {SfxRecord("LensFlare", "flare", {{"WorldBias", bias}},
                        {SfxCurve("StrengthFrame", {{0, strength}}), SfxColorCurve("ColorFrame", {{0, color}})})}},
            position);
    }
    void Allow(const char *stage) { rig.renderer.SetPostProcessActive(stage, true, 0); }
    std::vector<float> Parameter(const char *name, uint32_t count) {
        std::vector<float> values(count);
        rig.renderer.GetPostProcessMaterial("lens_flare", 0)->GetParamTable()->GetFloats(name, values.data(), count);
        return values;
    }
    static uint32_t Red(const Picture &picture, uint32_t x, uint32_t y) { return picture.At(x, y).value >> 16; }
};

TEST_F(SfxFlares, AreBrightestAtTheirPosition) {
    SfxGroup &flare = Flare({-4, 2, 4}, kRed);
    EXPECT_EQ(Show().Count(0), 128u * 64) << "before a script allows it";
    Allow("lens_flare");
    const Picture picture = Show();
    EXPECT_EQ(picture.At(32, 16), Rgb(0xff0000, 4));
    EXPECT_GT(Red(picture, 32, 16), Red(picture, 32, 20));
    EXPECT_GT(Red(picture, 32, 20), Red(picture, 32, 30));
    const uint32_t ghost = Red(picture, 64 + 30, 32 + 15);
    EXPECT_TRUE(ghost > Red(picture, 64 + 30, 32 - 15) + 2 && ghost < 40) << ghost;

    flare.GetSpaceNode()->SetPosition({0, 0, -4});
    EXPECT_EQ(Show().Count(0), 128u * 64) << "behind the camera";
    EXPECT_TRUE(rig.renderer.QueryPostProcess("lens_flare"));
    flare.Shutdown();
    Step();
    EXPECT_FALSE(rig.renderer.QueryPostProcess("lens_flare"));
}

TEST_F(SfxFlares, SupportViewports) {
    Flare({-4, 2, 4}, kRed);
    Allow("lens_flare");
    world.Update(0);
    const render::Viewport right{64, 0, 64, 64};
    const Picture picture = rig.Show([&] { scene->Render({.viewport = &right, .hasBackground = true}); });
    EXPECT_EQ(picture.At(64 + 16, 16), Rgb(0xff0000, 4));
    EXPECT_LT(Red(picture, 64 + 48, 16), 100u);
    EXPECT_EQ(picture.At(32, 16), Rgb(0));
}

TEST_F(SfxFlares, OnlyTheFirstFourAreVisible) {
    Allow("lens_flare");
    Flare({2, 1, 4}, 0xFF804020, 0.5f, 2);
    for (int column = 1; column < 6; ++column) Flare(Cell(column, 3), kGreen);
    const Picture picture = Show();
    using testing::FloatNear;
    EXPECT_THAT(Parameter("sun_color_0", 4), testing::Pointwise(FloatNear(1e-3f), {0.251f, 0.125f, 0.063f, 1.f}));
    EXPECT_THAT(Parameter("sun_pos_proj_0", 3), testing::Pointwise(FloatNear(1e-3f), {0.5f, 0.5f, 0.5f}));
    EXPECT_EQ(Parameter("sun_num", 1)[0], 6);
    const auto green = [&](uint32_t column) { return picture.At(16 * column + 8, 56).value >> 8 & 255; };
    EXPECT_GT(green(3), 240u);
    EXPECT_LT(green(4), 100u);
}

TEST_F(SfxFlares, AStageStaysOnWhileAnEffectAsksForIt) {
    struct User final : PostProcessSwitches::IUser {
        void ApplyParameters(render::IParamTable &) override { ++calls; }
        int calls = 0;
    } wanting, resting;
    PostProcessSwitches &switches = PostProcessSwitches::Instance();
    const auto isOnNext = [&] { return Step(), rig.renderer.QueryPostProcess("bloom"); };
    Allow("bloom");
    switches.Set("bloom", wanting);
    switches.Clear("bloom", resting);
    EXPECT_TRUE(isOnNext());
    EXPECT_FALSE(isOnNext());
    switches.Set("bloom", wanting);
    switches.Clear("bloom", wanting);
    EXPECT_FALSE(isOnNext());
    const int each = rig.renderer.GetPostProcessMaterialCount("bloom");
    EXPECT_EQ(std::tuple(wanting.calls, resting.calls), std::tuple(each, 0));

    rig.renderer.SetPostProcessActive("bloom", true, 1);
    switches.Set("bloom", wanting);
    EXPECT_TRUE(isOnNext());
    EXPECT_TRUE(isOnNext()) << "a script wants it, too";
}

} // namespace
} // namespace kivo::tests
