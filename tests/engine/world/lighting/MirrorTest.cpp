#include "engine/world/mirror/Mirror.h"
#include "engine/render/effect/IParamValue.h"
#include "engine/world/objects/ILight.h"
#include "tests/support/world/Probe.h"
#include "tests/support/world/SceneStage.h"

namespace kivo::world {
namespace {

using namespace tests;
using math3d::Vector3;

constexpr const char *kPond = "00000001-00000002-00000003-0000000A";

// Draws a model as another type of object, like a chunk of terrain.
struct Scenery : Probe {
    explicit Scenery(IModel &model) : model(model) { model.SetVisible(false); }
    void UpdateLights(render::ILightUsage *usage) override { model.UpdateLights(usage); }
    void Render(render::ISceneContext &context, RenderPass pass) override { model.Render(context, pass); }
    IModel &model;
};

// The pond is 1 below the camera, and fills the sixth of eight rows of letters. The background is blue.
class MirrorTest : public SceneStage {
protected:
    MirrorTest() {
        Save("pond", ModelFile::Of(Shape::Quad({0, 0, 4.5f}, {10, 0, 0}, {0, 0, 2}),
                                   {.technique = "common\\shader\\mirror.fx::TShader", .mode = 1}));
        file.AddModel("pond.gim", {0, -1, 0}, {{"Name", "pond"}}).children.push_back({"Mirrors", {{"UUID", kPond}}});
        // A scale of (4, 1, 3).
        file.Add("Scene/Global/Mirrors/Mirror",
                 {{"Name", "mirror_70"},
                  {"UUID", kPond},
                  {"Quality", 2},
                  {"Transform", std::vector<float>{4, 0, 0, 0, 0, 1, 0, 0, 0, 0, 3, 0, 0, -1, 4, 1}}});
    }
    void Open() {
        layer = Load(file);
        scene->GetEnvironment().backgroundColor = kBlue;
        scene->SetAmbientColor(kWhite);
    }
    // Position of a square whose reflection is in this column of the pond.
    static Vector3 Above(int column) { return {2 * Cell(column).x, 0.9f, 8}; }
    void AddScenery(const char *path, int column, uint32_t flags) {
        Place(*scene, new Scenery(Add(path, Above(column))), Above(column)).GetSpaceNode()->SetFlag(flags);
    }
    std::string Reflection() { return Show().Letters(8, 8).substr(5 * 9, 8); }

