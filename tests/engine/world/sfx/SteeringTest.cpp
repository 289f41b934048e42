// Effects that draw nothing themselves, but change the game, models, lights or sound.

#include "engine/render/effect/IParamTable.h"
#include "engine/render/effect/IShaderMacro.h"
#include "engine/render/extended/IExtTechnique.h"
#include "engine/world/objects/Light.h"
#include "engine/world/sfx/control/MtlCtrlSfx.h"
#include "tests/engine/world/model/CharacterFixture.h"
#include "tests/engine/world/sfx/SfxTest.h"
#include "tests/support/FakeAudio.h"
#include "tests/support/FakeGame.h"
#include "tests/support/heap/HeapCalls.h"

namespace kivo::world {
namespace {

using namespace tests;
using math3d::Vector3;
using testing::ElementsAre;
using testing::HasSubstr;

class Steering : public Character {
protected:
    Steering() {
        SetFrameTime(kFrame);
        Save("tile", ModelFile::Of(Shape::Square(), Paint(kWhite)));
    }

    static SfxFile Lasting(float seconds, std::string kind, XmlAttributes fields = {}, SfxElements children = {}) {
        fields.insert({"FxLifeSpan", seconds});
        return {{}, {SfxRecord(std::move(kind), "it", std::move(fields), std::move(children))}};
    }
    SfxGroup &PlayUnder(const ISpaceObject &parent, const SfxFile &file) {
        auto &effect = static_cast<SfxGroup &>(*world.CreateSfx(SaveSfx(file).c_str()));
        parent.GetSpaceNode()->AddChild(&effect, false);
        return effect;
    }
    // Adds a tile as a child, `letters` to the right.
    Model &AddChild(Model &parent, int letters) {
        Model &child = *Model::Of(world.CreateModel("tile.gim"));
        parent.GetSpaceNode()->AddChild(&child, false)->SetPosition({2.f * float(letters), 0, 0});
        return child;
    }
    static SfxElement Painting(std::string component, math3d::Color32 color, SfxElements more = {}) {
        more.push_back(SfxVariable("ColorKeyFrame", SfxColorCurve("DiffuseMtl", {{0, color}})));
        return SfxComponent(std::move(component), std::move(more));
    }
    static float Read(const render::IParamTable &table, const char *name) {
        float value = -1;
        table.GetFloat(name, value);
        return value;
    }
    std::string Rows(int frames) {
        Step(frames - 1);
        return Row();
    }
};

// --- Speed

class Speeds : public Steering {
protected:
    struct Game : FakeGame {
        void SetSlowMotion(float value) override { FrameTimeControl::Instance().SetSpeedRate(rate = value, 0); }
        float rate = 1;
    };

    Speeds() {
        common::g_interfaces.game = &game;
        FrameTimeControl::Instance().SetFrameTime(kFrame * 1000);
        game.SetSlowMotion(1);
        SetFrameTime(0);
    }
    ~Speeds() override { common::g_interfaces.game = former; }

