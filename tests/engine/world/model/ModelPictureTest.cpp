// Draws models with the real renderer, and checks the pixels.

#include "engine/render/FrameCounters.h"
#include "engine/render/effect/IParamTable.h"
#include "engine/render/effect/IShaderMacro.h"
#include "engine/render/effect/ITechnique.h"
#include "engine/world/IWorldController.h"
#include "engine/world/model/MeshSegment.h"
#include "engine/world/model/SkyBox.h"
#include "engine/world/objects/ILight.h"
#include "tests/support/heap/HeapCalls.h"
#include "tests/support/world/ModelStage.h"

namespace kivo::world {
namespace {

using math3d::Vector3;
using render::InstanceRecord;
using render::TransparentMode;
using tests::MaterialFile;
using tests::ModelFile;
using tests::Rgb;
using tests::Shape;

// The tests describe small meshes, add them to a scene, draw it, and compare letters or single
// pixels. A column of the picture is 16 pixels or 2 units wide, and Cell gives the position of its
// middle: Cell(0) is at pixel 8, 8. Black shows as a dot, and a colour without a letter as a
// question mark.
class ModelPicture : public tests::ModelStage {
protected:
    static ModelFile Square(uint32_t color) { return ModelFile::Of(Shape::Square(), Paint(color)); }
    // Takes the file by value, so the caller's description stays as it is.
    static ModelFile Instancing(ModelFile file) {
        file.attributes["HwInstancingEnable"] = true;
        return file;
    }
    // Three squares: red, green, and blue from left to right. The middle one is at the origin.
    static ModelFile Flag() {
        // Tests use the order of the parts as sub-mesh indices: 0 is left, 1 is middle, 2 is
        // right. At Cell(1), the flag fills columns 0 to 2.
        return ModelFile::Of(Shape::Square().Moved({-2, 0, 0}), Paint(kRed), "left")
            .Add(Shape::Square(), Paint(kGreen), "middle")
            .Add(Shape::Square().Moved({2, 0, 0}), Paint(kBlue), "right");
    }
    static InstanceRecord At(const Vector3 &position) {
        InstanceRecord record;
        record.world.MakeTranslation(position.x, position.y, position.z);
        return record;
    }
    // Number of draw calls in the last frame.
    static int Draws() { return int(render::g_frameCounters.drawCalls); }
};

// The four corners have different colours, so a texture that is flipped or turned gives other
// letters. Each mesh version is tried with full and with half floats for the vertices.
TEST_F(ModelPicture, TexturesHaveTheRightOrientationInAllVersions) {
    rig.WritePicture("corners.png", "rrgg rrgg bbww bbww");
    for (const uint32_t version : {0x30019, 0x50000, 0x50001, 0x50002}) {
        for (const bool halfFloats : {false, true}) {
            ModelFile file =
                ModelFile::Of(Shape::Quad({}, {8, 0, 0}, {0, 4, 0}), {.values = {{"Tex0", "corners.png"}}});
            file.mesh.version = version;
            file.mesh.halfFloats = halfFloats;
            Model &model = Add(file);
            EXPECT_EQ(Show().Letters(2, 2), "rg bw") << std::hex << version << ' ' << halfFloats;
            SafeReleaseWithChildren(model);
        }
    }
    // After the last release, nothing may be left in the scene.
    EXPECT_EQ(Show().Letters(2, 2), ".. ..");
}

TEST_F(ModelPicture, HidesObjectsBehindItAndFollowsItsNode) {
    ISpaceNode &near = *Add(Square(kRed), Cell(0)).GetSpaceNode();
    // The same direction from the camera at the origin, but 10% farther away, so the red square
    // covers it.
    Add(Square(kGreen), Cell(0) * 1.1f);
    EXPECT_EQ(Row(), "r.......");
    near.SetPosition(Cell(3));
    EXPECT_EQ(Row(), "g..r....");
    scene->TranslateAll({2, 0, 0}); // also moves the camera
    // The camera has moved with the scene. Only when it is back at the origin does the shift of 2
    // units show, as one column.
    camera->GetSpaceNode()->SetWorldPosition({});
    EXPECT_EQ(Row(), ".g..r...");
}

// A negative scale reverses the order of the vertices on the screen. The renderer must allow for
// that: the mirrored flag stays visible with its colours in the opposite order, and the white
// square, which shows its back, stays hidden until culling is off.
TEST_F(ModelPicture, OnlyClockwiseFacesAreVisible) {
    Model &front = Add(Flag(), Cell(1));
    Model &back = Add(ModelFile::Of(Shape::Square().InsideOut(), Paint(kWhite)), Cell(5));
    EXPECT_EQ(Row(), "rgb.....");
    for (const Model *model : {&front, &back}) model->GetSpaceNode()->SetScale({-1, 1, 1});
    EXPECT_EQ(Row(), "bgr.....");
    back.GetSubMaterial(0)->SetCullBack(false);
    EXPECT_EQ(Row(), "bgr..w..");
}

// The blue square and the opaque green wall belong to one model, at 5 and 8 units, and the red
// square is at 4. Drawn from back to front, half blue over green gives 0x008080, roughly, and half
// red over that gives 0x804040.
TEST_F(ModelPicture, SortsTransparentParts) {
    Model &red = Add(Square(0x80FF0000), {0, 0, 4});
    Add(ModelFile(Square(0x800000FF)).Add(Shape::Square().Moved({0, 0, 3}), Paint(kGreen), "wall"), {0, 0, 5});
    EXPECT_EQ(Show().At(64, 32), Rgb(0x804040, 2));
    // Now the red square is between the wall and the blue one, so blue is mixed in last.
    red.GetSpaceNode()->SetPosition({0, 0, 6});
    EXPECT_EQ(Show().At(64, 32), Rgb(0x404080, 2));
    // A higher level is drawn later whatever the distance, so red comes last again although it is
    // farther away.
    red.SetRenderLevel(1);
    EXPECT_EQ(Show().At(64, 32), Rgb(0x804040, 2));
}

// Sub-meshes and materials are numbered through all meshes of the model. The flag has 0 to 2, the
// hat 3 and the cape 4. Removing the hat moves the cape down to 3, and the changed colour of the
// cape has to move with it.
TEST_F(ModelPicture, SubMeshesAndMeshesCanBeAddedAndRemoved) {
    Model &model = Add(Save("flag", Flag()), Cell(1));
    model.SetSubmeshVisible(1, false);
    EXPECT_EQ(Row(), "r.b.....");
    ASSERT_TRUE(
        model.AddMeshFile(Save("hat", ModelFile::Of(Shape::Square().Moved({6, 0, 0}), Paint(kWhite), "hat")).c_str()));
    ASSERT_TRUE(
        model.AddMeshFile(Save("cape", ModelFile::Of(Shape::Square().Moved({8, 0, 0}), Paint(kRed), "cape")).c_str()));
    model.SetSubmeshVisible(1, true);
    EXPECT_EQ(Row(), "rgb.wr..");

    // Gives the model its own materials before one of them is changed.
    model.GetMaterialGroup().EnableCopy();
    const float green[] = {0, 1, 0, 1};
    model.GetSubMaterial(4)->GetParamTable()->SetVector4("DiffuseMtl", green);
    ASSERT_TRUE(model.RemoveMesh("hat.gim"));
    EXPECT_EQ(Row(), "rgb..g..");
    EXPECT_EQ(model.GetMaterialGroup().GetMaterialCount(), 4);

    // Only the added mesh is in view. It is removed when the frame already contains the base mesh.
    model.GetSpaceNode()->SetPosition(Cell(-4));
    EXPECT_EQ(Row(), "g.......");
    // The mesh is removed and the garbage cleared after the frame was built, but before the
    // picture is complete. The frame must not use data that was freed.
    rig.Show([&] { world.Render(0), model.RemoveMesh("flag.gim"), world.ClearGarbage(); });
    EXPECT_EQ(Row(), "g.......");
}

// Two neighbouring parts with the same material file need a single draw, and blue needs the
// second.
TEST_F(ModelPicture, BatchesSubMeshesOfTheSameMaterial) {
    rig.folder.Write("red.mtl", Paint(kRed).Text());
    ModelFile flag = Flag(), hat = ModelFile::Of(Shape::Square().Moved({6, 0, 0}), {}, "hat");
    flag.materials.materials[0] = flag.materials.materials[1] = hat.materials.materials[0] = {.file = "red.mtl"};
    Model &model = Add(flag, Cell(1));
    EXPECT_EQ(Row(), "rrb.....");
    EXPECT_EQ(Draws(), 2);
    model.AddMeshFile(Save("hat", hat).c_str());
    // The remaining draws are the middle, the right part and the hat. The hat has the same
    // material as the middle but belongs to another mesh, so it is not joined with it.
    model.SetSubmeshVisible(0, false);
    EXPECT_EQ(Row(), ".rb.r...");
    EXPECT_EQ(Draws(), 3);
}

// The three models come from one file and can share its materials. A change to one must therefore
// not reach the others.
TEST_F(ModelPicture, ChangesAffectOnlyOneModel) {
    const std::string path = Save("white", Square(kWhite));
    Model &faded = Add(path, Cell(0)), &tinted = Add(path, Cell(1)), &plain = Add(path, Cell(2));
    Show();
    faded.SetBlendMode(kBlendedMode);
    faded.SetAlpha(128);
    tinted.GetMaterialGroup().GetController(1)->SetVector4("DiffuseMtl", std::array{0.f, 0.f, 1.f, 1.f});
    EXPECT_EQ(Row(), "?bw.....");
    // White at half strength over the black background.
    EXPECT_EQ(Show().At(8, 8), Rgb(0x808080, 2));

    // The controller does not notify the model of the new mode.
    tinted.GetMaterialGroup().GetController(1)->SetTransparentMode(TransparentMode::AlphaRZ);
    // The model has to ask its materials for the mode instead of remembering an old answer.
    EXPECT_TRUE(tinted.IsTransparent());
    EXPECT_FALSE(plain.IsTransparent());

    // A copy takes over the mode and the alpha of its source.
    scene->AddObject(faded.CopyModel(true))->SetPosition(Cell(3));
    EXPECT_EQ(Show().At(56, 8), Rgb(0x808080, 2));
}

// The bones are away from the origin, but in the bind pose that must not move a vertex. So both
// models first look like a plain flag. Afterwards the pose of each is changed by hand, to show
// that one is drawn from its bone palette and the other from its own vertices.
TEST_F(ModelPicture, SkeletalMeshesStartInTheirBindPose) {
    ModelFile file = Flag();
    file.mesh.bones = {tests::Bone::At("root", 255, {0, 5, 0}), {"unused", 0}, tests::Bone::At("arm", 0, {3, 0, 0})};
    file.mesh.subMeshes[2].shape = file.mesh.subMeshes[2].shape.OnBone(2);
    Model &onGpu = Add(file, Cell(1));
    // Affects the models added after it, so the first one keeps its skinning on the GPU.
    world.EnableGpuSkin(false);
    Model &onCpu = Add(file, Cell(5));
    EXPECT_EQ(Row(), "rgb.rgb.");

    // The palette holds only bones that vertices use. The "unused" one is left out, so the arm is
    // entry 1 here although it is bone 2 in the file.
    ASSERT_EQ(onGpu.GetSegment(0)->GetBonePalette().size(), 2u);
    // Moves the arm by 2 units, so only the blue part goes one column to the right.
    onGpu.GetSegment(0)->GetBonePalette()[1][4] = 2;
    math3d::Matrix shift;
    shift.MakeTranslation(2, 0, 0);
    onCpu.GetSegment(0)->TransformVertices(shift);
    // The renderer has to be told, or it would go on with the vertices it already has.
    onCpu.GetMeshRenderer().OnVerticesChanged();
    EXPECT_EQ(Row(), "rg.b.rgb");
}

// Then the loader thread compiles only the shaders that are needed, and the models need no copies of the materials.
TEST_F(ModelPicture, SkeletalMeshesUseSkinningShaders) {
    ModelFile file = Flag();
    file.mesh.bones = {tests::Bone::At("root", 255, {})};
    for (const bool byShader : {true, false}) {
        world.EnableGpuSkin(byShader);
        const MeshSegment &segment = *Add(file).GetSegment(0);
        render::IMaterialGroupData &own = *segment.GetMeshData().GetMaterialGroup();
        // The same address proves that no copy was made.
        EXPECT_EQ(segment.GetMaterials().materials.get(), &own);
        EXPECT_STREQ(own.GetMaterial(0)->GetTechnique()->GetMacroSet()->GetMacro(kSkinMacro),
                     byShader ? "TRUE" : "FALSE");
        EXPECT_EQ(segment.GetMeshData().GetGpuBones().size(), byShader ? 1u : 0u);
    }
}

// The limit of 60 uniforms is enough for 30 bones and not for 31, as each bone takes two. The mesh
// lists 31 bones from the start, but only those with vertices count. The first model uses bones 0
// to 29 and stays on the GPU; the second also uses bone 30.
TEST_F(ModelPicture, ModelsWithTooManyBonesUseTheProcessor) {
    ModelFile file = Square(kRed);
    file.materials.materials[0].material.macros = {{"MAX_BONE_UNIFORM_COUNT", "MAX_BONE_UNIFORM_COUNT_60"}};
    file.mesh.bones.resize(31);
    for (uint8_t bone = 1; bone < 30; ++bone) file.mesh.subMeshes[0].shape.Add(Shape::Square().OnBone(bone));
    EXPECT_TRUE(Add(file, Cell(0)).GetSegment(0)->SharesVertices());
    file.mesh.subMeshes[0].shape.Add(Shape::Square().OnBone(30));
    EXPECT_FALSE(Add(file, Cell(1)).GetSegment(0)->SharesVertices());
    EXPECT_TRUE(rig.log.Has("GPU skinning failed model1.gim bone count: 31"));
    // Falling back to the processor must not change the picture.
    EXPECT_EQ(Row(), "rr......");
}

// Vertices without texture coordinates have another layout, which the material must still be able
// to draw.
TEST_F(ModelPicture, DrawsMeshesWithoutTexCoords) {
    ModelFile file = Square(kGreen);
    file.mesh.subMeshes[0].uvChannels = 0;
    Add(file, Cell(0));
    EXPECT_EQ(Row(), "g.......");
}

// The channel is a set of bits. The red light has bit 1 and the green one bit 2. A model with the
// default channel gets both and looks yellow, channel 1 gives red, and channel 6, which is 4 + 2,
// gives green.
TEST_F(ModelPicture, ChannelsAndDistanceSelectLights) {
    // Black ambient light, so that the colours come from the two lights alone.
    scene->SetAmbientColor(0xFF000000);
    for (const auto &[color, channel] : {std::pair(kRed, 1), {kGreen, 2}}) {
        ILight &light = *scene->CreateLight(color == kRed ? render::LightType::Directional : render::LightType::Point);
        light.GetRenderLight().SetRange(1000);
        // The strength is far above 1, so the lit colour is at its maximum and gives a clear
        // letter.
        light.GetRenderLight().SetDiffuse({color == kRed ? 9.f : 0, color == kGreen ? 9.f : 0, 0, 1});
        light.GetRenderLight().SetLightChannel(channel);
    }
    const std::string path = Save("white", Square(kWhite));
    Add(path, Cell(0));
    Add(path, Cell(1)).SetLightChannel(1);
    Add(path, Cell(2)).SetLightChannel(6);
    Model &nearest = Add(path, Cell(3));
    // Channel 2 alone would leave only green. The nearest light mode still gives yellow here.
    nearest.SetLightChannel(2);
    nearest.UseNearestLight(true); // all other light modes come first
    EXPECT_EQ(Row(), "yrgy....");
}

// Red light comes from the camera's side, and green light from the other side.
TEST_F(ModelPicture, BothSidesOfASurfaceAreLitFromWhereTheyFace) {
    g_worldSettings.hardwareInstancing = true;
    rig.renderer.InitPostProcess();
    scene->SetAmbientColor(0xFF000000);
    scene->CreateLight(render::LightType::Directional)->SetDiffuse({1, 0, 0, 1});
    ILight &behind = *scene->CreateLight(render::LightType::Point);
    behind.SetRange(1e5f);
    behind.SetDiffuse({0, 1, 0, 1});
    behind.GetSpaceNode()->SetPosition({0, 0, 1000});

    constexpr float kCosine = 0.8f;
    const Shape front = Shape::Square(), back = front.InsideOut();
    // A visible back whose normals point away from the viewer, like those of the front. The light
    // must follow the side that is seen and not the stored normal.
    const Shape leaf = back.With([&](auto &vertex) { vertex.normal = front.vertices[0].normal; });
    // The cases combine three things that can each turn a normal around: the side that is seen, a
    // mirroring scale, and skinning.
    const struct {
        const char *what;
        Shape shape;
        float width = 1;
        std::vector<tests::Bone> bones = {};
    } sheets[] = {{"front", front},
                  {"back", back},
                  {"mirrored front", front, -1},
                  {"mirrored back", back, -1},
                  {"back of a leaf with the normals of its tree", leaf},
                  {"back with bones", back, 1, {{"root"}}},
                  {"mirrored back with bones", back, -1, {{"root"}}}};
    int column = 0;
    for (const auto &[what, shape, width, bones] : sheets) {
        ModelFile file = Instancing(ModelFile::Of(shape, {.states = {{"CullBack", false}}}));
        file.mesh.bones = bones;
        const std::string path = Save("sheet" + std::to_string(column), file);
        for (const int row : {0, 1}) { // without bones, both are one draw
            ISpaceNode &node = *Add(path, Cell(column, row)).GetSpaceNode();
            node.SetScale({width, 1, 1});
            // Tilts the sheet so that the angle to the red light has a cosine of 0.8. The expected
            // red is then 255 * 0.8 = 204. A green part would mean light from the wrong side.
            node.RotateX(-std::acos(kCosine));
        }
        ++column;
    }
    // Both ways of lighting must give the same pixels.
    for (const bool isDeferred : {false, true}) {
        rig.renderer.EnableDeferredLighting(isDeferred);
        const tests::Picture picture = Show();
        // Samples are numbered column by column: i / 2 is the sheet and i % 2 the row.
        for (uint32_t i = 0; i < 2 * std::size(sheets); ++i)
            EXPECT_EQ(picture.At(8 + 16 * (i / 2), 8 + 16 * (i % 2)), Rgb(uint32_t(255 * kCosine) << 16, 2))
                << sheets[i / 2].what << ' ' << i % 2 << ' ' << isDeferred;
    }
    rig.renderer.EnableDeferredLighting(false);
}

// Grass and leaves often have the normals of the ground. The camera is at half the height of the cards.
TEST_F(ModelPicture, CardsWithNormalsThatPointUpHaveNoEdgeOfLight) {
    scene->SetAmbientColor(0xFF000000);
    scene->CreateLight(render::LightType::Directional)->SetDirection({0, -1, 0});
    const Shape front = Shape::Quad({}, {1, 0, 0}, {0, 4, 0});
    // The middle of column 0. The next card, which shows its back, is one column to the right.
    float x = -7;
    for (const Shape &side : {front, front.InsideOut()}) {
        const Shape card = side.With([](auto &vertex) { vertex.normal = {0, 1, 0}; });
        Add(ModelFile::Of(card, {.states = {{"CullBack", false}}}), {x, 0, 4});
        x += 2;
    }
    EXPECT_EQ(Show().Letters(8, 4), "ww...... ww...... ww...... ww......");
}

// The left leaf shows its front, and the right one its back. Their normals point away from the middle of a crown, which
// is in front of them. The sun is behind them. Below is a sheet with the same material, which shows its back.
TEST_F(ModelPicture, LeavesWithTheNormalsOfTheirCrownAreLitLikeTheCrown) {
    scene->SetAmbientColor(kRed);
    ILight &sun = *scene->CreateLight(render::LightType::Directional);
    sun.SetDirection({0, 0, -1});
    sun.SetDiffuse({8, 8, 8, 1});
    const Shape front = Shape::Quad({}, {2, 0, 0}, {0, 2, 0}, 8);
    const auto grow = [](const Shape &leaf) {
        // The normals point away from a place half a unit in front of the leaf, so they spread to
        // the sides and backwards.
        return leaf.With([](auto &vertex) { vertex.normal = (vertex.position + Vector3{0, 0, 0.5f}).Normalized(); });
    };
    const Shape crown = grow(front).Moved({-2, 0, 0}).Add(grow(front.InsideOut()).Moved({2, 0, 0}));
    ModelFile plant = ModelFile::Of(crown, {.states = {{"CullBack", false}}});
    // The index 0 gives the sheet the material of the leaves, so the difference cannot come from
    // the material.
    plant.mesh.subMeshes.push_back({"sheet", Shape::Square().InsideOut().Moved({-1, -3, 0}), 0});
    Add(plant);
    EXPECT_EQ(Show().Letters(8, 4), "........ ..wwww.. ..wwww.. ...r....");
}

// A light map replaces the ambient light. Parts without one stay blue, parts with the left half of
// the picture are red, and those with the right half are green.
TEST_F(ModelPicture, LightMaps) {
    scene->SetAmbientColor(kBlue);
    rig.WritePicture("map.png", "rrrrgggg rrrrgggg");
    ModelFile file = ModelFile(Square(kWhite)).Add(Shape::Square().Moved({2, 0, 0}), Paint(kWhite), "second");
    // The second channel is added to both parts, so each of them can carry a light map.
    for (tests::SubMesh &subMesh : file.mesh.subMeshes) subMesh.uvChannels = 2;
    const std::string path = Save("wall", file);
    Model &whole = Add(path, Cell(0)), &half = Add(path, Cell(2));
    Add(path, Cell(4));
    EXPECT_TRUE(whole.SetLightMapFile("map.png", {.rect = {0, 0, 0.5f, 1}}));
    // Only the second part gets the map, and the scale halves its green. That is the question mark
    // in column 3, checked below as 0x008000.
    EXPECT_TRUE(half.SetSubmeshLightMapFile("map.png", {.rect = {0.5f, 0, 1, 1}, .scale = {1, 0.5f, 1}}, 1));
    EXPECT_FALSE(half.SetRNMLightMapFiles({"map.png", "map.png", "map.png"}, {}));
    EXPECT_EQ(Row(), "rrb?bb..");
    EXPECT_EQ(Show().At(56, 8), Rgb(0x008000, 2));
    // Clearing affects one model. The map of the other one stays.
    whole.ClearLightMap();
    EXPECT_EQ(Row(), "bbb?bb..");
}

// Instances take the place of the model: nothing is drawn in column 7 while there are records.
// Their positions are in world space, and each has its own part of the light map.
TEST_F(ModelPicture, InstancesLookTheSameOneByOneAndTogether) {
    rig.WritePicture("map.png", "rrrrgggg rrrrgggg");
    const render::TexturePtr map = rig.renderer.CreateTexture("map.png");
    ModelFile file = Square(kWhite);
    file.mesh.subMeshes[0].uvChannels = 2;
    Model &model = Add(file, Cell(7));
    model.SetLightMap(map.get(), {.rect = {0.5f, 0, 1, 1}});

    // So many records in one place also test that a single batch can hold them.
    std::vector<InstanceRecord> records(2000, At(Cell(0)));
    records.push_back(At(Cell(2)));
    // Behind the camera. It is not drawn, so 2002 records give 2001 draws.
    records.push_back(At({0, 0, -9}));
    for (InstanceRecord &record : records) record.lightMap = map.get(), record.lightMapRect = {0, 0, 0.5f, 1};
    records[2000].lightMapRect = {0.5f, 0, 1, 1};
    model.SetInstances(records);
    EXPECT_EQ(Row(), "r.g.....");
    EXPECT_EQ(Draws(), 2001);
    // With this type the records go to the GPU together. The picture must stay the same and the
    // number of draws falls to one.
    model.SetInstanceType(InstanceType::LightMapped);
    EXPECT_EQ(Row(), "r.g.....");
    EXPECT_EQ(Draws(), 1);

    // Without records the model is drawn at its own node again, with its own light map.
    model.SetInstances({});
    EXPECT_EQ(Row(), ".......g");
    EXPECT_FALSE(model.SetCloneNode(0, nullptr));
    EXPECT_THAT(TakeWarnings(), testing::HasSubstr("Invalid clone, can not add clone node"));
}

// Seven equal models are one draw if merging is on, and seven if it is off. Then five of them are
// changed, each in another way, to see which can stay in the batch.
TEST_F(ModelPicture, BatchesEqualModels) {
    g_worldSettings.hardwareInstancing = true;
    const std::string path = Save("pair", Instancing(ModelFile::Of(Shape::Square(), Paint(kRed))));
    for (const bool merge : {true, false}) {
        g_worldSettings.mergeStaticModel = merge;
        std::vector<Model *> models;
        for (int column = 0; column < 7; ++column) models.push_back(&Add(path, Cell(column)));
        EXPECT_EQ(Row(), "rrrrrrr.");
        EXPECT_EQ(Draws(), merge ? 1 : 7);

        models[0]->GetSpaceNode()->SetPosition(Cell(7));
        models[1]->GetSpaceNode()->SetScale({-1, 1, 1});
        models[2]->SetSubmeshVisible(0, false);
        models[3]->GetMaterialGroup().GetController(1)->SetVector4("DiffuseMtl", std::array{0.f, 1.f, 0.f, 1.f});
        models[4]->DisableInstancing();
        EXPECT_EQ(Row(), ".r.grrrr");
        // With merging, the draws are the moved model together with the two unchanged ones, the
        // mirrored one, the green one, and the one without instancing. The hidden model has none.
        // Without merging, each of the six visible models is a draw.
        EXPECT_EQ(Draws(), merge ? 4 : 6);
        for (Model *model : models) SafeReleaseWithChildren(*model);
    }
}

// After a few frames, the view no longer checks models at rest. So all changes must be reported.
TEST_F(ModelPicture, ChangesOfStaticModelsAreVisibleImmediately) {
    const auto isolate = [](Model &model) { model.GetMaterialGroup().EnableCopy(); };
    const std::string green = Save("green", Instancing(Square(kGreen)));
    const struct {
        const char *what, *row;
        std::function<void(Model &)> change;
    } changes[] = {
        {"moved", "r.rr...r", [](Model &model) { model.GetSpaceNode()->SetPosition(Cell(7)); }},
        {"mirrored", "rrrr....",
         [](Model &model) {
             model.GetSpaceNode()->SetScale({-1, 1, 1});
         }},
        {"hidden", "r.rr....", [](Model &model) { model.SetVisible(false); }},
        {"without its part", "r.rr....", [](Model &model) { model.SetSubmeshVisible(0, false); }},
        {"collected", "r.rr....", [](Model &model) { model.SetFlag(IModel::kCollected); }},
        {"with materials of its own", "rrrr....", isolate},
        {"painted", "rgrr....",
         [](Model &model) {
             model.GetMaterialGroup().GetController(1)->SetVector4("DiffuseMtl", std::array{0.f, 1.f, 0.f, 1.f});
         }},
        {"faded", "r?rr....",
         [](Model &model) {
             model.SetBlendMode(kBlendedMode);
             model.SetAlpha(128);
         }},
        {"dressed", "rrgr....",
         [&](Model &model) {
             model.AddMeshFile(
                 Save("hat", ModelFile::Of(Shape::Square().Moved({2, 0, -0.1f}), Paint(kGreen), "hat")).c_str());
         }},
        {"replaced", "rgrr....",
         [&](Model &model) {
             // The new model takes the same place at once, so anything kept for the old one would
             // show up as red.
             SafeReleaseWithChildren(model);
             Add(green, Cell(1));
         }},
    };
    // Models drawn one by one and models in a batch keep different data between frames, so both
    // ways are tested with the same changes.
    for (const bool isBatched : {false, true}) {
        g_worldSettings.hardwareInstancing = isBatched;
        const std::string path = Save(isBatched ? "batched" : "single", Instancing(Square(kRed)));
        for (const auto &[what, row, change] : changes) {
            std::vector<Model *> models;
            for (int column = 0; column < 4; ++column) models.push_back(&Add(path, Cell(column)));
            for (int frame = 0; frame < 4; ++frame) EXPECT_EQ(Row(), "rrrr....");
            EXPECT_EQ(Draws(), isBatched ? 1 : 4);
            change(*models[1]);
            for (int frame = 0; frame < 4; ++frame) EXPECT_EQ(Row(), row) << what << ' ' << isBatched << frame;
            // A new scene removes the models of this case. The camera belonged to the old scene,
            // so it has to be fetched again.
            scene->Release();
            scene = NewScene();
            camera = scene->GetActiveCamera();
            world.SetActiveScene(scene);
        }
    }
}

// The macros select other shaders for models in this scene. A model outside of it must keep its
// material, and models that were added before or after the macros must look the same.
TEST_F(ModelPicture, SceneMacrosAffectOnlyTheirModels) {
    const std::string path = Save("red", Square(kRed));
    Model &early = Add(path, Cell(0)), &changed = Add(path, Cell(1));
    render::IMaterialController &paint = *changed.GetMaterialGroup().GetController(1);
    // A value of its own gives this model a material of its own, which the macros have to reach as
    // well.
    paint.SetFloat("AlphaMtl", 0.5f);
    const common::Held<IModel> outside(world.CreateModel(path.c_str()));
    render::IMaterial *original = outside->GetSubMaterial(0);

    scene->SetMacros(std::vector<SceneMacro>{{"KIVO_DEBUG_MODE", "KIVO_DEBUG_MODE_LIT"}, {"UNKNOWN", "1"}});
    Model &late = Add(path, Cell(2));
    EXPECT_EQ(Row(), "www.....");
    // Models without changes share one variant of the material, and do not get a copy each.
    EXPECT_EQ(early.GetSubMaterial(0), late.GetSubMaterial(0));
    EXPECT_NE(early.GetSubMaterial(0), original);
    EXPECT_NE(early.GetSubMaterial(0), changed.GetSubMaterial(0));
    // Without its own value, the model goes back to the shared variant.
    paint.Reset();
    EXPECT_EQ(early.GetSubMaterial(0), changed.GetSubMaterial(0));
    EXPECT_EQ(Row(), "www.....");
    paint.SetFloat("AlphaMtl", 0.5f);

    // Setting macros adds to the existing ones or replaces those with the same name. The unknown
    // macro is still there, which makes two.
    scene->SetMacros(std::vector<SceneMacro>{{"KIVO_DEBUG_MODE", "KIVO_DEBUG_MODE_NONE"}});
    EXPECT_EQ(Row(), "rrr.....");
    EXPECT_EQ(scene->GetMacros().size(), 2u);
    // With the debug mode off, the scene uses the original material again and not another copy of
    // it.
    EXPECT_EQ(early.GetSubMaterial(0), original);
}

// Pixel 7 is just left of the border between red and blue in the middle of the square. A smooth
// filter mixes the colours there, and the other filter leaves pure red. The first model was added
// before the change and must stay smooth.
TEST_F(ModelPicture, TheSamplerFilterAffectsLaterModels) {
    rig.WritePicture("two.png", "rb");
    const std::string path = Save("two", ModelFile::Of(Shape::Square(), {.values = {{"Tex0", "two.png"}}}));
    Add(path, Cell(0));
    world.GetWorldController().SetSamplerFilter(0, 0);
    Add(path, Cell(1));
    // Sets the filter back for whatever is loaded later.
    world.GetWorldController().SetSamplerFilter(1, 0);
    const tests::Picture picture = Show();
    EXPECT_NE(picture.At(7, 8), Rgb(kRed, 50));
    EXPECT_EQ(picture.At(16 + 7, 8), Rgb(kRed));
}

// The square is nearer than the start of the linear fog, so it stays red. The height fog covers it
// completely.
TEST_F(ModelPicture, FogHidesByDistanceOrHeight) {
    Add(Square(kRed), Cell(0));
    const FogParams linear = {.type = 2, .mode = FogDesc::kLinear, .color = kWhite, .start = 100, .end = 200};
    scene->SetFogParams(linear);
    EXPECT_EQ(Row(), "r.......");
    // For height fog, the density replaces the start distance.
    scene->SetFogParams({.type = 2, .mode = FogDesc::kHeight, .color = kWhite, .density = 10, .custom1 = 100});
    EXPECT_EQ(Row(), "w.......");
    // Going back proves that nothing of the height fog remains in the parameters.
    scene->SetFogParams(linear);
    EXPECT_EQ(Row(), "r.......");
}

TEST_F(ModelPicture, TheSkySurroundsTheCameraBehindEverything) {
    rig.WritePicture("sky.png", "rrrrrrrrgggggggg rrrrrrrrgggggggg");
    const MaterialFile material = {
        .technique = "common\\shader\\sky.fx::TShader", .values = {{"Tex0", "sky.png"}}, .mode = 1};
    // The sky is so small that the near plane would clip it, and that it would cover everything.
    const std::string path = Save("sky", ModelFile::Of(Shape::Ball(0.5f).InsideOut(), material));
    ASSERT_TRUE(scene->SetSkyBox(path.c_str()));
    // An empty name is refused and the current sky stays.
    EXPECT_FALSE(scene->SetSkyBox(""));
    EXPECT_STREQ(scene->GetSkyBoxFile(), "sky.gim");
    // Far from the origin the sky must still surround the camera, so it follows the position. The
    // blue square is in front of it in spite of the larger distance.
    camera->GetSpaceNode()->SetPosition({500, 0, 0});
    Add(Square(kBlue), Cell(2) + Vector3{500, 0, 0});
    EXPECT_EQ(Row(), "rrbrrrrr");

    SkyBox &sky = *scene->GetSkyBox();
    // A quarter turn brings the border between the two colours of the picture into view.
    sky.rotationY = std::numbers::pi_v<float> / 2;
    // The fields have no effect until they are applied.
    sky.ApplyParams();
    EXPECT_EQ(Row(), "ggbgrrrr");
    scene->SetFogParams({.type = 2, .mode = 4, .color = kWhite, .start = 100, .end = 200});
    sky.fogDensity = 1;
    sky.ApplyParams();
    const tests::Picture picture = Show();
    // Just below the middle of the picture, at the horizon, the fog is complete. At the upper edge
    // the sky is almost clear.
    EXPECT_EQ(picture.At(80, 33), Rgb(kWhite));
    EXPECT_EQ(picture.At(80, 0), Rgb(kRed, 6));

    // Unlike an empty name, a file that cannot be loaded removes the old sky, so there is no
    // material left to return.
    EXPECT_FALSE(scene->SetSkyBox("sky.unknown"));
    EXPECT_THAT(TakeWarnings(), testing::HasSubstr("Failed to load SkyBox's mesh file sky.unknown!"));
    EXPECT_FALSE(scene->GetSkyMaterial(0));
}

// The scene covers a batch, a transparent model with the nearest light, and a model that moves in
// each frame. The first two frames may allocate, because buffers are still growing to their size.
// From the third on, the number of heap calls must not change.
TEST_F(ModelPicture, ASteadyFrameAllocatesNothing) {
    g_worldSettings.hardwareInstancing = true;
    const std::string batched = Save("batched", Instancing(Square(kRed)));
    Add(batched), Add(batched);
    Add(Square(0x80FF0000)).UseNearestLight(true);
    scene->CreateLight(render::LightType::Point);
    Model &moved = Add(Flag());
    for (int frame = 0; frame < 4; ++frame) {
        rig.Show([&] {
            // Counted inside the callback, so that allocations made by Show itself are left out.
            const size_t before = tests::heapCalls;
            moved.GetSpaceNode()->Slide({0.1f, 0, 0});
            world.Render(0);
            EXPECT_TRUE(frame < 2 || tests::heapCalls == before) << tests::heapCalls - before;
        });
    }
}

} // namespace
} // namespace kivo::world