    SceneFile file = WithEnvironment();
    int32_t layer = -1;
};

TEST_F(MirrorTest, ShowsFlaggedObjectsButNoModels) {
    Open();
    AddScenery("red.gim", 2, NodeFlag::kReflected);
    AddScenery("green.gim", 3, 0);
    Add("green.gim", Above(4)).GetSpaceNode()->SetFlag(NodeFlag::kReflected);
    EXPECT_EQ(Reflection(), "bbrbbbbb");
    scene->FindMirror(kPond)->SetQuality(1);
    EXPECT_EQ(Reflection(), "bbrbbbbb");

    scene->EnableMirrorReflect(0);
    EXPECT_EQ(Reflection(), "wwwwwwww");
    scene->EnableMirrorReflect(1);
    EXPECT_EQ(Reflection(), "bbbbbbbb");
    Save("sky", ModelFile::Of(Shape::Ball(1).InsideOut(), {.technique = "common\\shader\\sky.fx::TShader", .mode = 1}));
    scene->SetSkyBox("sky.gim");
    EXPECT_EQ(Reflection(), "wwwwwwww");
    scene->EnableMirrorReflect(2);
    EXPECT_EQ(Reflection(), "wwrwwwww");
}

// Red light comes from the camera's side, and green light from the other side.
TEST_F(MirrorTest, ShowsBothSidesOfASurfaceInTheirOwnLight) {
    Open();
    scene->SetAmbientColor(0xFF000000);
    scene->CreateLight(render::LightType::Directional)->SetDiffuse({1, 0, 0, 1});
    ILight &behind = *scene->CreateLight(render::LightType::Point);
    behind.SetRange(1e5f);
    behind.SetDiffuse({0, 9, 0, 1});
    behind.GetSpaceNode()->SetPosition({0, 0, 1000});
    const MaterialFile paper = {.states = {{"CullBack", false}}};
    Save("front", ModelFile::Of(Shape::Square(), paper));
    Save("back", ModelFile::Of(Shape::Square().InsideOut(), paper));
    AddScenery("front.gim", 2, NodeFlag::kReflected);
    AddScenery("back.gim", 3, NodeFlag::kReflected);
    EXPECT_EQ(Reflection(), "bbrrbbbb");
}

TEST_F(MirrorTest, IsCulledByDistanceAndFromBehind) {
    Open();
    AddScenery("red.gim", 2, NodeFlag::kReflected);
    scene->SetMirrorCullRadius(10);
    scene->SetMirrorCullCenter({15, 99, 4});
    EXPECT_EQ(Reflection(), "bbrbbbbb");
    scene->SetMirrorCullCenter({16, 0, 4});
    EXPECT_EQ(Reflection(), "bbbbbbbb");
    scene->SetMirrorCullRadius(0);
    ISpaceNode &node = *scene->FindMirror(kPond)->GetSpaceNode();
    for (const Vector3 position : {Vector3{0, -1, -6}, {0, 0, 4}}) {
        node.SetPosition(position);
        EXPECT_EQ(Reflection(), "bbbbbbbb");
    }
}

TEST_F(MirrorTest, ModelsAndMirrorsMayBeDeletedInAnyOrder) {
    file.AddModel("pond.gim", {0, 50, 0}, {{"Name", "plain"}});
    Open();
    Model &pond = *Find("pond");
    EXPECT_NE(Find("plain"), nullptr) << "it has become an instance of the pond";
    IMirror &mirror = *scene->FindMirror(kPond);
    EXPECT_EQ(scene->FindMirror("00000001-00000002-00000003"), nullptr);
    EXPECT_FALSE(mirror.AddMaterialGroup(&pond.GetMaterialGroup()) || mirror.AddMaterialGroup(nullptr));
    scene->RemoveObject(&pond);
    EXPECT_FALSE(mirror.RemoveMaterialGroup(&pond.GetMaterialGroup()));
    scene->AddObject(&pond);
    EXPECT_EQ(Reflection(), "bbbbbbbb");
    rig.Show([&] {
        world.Render(0);
        SafeReleaseWithChildren(mirror);
    });
    EXPECT_EQ(Reflection(), "wwwwwwww");
}

TEST_F(MirrorTest, WarnsAboutTwoMirrorsInAFrame) {
    Open();
    scene->AddObject(world.CreateMirror())->SetPosition({0, -2, 4});
    Show();
    world.Update(0);
    world.Update(0);
    EXPECT_EQ(TakeWarnings(), "[WARNING] more than 1 mirror : 2\n[WARNING] mirror name: mirror_70\n"
                              "[WARNING] mirror name: mirror_71\n");
}

TEST_F(MirrorTest, AReflectionShowsOnlyItsBackground) {
    Write("red.tga", std::string("\0\0\2\0\0\0\0\0\0\0\0\0\1\0\1\0\x18\x20\0\0\xFF", 21));
    file.At("Scene/Global/Mirrors/Mirror").attributes.insert({{"asReflection", true}, {"BackGround", "red.tga"}});
    Open();
    EXPECT_EQ(Reflection(), "rrrrrrrr");
    scene->FindMirror(kPond)->GetSpaceNode()->SetPosition({7, 8, 9});
    const render::IMaterialController &values = *Find("pond")->GetMaterialGroup().GetController(3);
    Vector3 position, size;
    values.FindParam("MirrorPosition")->GetVector3(&position.x);
    values.FindParam("MirrorSize")->GetVector3(&size.x);
    EXPECT_EQ(position, (Vector3{7, 8, 9}));
    EXPECT_EQ(size, (Vector3{4, 1, 3}));
}

} // namespace
} // namespace kivo::world
