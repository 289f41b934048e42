#include "engine/world/scenefile/ISceneFiles.h"
#include "engine/world/scenefile/ScnFileData.h"
#include "tests/engine/world/scenefile/FuzzStage.h"
#include "tests/support/ModelFile.h"
#include "tests/support/SceneFile.h"
#include "tests/support/TrackFile.h"

using namespace kivo;
using namespace kivo::tests;

// A scene file with content in every section.
static SceneFile RichScene() {
    SceneFile file;
    file.SetBounds({}, {9, 9, 9});
    file.AddModel("a.gim", {1, 2, 3}, {{"UUID", "1-2-3-4"}, {"Rotation", SceneFile::Placed({})}}).children = {
        {"Lightmap", {}, {}, {{"M", {{"texture_index", 0u}}}}},
        {"LOD", {{"Level1Model", 0u}}},
        {"AttrExtra", {}, {}, {{"A"}}}};
    file.AddEffect("b.sfx", {});
    file.AddGroup("group", {0, 7});
    file.Add("Scene/Entities/ModelLightmaps/lightmap_0", {{"Path", "a.png"}});
    file.Add("Scene/Entities/Vegetation/V", {{"FilePathIndex", 0u}});
    file.Add("Scene/Entities/ComponentGroups/AllFiles/F", {{"Path", "c"}});
    file.Add("Scene/Entities/ComponentGroups/Groups/G", {{"PathIndex", 0u}, {"Flag", 1u}}, {file.Entity("a.gim", {})});
    file.AddLight("Scene", {{"Type", 2}, {"Range", 5.f}}, {1, 1, 1, 1});
    file.AddTrigger({}, 2, {{{"type", 9}, {"value0", 5u}}});
    file.Add("Scene/Audio/Speakers/S", {{"Path", "a.wav"}, {"WorldMatrix", SceneFile::Placed({})}});
    file.Add("Scene/Tracks/Files/F", {{"Path", "a.trk"}});
    file.Add("Scene/Tracks/Tracks/T", {{"FilePathIndex", 0u}});
    file.Add("Scene/DecalObjects/Textures/T", {{"Path", "a.png"}});
    file.Add("Scene/DecalObjects/Objs/O", {{"TextureID", 0u}, {"Flag", 1}});
    file.Add("Scene/Terrain/LODs/L", {{"Distance", 5.f}});
    file.Add("Scene/Global/Mirrors/M", {{"Name", "pond"}});
    file.Add("Scene/PresetCameras/C", {{"Name", "start"}});
    return file;
}

std::vector<std::string> FuzzSeeds() { return {RichScene().Bytes(), EncodeBinaryXml(RichScene().root)}; }

void FuzzOne(std::span<const uint8_t> input) {
    const FuzzStage stage(input);
    if (!std::filesystem::exists(stage.rig.folder.Path() / "a.gim")) {
        ModelFile::Of(Shape::Square(), {.mode = 1}).Save(stage.rig.folder.Path() / "a");
        stage.rig.folder.Write("a.trk", TrackFile{.times = {0, 9}, .segments = {{}}}.Bytes());
    }
    stage.rig.folder.Write("input.scn", stage.bytes);
    const common::Held<SharedObject> data(world::ScnFileDataMgr::Instance().Create("input.scn", true));
    stage.scene.GetFiles().Load(data.get(), nullptr, nullptr);
    stage.scene.UpdateTriggerPosition({});
    stage.scene.Update(0);
}
