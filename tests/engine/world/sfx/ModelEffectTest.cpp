#include "engine/render/effect/IShaderMacro.h"
#include "engine/render/extended/IExtTechnique.h"
#include "engine/render/material/IMaterialTexTrans.h"
#include "engine/world/anim/Animator.h"
#include "engine/world/model/ModelSkeletal.h"
#include "engine/world/sfx/SfxFrame.h"
#include "engine/world/sfx/models/Clusters.h"
#include "engine/world/sfx/models/ModelFx.h"
#include "engine/world/sfx/particles/ObjectEmitter.h"
#include "tests/engine/world/sfx/SfxTest.h"
#include "tests/support/AnimFile.h"
#include "tests/support/TrackFile.h"
#include "tests/support/VectorMatchers.h"
#include "tests/support/heap/HeapCalls.h"
#include "tests/support/world/SfxPictureStage.h"

namespace kivo::world {
namespace {

using namespace tests;
using math3d::Vector3;
using testing::HasSubstr;

// tile.gim is a red square. hero.gim is a green square, which the animation "reach" moves four letters to the right in
// one second.
class ModelEffects : public SfxPictureStage {
protected:
    ModelEffects() {
        Save("tile", ModelFile::Of(Shape::Square(), Paint(kRed)));
        ModelFile hero = ModelFile::Of(Shape::Square(), Paint(kGreen));
        hero.mesh.bones = {{"root"}};
        hero.sections = {{"GisFiles", {}, {}, {{"Gis", {{"value", "hero.gis"}}}}}};
        Save("hero", hero);
        AnimFile{
            {{"rest", {0, 1000}, {{"root", {}}}}, {"reach", {0, 1000}, {{"root", {.positions = {{}, {8, 0, 0}}}}}}}}
            .AddSequence("show", {{{"Name", "rest"}, {"Duration", 200.f}}, {{"Name", "reach"}, {"Duration", -1.f}}})
            .Save(rig.folder.Path() / "hero");
    }

