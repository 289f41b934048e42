#include "engine/common/FrameTimeControl.h"
#include "engine/common/log/LoggedLines.h"
#include "engine/world/objects/ILight.h"
#include "engine/world/scene/EnvBlend.h"
#include "engine/world/sfx/ISfxBase.h"
#include "engine/world/trigger/ISceneTrigger.h"
#include "tests/support/AnimFile.h"
#include "tests/support/world/SceneStage.h"

namespace kivo::tests {
namespace {

using namespace world;
using math3d::Color, math3d::Vector3;
using Kind = TriggerEventKind;

class Triggers : public SceneStage {
protected:
    Triggers() { FrameTimeControl::Instance().SetFixedFrameTime(100); }
    ~Triggers() override { FrameTimeControl::Instance().SetFixedFrameTime(0); }

    // Loads the file with a trigger of size 2 around x = 100.
    void LoadWith(Kind kind, XmlAttributes event) {
        event["type"] = int32_t(kind);
        file.AddTrigger({100, 0, 0}, 2, {event});
        ASSERT_EQ(Load(file), 0);
    }
    void Enter() { scene->UpdateTriggerPosition({100.9f, 0, 0}); }
    void Leave() { scene->UpdateTriggerPosition({101, 0, 0}); }
    // Lets a second pass while the game is paused.
    void Rest() {
        clock.now += 1000;
        scene->Update(0);
    }

