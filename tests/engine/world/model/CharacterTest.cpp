#include "engine/common/FrameTimeControl.h"
#include "engine/world/anim/Animator.h"
#include "engine/world/model/MeshSegment.h"
#include "engine/world/model/ModelSkeletal.h"
#include "tests/support/AnimFile.h"
#include "tests/support/world/ModelStage.h"

namespace kivo::tests {
namespace {

using namespace world;

// A red square on the root, and a green one on a hand two letters to its right. Frames take 100 ms.
class Character : public ModelStage {
protected:
    static constexpr AnimIndex kReach = 0, kSwing = 1;

    Character() {
        FrameTimeControl::Instance().SetFixedFrameTime(100);
        file.mesh.bones = {{"root"}, Bone::At("hand", 0, {4, 0, 0})};
        file.sections = {{"GisFiles", {}, {}, {{"Gis", {{"value", "hero.gis"}}}}}};
    }
    ~Character() override { FrameTimeControl::Instance().SetFixedFrameTime(0); }

    ModelSkeletal &AddHero() {
        anims.Save(rig.folder.Path() / "hero");
        return *ModelSkeletal::Of(&Add(file, Cell(1)));
    }
    void AddSocket(bool mustShow) {
        const std::string sword = Save("sword", ModelFile::Of(Shape::Square().Moved({2, 0, 0}), Paint(kBlue)));
        file.sections.push_back({"Sockets",
                                 {{"Version", 4}},
                                 {},
                                 {{"Socket",
                                   {{"Name", "grip"}, {"BoneName", "hand"}, {"MustShow", mustShow}},
                                   {},
                                   {{"BoundObject", {}, {}, {{"Object", {{"Name", sword}}}}}}}}});
    }

