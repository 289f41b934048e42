#include "engine/common/Hash.h"
#include "engine/world/model/ModelCache.h"
#include "engine/world/sfx/SfxCache.h"
#include "engine/world/sfx/SfxGroup.h"
#include "engine/world/sfx/draw/GeometrySfxBase.h"
#include "tests/engine/world/model/CharacterFixture.h"
#include "tests/support/Eventually.h"
#include "tests/support/FakeAudio.h"

namespace kivo::tests {
namespace {

using namespace world;
using Lines = std::vector<std::string>;

// "reach" moves the hand from x = -1 to 5 in three frames. The second frame passes the event "draw", the third one
// "drop".
class Triggers : public Character {
protected:
    static constexpr uint32_t kSfx = 2, kSpeaker = 3, kModel = 4, kBone = 5;
    static constexpr const char *kStep = "game.fev:game/step";

    Triggers() {
        common::g_interfaces.audio = &audio;
        anims.AddEvents("reach", {{"draw", 150}, {"drop", 250}});
        SaveSfx(Lasting(10), "spark.sfx");
    }
    ~Triggers() override {
        std::exchange(scene, nullptr)->Release();
        ModelCache::Instance().Clear();
        common::g_interfaces.audio = nullptr;
        ModelCache::Instance().capacity = 30;
    }

    static SfxFile Lasting(float seconds, bool loops = false) {
        return {{{"FxLifeSpan", seconds}, {"Loop", loops}}, {SfxRecord("Dummy", "core", {{"FxLifeSpan", seconds}})}};
    }
    static BinaryXmlNode Sockets(const Lines &paths, XmlAttributes socket = {}, XmlAttributes link = {}) {
        socket.insert({{"Name", "grip"}, {"BoneName", "hand"}, {"MustShow", false}});
        BinaryXmlNode bound = {"BoundObject", link};
        for (const std::string &path : paths) bound.children.push_back({"Object", {{"Name", path}}});
        return {"Sockets", {{"Version", link.empty() ? 4 : 2}}, {}, {{"Socket", socket, {}, {bound}}}};
    }
    static BinaryXmlNode On(std::string event, const char *spark, uint32_t type, const char *path,
                            XmlAttributes more = {}) {
        const auto id = int32_t(common::HashString(path));
        more.insert({{"Type", type}, {"Spark", spark}, {"SocketName", "grip"}, {"ObjectFileID", id}});
        return {std::move(event), {}, {}, {{"Trigger", more}}};
    }
    static BinaryXmlNode OfReach(std::vector<BinaryXmlNode> events) {
        return {"Triggers", {}, {}, {{"reach", {}, {}, std::move(events)}}};
    }
    ModelSkeletal &Reach(std::vector<BinaryXmlNode> sections, int frames = 2) {
        file.sections.resize(1);
        file.sections.insert(file.sections.end(), sections.begin(), sections.end());
        ModelSkeletal &hero = AddHero();
        hero.PlayAnimation(kReach, {{0}});
        Frames(frames);
        return hero;
    }
    static ISfxBase *Carried(const Model &model) {
        const ISpaceNode *child = model.GetSpaceNode()->GetChild(0);
        return child ? AsSfx(child->GetObject()) : nullptr;
    }
    static float X(const ISpaceObject *object) { return std::round(object->GetSpaceNode()->GetWorldPosition().x); }
    static TriggerRequest Spark(uint32_t flags, const char *event = "draw", const char *path = "spark.sfx") {
        return {path, kReach, common::HashString(event), 0, flags | TriggerRequest::kEffect};
    }

