/*
 * Plays animations on a small skinned character and checks the drawn picture, the node and the
 * bone matrices. Tests that need special data change the members file and anims before the AddHero
 * that should use them, then read the pose with Row or with getters. In a row string a letter is a
 * colour, a dot is an empty column, and a column is 2 units wide. Row also moves time on by one
 * frame, which lasts 100 ms unless a test sets another time, so two calls in succession can expect
 * different strings.
 */
#include "engine/math3d/Line.h"
#include "engine/world/decal/IDecalObject.h"
#include "engine/world/model/MeshSegment.h"
#include "engine/world/objects/ILight.h"
#include "engine/world/space/SpaceNode.h"
#include "tests/engine/world/model/CharacterFixture.h"
#include "tests/support/FakeGame.h"
#include "tests/support/TrackFile.h"
#include "tests/support/VectorMatchers.h"

namespace kivo::tests {
namespace {

using namespace world;

// The hand rests 4 units, or two columns, to the right of the root. The reach moves it 2 units per
// frame, so the green letter goes from column 3 to 4 and 5. Both skinning methods must give
// exactly these rows.
TEST_F(Character, BothSkinningMethodsShowThePose) {
    for (const bool onGpu : {true, false}) {
        world.EnableGpuSkin(onGpu);
        ModelSkeletal &hero = AddHero();
        // With skinning on the GPU, the segment can draw the vertices of the mesh. On the
        // processor it needs its own, because the pose is written into them.
        EXPECT_EQ(hero.GetSegment(0)->SharesVertices(), onGpu);
        EXPECT_EQ(Row(), ".r.g....");
        hero.PlayAnimation(kReach);
        EXPECT_EQ(Row(), ".r..g...");
        EXPECT_EQ(Row(), ".r...g..");
        hero.PlayAnimation(kSwing, {.startTime = 50});
        EXPECT_EQ(Row(), "gr......");
        // The next pass adds another hero in the same place, so this one has to go first.
        SafeReleaseWithChildren(hero);
    }
}

// The skinning method is chosen when the model is added, but a script can change the technique
// later. The character must then keep moving although the new technique knows nothing about bones.
// White letters prove that the technique is in use, and their columns prove that the pose still
// arrives.
TEST_F(Character, MovesWithATechniqueWithoutSkinning) {
    world.EnableGpuSkin(true);
    ModelSkeletal &hero = AddHero();
    EXPECT_EQ(Row(), ".r.g....");
    hero.PlayAnimation(kReach);
    render::IMaterialController &script = *hero.GetMaterialGroup().GetController(1);
    ASSERT_TRUE(script.LoadTechnique(1, "<ModelNormalTech>::TNoShader")); // draws in white
    EXPECT_EQ(Row(), ".w..w...");
    EXPECT_EQ(Row(), ".w...w..");
    // Reset brings back the old technique, so the colours return together with the next pose.
    script.Reset();
    hero.PlayAnimation(kSwing, {.startTime = 50});
    EXPECT_EQ(Row(), "gr......");
    SafeReleaseWithChildren(hero);

    // Only one sub-mesh uses a technique without bones. The others share its vertices, and must move too.
    ModelSkeletal &half = AddHero();
    // The copy gives this model its own materials, so that the technique set below stays with its
    // first sub-mesh.
    half.GetMaterialGroup().EnableCopy();
    ASSERT_TRUE(half.GetSubMaterial(0)->SetTechniqueByName(1, "<ModelNormalTech>::TNoShader"));
    half.PlayAnimation(kReach);
    EXPECT_EQ(Row(), ".w..g...");
    EXPECT_EQ(Row(), ".w...g..");
}

// The blue object in the socket is one column to the right of the hand, and the white lamp is one
// column to its left. After one frame of the reach, the hand is in column 4, so the lamp must be
// in 3 and the blue object in 5. An object that follows one frame late would still be in its old
// column.
TEST_F(Character, AttachedObjectsFollowInTheSameFrame) {
    AddSocket(true);
    ModelSkeletal &hero = AddHero();
    EXPECT_EQ(Row(), ".r.gb...");
    IModel *lamp =
        world.CreateModel(Save("lamp", ModelFile::Of(Shape::Square().Moved({-2, 0, 0}), Paint(kWhite))).c_str());
    EXPECT_TRUE(hero.AttachToBone(lamp, 1, 0));
    // Both calls must fail, so the second one also runs. The lamp already hangs on a bone, and the
    // skeleton has only the bones 0 and 1.
    EXPECT_FALSE(hero.AttachToSocket(lamp, 0, ModelBinding::kNone, 0) || hero.AttachToBone(lamp, 2, 0));
    EXPECT_THAT(TakeWarnings(),
                testing::AllOf(testing::HasSubstr("has parent"), testing::HasSubstr("Invalid bone index 2")));
    hero.PlayAnimation(kReach);
    EXPECT_EQ(Row(), ".r.wgb..");
}

// The coarse model has a white body instead of a red one, so the first letter tells which of the
// two models is drawn. The pose and the attached blue object must not change when the drawing
// switches between them.
TEST_F(Character, ItsLowDetailModelHasTheSamePose) {
    AddSocket(true);
    ModelFile coarse = ModelFile::Of(Shape::Square().OnBone(1), Paint(kWhite))
                           .Add(Shape::Square().Moved({4, 0, 0}).OnBone(0), Paint(kGreen), "hand");
    // The bones are in the opposite order to those of the character: here the hand is bone 0 and
    // the root is bone 1. The right pose is possible only if bones are matched by name and not by
    // index.
    coarse.mesh.bones = {Bone::At("hand", 1, {4, 0, 0}), {"root"}};
    ModelSkeletal &hero = AddHero();
    hero.PlayAnimation(kReach, {.startTime = 100});
    hero.SetLodModel(Save("coarse", coarse).c_str());
    EXPECT_EQ(Row(), ".r...gb.");
    // The character is farther away than 1 and nearer than 100, so the coarse model takes over.
    // The clip started at 100 ms and this is its second frame, so the hand is at 300 ms, in column
    // 6.
    hero.SetLodConfig(1, 100);
    EXPECT_EQ(Row(), ".w....gb");
    hero.PlayAnimation(kReach);
    EXPECT_EQ(Row(), ".w..gb..");
    hero.StopAnimation();
    // Setting the time of a stopped animation must also reach the coarse model: 200 ms is column
    // 5.
    hero.SetAnimTime(200);
    EXPECT_EQ(Row(), ".w...gb.");

    // The second number is the distance beyond which nothing is drawn, not even the attached
    // object.
    hero.SetLodConfig(1, 2);
    EXPECT_EQ(Row(), "........");
    // Restores the distance first, so that the next empty row can come only from SetVisible.
    hero.SetLodConfig(1, 100);
    hero.SetVisible(false);
    EXPECT_EQ(Row(), "........");
}

// The trigger is tied to an event at 150 ms. The first row shows 100 ms, when the socket is still
// empty, and the second shows 200 ms, when the blue object is beside the hand. After the change to
// another clip, no blue is left in the row.
TEST_F(Character, TriggersAttachObjectsDuringAnAnimation) {
    AddSocket(false);
    // The trigger names its object by the hash of the file name, stored as a signed number.
    const XmlAttributes start = {{"Type", 4u},
                                 {"SocketName", "grip"},
                                 {"Spark", "Start"},
                                 {"ObjectFileID", int32_t(common::HashString("sword.gim"))}};
    // The nesting is section, clip, event, trigger. The names of clip and event must match those
    // passed to AddEvents below.
    file.sections.push_back({"Triggers", {}, {}, {{"reach", {}, {}, {{"draw", {}, {}, {{"Trigger", start}}}}}}});
    anims.AddEvents("reach", {{"draw", 150}});
    ModelSkeletal &hero = AddHero();
    hero.PlayAnimation(kReach);
    EXPECT_EQ(Row(), ".r..g...");
    EXPECT_EQ(Row(), ".r...gb.");
    hero.PlayAnimation(kSwing, {.startTime = 50});
    EXPECT_EQ(Row(), "gr......");
}

// The glove hangs on a finger that the character does not have, below a hand that it does have. It
// rests 6 units from the root, in column 4, and must move to column 5 with the hand.
TEST_F(Character, AnAddedMeshSharesTheSkeleton) {
    ModelSkeletal &hero = AddHero();
    ModelFile glove = ModelFile::Of(Shape::Square().Moved({6, 0, 0}), Paint(kBlue), "glove");
    // The hand is bone 1 in both files, but here it comes after its child and has no root above
    // it.
    glove.mesh.bones = {Bone::At("finger", 1, {6, 0, 0}), Bone::At("hand", 255, {4, 0, 0})};
    glove.sections = file.sections;
    hero.PlayAnimation(kReach);
    EXPECT_TRUE(hero.AddMeshFile(Save("glove", glove).c_str()));
    // Root, hand and finger: the hand of the glove is joined with the existing one, and only the
    // finger is new.
    EXPECT_EQ(hero.GetAnimPlayer().GetBoneCount(), 3u);
    EXPECT_EQ(Row(), ".r..gb..");
}

// The first item lasts 200 ms, so it is over in the second frame and only the first frame still
// says "reach". A full stop marks a frame that reports the end. It may appear once: the last frame
// still plays the swing but reports nothing.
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

// The pivot track moves the node of the model and not its bones. Its 300 ms are over after three
// of the five frames, so the node must have moved by the whole 3 units and then stopped. A looping
// clip would have carried it to 5.
TEST_F(Character, APivotTrackMovesTheNode) {
    anims.version = 0x40005;
    anims.clips[kReach].pivotTrack = TrackFile{.times = {0, 300}, .segments = {{.positions = {{}, {0, 0, 3}}}}};
    anims.Section("InitPlayAnim").attributes["AnimName"] = "reach";
    ModelSkeletal &hero = AddHero();
    for (int frame = 0; frame < 5; ++frame) world.Update(0);
    EXPECT_NEAR(hero.GetSpaceNode()->GetWorldMatrix().m[3][2], Cell(1).z + 3, 0.01);
    // The accumulated matrix of the clip holds the same total. Row 3 is the translation, so
    // m[3][2] is z.
    math3d::Matrix way;
    EXPECT_TRUE(hero.GetAccumMatrix(kReach, way) && way.m[3][2] == 3);
}

// Two ways to animate without a skeleton: one mesh changes its vertices between key frames, the
// other moves as a whole on a track. Both cover 8 units in 400 ms, which is one column per frame,
// in opposite directions.
TEST_F(Character, VertexAnimationsNeedNoBones) {
    ModelFile frames = ModelFile::Of(Shape::Square(), Paint(kRed)),
              tracks = ModelFile::Of(Shape::Square(), Paint(kGreen));
    frames.mesh.keyTimes = {0, 400};
    frames.mesh.changeFrame = [](ShapeVertex &vertex, size_t) { vertex.position.x += 8; };
    common::ByteWriter body;
    TrackFile{.times = {0, 400}, .segments = {{.positions = {{}, {-8, 0, 0}}}}}.WriteBody(body);
    tracks.mesh.tracks = {body.Take()};
    const Model &morphing = Add(frames, Cell(0));
    // Only the mesh with key frames has a morph clock. The one with a track returns null.
    EXPECT_FALSE(Add(tracks, Cell(7)).GetAnimClock(AnimType::Morph));
    EXPECT_EQ(Row(), ".r....g.");
    // The red square stays in column 1 while the green one goes on to column 5, so the clock stops
    // nothing but the morph.
    morphing.GetAnimClock(AnimType::Morph)->Stop();
    EXPECT_EQ(Row(), ".r...g..");
}

// The track moves the socket 2 units per frame, and the blue object advances one column with each
// row. Adding or removing a mesh in between must not start it again. The hat is 2 units lower,
// outside the row that is compared.
TEST_F(Character, ASocketTrackContinuesWhenMeshesChange) {
    ModelFile hat = ModelFile::Of(Shape::Square().Moved({0, -2, 0}), Paint(kWhite), "hat");
    hat.mesh.bones = file.mesh.bones;
    hat.sections = file.sections;
    AddSocket(true);
    AddSocketTrack(file, 8, false);
    ModelSkeletal &hero = AddHero();
    EXPECT_EQ(Row(), ".r.g.b..");
    EXPECT_TRUE(hero.AddMeshFile(Save("hat", hat).c_str()));
    EXPECT_EQ(Row(), ".r.g..b.");
    EXPECT_TRUE(hero.RemoveMesh("hat.gim"));
    EXPECT_EQ(Row(), ".r.g...b");
    hero.GetSpaceNode()->SetPosition(Cell(0));
    // The 8 units are reached after four frames. The object then stays seven columns from the node
    // instead of starting again, so with the node in column 0 it is in column 7.
    Frames(3);
    EXPECT_EQ(Row(), "r.g....b");
}

// The model has no animation until the vane is added. Then only the vane moves, and the red square
// of the base mesh stays in column 0.
TEST_F(Character, AnAnimatedMeshAnimatesItsModel) {
    Model &model = Add(ModelFile::Of(Shape::Square(), Paint(kRed)), Cell(0));
    ModelFile vane = ModelFile::Of(Shape::Square(), Paint(kGreen), "vane");
    common::ByteWriter body;
    // The negative scale mirrors the vane, which turns its triangles around. It must stay visible
    // all the same.
    TrackFile{.times = {0, 400}, .segments = {{.positions = {{}, {8, 0, 0}}, .scales = {{-1, 1, 1}}}}}.WriteBody(body);
    vane.mesh.tracks = {body.Take()};
    EXPECT_TRUE(model.AddMeshFile(Save("vane", vane).c_str()));
    EXPECT_EQ(Row(), "rg......");
    EXPECT_EQ(Row(), "r.g.....");
}

// After three frames the hand has moved from column 3 to column 6. A ray through the old place
// must miss, and one through the new place must hit, both against the drawn triangles and against
// the picking shape.
TEST_F(Character, RaysAndBoundsUseThePose) {
    const Shape hand = Shape::Square().Moved({4, 0, 0}).OnBone(1);
    file.attributes["BoundingInfo"] = "(5,0,0),(6,1,1),7";
    for (const bool onGpu : {true, false}) {
        world.EnableGpuSkin(onGpu);
        // The picking shape is bound to a single bone, or skinned.
        file.mesh.parts = {{MeshFile::Part::kPicking, onGpu ? hand : Shape::Square().Add(hand), false, true}};
        ModelSkeletal &hero = AddHero();
        hero.SetPickType(PickType::Picker);
        hero.PlayAnimation(kReach);
        Frames(3);
        for (const int column : {3, 6}) {
            // The ray starts 4 units in front of the cell and ends 4 units behind it. The small
            // offset keeps it off the diagonals of the square, where two triangles meet.
            const math3d::Line3 ray = {Cell(column) - math3d::Vector3{0.1f, 0.2f, 4}, {0, 0, 8}};
            float byTriangles = 1, byPicker = 1;
            uint32_t submesh = 0, triangle;
            EXPECT_EQ(hero.HitByRayDetail(ray, byTriangles, submesh, triangle, nullptr), column == 6) << onGpu;
            EXPECT_EQ(hero.HitByRay(ray, byPicker, false, nullptr), column == 6) << onGpu;
            // The hand is sub-mesh 1. After a miss the index must still be 0.
            EXPECT_EQ(submesh, uint32_t(column == 6));
        }
        // The right edge of the hand: 4 units at rest, 3 * 2 units of reach, and 1 unit for half
        // of the square.
        EXPECT_NEAR(hero.GetVertexBounding().max.x, 11, 1e-3);
        SafeReleaseWithChildren(hero);
    }
}

// After one frame the bone of the hand is at 4 + 2 = 6 units in the space of the model, which is
// column 4 in the world because the model is at column 1.
TEST_F(Character, BoundsOfSubMeshesFollowTheBoundingBone) {
    file.attributes["BoundingBone"] = 1u;
    ModelSkeletal &hero = AddHero();
    hero.PlayAnimation(kReach);
    Frames(1);
    EXPECT_NEAR(hero.GetSubmeshBoundingRadius(1, BoundsSpace::Local).GetCenter().x, 6, 1e-3);
    EXPECT_NEAR(hero.GetSubmeshBoundingRadius(1, BoundsSpace::World).GetCenter().x, Cell(4).x, 1e-3);
    // The character has sub-meshes 0 and 1, so index 2 must give a warning and not a crash.
    hero.GetSubmeshBoundingRadius(2, BoundsSpace::Local);
    EXPECT_THAT(TakeWarnings(), testing::HasSubstr("Invalid sub mesh index 2, model has only 2 sub mesh"));
}

// Both characters are at the same place, but the root of one moves 2 units sideways and 3 down.
// Its shadow must follow sideways and stay at the height of the ground, even though it is added
// only after the pose has changed.
TEST_F(Character, TheRoundShadowIsAtItsFeet) {
    anims.clips[kReach].tracks[0] = {"root", {.positions = {{0, 0, 0}, {2, -3, 0}}}}; // sits down beside its node
    ModelSkeletal &hero = AddHero(), &sitting = AddHero();
    hero.AddShadowRound({});
    sitting.PlayAnimation(kReach);
    Frames(3);
    sitting.AddShadowRound({});
    const math3d::Vector3 position = sitting.GetShadowRound()->GetSpaceNode()->GetPosition();
    EXPECT_EQ(position.y, hero.GetShadowRound()->GetSpaceNode()->GetPosition().y);
    EXPECT_GT(position.x, hero.GetShadowRound()->GetSpaceNode()->GetPosition().x);
}

// A ball shows errors in the normals that a flat square would hide. It is turned by 2 radians
// around its own bone, so its outline stays the same and only the shading can differ.
TEST_F(Character, BothSkinningMethodsGiveTheSameLight) {
    scene->SetAmbientColor(0xFF000000);
    scene->CreateLight(render::LightType::Directional)->GetSpaceNode()->RotateY(0.7f);
    file.mesh.subMeshes = {{"ball", Shape::Ball(1, 32, 16).Moved({4, 0, 0}).OnBone(1)}};
    // This replaces the usual clips, so index 0 below is the turn. Each list has a single key, so
    // the pose does not depend on the time.
    anims.clips = {{"turn", {0, 100}, {{"hand", {{{4, 0, 0}}, {math3d::Quaternion().SetAxisAngle({0, 1, 0}, 2)}}}}}};
    const auto shades = [&](bool onGpu, bool updatesNormals) {
        world.EnableGpuSkin(onGpu);
        ModelSkeletal &hero = AddHero();
        // The ball is 4 units from the root, so this puts it in the middle of the picture, at
        // pixel 64, 32.
        hero.GetSpaceNode()->SetPosition({-4, 0, 4});
        hero.SetEnableNormalUpdate(updatesNormals);
        hero.PlayAnimation(0);
        const Picture picture = Show();
        SafeReleaseWithChildren(hero);
        return std::vector{Rgb(picture.Argb(60, 32), 3), Rgb(picture.Argb(64, 32), 3), Rgb(picture.Argb(68, 32), 3)};
    };
    const std::vector<Rgb> onGpu = shades(true, true);
    // Proves that the shading varies over the ball. Without this, the comparisons below could pass
    // with a flat colour.
    EXPECT_NE(onGpu[0], onGpu[2]);
    EXPECT_EQ(shades(false, true), onGpu);
    // Normals that keep their bind pose must give other shades, which shows that the update has an
    // effect.
    EXPECT_NE(shades(false, false), onGpu);
}

// Combines a clip from another file with a bone that swings under its own weight. The library has
// a bone named "extra" that the character lacks, and its root track lifts everything by 9 units.
// The lift must not arrive, because bone 0 is disabled for this library.
TEST_F(Character, SupportsAnimationLibrariesAndDynamicBones) {
    AnimFile{{{"shrug", {0, 100}, {{"hand", {{{2, 0, 0}}}}, {"root", {{{0, 9, 0}}}}, {"extra", {{{2, 0, 0}}}}}}},
             0x60001,
             {{"root"}, {"hand", {2, 0, 0}}}}
        .Save(rig.folder.Path() / "library");
    file.sections[0].children.push_back({"Gis", {{"value", "library.gis"}, {"Remap", "1,2"}, {"BonesDisabled", "0"}}});
    // "Hand" has a capital letter here and not in the skeleton, so the name must be found without
    // regard to case.
    file.sections.push_back(
        {"JiggleBones", {}, {}, {{"Bone", {{"name", "Hand"}, {"constraint", std::vector{1.f, 0.f, 0.f}}}}}});
    ModelSkeletal &hero = AddHero();
    struct : FakeGame {
        double GetFrameDelta() const override { return 100; }
    } game;
    game::SetCurrent(&game);
    // The clips of the library follow those of the character, so its first clip has index 2.
    EXPECT_TRUE(hero.PlayAnimation(2));
    // Enough frames for the bone to come to rest. Its first axis is kept as the reference.
    Frames(30);
    const math3d::Vector3 hanging = hero.GetAnimPlayer().GetBoneMatrices()[1].GetRow(0);
    // Moving the whole scene is not a movement of the character. If the bone took it for one, it
    // would swing in the next frame.
    scene->TranslateAll({100, 0, 20});
    Frames(1);
    // The fake game lives on the stack of this test, so the global pointer must not outlive it.
    game::SetCurrent(nullptr);
    const math3d::Matrix &hand = hero.GetAnimPlayer().GetBoneMatrices()[1];
    EXPECT_THAT(hand.GetRow(0), IsNear(hanging, 0.05f)) << "that was no swing";
    EXPECT_TRUE(hand.GetRow(3).IsEqual({6, 0, 0}, 1e-3f));
    // Without this check, a bone that never hung down would pass the comparison above.
    EXPECT_LT(hand.GetRow(0).y, -0.5f);
}

// The reach moves 100 units in 10 seconds, which is 1 per frame, and the swing moves 5. The
// transition takes four frames and mixes the speeds evenly: 0.75 * 1 + 0.25 * 5 = 2 in the first,
// which is not measured, then 3, 4 and 5.
TEST_F(Character, ItsSpeedChangesDuringATransition) {
    anims.version = 0x40005;
    for (const AnimIndex anim : {kReach, kSwing}) {
        anims.clips[anim].times = {0, 10000};
        anims.clips[anim].pivotTrack =
            TrackFile{.times = {0, 10000}, .segments = {{.positions = {{}, {0, 0, anim == kReach ? 100.f : 500.f}}}}};
    }
    ModelSkeletal &hero = AddHero();
    const auto step = [&] {
        const float before = hero.GetSpaceNode()->GetPosition().z;
        Frames(1);
        return hero.GetSpaceNode()->GetPosition().z - before;
    };
    hero.PlayAnimation(kReach);
    Frames(2);
    EXPECT_NEAR(step(), 1, 0.01);
    hero.PlayAnimation(kSwing, {{400, TransitType::Cross}});
    Frames(1);
    // This must neither restart the clip nor the transition, or the speeds below would begin
    // again.
    hero.PlayAnimation(kSwing, {.startTime = -1}); // continues the running animation
    for (const float pace : {3.f, 4.f, 5.f, 5.f}) EXPECT_NEAR(step(), pace, 0.01);
}

// The swing has no pivot track, so its speed is 0. The reach moves 1 unit per frame, and its share
// falls by a quarter in each frame of the transition. The node must slow down in these steps and
// not stop at once.
TEST_F(Character, MovesUntilATransitionToAStaticAnimationEnds) {
    anims.version = 0x40005;
    anims.clips[kReach].times = {0, 1000};
    anims.clips[kReach].pivotTrack = TrackFile{.times = {0, 1000}, .segments = {{.positions = {{}, {0, 0, 10}}}}};
    ModelSkeletal &hero = AddHero();
    hero.PlayAnimation(kReach);
    Frames(3);
    hero.PlayAnimation(kSwing, {{400, TransitType::Cross}});
    float before = hero.GetSpaceNode()->GetPosition().z;
    for (const float pace : {0.75f, 0.5f, 0.25f, 0.f, 0.f}) {
        Frames(1);
        EXPECT_NEAR(hero.GetSpaceNode()->GetPosition().z - before, pace, 0.01);
        before = hero.GetSpaceNode()->GetPosition().z;
    }
}

// Once the character sits in a socket, its parent decides where it is. The rest of a transition
// would otherwise push it away by up to 0.75 + 0.5 + 0.25 units. The change of clip comes either
// after the mounting or one frame before it.
TEST_F(Character, AnAttachedCharacterStaysInPlace) {
    anims.version = 0x40005;
    anims.clips[kReach].times = {0, 1000};
    anims.clips[kReach].pivotTrack = TrackFile{.times = {0, 1000}, .segments = {{.positions = {{}, {0, 0, 10}}}}};
    AddSocket(false);
    ModelSkeletal &horse = AddHero();
    for (const bool mountsFirst : {true, false}) {
        ModelSkeletal &hero = AddHero();
        hero.PlayAnimation(kReach);
        Frames(3);
        const auto sit = [&] { hero.PlayAnimation(kSwing, {{400, TransitType::Cross}}); };
        if (!mountsFirst) sit(), Frames(1);
        scene->RemoveObject(&hero);
        ASSERT_TRUE(horse.AttachToSocket(&hero, 0, ModelBinding::kNone, 0));
        hero.GetSpaceNode()->SetPosition({});
        if (mountsFirst) sit();
        // Six frames are longer than the four of the transition.
        Frames(6);
        EXPECT_THAT(hero.GetSpaceNode()->GetPosition(), IsNear({})) << mountsFirst;
        SafeReleaseWithChildren(hero);
    }
}

// Time must go on for a character that is hidden or too far away. When it appears again, its first
// picture must show the current pose and not the last one that was drawn.
TEST_F(Character, AnInvisibleCharacterContinuesItsAnimation) {
    // Draws without an update, so unlike Row it does not move time on. Only the first of the four
    // rows of letters is kept.
    const auto show = [&] { return rig.Show([&] { world.Render(0); }).Letters(8, 4).substr(0, 8); };
    ModelSkeletal &hero = AddHero();
    const auto begin = [&] {
        hero.PlayAnimation(kReach);
        Frames(1);
        EXPECT_EQ(show(), ".r..g...");
    };
    begin();
    hero.SetVisible(false);
    Frames(1);
    // The clip stops at 200 ms while the model is hidden, so the hand must appear in column 5.
    hero.StopAnimation();
    hero.SetVisible(true);
    EXPECT_EQ(show(), ".r...g..") << "stopped unseen";

    hero.SetLodConfig({}, 50);
    begin();
    ISpaceNode &eye = *camera->GetSpaceNode();
    // The distance is now 100 and more, beyond the limit of 50. The clip goes from 100 to 300 ms
    // during the two frames.
    eye.SetPosition({0, 0, -100});
    Frames(2);
    eye.SetPosition({});
    EXPECT_EQ(show(), ".r....g.") << "before the next update";
    begin();
    eye.SetPosition({0, 0, -100});
    Frames(2);
    eye.SetPosition({});
    // With a frame time of 0, Row updates the model without moving the clip, so the same pose is
    // expected through the usual path.
    SetFrameTime(0);
    EXPECT_EQ(Row(), ".r....g.");
}

// A script can save the time and the position in one frame, and restore them later in any order.
TEST_F(Character, TimeAndPositionRestoreItsState) {
    anims.version = 0x40005;
    // The track moves forward at two different speeds and also sideways, so a wrong time after the
    // restore shows up as a wrong step.
    const TrackFile way = {
        .accumulate = Accumulate::kZ, .times = {0, 300, 1000}, .segments = {{.positions = {{}, {1, 0, 6}, {0, 0, 9}}}}};
    anims.clips[kReach] = {"reach", way.times, {{"hand", {.positions = {{4, 0, 0}, {4, 3, 0}, {9, 0, 0}}}}}};
    anims.clips[kReach].pivotTrack = way;
    ModelSkeletal &hero = AddHero();
    SpaceNode &node = *SpaceNode::Of(hero.GetSpaceNode());
    // Records the hand in world space, which combines the position of the node and the pose of the
    // bone. An error in either one is visible.
    const auto play = [&] {
        std::vector<math3d::Vector3> positions;
        for (int frame = 0; frame < 11; ++frame) {
            Frames(1);
            math3d::Matrix hand;
            hero.GetBoneMatrix(1, hand, BoundsSpace::World);
            positions.push_back(hand.GetRow(3));
        }
        return positions;
    };
    // Five frames of 70 ms lead to 350 ms, and the eleven recorded ones to 1120 ms, past the end
    // of the loop at 1000 ms. With 17.5 ms, they stay within the first part of the clip, from 87.5
    // to 280 ms.
    for (const float frameTime : {0.07f, 0.0175f}) {
        for (const int framesSince : {10, 140}) {
            for (const bool inPause : {false, true}) {
                SCOPED_TRACE(testing::Message() << frameTime << ' ' << framesSince << ' ' << inPause);
                hero.PlayAnimation(kReach, {.flags = PlayFlag::kLoop});
                SetFrameTime(frameTime);
                Frames(5);
                const float time = hero.GetAnimPlayer().GetCurrentState().GetTime();
                const math3d::Vector3 position = node.GetPosition();
                const std::vector<math3d::Vector3> first = play();
                for (const bool timeFirst : {true, false}) {
                    Frames(framesSince);
                    // In a pause the frames last 0 seconds. The updates still run and must not
                    // change the restored position.
                    if (inPause) SetFrameTime(0), Frames(2);
                    if (timeFirst) hero.SetAnimTime(time);
                    node.SetPosition(position);
                    if (!timeFirst) hero.SetAnimTime(time);
                    if (inPause) Frames(2);
                    // Setting the time jumps within the clip. That jump must not be applied to the
                    // node as a movement, whichever of the two was set first.
                    EXPECT_EQ(node.GetPosition(), position);
                    SetFrameTime(frameTime);
                    for (size_t frame = 0; const math3d::Vector3 &hand : play())
                        EXPECT_THAT(hand, IsNear(first[frame++], 1e-4f));
                }
            }
        }
    }
}

// The copy is made before the renaming and must keep the old name, so names are not shared between
// copies. The track is still called "hand", yet the renamed bone must go on following it.
TEST_F(Character, ARenamedBoneKeepsItsAnimation) {
    ModelSkeletal &hero = AddHero(), &twin = *ModelSkeletal::Of(hero.CopyModel(true));
    hero.GetAnimPlayer().SetBoneName(1, "Paw");
    EXPECT_EQ(hero.GetAnimPlayer().FindBone("PAW"), 1);
    EXPECT_EQ(hero.GetAnimPlayer().FindBone("hand"), kNoBone);
    EXPECT_STREQ(twin.GetAnimPlayer().GetBoneName(1), "hand");
    twin.Release();
    hero.PlayAnimation(kReach);
    EXPECT_EQ(Row(), ".r..g...");
}

// The model itself still loads and draws. Only the clips are missing, so playing one returns false
// and the hand stays in column 3.
TEST_F(Character, ADamagedAnimationFileKeepsTheBindPose) {
    anims.version = 0x70000;
    EXPECT_FALSE(AddHero().PlayAnimation(kReach));
    EXPECT_THAT(TakeWarnings(), testing::HasSubstr("version too new!"));
    EXPECT_EQ(Row(), ".r.g....");
}

} // namespace
} // namespace kivo::tests