    game::IGame *const former = common::g_interfaces.game;
    Game game;
};

TEST_F(Speeds, SlowTheGameAndRestoreIt) {
    const struct {
        std::vector<std::pair<float, float>> keys;
        int leastFrames, mostFrames;
    } cases[] = {{{{0, 0.5f}}, 8, 8}, {{{0, 0}}, 5, 5}, {{{0, 1}, {1, 0}}, 10, 40}, {{{0, -1}}, 5, 5}};
    for (const auto &[keys, leastFrames, mostFrames] : cases) {
        SfxGroup &effect = Play(Lasting(0.5f, "SpeedRate", {}, {SfxCurve("SpeedRateFrame", keys)}));
        int frames = 0;
        do Step();
        while (++frames < 100 && game.rate != 1);
        EXPECT_TRUE(frames >= leastFrames && frames <= mostFrames + 1) << frames;
        SafeReleaseWithChildren(effect);
    }

    SfxGroup &late = Play(Lasting(9, "SpeedRate", {{"FxStartTime", 0.2f}}, {SfxCurve("SpeedRateFrame", {{0, 0.5f}})}));
    Step();
    EXPECT_EQ(game.rate, 1);
    Step();
    EXPECT_EQ(game.rate, 0.5f);
    scene->RemoveObject(&late);
    Step();
    EXPECT_EQ(game.rate, 1);
    SafeReleaseWithChildren(late);
}

TEST_F(Speeds, TheLowestSpeedWins) {
    const auto slow = [&](float seconds, float rate) -> SfxGroup & {
        return Play(Lasting(seconds, "SpeedRate", {}, {SfxCurve("SpeedRateFrame", {{0, rate}})}));
    };
    slow(60, 0.5f);
    const SfxGroup &shorter = slow(0.5f, 0.25f);
    for (int frame = 0; frame < 40; ++frame) {
        Step();
        ASSERT_EQ(game.rate, shorter.GetSubSfxState(0) == SfxState::Shutdown ? 0.5f : 0.25f) << frame;
    }
    EXPECT_EQ(game.rate, 0.5f);
    Scene &menu = *NewScene();
    for (Scene *active : {&menu, scene}) {
        world.SetActiveScene(active);
        Step();
        EXPECT_EQ(game.rate, active == scene ? 0.5f : 1);
    }
    menu.Release();
}

TEST_F(Speeds, CanAffectOnlyAModel) {
    ModelSkeletal &hero = AddHero();
    hero.SetAnimRate(2);
    PlayUnder(hero, Lasting(0.2f, "SpeedRate", {{"GlobalCtrl", false}}, {SfxCurve("SpeedRateFrame", {{0, 0.25f}})}));
    Step(2);
    EXPECT_TRUE(hero.GetAnimPlayer().GetTimeScale() == 0.25f && game.rate == 1);
    Step();
    EXPECT_EQ(hero.GetAnimPlayer().GetTimeScale(), 1);
    EXPECT_EQ(hero.GetAnimPlayer().GetAnimRate(), 2) << "the scripts' rate";
}

// --- Materials

TEST_F(Steering, MaterialControlTintsAModelAndItsChildren) {
    Model &model = Add("tile.gim", Cell(0));
    Model &child = AddChild(model, 1);
    AddChild(child, 1);
    Add("tile.gim", Cell(4));
    const SfxElement colors = SfxColorCurve("ColorFrame", {{0.5f, kRed}, {0.6f, 0x8000FF00}, {1, 0x8000FF00}});
    PlayUnder(model, Lasting(0.5f, "MtlCtrl", {{"TransparentMode", 2}}, {colors}));
    EXPECT_EQ(Row(), "rrr.w...");

    child.GetSpaceNode()->RemoveFromParent();
    scene->AddObject(&child)->SetPosition(Cell(6));
    EXPECT_EQ(Row(), "r...w.ww");
    EXPECT_EQ(Show().At(8, 8), Rgb(0x008000, 2));
    EXPECT_EQ(Rows(2), "w...w.ww");
    EXPECT_FALSE(model.IsTransparent());
}

TEST_F(Steering, MaterialControlRestoresSharedMaterials) {
    Model &model = Add("tile.gim", Cell(0)), &other = Add("tile.gim", Cell(4));
    PlayUnder(model, Lasting(0.3f, "MtlCtrl", {}, {SfxColorCurve("ColorFrame", {{0, kRed}})}));
    TakeWarnings();
    EXPECT_EQ(Row(), "r...w...");
    other.GetSubMaterial(0)->SetPower(7);
    EXPECT_EQ(Rows(4), "w...w...");
    EXPECT_EQ(model.GetSubMaterial(0), other.GetSubMaterial(0));
}

TEST_F(Steering, TheLastMaterialControlWins) {
    Model &model = Add("tile.gim", Cell(0));
    AddChild(model, 1);
    const auto tint = [&](float seconds, math3d::Color32 color) {
        PlayUnder(model, Lasting(seconds, "MtlCtrl", {}, {SfxColorCurve("ColorFrame", {{0, color}})}));
    };
    const SfxElement cutOut = SfxVariable("BoolKeyFrame", SfxKeys<bool>("ALPHA_TEST_ENABLE", {{0, true}}));
    PlayUnder(model, Lasting(9, "ShaderCtrl", {}, {SfxComponent("ShaderComponent", {}, {cutOut})}));
    tint(9, kRed), tint(0.3f, kBlue);
    TakeWarnings();
    EXPECT_EQ(Rows(2), "bb......");
    EXPECT_EQ(Rows(3), "rr......");
    EXPECT_STREQ(model.GetSubMaterial(0)->GetTechnique()->GetMacroSet()->GetMacro("ALPHA_TEST_ENABLE"), "TRUE");
}

// Effects that are listed after a tint must change the tinted material, in every frame.
TEST_F(Steering, EffectsAfterMaterialControlsWin) {
    Model &model = Add("tile.gim", Cell(0));
    AddChild(model, 1);
    for (int i = 0; i < 12; ++i)
        PlayUnder(model, Lasting(9, "MtlCtrl", {}, {SfxColorCurve("ColorFrame", {{0, i < 11 ? kRed : kBlue}})}));
    const SfxElement hidden = SfxVariable("FloatKeyFrame", SfxCurve("AlphaMtl", {{0, 0}}));
    PlayUnder(model,
              Lasting(0.5f, "ShaderCtrl", {{"TransparentMode", 2}}, {Painting("ShaderComponent", kWhite, {hidden})}));
    TakeWarnings();
    std::string rows;
    for (int frame = 0; frame < 3; ++frame) rows += Row() + ' ';
    EXPECT_EQ(rows, "........ ........ ........ ");
    EXPECT_EQ(Rows(5), "bb......");
}

TEST_F(Steering, MaterialControlSetsGlowAndHalo) {
    Model &model = Add("tile.gim");
    SfxGroup &effect =
        PlayUnder(model, Lasting(9, "MtlCtrl", {{"EnableGlowCtrl", true}, {"EnableHaloCtrl", true}},
                                 {SfxCurve("GlownessFrame", {{0, 3}}), SfxColorCurve("HaloColorFrame", {{0, kBlue}})}));
    TakeWarnings();
    Row();
    std::array<float, 4> halo;
    model.SetExtTechniqueVar(render::ext::Halo)->GetVector4("HaloCol", halo.data());
    EXPECT_THAT(halo, ElementsAre(0, 0, 1, 1));
    EXPECT_EQ(Read(*model.SetExtTechniqueVar(render::ext::Glow), "Glowness"), 3);
    const auto offered = [&](int32_t kind) { return Show(), scene->GetSceneContext()->GetExtItemCount(kind); };
    EXPECT_EQ(offered(render::ext::Glow), 1);
    dynamic_cast<MtlCtrlSfx &>(*effect.GetSubSfx(0)).EnableGlowCtrl(false);
    EXPECT_TRUE(offered(render::ext::Glow) == 0 && offered(render::ext::Halo) == 1);
    effect.Shutdown();
    EXPECT_EQ(offered(render::ext::Halo), 0);
}

TEST_F(Steering, ShaderControlAffectsModelsThatInheritIt) {
    Model &model = Add("tile.gim", Cell(0));
    AddChild(model, 1);
    Model &deaf = AddChild(model, 2);
    deaf.GetSpaceNode()->SetInheritFlags(Inherit::kDefault & ~Inherit::kMaterialControl);
    AddChild(deaf, 1);
    const SfxGroup &carried = PlayUnder(model, Lasting(99, "Dummy"));
    const SfxElement fading = SfxVariable("FloatKeyFrame", SfxCurve("AlphaMtl", {{0.25f, 1}, {0.75f, 0}}));
    SfxGroup &effect = PlayUnder(model, Lasting(1, "ShaderCtrl", {{"AlphaAffectSubsfx", true}, {"TransparentMode", 2}},
                                                {Painting("ShaderComponent", kBlue, {fading})}));
    EXPECT_EQ(Rows(2), "bbww....");
    const render::IMaterial *material = model.GetSubMaterial(0);
    const render::ITechnique *technique = material->GetTechnique();
    Row();
    const size_t before = heapCalls;
    Step();
    EXPECT_EQ(heapCalls, before);
    EXPECT_TRUE(model.GetSubMaterial(0) == material && material->GetTechnique() == technique);
    EXPECT_TRUE(carried.GetAlphaPercent() == 0.5f && effect.GetAlphaPercent() == 1);
    EXPECT_EQ(Rows(2), "..ww....");
    EXPECT_EQ(Rows(3), "wwww....");
    EXPECT_EQ(carried.GetAlphaPercent(), 1);
}

TEST_F(Steering, ShaderControlCanFadeOutOrKeepItsValues) {
    const SfxElements sets = {Painting("ShaderComponent", kRed), Painting("ShaderSmoothComponent", kGreen)};
    const struct {
        XmlAttributes fields;
        int stopsAfter;
        const char *frames;
    } cases[] = {{{{"SmoothShutdownTime", 0.25f}}, 0, "rrrrgggww"},
                 {{{"SmoothShutdownTime", 0.3f}}, 1, "rgggwwwww"},
                 {{{"IsParamRestore", false}}, 0, "rrrrrrrrr"}};
    for (const auto &[fields, stopsAfter, frames] : cases) {
        Model &model = Add("tile.gim", Cell(0));
        SfxGroup &effect = PlayUnder(model, Lasting(0.76f, "ShaderCtrl", fields, sets));
        std::string seen;
        while (seen.size() < 9) {
            seen += Row()[0];
            if (int(seen.size()) == stopsAfter) effect.SetState(SfxState::ShuttingDown);
        }
        EXPECT_EQ(seen, frames);
        SafeReleaseWithChildren(model);
    }
}

TEST_F(Steering, ControlsReplaceTheTechniqueTemporarily) {
    const std::string decal = "common\\shader\\simpletech.fx::TShader";
    for (const char *kind : {"MtlCtrl", "ShaderCtrl"}) {
        Model &model = Add("tile.gim", Cell(0));
        const Model &child = AddChild(model, 1);
        const auto techniques = [&] {
            return std::array{model.GetSubMaterial(0)->GetTechnique(), child.GetSubMaterial(0)->GetTechnique()};
        };
        Row();
        const render::ITechnique *own = techniques()[0];
        SfxGroup &effect = PlayUnder(model, Lasting(9, kind, {{"DecalTech", decal}, {"SwitchEffect", true}}));
        PlayUnder(model, Lasting(9, "MtlCtrl"));
        TakeWarnings();
        Rows(2);
        EXPECT_THAT(techniques(), testing::Each(testing::Ne(own))) << kind;
        effect.Shutdown();
        EXPECT_THAT(techniques(), testing::Each(own)) << kind;
        SafeReleaseWithChildren(model);
    }
}

TEST_F(Steering, ShaderControlEnablesOnlyBloomAndReflection) {
    const struct {
        int32_t kind;
        bool reachesChildren;
        int items;
    } cases[] = {{render::ext::Bloom, false, 1}, {render::ext::Reflect, true, 2}, {render::ext::Glow, true, 0}};
    for (const auto &[kind, reachesChildren, items] : cases) {
        Model &model = Add("tile.gim", Cell(0));
        AddChild(model, 1);
        SfxGroup &effect = PlayUnder(
            model, Lasting(9, "ShaderCtrl", {{"PostProcessKind", kind}, {"PostProcessAffectChild", reachesChildren}}));
        Row();
        EXPECT_EQ(scene->GetSceneContext()->GetExtItemCount(kind), items) << kind;
        effect.Shutdown();
        Row();
        EXPECT_EQ(scene->GetSceneContext()->GetExtItemCount(kind), 0) << kind;
        SafeReleaseWithChildren(model);
    }
}

TEST_F(Steering, ModelsAreRestoredHoweverTheControlEnds) {
    const std::function<void(Model &, SfxGroup &)> partings[] = {
        [](Model &, SfxGroup &effect) { effect.Shutdown(); },
        [](Model &, SfxGroup &effect) { SafeReleaseWithChildren(effect); },
        [&](Model &, SfxGroup &effect) { effect.GetSpaceNode()->RemoveFromParent(), scene->AddObject(&effect); },
        [&](Model &model, SfxGroup &) {
            ISpaceNode *between = model.GetSpaceNode()->GetChild(0);
            between->RemoveFromParent(), scene->GetRootNode()->AddChild(between, true);
        },
        [&](Model &model, SfxGroup &) {
            model.GetSpaceNode()->DetachObject();
            scene->AddObject(&model)->SetPosition(Cell(0));
        },
    };
    for (const auto &part : partings) {
        Model &model = Add("tile.gim", Cell(0));
        model.SetBlendMode(kBlendedMode);
        model.SetAlpha(128);
        const Rgb before = Show().At(8, 8);
        ISpaceNode *between = NewSpaceNode();
        model.GetSpaceNode()->AddChild(between, false);
        auto &effect = static_cast<SfxGroup &>(
            *world.CreateSfx(SaveSfx(Lasting(99, "ShaderCtrl", {}, {Painting("ShaderComponent", kRed)})).c_str()));
        between->AddChild(&effect, false);
        EXPECT_EQ(Show().At(8, 8), Rgb(0x800000, 2));
        part(model, effect);
        EXPECT_EQ(Show().At(8, 8), before);
        SafeReleaseWithChildren(model);
        world.ClearGarbage();
    }
}

// --- Light and post-processing

TEST_F(Steering, LightEffectsIlluminateNearbyModels) {
    scene->SetAmbientColor(0xFF000000);
    Add("tile.gim", Cell(0));
    Add("tile.gim", Cell(7));
    SfxElements curves = {SfxColorCurve("LightColor", {{0.3f, kRed}, {0.4f, kGreen}}),
                          SfxCurve("LightRange", {{0, 6}})};
    const Vector3 before = Cell(0) - Vector3{0, 0, 1};
    Play(Lasting(9, "LightingFx", {}, curves), before);
    const Picture dark = Show(); // without an intensity curve
    EXPECT_EQ(dark.At(8, 8), Rgb(0));
    curves.push_back(SfxCurve("Intensity", {{0, 9}}));
    Play(Lasting(0.4f, "LightingFx", {}, {curves}), before);
    EXPECT_THAT(Row(), testing::MatchesRegex(R"([r?]\.{7})"));
    EXPECT_EQ(Row(), "g.......");
    EXPECT_EQ(Rows(2), "........");
}

TEST_F(Steering, LightEffectsFadeOut) {
    const SfxElement record = SfxRecord("LightingFx", "it", {{"FxLifeSpan", 1.f}}, {SfxCurve("Intensity", {{0, 4}})});
    SfxGroup &effect = Play({{{"EndLessPlay", true}}, {record}});
    Add("tile.gim");
    Rows(2);
    const auto &light = dynamic_cast<const ILight &>(*NodeOf(effect, "it").GetChild(0)->GetObject());
    EXPECT_EQ(light.GetIntensity(), 4);
    effect.SetState(SfxState::ShuttingDown);
    Rows(2);
    EXPECT_EQ(light.GetIntensity(), 2);
    EXPECT_EQ(effect.GetState(), SfxState::ShuttingDown);
    Rows(3);
    EXPECT_EQ(effect.GetState(), SfxState::Shutdown);
}

TEST_F(Steering, LightEffectsWithShadowsAreNotRealtime) {
    const XmlAttributes fields = {{"CastShadow", true}, {"ShadowWidth", 3.f}, {"ShadowDepthBias", 0.25f}};
    const SfxGroup &effect = Play(Lasting(0.5f, "LightingFx", fields, {SfxCurve("ShadowAlpha", {{0, 0}, {1, 1}})}));
    Add("tile.gim");
    Rows(2);
    const auto &light = dynamic_cast<const ILight &>(*NodeOf(effect, "it").GetChild(0)->GetObject());
    EXPECT_EQ(light.GetUsage(), LightUse::kLocal | LightUse::kShadow | LightUse::kDeferredShadow);
    EXPECT_EQ(light.GetShadowWidth(), 3);
    EXPECT_EQ(light.GetShadowDepthBias(), 0.25f);
    EXPECT_EQ(light.GetShadowAlpha(), 0.5f);
}

TEST_F(Steering, PostProcessEffectsEnableTheirStage) {
    rig.renderer.InitPostProcess();
    rig.renderer.SetPostProcessActive("gaussian_blur", true, 0);
    Add("tile.gim");
    const uint32_t sharp = Show().Count(kWhite);
    Play(Lasting(0.2f, "PostProcess", {{"PostProcessName", "gaussian_blur"}}));
    Play(Lasting(9, "PostProcess", {{"PostProcessName", "unknown"}}));
    EXPECT_LT(Show().Count(kWhite), sharp);
    EXPECT_EQ(Show().Count(kWhite), sharp);
}

TEST_F(Steering, TheLastPostProcessEffectSetsAParameter) {
    rig.renderer.InitPostProcess();
    const SfxElement own = SfxVariable("FloatKeyFrame", SfxCurve("Intensity", {{0, 5}}));
    Play(Lasting(9, "PostProcess", {{"PostProcessName", "bloom"}}, {SfxComponent("ShaderComponent", {own})}));
    render::IParamTable &values = *rig.renderer.GetPostProcessMaterial("bloom", 0)->GetParamTable();
    for (const auto &[seconds, last] : {std::pair{0.5f, 4.f}, {0.25f, 18.f}}) {
        const SfxElement curve = SfxVariable("FloatKeyFrame", SfxCurve("Threshold", {{0, 0}, {1, last}}));
        Play(Lasting(seconds, "PostProcess", {{"PostProcessName", "bloom"}},
                     {SfxComponent("ShaderComponent", {curve})}));
    }
    Step();
    EXPECT_EQ(std::pair(Read(values, "Threshold"), Read(values, "Intensity")), std::pair(9.f, 5.f));
    values.SetFloat("Threshold", 7); // set by the player in the meantime
    Step(2);
    EXPECT_EQ(Read(values, "Threshold"), 3);
    Step(2);
    EXPECT_EQ(Read(values, "Threshold"), 7);
}

// --- Sounds

class Sounds : public Steering {
protected:
    Sounds() { common::g_interfaces.audio = &audio; }
    ~Sounds() override {
        std::exchange(scene, nullptr)->Release();
        world.ClearGarbage();
        common::g_interfaces.audio = nullptr;
    }
    static SfxFile Event(XmlAttributes fields = {}, SfxElements children = {}) {
        fields.insert({{"FileName", "game.fev"}, {"EventName", "game/bang"}});
        return Lasting(9, kSfxElements[int(SfxType::SoundFmod)], std::move(fields), std::move(children));
    }