    SceneFile file;
    SceneEnvironment &environment = scene->GetEnvironment();
};

TEST_F(Triggers, AmbientLightBlendsOnlyOnTheFirstVisit) {
    LoadWith(Kind::Ambient, {{"value0", kRed}, {"function", 1}});
    Enter();
    Wait(1000);
    Rest();
    EXPECT_EQ(environment.ambientColor.current, (Color{1, 0.5f, 0.5f, 1}));
    EXPECT_EQ(environment.backgroundColor, kRed);
    Wait(5000), Wait(5000);
    EXPECT_EQ(scene->GetAmbientColor(), kRed);
    Leave();
    Wait(2000);
    EXPECT_EQ(std::pair(scene->GetAmbientColor().value, environment.backgroundColor.value),
              std::pair(kWhite, 0xFF000000));

    Enter();
    Wait(2000);
    EXPECT_EQ(scene->GetAmbientColor(), kWhite);
    scene->ResetTriggers();
    Enter();
    Wait(2000);
    EXPECT_EQ(scene->GetAmbientColor(), kRed);

    files.Unload(0);
    EXPECT_EQ(std::pair(scene->GetAmbientColor().value, environment.backgroundColor.value),
              std::pair(kWhite, 0xFF000000));
}

TEST_F(Triggers, FogBlendsOnlyGivenValues) {
    scene->SetFogParams({.color = kBlue, .start = 7, .custom0 = 100});
    LoadWith(Kind::Fog, {{"value0", kGreen}, {"value2", 500u}, {"function", 1}});
    const auto state = [&fog = environment.fog] {
        return std::tuple(fog.color.current.g, fog.start.current, fog.custom0.current);
    };
    Enter();
    Wait(500);
    EXPECT_EQ(state(), std::tuple(0.25f, 7, 200));
    Wait(1500);
    Leave();
    Wait(1000);
    EXPECT_EQ(state(), std::tuple(0.5f, 7, 300));
    // The fog only blends at the first visit. It must not stay half blended.
    Enter();
    EXPECT_EQ(state(), std::tuple(0, 7, 100));
}

TEST_F(Triggers, AnEnvironmentBlendChangesTheOriginalFog) {
    scene->SetFogParams({.mode = FogDesc::kLinear, .color = kBlue, .end = 50});
    LoadWith(Kind::Fog, {{"value0", kGreen}});
    Enter();
    Wait(2000);
    utils::XmlDoc red;
    ASSERT_TRUE(red.LoadFromMemory(R"(<Env><Fog Mode="5" Color="255,255,0,0"/></Env>)"));
    scene->BlendEnv(red, {.duration = 3000});
    for (int step = 0; step < 20; ++step, Wait(100)) ASSERT_EQ(environment.fog.color.current, math3d::ToColor(kGreen));
    Leave(); // the blend ends before the fog has returned
    for (int step = 0; step < 20; ++step) Wait(100);
    EXPECT_EQ(environment.fog.color.current, math3d::ToColor(kRed));
}

TEST_F(Triggers, LightsBlendAndReturn) {
    file.AddLight("Scene", {{"Name", "lamp"}}, {0, 0, 1, 1});
    LoadWith(Kind::Light, {{"target", "lamp"}, {"value0", kRed}});
    const render::ILightBase &lamp = Find<ILight>("lamp", TypeId::kLight)->GetRenderLight();
    Enter();
    Wait(1000);
    EXPECT_EQ(lamp.GetDiffuse(), (Color{0.5f, 0, 0.5f, 1}));
    scene->ResetTriggers();
    EXPECT_EQ(lamp.GetDiffuse(), (Color{0, 0, 1, 1}));
}

TEST_F(Triggers, GroupsFadeOutAndIn) {
    for (const int column : {0, 1}) file.AddModel("red.gim", Cell(column));
    file.AddModel("green.gim", Cell(2));
    file.AddModel("red.gim", Cell(3));
    file.AddGroup("roof", {0, 1, 2});
    LoadWith(Kind::Visibility, {{"target", "roof"}});
    FrameTimeControl::Instance().SetFixedFrameTime(0); // drawing takes no game time
    Enter();
    Wait(135);
    Rest();
    EXPECT_EQ(Show().At(24, 8), Rgb(0x7F0000, 3));
    Wait(140);
    EXPECT_EQ(Row(), "...r....");
    Leave();
    Wait(135);
    EXPECT_EQ(Row(), "???r....");
    Wait(140);
    EXPECT_EQ(Row(), "rrgr....");

    Enter();
    Wait(300);
    scene->ResetTriggers();
    Enter();
    Wait(1);
    EXPECT_EQ(Show().At(24, 8), Rgb(kRed, 3));
}

TEST_F(Triggers, RoutesMoveModelsAndInstances) {
    for (const int column : {0, 1}) file.AddModel("red.gim", Cell(column));
    file.AddModel("green.gim", Cell(2));
    file.AddGroup("boats", {0, 1, 2});
    LoadWith(Kind::Route, {{"target", "boats"},
                           {"value0", std::bit_cast<uint32_t>(2.f)},
                           {"start", SceneFile::Xyz({-8, 0, 0})},
                           {"end", SceneFile::Xyz({8, 0, 0})}});
    Enter();
    Wait(2000);
    EXPECT_EQ(Row(), "..rrg...");
    Rest();
    EXPECT_EQ(Row(), "..rrg...");
    Wait(4000 + 8000 * 3);
    EXPECT_EQ(Row(), "g.....rr");

    TriggerEventRecord &route = *scene->GetTrigger(0)->GetEvent(0), sound = route;
    route.values[0] = route.kNoValue;
    Wait(1000);
    route = sound, route.end = route.start;
    Wait(1000);
    route = sound;
    Leave();
    Wait(1000);
    EXPECT_EQ(Row(), "g.....rr");
}

TEST_F(Triggers, LogsInvalidEvents) {
    common::LoggedLines::ForFiles().Clear();
    file.AddModel("red.gim", {}, {{"Name", "gate"}});
    const auto fade = [](const char *target) {
        return XmlAttributes{{"type", int32_t(Kind::Visibility)}, {"target", target}};
    };
    file.AddTrigger({100, 0, 0}, 2, {{{"type", 11}}, fade("gate"), fade("gaet"), fade("later")});
    ASSERT_EQ(Load(file), 0);
    EXPECT_THAT(TakeWarnings(), testing::HasSubstr(".scn: Event.type cannot be \"11\""));
    EXPECT_EQ(scene->GetTrigger(0)->GetEventCount(), 3u);
    IModel *later = world.CreateModel("red.gim"); // like a script
    later->SetName("later");
    scene->AddObject(later);
    Find("gate")->GetSpaceNode()->Release();
    for (int visit = 0; visit < 2; ++visit) Enter(), Leave();
    EXPECT_THAT(TakeWarnings(), testing::EndsWith(".scn: Event.target \"gaet\" not found\n"));
}

TEST_F(Triggers, ModelsPlayAnAnimationAndHide) {
    ModelFile hero = ModelFile::Of(Shape::Square(), Paint(kRed));
    hero.mesh.bones = {{"root"}};
    hero.sections = {{"GisFiles", {}, {}, {{"Gis", {{"value", "hero.gis"}}}}}};
    AnimFile{{{"rest", {0, 100}, {{"root", {}}}},
              {"go", {0, 300}, {{"root", {.positions = {{0, 0, 0}, {6, 0, 0}}}}}, false}}}
        .Save(rig.folder.Path() / "hero");
    g_worldSettings.autoAnim = false;
    file.AddModel(Save("hero", hero), Cell(2), {{"Name", "hero"}, {"Flag", 3u}});
    LoadWith(Kind::Model, {{"target", "hero"}, {"value0", 1u}, {"function", 4}});
    EXPECT_EQ(Row(), "........");
    Enter();
    EXPECT_EQ(Row(), "...r....");
    for (int frame = 0; frame < 4; ++frame) world.Update(0);
    EXPECT_FALSE(Find("hero")->IsVisible());
    scene->GetTrigger(0)->RemoveEvent(0);
    EXPECT_FALSE(Find("hero")->IsVisible()) << "nobody has shown it since";
}

TEST_F(Triggers, EffectsCanBeToggledAndFaded) {
    Write("fire.sfx", R"(<FxGroup Loop="true"><Dummy Name="flame" FxLifeSpan="100"/></FxGroup>)");
    file.AddEffect("fire.sfx", {1, 2, 3}, {{"Name", "fire"}});
    file.AddTrigger({200, 0, 0}, 2, {{{"type", int32_t(Kind::Visibility)}, {"target", "fire"}}});
    LoadWith(Kind::Sfx, {{"target", "fire"}});
    ISfxBase &fire = *Find<ISfxBase>("fire", TypeId::kSfx);
    EXPECT_EQ(fire.GetSpaceNode()->GetWorldPosition(), Vector3(1, 2, 3));
    const auto plays = [&] { return world.Update(0), world.Update(0), fire.GetState() == SfxState::Active; };
    EXPECT_TRUE(plays());
    Enter();
    EXPECT_FALSE(plays());
    Leave();
    EXPECT_TRUE(plays());

    scene->UpdateTriggerPosition({200, 0, 0});
    Wait(135);
    EXPECT_NEAR(fire.GetOpacity(), 0.5f, 0.01f);
    scene->ResetTriggers();
    EXPECT_EQ(fire.GetOpacity(), 1);
}

// The player can leave the triggers in any order.
TEST_F(Triggers, TheLastActiveTriggerWins) {
    scene->SetFogParams({.color = kWhite});
    file.AddLight("Scene", {{"Name", "lamp"}}, {1, 1, 1, 1});
    for (const auto &[x, color] : {std::pair(10.f, kRed), {13.f, kGreen}}) {
        const auto event = [value = color](Kind kind) {
            return XmlAttributes{{"type", int32_t(kind)}, {"value0", value}, {"target", "lamp"}};
        };
        file.AddTrigger({x, 0, 0}, 4, {event(Kind::Ambient), event(Kind::Fog), event(Kind::Light)});
    }
    Load(file);
    const math3d::Color32 own = environment.backgroundColor;
    const auto colorsAt = [&](float x) {
        scene->UpdateTriggerPosition({x, 0, 0});
        Wait(2000);
        const ILight &lamp = *Find<ILight>("lamp", TypeId::kLight);
        return std::vector<uint32_t>{environment.backgroundColor.value, scene->GetAmbientColor().value,
                                     TruncateColor(environment.fog.color.current).value,
                                     TruncateColor(lamp.GetRenderLight().GetDiffuse()).value};
    };
    const auto all = [](uint32_t color) { return std::vector<uint32_t>(4, color); };
    const std::vector<uint32_t> outside = {own.value, kWhite, kWhite, kWhite};
    EXPECT_EQ(colorsAt(10), all(kRed));
    EXPECT_EQ(colorsAt(11.5f), all(kGreen));
    EXPECT_EQ(colorsAt(14), all(kGreen));
    EXPECT_EQ(colorsAt(0), outside);
    EXPECT_EQ(colorsAt(14), all(kGreen));
    EXPECT_EQ(colorsAt(11.5f), all(kRed));
    EXPECT_EQ(colorsAt(14), all(kGreen));

    // If a script sets a value in the meantime, that becomes the scene's own value.
    environment.backgroundColor = kBlue;
    scene->SetAmbientColor(kBlue);
    EXPECT_EQ(colorsAt(0), (std::vector<uint32_t>{kBlue, kBlue, kWhite, kWhite}));
    colorsAt(11.5f);
    for (int left = 3; left > 0; --left) scene->GetTrigger(1)->RemoveEvent(0);
    EXPECT_EQ(colorsAt(11.5f), all(kRed));
    files.Unload(0);
    EXPECT_EQ(environment.backgroundColor, kBlue);
}

TEST_F(Triggers, LeavingATriggerRunsBeforeEnteringAnother) {
    for (const auto &[x, color] : {std::pair(0.f, kGreen), {3.f, kBlue}}) {
        ISceneTrigger &trigger = *scene->CreateTrigger();
        // A box that is long along the world's x axis.
        Transform box = {{x, 0, 0}, {1, 1, 3}};
        box.SetOrient({1, 0, 0}, {0, 1, 0});
        trigger.SetTransform(box);
        trigger.AddEvent(Kind::Ambient)->values[0] = color;
    }
    for (const auto &[x, color] : {std::pair(4.f, kBlue), {1.f, kGreen}, {NAN, 0xFF000000}}) {
        scene->UpdateTriggerPosition({x, 0, 0});
        EXPECT_EQ(environment.backgroundColor, color) << x;
    }
}

} // namespace
} // namespace kivo::tests