    FakeAudio audio;
};

// --- Objects that sockets always show

TEST_F(Triggers, VisibleSocketsStartTheirEffectAndSound) {
    ModelSkeletal &hero = Reach({Sockets({"spark.sfx", kStep}, {{"MustShow", true}})});
    EXPECT_EQ(audio.TakeCalls(), (Lines{"load game.fev", "event game/step", "play game/step"}));
    EXPECT_EQ(Carried(hero)->GetState(), SfxState::Active);
    EXPECT_EQ(X(Carried(hero)), 3);
    EXPECT_NEAR(audio.events[0].position.x, 3, 0.01);

    hero.ActiveSocketBoundObj(0, 0, false);
    hero.ActiveSocketBoundObj(0, 1, false);
    EXPECT_FALSE(Carried(hero)->IsVisible() || audio.events[0].isPlaying);
    Model &second = Add(hero.GetResName().c_str());
    EXPECT_EQ(second.GetSpaceNode()->GetChildCount(), 0);
    second.ActiveSocketBoundObj(0, 0, true);
    EXPECT_TRUE(Carried(second));
}

TEST_F(Triggers, VertexBoundsIncludeAttachedObjects) {
    AddSocket(true);
    math3d::Vector3 min, max;
    ASSERT_TRUE(AddHero().GetVertexBoundingBox(min, max, nullptr));
    EXPECT_EQ(max.x, Cell(4).x + 1);
}

TEST_F(Triggers, EffectsUseTheSpeedOfTheirModelIfEnabled) {
    g_worldSettings.inheritSpeedRate = true;
    ModelSkeletal &hero = Reach({Sockets({"spark.sfx"})}, 0);
    hero.SetAnimRate(2);
    EXPECT_EQ(AsSfx(hero.GetSocketObj(0, 0, true))->GetPlayRate(), 2);
    hero.SetAnimRate(3);
    EXPECT_EQ(Carried(hero)->GetPlayRate(), 3);
}

// --- Triggers of the model's description

TEST_F(Triggers, ReattachedModelsRestartTheirEffects) {
    ModelFile torch = ModelFile::Of(Shape::Square().Moved({2, 0, 0}), Paint(kBlue));
    torch.sections = {Sockets({"spark.sfx"}, {{"BoneName", ""}})};
    Save("torch", torch);
    ModelSkeletal &hero =
        Reach({Sockets({"torch.gim"}),
               OfReach({On("draw", "Start", kModel, "torch.gim"), On("drop", "Stop", kModel, "torch.gim")})});
    const Model *first = Model::Of(hero.GetSocketObj(0, 0, false));
    ASSERT_TRUE(first && Carried(*first));
    Frames(1);
    EXPECT_FALSE(hero.GetSocketObj(0, 0, false));
    EXPECT_EQ(Carried(*first)->GetState(), SfxState::Shutdown);
    hero.PlayAnimation(kReach, {{0}});
    Frames(1);
    EXPECT_EQ(Row(), ".r...gb.");
    EXPECT_EQ(hero.GetSocketObj(0, 0, false), first);
    EXPECT_LT(Carried(*first)->GetState(), SfxState::ShuttingDown);
}

TEST_F(Triggers, EffectsStartFollowStopAndAreReused) {
    ModelSkeletal &hero =
        Reach({Sockets({"spark.sfx"}),
               OfReach({On("draw", "Start", kSfx, "spark.sfx"), On("drop", "Stop", kSfx, "spark.sfx")})},
              1);
    EXPECT_FALSE(Carried(hero));
    Frames(1);
    const ISfxBase *effect = Carried(hero);
    ASSERT_TRUE(effect);
    EXPECT_EQ(X(effect), 3);
    Frames(1);
    EXPECT_EQ(X(effect), 5);
    EXPECT_TRUE(effect->GetState() == SfxState::Shutdown && !effect->IsVisible());

    hero.SetRenderLevel(3); // applies to everything that the character carries, too
    hero.PlayAnimation(kSwing, {{0}});
    EXPECT_FALSE(Carried(hero));
    hero.PlayAnimation(kReach, {{0}});
    Frames(2);
    ASSERT_EQ(Carried(hero), effect);
    EXPECT_TRUE(effect->GetState() < SfxState::ShuttingDown && effect->IsVisible());
    EXPECT_EQ(effect->GetRenderLevel(), 0);

    scene->RemoveObject(&hero);
    EXPECT_EQ(ModelCache::Instance().GetCount(), 1u);
    SafeReleaseWithChildren(hero);
}

TEST_F(Triggers, EffectsLeaveANewTrailEachTime) {
    rig.WritePicture("white.png", "ww ww");
    const XmlAttributes fields = {{"Texture", "white.png"}, {"BlendMode", 0}, {"FxLifeSpan", 10.f}};
    SaveSfx({{}, {SfxRecord("PolyTube", "trail", fields)}}, "trail.sfx");
    anims.clips[0] = {"reach", {0, 600}, {{"hand", {.positions = {{3, 0, 0}, {15, 0, 0}}}}}, false};
    ModelSkeletal &hero = Reach({Sockets({"trail.sfx"}), OfReach({On("draw", "Start", kSfx, "trail.sfx")})}, 0);
    hero.SetSubmeshVisible(1, false);
    for (int round = 0; round < 2; ++round) {
        Frames(2);
        EXPECT_EQ(Row().substr(2), "...w..");
        Frames(1);
        EXPECT_EQ(Row().substr(2), "...www");
        hero.PlayAnimation(kSwing, {{0}});
        hero.PlayAnimation(kReach, {{0}});
    }
}

TEST_F(Triggers, EffectsMayStayWhereTheyStartedOrEnded) {
    const BinaryXmlNode start = On("draw", "Start", kSfx, "spark.sfx");
    EXPECT_EQ(X(Carried(Reach({Sockets({"spark.sfx"}, {{"BindType", 0x17u}}), OfReach({start})}, 3))), 3);

    const XmlAttributes stays = {{"AnimChangedRespond", false}, {"AnimStoppedInhertNoSpace", true}};
    ModelSkeletal &hero = Reach({Sockets({"spark.sfx"}), OfReach({On("draw", "Start", kSfx, "spark.sfx", stays)})});
    hero.PlayAnimation(kSwing, {{0}});
    Frames(2);
    EXPECT_EQ(X(Carried(hero)), 3);
    EXPECT_EQ(Carried(hero)->GetState(), SfxState::Active);
}

TEST_F(Triggers, SoundsAreANewEventEachTime) {
    ModelSkeletal &hero =
        Reach({Sockets({kStep}), OfReach({On("draw", "Start", kSpeaker, kStep, {{"Param", "ground:2.5"}})})}, 0);
    hero.volume = 0.5f;
    Frames(2);
    ASSERT_EQ(audio.events.size(), 1u);
    const FakeAudioEvent &event = audio.events[0];
    EXPECT_TRUE(event.name == "game/step" && event.isPlaying && event.isAutoRelease);
    EXPECT_EQ(event.parameters.at("ground"), 2.5f);
    EXPECT_EQ(event.volume, 0.5f);
    EXPECT_EQ(event.position, Cell(1));
    EXPECT_EQ(hero.GetSpaceNode()->GetChildCount(), 0);
}

TEST_F(Triggers, SoundsMayUseTheSpeakerOfTheSocket) {
    ModelSkeletal &hero =
        Reach({Sockets({kStep}), OfReach({On("draw", "Start", kSpeaker, kStep, {{"CreateNew", false}})})}, 0);
    hero.soundPriority = 9;
    Frames(2);
    ASSERT_EQ(audio.events.size(), 1u);
    EXPECT_TRUE(audio.events[0].isPlaying && audio.events[0].priority == 9);
    hero.PauseSound(true);
    EXPECT_TRUE(audio.events[0].isPaused);
    hero.PlayAnimation(kSwing);
    EXPECT_FALSE(audio.events[0].isPlaying);
}

TEST_F(Triggers, ReportsObjectsOfTheWrongType) {
    const XmlAttributes ownSpeaker = {{"CreateNew", false}};
    Reach({Sockets({kStep, "spark.sfx"}),
           OfReach({On("draw", "Start", kSfx, kStep), On("drop", "Start", kSpeaker, "spark.sfx", ownSpeaker)})},
          3);
    const std::string warnings = TakeWarnings();
    EXPECT_NE(warnings.find("model0.gim has invalid sfx trigger!"), warnings.npos);
    EXPECT_NE(warnings.find("Invalid trigger, object is not a speaker!"), warnings.npos);
}

TEST_F(Triggers, CanHideABone) {
    Reach({OfReach({On("draw", "Stop", kBone, "", {{"BoneIndex", 1u}})})}, 0);
    EXPECT_EQ(Row(), ".r..g...");
    EXPECT_EQ(Row(), ".r......");
}

TEST_F(Triggers, UsesTheAnimationFileIfTheDescriptionHasNone) {
    anims.Section("AnimationEventTracks")
        .children[0]
        .children[0]
        .children.push_back({"Trigger", {{"Socket", 0u}, {"Object", 1u}, {"Spark", "Start"}}});
    EXPECT_TRUE(Carried(Reach({Sockets({kStep, "spark.sfx"})})));
    EXPECT_FALSE(Carried(Reach({Sockets({kStep, "spark.sfx"}), OfReach({})})));
}

TEST_F(Triggers, TheMusicFileAddsSocketsEventsAndTriggers) {
    BinaryXmlNode early = On("early", "Start", kSpeaker, kStep), unknown = On("never", "Start", kSpeaker, kStep);
    early.attributes["TimeRatio"] = 0.2f;
    rig.folder.Write("model0_music.ags",
                     EncodeTextXml({"Music", {}, {}, {Sockets({kStep}), OfReach({early, unknown})}}));
    ModelSkeletal &hero = Reach({}, 1);
    EXPECT_EQ(audio.TakeCalls(), (Lines{"load game.fev", "event game/step", "play game/step"}));
    EXPECT_EQ(hero.GetSocket(0)->bone, 1);
}

TEST_F(Triggers, LogsMistakesInTheMusicFile) {
    BinaryXmlNode sockets = Sockets({kStep}), early = On("early", "Start", kSpeaker, kStep), late = early;
    sockets.children[0].attributes["BoneNmae"] = "hand";
    early.attributes["TimeRatio"] = "soon";
    late.name = "late", late.attributes["TimeRatio"] = "0.9";
    late.children[0].attributes["Spark"] = "Strat";
    rig.folder.Write("model0_music.ags", EncodeTextXml({"Music", {}, {}, {sockets, OfReach({early, late})}}));
    Reach({}, 1);
    const std::string warnings = TakeWarnings();
    for (const char *slip : {"unknown attribute Socket.BoneNmae", "early.TimeRatio cannot be \"soon\"",
                             "Trigger.Spark cannot be \"Strat\""})
        EXPECT_THAT(warnings, testing::HasSubstr(std::string("Music file model0_music.ags: ") + slip));
}

// --- The cache

TEST_F(Triggers, LoadsObjectsOnFirstUse) {
    for (const char *name : {"a", "b", "c"}) anims.clips.push_back({name, {0, 100}, {{"hand", {{{2, 0, 0}}}}}});
    g_worldSettings.asyncSocketLoading = true;
    g_worldSettings.asyncAnimationLoading = false;
    ModelSkeletal &hero = Reach({Sockets({"spark.sfx", "notes.txt"}, {}, {{"AnimationName", "reach"}})}, 0);
    EXPECT_NE(TakeWarnings().find("Socket version too old"), std::string::npos);
    EXPECT_FALSE(hero.GetBoundObject(0, 0)->resource);
    EXPECT_FALSE(hero.GetSocketObj(0, 0, true));
    EXPECT_TRUE(tests::Eventually([&] { return hero.GetSocketObj(0, 0, true) != nullptr; }));
    EXPECT_TRUE(Carried(hero));

    hero.ReleaseSocketObj(0, 0);
    ModelCache::Instance().Clear();
    hero.asyncSocket = false;
    // A script that only knows a part of the object can still delete the whole object.
    ISpaceObject *known = hero.GetSocketObj(0, 0, true);
    hero.ReleaseSocketObj(0, 0);
    SafeReleaseWithChildren(*known);
    EXPECT_TRUE(hero.GetSocketObj(0, 0, true));
    EXPECT_FALSE(hero.GetSocketObj(0, 1, true));
    EXPECT_NE(TakeWarnings().find("Invalid object loading notes.txt"), std::string::npos);
}

TEST_F(Triggers, CachingAnAnimationCreatesItsObjects) {
    ModelSkeletal &hero = Reach({Sockets({"spark.sfx"}), OfReach({On("draw", "Start", kSfx, "spark.sfx")})}, 0);
    ModelCache::Instance().capacity = 2;
    for (int i = 0; i < 5; ++i) hero.CacheAnimation(kReach, AnimCacheMode::Always);
    EXPECT_EQ(SfxFactory::Instance().GetLiveCount(), 3);
    Frames(2);
    EXPECT_EQ(ModelCache::Instance().GetCount(), 2u);
    // An object with another effect level is not the same object.
    hero.ReleaseSocketObj(0, 0);
    hero.SetEffectLevel(SfxLevel::kLow);
    EXPECT_EQ(AsSfx(hero.GetSocketObj(0, 0, true))->GetLevel(), SfxLevel::kLow);
}

// --- Triggers of scripts

TEST_F(Triggers, FlagsDecideWhenScriptEffectsEnd) {
    const struct {
        uint32_t flags;
        const char *alphas; // opacity in sevenths, every 1/30 second
    } cases[] = {{0, "-"},
                 {TriggerRequest::kAutoStop, "7777777777"},
                 {TriggerRequest::kFadeOutStop, "76543210-"},
                 {TriggerRequest::kFadeOutStop | TriggerRequest::kPlayOnce, "76543210-"}};
    for (const auto &[flags, alphas] : cases) {
        ModelSkeletal &hero = Reach({Sockets({})}, 0);
        hero.AddRuntimeTrigger(Spark(flags));
        Frames(2);
        ASSERT_TRUE(Carried(hero));
        EXPECT_EQ(X(Carried(hero)), 3);
        hero.PlayAnimation(kSwing, {.flags = PlayFlag::kLoop});
        SetFrameTime(1.f / 30);
        std::string seen;
        while (seen.size() < 10 && !seen.ends_with('-')) {
            Frames(1);
            seen += Carried(hero) ? char('0' + std::lround(Carried(hero)->GetAlphaPercent() * 7)) : '-';
        }
        EXPECT_EQ(seen, alphas);
        SetFrameTime(0.1f);

        hero.PlayAnimation(kReach, {{0}});
        Frames(2);
        EXPECT_EQ(hero.GetSpaceNode()->GetChildCount(), flags & TriggerRequest::kPlayOnce ? 0 : 1);
    }
}

// An effect that is started by the very last key continues.
TEST_F(Triggers, ScriptEffectsEndWithTheirAnimation) {
    anims.AddEvents("swing", {{"done", 100}});
    ModelSkeletal &hero = Reach({Sockets({})}, 0);
    hero.AddRuntimeTrigger(Spark(0));
    TriggerRequest last = Spark(0, "done");
    last.anim = kSwing;
    hero.AddRuntimeTrigger(last);
    const AnimPlayRequest both[] = {{.anim = kSwing, .loop = false, .startTime = 0, .isMain = true},
                                    {.anim = kReach, .loop = false, .startTime = 0}};
    hero.PlayAnimGroupList(both, {0});
    SetFrameTime(0.05f);
    std::string effects;
    for (int i = 0; i < 8; ++i) {
        Frames(1);
        effects += std::to_string(hero.GetSpaceNode()->GetChildCount());
    }
    EXPECT_EQ(effects, "01122111");
}

TEST_F(Triggers, FlagsDecideWhenEffectsOfALayerEnd) {
    anims.clips.push_back({"idle", {0, 5000}, {{"hand", {{{2, 0, 0}}}}}});
    constexpr AnimIndex kIdle = 2;
    const struct {
        bool respondsToChange, respondsToStop, isShared;
        const char *seen; // when the layer ends, when the same clip is played without it, and when another is played
    } cases[] = {{true, false, false, "*--"},
                 {true, true, false, "---"},
                 {false, false, false, "***"},
                 {true, true, true, "**-"}};
    for (const auto &[respondsToChange, respondsToStop, isShared, seen] : cases) {
        const XmlAttributes flags = {{"AnimChangedRespond", respondsToChange}, {"AnimStoppedRespond", respondsToStop}};
        const BinaryXmlNode draw = On("draw", "Start", kSfx, "spark.sfx", flags);
        BinaryXmlNode triggers = OfReach({draw});
        if (isShared) triggers.children.push_back({"idle", {}, {}, {draw}});
        ModelSkeletal &hero = Reach({Sockets({"spark.sfx"}), triggers}, 0);
        const AnimPlayRequest both[] = {{.anim = kIdle, .startTime = 0, .isMain = true},
                                        {.anim = kReach, .loop = false, .startTime = 0}};
        hero.PlayAnimGroupList(both, {0});
        Frames(2);
        ASSERT_TRUE(Carried(hero));
        const auto look = [&] { return Carried(hero) && Carried(hero)->GetState() == SfxState::Active ? '*' : '-'; };
        Frames(8);
        std::string story = {look()};
        hero.PlayAnimation(kIdle, {.startTime = -1});
        story += look();
        hero.PlayAnimation(kSwing);
        EXPECT_EQ(story + look(), seen);
        SafeReleaseWithChildren(hero);
    }
}

// The same applies to triggers in the model's description.
TEST_F(Triggers, ScriptEffectsContinueWithTheirAnimation) {
    anims.clips.push_back({"idle", {0, 5000}, {{"hand", {{{2, 0, 0}}}}}});
    constexpr AnimIndex kIdle = 2;
    const auto reachOver = [](ModelSkeletal &hero, AnimIndex gait) {
        const AnimPlayRequest both[] = {{.anim = gait, .loop = gait == kIdle, .isMain = true}, {.anim = kReach}};
        hero.PlayAnimGroupList(both, {0});
    };
    const struct {
        const char *what;
        std::function<void(ModelSkeletal &)> act;
        bool continues;
    } cases[] = {
        {"the gait alone", [&](ModelSkeletal &hero) { hero.PlayAnimation(kIdle, {.startTime = -1}); }, false},
        {"the member alone",
         [&](ModelSkeletal &hero) { hero.PlayAnimation(kReach, {.startTime = -1, .flags = PlayFlag::kLoop}); }, true},
        {"over another gait, which ends", [&](ModelSkeletal &hero) { reachOver(hero, kSwing); }, true},
        {"nothing", [&](ModelSkeletal &hero) { hero.StopAnimation(); }, false},
    };
    for (const auto &[what, act, continues] : cases) {
        ModelSkeletal &hero = Reach({Sockets({})}, 0);
        hero.AddRuntimeTrigger(Spark(0));
        reachOver(hero, kIdle);
        Frames(2);
        ASSERT_TRUE(Carried(hero));
        act(hero);
        Frames(3);
        EXPECT_EQ(Carried(hero) != nullptr, continues) << what;
        SafeReleaseWithChildren(hero);
    }
}

TEST_F(Triggers, LoopingEffectsCannotStopSmoothly) {
    ModelSkeletal &hero = Reach({Sockets({})}, 0);
    hero.AddRuntimeTrigger(Spark(TriggerRequest::kSmoothStop, "draw", SaveSfx(Lasting(1, true)).c_str()));
    Frames(2);
    hero.StopAnimation();
    EXPECT_EQ(Carried(hero)->GetState(), SfxState::Shutdown);
    EXPECT_NE(TakeWarnings().find("Can not use TRIGGER_SMOOTH_STOP"), std::string::npos);
}

TEST_F(Triggers, ScriptEffectsDoNotChangePostProcessing) {
    rig.WritePicture("white.png", "ww ww");
    SaveSfx({{}, {SfxRecord("Sprite", "dot", {{"Texture", "white.png"}, {"FxLifeSpan", 10.f}})}}, "spark.sfx");
    for (const uint32_t layer : {render::layer::AfterPostProcess, render::layer::Transparent}) {
        ModelSkeletal &hero = Reach({Sockets({})}, 0);
        if (layer == render::layer::AfterPostProcess) hero.EnablePostProcess(false, true);
        hero.AddRuntimeTrigger(Spark(0));
        Frames(2);
        ASSERT_TRUE(Carried(hero));
        auto *dot = static_cast<GeometrySfxBase *>(static_cast<SfxGroup *>(Carried(hero))->GetSubSfx(0));
        EXPECT_EQ(dot->GetRenderItem()->GetSortLayer(), layer);
        SafeReleaseWithChildren(hero);
    }
}

TEST_F(Triggers, ANewTriggerReplacesOneForTheSameEvent) {
    ModelSkeletal &hero = Reach({Sockets({})}, 0);
    hero.AddRuntimeTrigger(Spark(TriggerRequest::kAutoStop));
    Frames(2);
    hero.AddRuntimeTrigger(Spark(TriggerRequest::kAutoStop, "drop"));
    Frames(1);
    EXPECT_EQ(hero.GetSpaceNode()->GetChildCount(), 2);
    hero.AddRuntimeTrigger(Spark(TriggerRequest::kAutoStop));
    EXPECT_EQ(hero.GetSpaceNode()->GetChildCount(), 1);
}

TEST_F(Triggers, TriggersKeepTheirSocketWhenAMeshIsRemoved) {
    ModelSkeletal &hero = Reach({Sockets({})}, 0);
    for (const char *stem : {"hat", "glove"}) {
        ModelFile part = ModelFile::Of(Shape::Square(), Paint(kBlue), stem);
        part.mesh.bones = file.mesh.bones;
        part.sections = file.sections;
        ASSERT_TRUE(hero.AddMeshFile(Save(stem, part).c_str()));
    }
    for (const uint16_t socket : {1, 2}) {
        TriggerRequest order = Spark(0);
        order.socket = socket;
        hero.AddRuntimeTrigger(order);
    }
    hero.RemoveMesh("hat.gim");
    Frames(2);
    ASSERT_EQ(hero.GetSpaceNode()->GetChildCount(), 1);
    EXPECT_EQ(SpaceNode::Of(Carried(hero)->GetSpaceNode())->GetAttachment().index, 1);
}

TEST_F(Triggers, ScriptSoundsPlayEachTimeUntilCleared) {
    ModelSkeletal &hero = Reach({}, 0);
    hero.AddRuntimeTrigger(
        {"game/step", kReach, common::HashString("draw"), ModelBinding::kNone, TriggerRequest::kSound});
    hero.SetAnimLoop(true);
    Frames(3);
    hero.GetSpaceNode()->SetFlag(0x10000000);
    hero.ClearTrigger(kReach, "drop", ModelBinding::kNone);
    hero.ClearTrigger(kReach, "draw", 0);
    Frames(3);
    hero.ClearTrigger(kReach, nullptr, 0);
    Frames(3);
    ASSERT_EQ(audio.events.size(), 2u);
    EXPECT_TRUE(audio.events[0].volume == 1 && audio.events[1].volume == 0);
}

TEST_F(Triggers, UnattachedEffectsStayBehindAndEndWithTheModel) {
    ModelSkeletal &hero = Reach({Sockets({})}, 0);
    hero.AddRuntimeTrigger(Spark(TriggerRequest::kDoNotAttach | TriggerRequest::kAutoStop));
    Frames(3);
    const ISpaceNode &all = *hero.GetSpaceNode()->GetParent();
    const ISfxBase *effect = AsSfx(all.GetChild(uint32_t(all.GetChildCount() - 1))->GetObject());
    ASSERT_TRUE(effect && !Carried(hero));
    EXPECT_EQ(X(effect), 3);
    SafeReleaseWithChildren(hero);
    EXPECT_FALSE(effect->GetSpaceNode()->GetScene());
}

TEST_F(Triggers, DestroyedEffectsAreCreatedAgain) {
    ModelSkeletal &hero = Reach({Sockets({})}, 0);
    hero.AddRuntimeTrigger(Spark(0));
    hero.SetAnimLoop(true);
    Frames(2);
    SafeReleaseWithChildren(*Carried(hero));
    Frames(3);
    ISfxBase *taken = Carried(hero);
    ASSERT_TRUE(taken);
    taken->GetSpaceNode()->RemoveFromParent();
    scene->AddObject(taken);
    Frames(3);
    EXPECT_TRUE(Carried(hero) && Carried(hero) != taken);
    SafeReleaseWithChildren(hero);
    EXPECT_EQ(taken->GetState(), SfxState::Active);
}

} // namespace
} // namespace kivo::tests