    FakeAudio audio;
};

TEST_F(Sounds, FilesPlayAtTheirEffect) {
    SfxFile hum = Lasting(1, "FxSound", {{"FileName", "hum.wav"}, {"Velocity", Xyz(1, 2, 3)}, {"IsStream", false}});
    hum.root.attributes["Loop"] = true;
    SfxGroup &effect = Play(hum);
    const FakeSound &sound = audio.sounds.at(0);
    EXPECT_TRUE(sound.flags == (audio::kSound3D | audio::kSoundLooped) && sound.group == audio::GroupType::Scene &&
                sound.volume == 0.5f && !sound.isPlaying);
    Step();
    effect.GetSpaceNode()->SetPosition({7, 0, 0});
    Step();
    EXPECT_TRUE(sound.isPlaying && sound.position == (Vector3{7, 0, 0}) && sound.velocity == (Vector3{1, 2, 3}));
    effect.Restart();
    Step();
    EXPECT_EQ(sound.playCount, 2);
    scene->RemoveObject(&effect);
    EXPECT_FALSE(sound.isPlaying);
    scene->AddObject(&effect);
    EXPECT_TRUE(sound.isPlaying);
    effect.Shutdown();
    EXPECT_FALSE(sound.isPlaying);
    SafeReleaseWithChildren(effect);
    world.ClearGarbage();
    EXPECT_TRUE(sound.isReleased);
}

TEST_F(Sounds, EventsHaveALengthAndVolume) {
    audio.pattern.seconds = 0.5f;
    SfxGroup &effect =
        Play(Event({{"UseFmodSetting", false}, {"MaxDis", 70.f}}, {SfxCurve("VolumeFrame", {{0, 1}, {1, 0}})}));
    effect.SetSoundPriority(3);
    effect.SetVolume(0.5f);
    Step(2);
    const FakeAudioEvent &event = audio.events.at(0);
    EXPECT_TRUE(event.isPlaying && event.priority == 3 && event.maxDistance == 70 &&
                event.position == (Vector3{0, 0, 4}));
    EXPECT_TRUE(event.volume == 0.25f && effect.GetVolume() == 0.5f && effect.GetSubSfx(0)->GetLifeSpan() == 0.5f);
    Step(4);
    EXPECT_TRUE(event.isPlaying && event.isAutoRelease && !event.isReleased);
    EXPECT_EQ(StatesOf(effect), "1:3");
}

TEST_F(Sounds, LoopingEventsStopAndMutedOnesAreNotCreated) {
    audio.pattern.isLooped = true;
    SfxGroup &effect = Play(Event());
    Step();
    effect.Restart();
    Step();
    scene->RemoveObject(&effect);
    EXPECT_THAT(audio.TakeCalls(), ElementsAre("load game.fev", "event game/bang", "play game/bang", "stop game/bang",
                                               "play game/bang", "release game/bang"));
    scene->AddObject(&effect)->SetFlag(0x10000000);
    effect.Restart();
    Step();
    EXPECT_THAT(audio.TakeCalls(), ElementsAre());
}

TEST_F(Sounds, PauseWhileTheirSceneIsInactive) {
    audio.pattern.isLooped = true;
    SfxFile hum = Lasting(1, "FxSound", {{"FileName", "hum.wav"}});
    hum.root.attributes["Loop"] = true;
    SfxGroup &torch = Play(hum);
    Play(Event());
    Step();
    Scene &menu = *NewScene();
    const auto paused = [&](Scene &active) {
        world.SetActiveScene(&active);
        return std::pair(audio.sounds.at(0).isPaused, audio.events.at(0).isPaused);
    };
    EXPECT_EQ(paused(menu), std::pair(true, true));
    scene->RemoveObject(&torch), scene->AddObject(&torch);
    EXPECT_TRUE(audio.sounds[0].isPlaying && audio.sounds[0].isPaused) << "also when it comes back meanwhile";
    EXPECT_EQ(paused(*scene), std::pair(false, false));
    menu.Release();
}

TEST_F(Sounds, AreSilentWithoutAudio) {
    SfxDataMgr::Instance().SetReplacement(SaveSfx({}));
    const SfxFile hum = Lasting(1, "FxSound", {{"FileName", "hum.wav"}});
    audio.missing = {"hum.wav"};
    for (const SfxFile &file : {hum, Lasting(1, "FxSound"), Event({{"EventName", ""}})})
        EXPECT_EQ(Play(file).GetSubSfxCount(), 0);
    EXPECT_THAT(TakeWarnings(), HasSubstr("sfx sound file path empty effect2.sfx : it"));
    audio.isInitialized = false;
    const SfxGroup &file = Play(hum), &event = Play(Event());
    Step();
    EXPECT_EQ(StatesOf(file) + StatesOf(event), "1:11:1");
    EXPECT_THAT(audio.calls, ElementsAre());
}

} // namespace
} // namespace kivo::world