    static SfxElement Showing(XmlAttributes fields = {}, SfxElements children = {}) {
        fields.insert({{"ModelName", "tile.gim"}, {"FxLifeSpan", 100.f}});
        children.push_back(SfxCurve("ScaleFrame", {{0, 1}})); // ignored if `children` has this curve
        return SfxRecord("Model", "model", std::move(fields), std::move(children));
    }
    static SfxElement Models(XmlAttributes fields = {}, SfxElements children = {}) {
        fields.insert({"ModelName", "tile.gim"});
        children.push_back(SfxCurve("AlphaFrame", {{0, 1}}));
        return Emitting("ParticleModel", std::move(fields), std::move(children));
    }
    static SfxElement Swarm(std::string kind, XmlAttributes fields = {}) {
        fields.insert({{"ModelName", "tile.gim"}, {"FxLifeSpan", 100.f}, {"RegionSize", Xyz(20, 20, 20)}});
        fields.insert({{"SpeedMin", 15.f}, {"SpeedMax", 15.f}, {"TurningSpeed", 300.f}, {"ViewHideDist", 4.f}});
        return SfxRecord(std::move(kind), "swarm", std::move(fields));
    }
    template <class Effect>
    static Effect &First(const SfxGroup &effect) {
        return dynamic_cast<Effect &>(*effect.GetSubSfx(0));
    }
    static Model *ModelOf(const SfxGroup &effect) {
        return Model::Of(effect.GetSubSfx(0)->GetSpaceNode()->GetChild(0)->GetObject());
    }
    std::string Top(int frames = 1) { return Letters(frames).substr(0, 8); }
    SfxGroup &PlayUnder(Model &model, const SfxFile &file) {
        auto &effect = static_cast<SfxGroup &>(*world.CreateSfx(SaveSfx(file).c_str()));
        model.GetSpaceNode()->AddChild(&effect, false);
        return effect;
    }
};

// --- Model effects

TEST_F(ModelEffects, ModelsAreVisibleWithTheSizeOfTheirCurve) {
    SfxGroup &effect = Play(Only(Showing({{"FxStartTime", 0.125f}, {"FxLifeSpan", 0.5f}},
                                         {SfxCurve("ScaleFrame", {{0.25f, 1}, {0.5f, 3}})})),
                            Cell(2));
    EXPECT_EQ(Top(), "........");
    EXPECT_EQ(Top(), "..r.....");
    EXPECT_EQ(Top(), ".rrr....");
    effect.SetVisible(false);
    EXPECT_EQ(Top(), "........");
    effect.SetVisible(true);
    EXPECT_EQ(Top(2), ".rrr....");
    EXPECT_EQ(Top(), "........");
    effect.SetVisible(true);
    EXPECT_EQ(Top(), "........");

    Play(Only(SfxRecord("Model", "", {{"ModelName", "tile.gim"}, {"FxLifeSpan", 9.f}})), Cell(2));
    EXPECT_EQ(Top(), "........"); // without the curve, the size is 0
    EXPECT_THAT(TakeWarnings(), testing::HasSubstr(".sfx: a Model shows nothing without ScaleFrame"));
}

TEST_F(ModelEffects, ModelsUseTheTimeAndRateOfTheirEffect) {
    SfxGroup &effect = Play(Only(Showing({{"ModelName", "hero.gim"}, {"AnimName", "reach"}})), Cell(0));
    Play(Only(Showing({{"ModelName", "hero.gim"}, {"AnimName", "unknown"}})), Cell(7));
    EXPECT_EQ(Top(2), ".g.....g");
    EXPECT_THAT(TakeWarnings(), HasSubstr("hero.gim has no animation \"unknown\""));
    effect.SetPlayRate(2);
    EXPECT_EQ(Top(2), "...g...g");
    effect.SetCurTime(3.25f);
    EXPECT_EQ(Top(), "..g....g");
    effect.SetPlayRate(0);
    EXPECT_EQ(Top(4), "..g....g");
    effect.SetPlayRate(2);
    EXPECT_EQ(Top(), "...g...g");
}

TEST_F(ModelEffects, SeekingMovesWalkingModels) {
    AnimFile walking = {{{"rest", {0, 1000}, {{"root", {}}}}, {"reach", {0, 1000}, {{"root", {}}}}}, 0x40005};
    walking.clips[1].pivotTrack = TrackFile{.times = {0, 1000}, .segments = {{.positions = {{}, {0, 0, 8}}}}};
    walking.Save(rig.folder.Path() / "hero");
    SfxGroup &effect = Play(Only(Showing({{"ModelName", "hero.gim"}, {"AnimName", "reach"}})));
    Run(3);
    for (const float time : {0.75f, 0.25f, 4.5f}) {
        effect.SetCurTime(time);
        EXPECT_NEAR(ModelOf(effect)->GetSpaceNode()->GetPosition().z, 8 * std::fmod(time, 1), 0.01f);
    }
}

TEST_F(ModelEffects, ModelsMoveAfterSeekingOutsideTheScene) {
    for (const char *sequence : {"", "show"}) {
        const SfxElement reaching =
            Showing({{"ModelName", "hero.gim"}, {"AnimName", "reach"}, {"AnimSeqName", sequence}});
        auto &effect = static_cast<SfxGroup &>(*world.CreateSfx(SaveSfx(Only(reaching)).c_str()));
        effect.SetCurTime(1.25f);
        scene->AddObject(&effect)->SetPosition(Cell(0));
        const auto &player = ModelSkeletal::Of(ModelOf(effect))->GetAnimPlayer();
        Run();
        ASSERT_TRUE(player.GetAnim(kNoAnim));
        EXPECT_EQ(player.GetAnim(kNoAnim)->name, *sequence ? "rest" : "reach");
        EXPECT_NEAR(player.GetCurrentState().GetTime(), 375, 126);
        const float before = player.GetCurrentState().GetTime();
        Run(2);
        EXPECT_NE(player.GetCurrentState().GetTime(), before);
        Remove(effect);
    }
    EXPECT_EQ(TakeWarnings(), "");
}

TEST_F(ModelEffects, ModelsRestartTheirSequence) {
    SfxGroup &effect = Play(Only(Showing({{"ModelName", "hero.gim"}, {"AnimName", "reach"}, {"AnimSeqName", "show"}})));
    const auto &player = ModelSkeletal::Of(ModelOf(effect))->GetAnimPlayer();
    for (int round = 0; round < 2; ++round) {
        Run();
        EXPECT_EQ(player.GetAnim(kNoAnim)->name, "rest");
        Run(3);
        EXPECT_EQ(player.GetAnim(kNoAnim)->name, "reach");
        effect.Restart();
    }
}

TEST_F(ModelEffects, ModelsMoveTheSameInEachLoop) {
    AnimFile once = {{{"rest", {0, 250}, {{"root", {}}}}, {"reach", {0, 500}, {{"root", {}}}}}, 0x40005};
    once.clips[0].loop = once.clips[1].loop = false;
    once.clips[1].pivotTrack =
        TrackFile{.times = {0, 500}, .segments = {{.positions = {{}, {0, 0, 8}}, .rotations = {{}, {0, 1, 0, 0}}}}};
    once.AddSequence("show", {{{"Name", "rest"}, {"Duration", -1.f}}, {{"Name", "reach"}, {"Duration", -1.f}}});
    once.Save(rig.folder.Path() / "hero");
    for (const char *sequence : {"", "show"})
        for (const float lifeSpan : {0.8f, 1.f}) {
            const SfxElement reaching = Showing({{"ModelName", "hero.gim"},
                                                 {"AnimName", "reach"},
                                                 {"AnimSeqName", sequence},
                                                 {"FxLifeSpan", lifeSpan}});
            const SfxGroup &effect = Play(Only(reaching, {{"Loop", true}, {"FxLifeSpan", 1.f}}));
            Run(7);
            for (int round = 0; round < 3; ++round) {
                std::string places;
                for (int frame = 0; frame < 8; ++frame) {
                    Run();
                    places += std::to_string(std::lround(ModelOf(effect)->GetSpaceNode()->GetPosition().z));
                    for (const AnimEventRecord &event : ModelSkeletal::Of(ModelOf(effect))->GetAnimPlayer().GetEvents())
                        if (event.name == std::string_view("start")) places += '!';
                }
                EXPECT_EQ(places, *sequence ? "0!02!46888" : "0!2468888") << lifeSpan;
            }
        }
}

TEST_F(ModelEffects, TexturesScrollOnOrRestartInEachLoop) {
    MaterialFile flowing = Paint(kWhite);
    flowing.stages[0] =
        MaterialFile::Scroll(10000, {{"USpeed", 1.f}, {"VSpeed", 1.f}, {"VLoop", false}, {"VTime", 500.f}});
    Save("river", ModelFile::Of(Shape::Square(), flowing));
    const SfxGroup &effect = Play(Only(Showing({{"ModelName", "river.gim"}, {"FxLifeSpan", 1.f}}), {{"Loop", true}}));
    Run(18);
    const render::IMaterialTexTrans &motion = *ModelOf(effect)->GetSubMaterial(0)->GetTexTrans(0);
    EXPECT_NEAR(motion.GetUPosition(), 17 * 125, 1);
    EXPECT_NEAR(motion.GetVPosition(), 2 * 125, 1);
}

TEST_F(ModelEffects, RestartingResetsOnlyItsOwnTextureScroll) {
    MaterialFile flowing = Paint(kWhite);
    flowing.stages[0] = MaterialFile::Scroll(10000, {{"USpeed", 1.f}});
    Save("river", ModelFile::Of(Shape::Square(), flowing));
    const Model &other = Add("river.gim", Cell(0));
    SfxGroup &effect = Play(Only(Showing({{"ModelName", "river.gim"}})));
    const auto scrolled = [](const Model &model) { return model.GetSubMaterial(0)->GetTexTrans(0)->GetUPosition(); };
    Run(4);
    const float before = scrolled(*ModelOf(effect));
    effect.Restart();
    Run(4);
    EXPECT_GT(before, 0);
    EXPECT_EQ(scrolled(*ModelOf(effect)), before);
    EXPECT_GT(scrolled(other), before * 1.5f);
}

TEST_F(ModelEffects, ModelsUseParametersAndPortals) {
    MaterialFile cut = Paint(kWhite);
    cut.macros = {{"PORTAL_ENABLE", "TRUE"}};
    Save("wall", ModelFile::Of(Shape::Quad({}, {8, 0, 0}, {0, 1, 0}), cut));
    const SfxElement blue = SfxComponent("ShaderComponent", {SfxVariable("ColorKeyFrame", Tint("DiffuseMtl", kBlue))});
    SfxGroup &effect =
        Play(Only(Showing({{"ModelName", "wall.gim"}, {"PortalNormal0", Xyz(1, 0, 0)}, {"PortalDisp0", Xyz(-4, 0, 0)}},
                          {blue})),
             {0, 3, 4});
    Add("wall.gim", {0, 1, 4});
    EXPECT_EQ(Letters().substr(0, 17), "..bbbbbb wwwwwwww");
    effect.SetPortal(1, {-1, 0, 0}, {2, 0, 0}, true);
    effect.SetPortal(2, {-1, 0, 0}, {-9, 0, 0}, false);
    EXPECT_EQ(Top(), "..bbb...");
    effect.GetSpaceNode()->SetPosition({2, 3, 4});
    EXPECT_EQ(Top(), "..bbbb..");
    effect.SetPortal(1, {-1, 0, 0}, {0, 0, 0}, false);
    EXPECT_EQ(Top(), "..bb....");
}

TEST_F(ModelEffects, AnimatedTexturesFollowTheEffect) {
    MaterialFile screen = Paint(kWhite);
    screen.values["Tex0"] = "frames.spr";
    Save("screen", ModelFile::Of(Shape::Square(), screen));
    Play(Only(Showing({{"ModelName", "screen.gim"}, {"FxLifeSpan", 2.f}})), Cell(0));
    Play(Only(Showing({{"ModelName", "screen.gim"}, {"SprWorkMode", 1}, {"SprSpeedRate", 2.f}})), Cell(2));
    std::string byLife, byTime;
    for (int frame = 0; frame < 8; ++frame) {
        const std::string top = Top();
        byLife += top[0], byTime += top[2];
    }
    EXPECT_EQ(byLife, "rrrggggb");
    EXPECT_EQ(byTime, "gbwrgbwr");
}

TEST_F(ModelEffects, ModelsCanFaceTheCameraAndBe2D) {
    SfxGroup &facing = Play(Only(Showing({{"DirType", 0}})));
    LookFrom({4, 0, 4});
    EXPECT_EQ(Middle(), Rgb(kRed));
    LookFrom({});
    Remove(facing);

    Add(ModelFile::Of(Shape::Square(), Paint(kBlue)), {0, 0, 3.5f});
    for (const auto &[radius, color] : {std::pair{0.f, kBlue}, {1.f, kRed}}) {
        SfxGroup &effect = Play(Only(Showing({{"RoundRadius", radius}})));
        EXPECT_EQ(Middle(), Rgb(color));
        Remove(effect);
    }
    SfxGroup &flat = Play(Only(Showing({}, {SfxCurve("ScaleFrame", {{0, 8}})}), {{"Mode2d", true}}), {-56, 24, 0});
    EXPECT_EQ(Top(), "r.......");
    flat.Set2D(false);
    EXPECT_EQ(Top(), "........");
}

TEST_F(ModelEffects, OnlyGlowIsSupportedAtTheHighestLevel) {
    const auto glows = [&](int32_t kind, int level) {
        const SfxGroup &effect = Play(Only(Showing({{"PostProcessKind", kind}})), {}, level);
        return ModelOf(effect)->SetExtTechniqueVar(kind) != nullptr;
    };
    EXPECT_TRUE(glows(render::ext::Glow, 4));
    EXPECT_FALSE(glows(render::ext::Glow, 3));
    EXPECT_FALSE(glows(render::ext::Halo, 4));
    EXPECT_THAT(TakeWarnings(), HasSubstr("not support ext technique in effect2.sfx : model"));
}

// --- Particles

TEST_F(ModelEffects, ModelParticlesMoveFadeAndEnd) {
    SfxGroup &effect = Play(Only(Models(Flying(16, Xyz(1, 0, 0), {{"SpriteLifespan", 0.8f}, {"InitRotation", false}}),
                                        {SfxCurve("AlphaFrame", {{0.5f, 1}, {0.6f, 0.5f}, {1, 0.5f}})})),
                            Cell(0));
    EXPECT_EQ(Top(2), ".r......");
    EXPECT_EQ(Top(), "..r.....");
    effect.SetVisible(false);
    EXPECT_EQ(Top(), "........");
    effect.SetVisible(true);
    EXPECT_EQ(Run(2).At(72, 8), Rgb(0x800000, 2));
    EXPECT_EQ(Top(3), "........");

    Play(Only(Emitting("ParticleModel", {{"ModelName", "tile.gim"}})), Cell(0));
    EXPECT_EQ(Top(2), "........"); // without the curve, the opacity is 0
    EXPECT_THAT(TakeWarnings(), testing::HasSubstr("a ParticleModel shows nothing without AlphaFrame"));
    for (XmlAttributes fields :
         {XmlAttributes{{"TransparentMode", 1}}, {{"TransparentMode", 3}}, {{"ShaderCtrlEnable", true}}}) {
        fields["ModelName"] = "tile.gim";
        Play(Only(Emitting("ParticleModel", fields)), Cell(0));
        EXPECT_EQ(Top(2), "r.......") << fields.rbegin()->first;
        EXPECT_EQ(TakeWarnings(), "");
    }
}

TEST_F(ModelEffects, ModelParticlesHaveRotationAndSize) {
    const struct {
        XmlAttributes fields;
        Vector3 forward;
    } cases[] = {{{}, {1, 0, 0}},
                 {{{"InitRotation", false}}, {0, 0, 1}},
                 {{{"OrigDegree", 90.f}}, {0, 0, -1}},
                 {{{"OrigDegree", 0.f}, {"RotDegreeSpeed", -7200.f}}, {-1, 0, 0}},
                 {Flying(1, Xyz(0, 1, 0), {{"AlongMoveDir", true}}), {0, 1, 0}}};
    for (auto [fields, forward] : cases) {
        fields.insert({{"MinModelSize", 3.f}, {"MaxModelSize", 3.f}});
        SfxGroup &effect = Play(Only(Models(fields)));
        effect.GetSpaceNode()->RotateY(std::numbers::pi_v<float> / 2);
        effect.GetSpaceNode()->SetScale({2, 2, 2});
        Run(2);
        const Transform &placement = First<ObjectEmitter>(effect).GetObject(0)->GetSpaceNode()->GetWorldTransform();
        EXPECT_THAT(placement.rotation.GetRow(2), IsNear(forward, 0.001f));
        EXPECT_EQ(placement.scale.x, 6);
        Remove(effect);
    }
}

TEST_F(ModelEffects, HookedParticlesAreCopiesOfTheModel) {
    auto &hero = *ModelSkeletal::Of(&Add("hero.gim", Cell(0)));
    hero.PlayAnimation(1, {{0}});
    const XmlAttributes hooked = {{"HookAsParticle", true}, {"ModelName", ""}};
    SfxGroup &effect = PlayUnder(hero, Only(Models(hooked)));
    EXPECT_EQ(Top(6), ".g.g....");
    EXPECT_EQ(g_sfxFrame.effectModels, 1);
    effect.GetSpaceNode()->RemoveFromParent();
    EXPECT_EQ(g_sfxFrame.effectModels, 0);
    Remove(effect);

    XmlAttributes burst = hooked;
    burst["ParticlesPerSecond"] = 5.f;
    PlayUnder(hero, Only(Models(burst)));
    std::string copies;
    while (copies.size() < 5) Run(), copies += char('0' + g_sfxFrame.effectModels);
    EXPECT_EQ(copies, "02455");
    SafeReleaseWithChildren(hero);
    EXPECT_EQ(g_sfxFrame.effectModels, 0);
    EXPECT_EQ(Top(), "........");
}

TEST_F(ModelEffects, CopiesOfTheModelGetTheMacrosOfTheEffect) {
    // The particles die faster than the model can be copied, so copies are abandoned and started again all the time.
    const SfxElement macros = SfxComponent(
        "ShaderComponent", {}, {SfxVariable("BoolKeyFrame", SfxKeys<bool>("ALPHA_TEST_ENABLE", {{0, true}}))});
    const XmlAttributes fields = {{"HookAsParticle", true},      {"ModelName", ""},  {"ShaderCtrlEnable", true},
                                  {"ParticlesPerSecond", 400.f}, {"EmitEven", true}, {"SpriteLifespan", 0.3f}};
    const SfxGroup &effect = PlayUnder(Add("tile.gim"), Only(Models(fields, {macros})));
    const ISpaceNode &node = NodeOf(effect, "emitter");
    int shown = 0, without = 0;
    for (int frame = 0; frame < 40; ++frame) {
        Run();
        for (uint32_t i = 0; const ISpaceNode *child = node.GetChild(i); ++i) {
            const Model &copy = *Model::Of(child->GetObject());
            if (!copy.IsVisible()) continue;
            const char *value = copy.GetSubMaterial(0)->GetTechnique()->GetMacroSet()->GetMacro("ALPHA_TEST_ENABLE");
            ++shown, without += !value || value != std::string_view("TRUE");
        }
    }
    EXPECT_GT(shown, 40);
    EXPECT_EQ(without, 0);
}

TEST_F(ModelEffects, EffectParticlesRestartTheirEffect) {
    SaveSfx(Only(Sprite({{"FxLifeSpan", 0.5f}}, {SfxColorCurve("ColorFrame", {{0.3f, kRed}, {0.4f, kBlue}})})),
            "puff.SFX");
    SfxGroup &effect = Play(
        Only(Emitting("ParticleRes", Flying(16, Xyz(1, 0, 0), {{"SfxName", "puff.SFX"}, {"SpriteLifespan", 0.45f}}))),
        Cell(0));
    for (int round = 0; round < 2; ++round) {
        EXPECT_EQ(Top(2 - round), ".r......");
        EXPECT_EQ(Top(), "..b.....");
        effect.SetAlphaPercent(0);
        EXPECT_EQ(Top(), "........");
        effect.SetAlphaPercent(1);
        EXPECT_EQ(Top(), "........");
        effect.Restart();
    }
}

TEST_F(ModelEffects, EffectParticlesAreLimited) {
    SaveSfx({}, "puff.sfx");
    SaveSfx({}, "other.sfx");
    const auto crowd = [](const char *name) {
        return Only(Emitting("ParticleRes", {{"SfxName", name}, {"EmitEven", true}, {"ParticlesPerSecond", 60.f}}));
    };
    g_sfxFrame.isLimitLogged = false;
    SfxGroup &first = Play(crowd("puff.sfx"));
    EXPECT_EQ(Play(crowd("other.sfx")).GetSubSfxCount(), 1);
    EXPECT_EQ(Play(crowd("puff.sfx")).GetSubSfxCount(), 0);
    EXPECT_THAT(TakeWarnings(), HasSubstr("Particle sfx reach limit: current 12"));
    EXPECT_EQ(Play(crowd("puff.sfx")).GetSubSfxCount(), 0);
    EXPECT_EQ(TakeWarnings(), "");
    Remove(first);
    SfxFactory::Instance().DeleteReleased();

    SaveSfx({}, "puff.sfx.txt");
    SfxDataMgr::Instance().SetReplacement("puff.sfx");
    for (const auto &[name, complaint] : {std::pair{"", "Paraticle's res name is empty!"},
                                          {"puff.sfx.txt", "a .sfx postfix required!"},
                                          {"self.sfx", "ParticleRes Created failed"}}) {
        const std::string path = SaveSfx(crowd(name), name[0] == 's' ? name : "");
        SafeReleaseWithChildren(*world.CreateSfx(path.c_str()));
        EXPECT_THAT(TakeWarnings(), HasSubstr(complaint));
    }
}

// --- Clusters

TEST_F(ModelEffects, ClustersStayInTheirRegion) {
    for (const char *kind : {"GroupCluster", "WanderCluster"}) {
        SfxGroup &effect = Play(Only(Swarm(kind, {{"ModelCount", 30}, {"Cohesion", 0.f}})), {0, 0, 30});
        const auto members = First<ClusterSfxBase>(effect).GetMembers();
        const ISpaceNode &node = NodeOf(effect, "swarm");
        int returns = 0, fading = 0;
        for (int frame = 0; frame < 200; ++frame) {
            const std::vector before(members.begin(), members.end());
            Step();
            for (uint32_t i = 0; i < members.size(); ++i) {
                const Vector3 &position = node.GetChild(i)->GetPosition();
                const float depth = 20 - std::max({std::abs(position.x), std::abs(position.y), std::abs(position.z)});
                const float alpha = float(*AsModel(node.GetChild(i)->GetObject())->GetAlpha()) / 255;
                const bool hasReturned = (position - before[i].position).Length() > 0.501f;
                ASSERT_GE(depth, 0) << kind;
                ASSERT_NEAR(alpha, hasReturned ? 0 : std::min(depth / 4, 1.f), 0.01f) << kind;
                ASSERT_TRUE(hasReturned || members[i].forward.Dot(before[i].forward) > std::cos(0.18f)) << kind;
                returns += hasReturned, fading += alpha < 1;
            }
        }
        EXPECT_TRUE(returns > 5 && fading > 100) << kind << returns << ' ' << fading;
        EXPECT_GT(Run().Count(kRed), 0u) << kind;
        effect.Shutdown();
        EXPECT_EQ(Run().Count(0), 128u * 64) << kind;
        Remove(effect);
    }
}

TEST_F(ModelEffects, FlocksSteerLikeASimpleImplementation) {
    SfxGroup &effect = Play(Only(Swarm("GroupCluster", {{"ModelCount", 300},
                                                        {"ModelSizeRandom", 1.f},
                                                        {"Cohesion", 0.01f},
                                                        {"SeparationSpaceFactor", 1.5f},
                                                        {"SpeedMax", 0.f},
                                                        {"ViewHideDist", 0.f}})));
    Step(2);
    const GroupCluster &flock = First<GroupCluster>(effect);
    Vector3 middle, heading;
    for (const auto &member : flock.GetMembers()) middle += member.position / 300, heading += member.forward / 300;
    int pushes = 0;
    for (size_t i = 0; const auto &member : flock.GetMembers()) {
        Vector3 steering = middle + heading.Normalized() * 10 - member.position + heading * 10;
        for (const auto &other : flock.GetMembers()) {
            const float overlap = 1.5f * (member.scale + other.scale) - (member.position - other.position).Length();
            if (overlap > 0 && &other != &member)
                steering += (member.position - other.position) * (overlap * overlap * 1.5f), ++pushes;
        }
        ASSERT_THAT(flock.GetSteering(i++), IsNear(steering / 30, 0.001f));
    }
    EXPECT_GT(pushes, 100);
    const size_t before = heapCalls;
    Step();
    EXPECT_EQ(heapCalls, before);
}

TEST_F(ModelEffects, FlocksFollowAModel) {
    SfxGroup &effect = Play(Only(Swarm("GroupCluster", {{"ModelCount", 1}})), {10, 0, 0});
    const auto &member = First<GroupCluster>(effect).GetMembers()[0];
    Model &leader = Add("tile.gim", {110, 0, 0});
    effect.SetClusterTarget(&leader, 0);
    Step(200);
    EXPECT_LT((member.position - Vector3{100, 0, 0}).Length(), 20);
    for (const float rate : {1.f, 2.f}) {
        SetFrameTime(0.01f);
        effect.SetPlayRate(rate);
        const Vector3 before = member.position;
        Step();
        EXPECT_NEAR((member.position - before).Length(), rate / 2, 0.001f);
    }
    SafeReleaseWithChildren(leader);
    Step();
    EXPECT_LE(member.position.Length(), 20.01f);
    SetFrameTime(0); // as if the game were paused
    const Vector3 before = member.position;
    Step();
    EXPECT_EQ(member.position, before);
}

TEST_F(ModelEffects, ScriptsMayDestroyVisibleObjects) {
    SaveSfx(Only(Sprite()), "puff.sfx");
    SfxGroup &effect =
        Play({{},
              {Showing(), Models(), Emitting("ParticleRes", {{"SfxName", "puff.sfx"}}), Swarm("GroupCluster"),
               Swarm("WanderCluster"), SfxRecord("LightingFx", "", {{"FxLifeSpan", 100.f}})}});
    EXPECT_THAT(TakeWarnings(), testing::HasSubstr("a LightingFx shows nothing without Intensity"));
    Run(2);
    for (int i = 0; i < effect.GetSubSfxCount(); ++i) {
        const ISfxBase *sub = effect.GetSubSfx(i);
        ASSERT_GT(sub->GetSpaceNode()->GetChildCount(), 0);
        while (ISpaceNode *child = sub->GetSpaceNode()->GetChild(0)) child->Release();
    }
    world.ClearGarbage();
    effect.SetPlayRate(2), effect.SetCurTime(1), effect.Set2D(true), effect.SetAlphaPercent(0.5f), effect.Restart();
    EXPECT_EQ(Run(3).Count(0), 128u * 64);
    for (int i = 0; i < effect.GetSubSfxCount(); ++i) effect.GetSubSfx(i)->GetSpaceNode()->Release();
    effect.SetPlayRate(1), effect.Restart(), effect.SetVisible(true);
    Run();
}

} // namespace
} // namespace kivo::world
