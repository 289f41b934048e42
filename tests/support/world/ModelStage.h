#pragma once

#include "engine/world/World.h"
#include "engine/world/WorldState.h"
#include "engine/world/mesh/MeshData.h"
#include "engine/world/model/Model.h"
#include "engine/world/objects/ICamera.h"
#include "engine/world/scene/Scene.h"
#include "engine/world/space/SpaceNode.h"
#include "tests/engine/render/RendererRig.h"
#include "tests/support/ModelFile.h"

namespace kivo::tests {

// Draws real models, loaded from a temporary folder, in a black scene with the real renderer. The only light is white
// and ambient, so surfaces show their own color. The camera is at the origin and looks along z. At a depth of 4, the
// window shows an area of 16 x 8 units, and a Shape::Square() fills one of the 8 x 4 letters of Picture::Letters. A
// test fails if a mesh is still alive at the end, or if there are errors or warnings in the log that it has not taken.
//
// Link kivo_assets, kivo_game, kivo_headless, kivo_render and kivo_world.
class ModelStage : public testing::Test {
protected:
    static constexpr uint32_t kRed = 0xFFFF0000, kGreen = 0xFF00FF00, kBlue = 0xFF0000FF, kWhite = 0xFFFFFFFF;

    ModelStage() {
        EXPECT_TRUE(world.Init(30));
        scene = NewScene();
        camera = scene->GetActiveCamera();
        world.SetActiveScene(scene);
    }
    ~ModelStage() override {
        if (scene) scene->Release();
        world.Shutdown();
        world::g_worldSettings = {};
        EXPECT_EQ(world::MeshData::GetLiveCount(), 0);
        EXPECT_EQ(rig.GetWarnings(), "");
    }

    world::Scene *NewScene() {
        world::Scene *made = world::Scene::Of(world.CreateScene({}));
        made->GetEnvironment().backgroundColor = 0xFF000000;
        made->SetAmbientColor(kWhite);
        world::ICamera *eye = made->CreateCamera(true);
        eye->SetPerspect(90, eye->GetAspect(), 0, 0);
        return made;
    }

    // A material with one color. It is blended if the color is not opaque.
    static MaterialFile Paint(math3d::Color32 color) {
        const std::vector<float> channels = {color.Red() / 255.f, color.Green() / 255.f, color.Blue() / 255.f,
                                             color.Alpha() / 255.f};
        return {.values = {{"DiffuseMtl", channels}}, .mode = color.Alpha() == 255 ? 1 : 2};
    }
    // Saves a model and returns the path of its .gim file.
    std::string Save(const std::string &stem, const ModelFile &file) const {
        file.Save(rig.folder.Path() / stem);
        return stem + ".gim";
    }
    // Waits until the mesh is loaded, or has failed to load.
    static world::MeshDataPtr LoadMesh(const std::string &path) {
        return world::MeshDataPtr(
            world::MeshData::Of(common::g_interfaces.asyncLoader->LoadImmediate(path.c_str(), ResType::Mesh)));
    }
    world::Model &Add(const std::string &path, const math3d::Vector3 &position = {0, 0, 4}) {
        world::Model *model = world::Model::Of(world.CreateModel(path.c_str()));
        if (!model) throw std::runtime_error("No model: " + rig.GetWarnings());
        scene->AddObject(model)->SetPosition(position);
        return *model;
    }
    world::Model &Add(const ModelFile &file, const math3d::Vector3 &position = {0, 0, 4}) {
        return Add(Save("model" + std::to_string(saved_++), file), position);
    }
    // Position of the center of a letter.
    static math3d::Vector3 Cell(int column, int row = 0) { return {float(2 * column - 7), float(3 - 2 * row), 4}; }

    Picture Show() {
        world.Update(0);
        return rig.Show([&] { world.Render(0); });
    }
    // Draws a frame, and returns the top row of letters.
    std::string Row() { return Show().Letters(8, 4).substr(0, 8); }
    // Returns the errors and warnings since the last call.
    std::string TakeWarnings() {
        std::string text = rig.GetWarnings();
        rig.log.Clear();
        return text;
    }

    render::RendererRig rig{128, 64};
    world::World &world = world::World::Instance();
    world::Scene *scene; // set this to null if the test releases the scene
    world::ICamera *camera;

private:
    int saved_ = 0;
};

} // namespace kivo::tests