    ModelFile file = ModelFile::Of(Shape::Square(), Paint(kRed))
                         .Add(Shape::Square().Moved({4, 0, 0}).OnBone(1), Paint(kGreen), "hand");
    AnimFile anims = {
        {{"reach", {0, 300}, {{"hand", {.positions = {{4, 0, 0}, {10, 0, 0}}}}}, false},
         {"swing", {0, 100}, {{"root", {.rotations = {{}, {0, 0, 1, 0}}}}, {"hand", {{{2, 0, 0}}}}}, false}}};
};

TEST_F(Character, BothWaysOfSkinningShowThePose) {
    for (const bool onGpu : {true, false}) {
        world.EnableGpuSkin(onGpu);
        ModelSkeletal &hero = AddHero();
        EXPECT_EQ(hero.GetSegment(0)->SharesVertices(), onGpu);
        EXPECT_EQ(Row(), ".r.g....");
        hero.PlayAnimation(kReach);
        EXPECT_EQ(Row(), ".r..g...");
        EXPECT_EQ(Row(), ".r...g..");
        hero.PlayAnimation(kSwing, {.startTime = 50});
        EXPECT_EQ(Row(), "gr......");
        SafeReleaseWithChildren(hero);
    }
}

TEST_F(Character, WhatItCarriesFollowsInTheSameFrame) {
    AddSocket(true);
    ModelSkeletal &hero = AddHero();
    EXPECT_EQ(Row(), ".r.gb...");
    IModel *lamp =
        world.CreateModel(Save("lamp", ModelFile::Of(Shape::Square().Moved({-2, 0, 0}), Paint(kWhite))).c_str());
    EXPECT_TRUE(hero.AttachToBone(lamp, 1, 0));
    EXPECT_FALSE(hero.AttachToSocket(lamp, 0, ModelBinding::kNone, 0) || hero.AttachToBone(lamp, 2, 0));
    EXPECT_THAT(TakeComplaints(),
                testing::AllOf(testing::HasSubstr("has parent"), testing::HasSubstr("Invalid bone index 2")));
    hero.PlayAnimation(kReach);
    EXPECT_EQ(Row(), ".r.wgb..");
}

TEST_F(Character, ATriggerBringsAnObjectAndTheNextAnimationTakesIt) {
    AddSocket(false);
    const XmlAttributes start = {{"Type", 4u},
                                 {"SocketName", "grip"},
                                 {"Spark", "Start"},
                                 {"ObjectFileID", int32_t(common::HashString("sword.gim"))}};
    file.sections.push_back({"Triggers", {}, {}, {{"reach", {}, {}, {{"draw", {}, {}, {{"Trigger", start}}}}}}});
    anims.AddEvents("reach", {{"draw", 150}});
    ModelSkeletal &hero = AddHero();
    hero.PlayAnimation(kReach);
    EXPECT_EQ(Row(), ".r..g...");
    EXPECT_EQ(Row(), ".r...gb.");
    hero.PlayAnimation(kSwing, {.startTime = 50});
    EXPECT_EQ(Row(), "gr......");
}

TEST_F(Character, AnAddedMeshSharesTheSkeletonAndBringsItsBones) {
    ModelSkeletal &hero = AddHero();
    ModelFile glove = ModelFile::Of(Shape::Square().Moved({6, 0, 0}), Paint(kBlue), "glove");
    glove.mesh.bones = {Bone::At("finger", 1, {6, 0, 0}), Bone::At("hand", 255, {4, 0, 0})};
    glove.sections = file.sections;
    hero.PlayAnimation(kReach);
    EXPECT_TRUE(hero.AddMeshFile(Save("glove", glove).c_str()));
    EXPECT_EQ(hero.GetAnimPlayer().GetBoneCount(), 3u);
    EXPECT_EQ(Row(), ".r..gb..");
}

TEST_F(Character, ASequencePlaysItsItemsAndEndsOnce) {
    anims.AddSequence("show", {{{"Name", "reach"}, {"Duration", 200.f}}, {{"Name", "swing"}, {"Duration", -1.f}}});
    ModelSkeletal &hero = AddHero();
    EXPECT_TRUE(hero.PlayAnimSeq("show"));
    std::string story;
    for (int frame = 0; frame < 5; ++frame) {
        world.Update(0);
        story += hero.GetAnimPlayer().GetAnim(kNoAnim)->name + (hero.IsAnimSeqEnded() ? ". " : " ");
    }
    EXPECT_EQ(story, "reach swing swing swing. swing ");
}

TEST_F(Character, APivotTrackMovesTheNodeAndTheFirstAnimationStartsByItself) {
    anims.version = 0x40005;
    anims.clips[kReach].pivotTrack = TrackFile{.times = {0, 300}, .segments = {{.positions = {{}, {0, 0, 3}}}}};
    anims.Section("InitPlayAnim").attributes["AnimName"] = "reach";
    ModelSkeletal &hero = AddHero();
    for (int frame = 0; frame < 5; ++frame) world.Update(0);
    EXPECT_NEAR(hero.GetSpaceNode()->GetWorldMatrix().m[3][2], Cell(1).z + 3, 0.01);
    math3d::Matrix way;
    EXPECT_TRUE(hero.GetAccumMatrix(kReach, way) && way.m[3][2] == 3);
}

TEST_F(Character, VertexFramesAndSubMeshTracksPlayWithoutBones) {
    ModelFile frames = ModelFile::Of(Shape::Square(), Paint(kRed)),
              tracks = ModelFile::Of(Shape::Square(), Paint(kGreen));
    frames.mesh.keyTimes = {0, 400};
    frames.mesh.changeFrame = [](ShapeVertex &vertex, size_t) { vertex.position.x += 8; };
    common::ByteWriter body;
    TrackFile{.times = {0, 400}, .segments = {{.positions = {{}, {-8, 0, 0}}}}}.WriteBody(body);
    tracks.mesh.tracks = {body.Take()};
    const Model &morphing = Add(frames, Cell(0));
    EXPECT_FALSE(Add(tracks, Cell(7)).GetAnimClock(AnimType::Morph));
    EXPECT_EQ(Row(), ".r....g.");
    morphing.GetAnimClock(AnimType::Morph)->Stop();
    EXPECT_EQ(Row(), ".r...g..");
}

TEST_F(Character, ASocketsTrackMovesWhatHangsOnIt) {
    AddSocket(true);
    const auto key = [](float time, float x) {
        return BinaryXmlNode{"Key", {{"Time", time}, {"Position", std::vector{x, 0.f, 0.f}}}};
    };
    file.sections.back().children[0].children.push_back(
        {"Track", {}, {}, {{"TrackKeys", {{"HasPositionKeys", true}}, {}, {key(0, 0), key(400, 8)}}}});
    AddHero();
    EXPECT_EQ(Row(), ".r.g.b..");
    EXPECT_EQ(Row(), ".r.g..b.");
}

TEST_F(Character, WithADamagedAnimationFileItStandsInItsBindPose) {
    anims.version = 0x70000;
    EXPECT_FALSE(AddHero().PlayAnimation(kReach));
    EXPECT_THAT(TakeComplaints(), testing::HasSubstr("version too new!"));
    EXPECT_EQ(Row(), ".r.g....");
}

} // namespace
} // namespace kivo::tests
