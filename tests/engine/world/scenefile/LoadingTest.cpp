#include "engine/common/log/LoggedLines.h"
#include "engine/world/objects/ILight.h"
#include "engine/world/scene/IObjectGroup.h"
#include "engine/world/scene/SceneNode.h"
#include "engine/world/scenefile/SceneUnserializer.h"
#include "engine/world/space/IAttribute.h"
#include "engine/world/track/ITrack.h"
#include "tests/support/TrackFile.h"
#include "tests/support/world/SceneStage.h"

namespace kivo::tests {
namespace {

using namespace world;
using math3d::Vector3;
using testing::AllOf, testing::HasSubstr;
using Floats = std::vector<float>;

// Runs with text and with binary files.
class SceneLoading : public SceneStage, public testing::WithParamInterface<bool> {
protected:
    SceneLoading() { file.isBinary = GetParam(); }
    SceneFile file;
};
INSTANTIATE_TEST_SUITE_P(, SceneLoading, testing::Bool(), [](auto info) { return info.param ? "Binary" : "Text"; });

TEST_P(SceneLoading, ModelsHaveAllPropertiesOfTheFile) {
    common::LoggedLines::ForFiles().Clear(); // both encodings use the same file name
    ModelFile noted = ModelFile::Of(Shape::Square(), Paint(kGreen));
    noted.sections = {{"LogicProperties", {}, {}, {{"CastShadow", {{"type", 0}, {"value", true}}}}}};
    Save("noted", noted);
    file.AddModel("red.gim", Cell(0),
                  {{"Name", "door"},
                   {"Flag", SceneFile::kModel | SceneFile::kPickable | NodeFlag::kDetour},
                   {"UUID", "00000001-0000000A-FFFFFFFF-00000004"},
                   {"RenderLevel", 3},
                   {"LightChannel", 6u},
                   {"DetourAreaType", 7u}})
        .children = {{"AttrExtra", {}, {}, {{"Attr", {{"Key", "key"}, {"Val", "brass"}}}}}};
    file.AddModel("noted.gim", Cell(2) + Vector3{1, 0, 0}, {{"Name", "wide"}, {"Scale", Floats{2, 1, 0}}});
    file.AddModel("blue.gim", Cell(5), {{"Name", "hidden"}, {"Flag", 3u}});
    file.AddModel("blue.gim", Cell(6), {{"Flag", 0x202u}});
    file.AddModel("white.gim", Cell(7), {{"Rotation", Floats{-1, 0, 0, 0, 0, 1, 0, 0, 0, 0, -1, 0, 0, 0, 0, 1}}});
    file.AddPlant("white.gim", Cell(7));
    ASSERT_EQ(Load(file), 0);
    EXPECT_THAT(
        TakeWarnings(),
        testing::AllOf(testing::ContainsRegex(
                           "Scene file .+: \"wide\" has no size, set sceneunserializer LoadTransform scale.z 1.0"),
                       testing::HasSubstr(": <Vegetation> does not allow white.gim")));
    EXPECT_EQ(Row(), "r.gg....");
    EXPECT_EQ(CountModels(), 4);

    Model &door = *Find("door");
    EXPECT_TRUE(door.IsPickable());
    EXPECT_FALSE(door.IsFogEnable() || door.IsCastShadow());
    EXPECT_EQ(std::tuple(door.GetRenderLevel(), door.GetLightChannel(), door.GetDetourFlag()), std::tuple(3, 6, 7));
    EXPECT_EQ(door.GetSpaceNode()->GetGroupMask(), (GroupMask{{1, 10, ~0u, 4}}));
    EXPECT_STREQ(door.GetSpaceNode()->GetAttribute().GetValue("key"), "brass");
    EXPECT_TRUE(Find("wide")->IsCastShadow() && Find("wide")->IsFogEnable());
    Find("hidden")->SetVisible(true);
    door.GetSpaceNode()->SetPosition(Cell(1));
    EXPECT_EQ(Row(), ".rgg.b..");
}

TEST_P(SceneLoading, EqualModelsBecomeInstances) {
    for (int i = 0; i < 3; ++i) file.AddModel("red.gim", {0, -Cell(i).x, 4}, {{"Name", "red"}});
    file.AddModel("red.gim", {0, -Cell(3).x, 4}, {{"Scale", Floats{-1, 1, 1}}});
    for (int i = 4; i < 8; ++i) file.AddModel("green.gim", {0, -Cell(i).x, 4});
    file.AddGroup("autohide_roof", {4, 5});
    file.AddGroup("trees", {6, 7});
    // Rotates by 90 degrees, and moves up to the top row.
    const math3d::Matrix placement = {{{0, 1, 0, 0}, {-1, 0, 0, 0}, {0, 0, 1, 0}, {0, 3, 0, 1}}};
    for (const bool onDevice : {false, true}) {
        g_worldSettings.hardwareInstancing = onDevice;
        const int32_t id = Load(file, &placement);
        EXPECT_EQ(Row(), "rrrrgggg");
        EXPECT_EQ(CountModels(), 5);
        EXPECT_EQ(Find("red")->GetInstanceCount(), 3);
        EXPECT_EQ(Find("red")->GetInstanceType(), onDevice ? InstanceType::LightMapped : InstanceType::None);
        EXPECT_TRUE(rig.log.Has("3 model were cloned"));
        EXPECT_EQ(scene->GetObjectGroup("autohide_roof", false)->GetCount(), 2);
        EXPECT_EQ(scene->GetObjectGroup("trees", false)->GetCount(), 1);
        files.Unload(id);
    }
    g_worldSettings.modelClone = false;
    Load(file, &placement);
    EXPECT_EQ(CountModels(), 8);
}

// The loader may read a scene while another one is running. The main thread must have nothing left to read then.
TEST_P(SceneLoading, LoadsTheSkyWithTheFile) {
    Save("sky", ModelFile::Of(Shape::Box({1, 1, 1}).InsideOut(), Paint(kBlue)));
    file.Add("Scene/Global/Sky", {{"Path", "sky.gim"}});
    Write("room.scn", file.Bytes());
    const common::Held<SharedObject> data(
        common::g_interfaces.asyncLoader->LoadRes("room.scn", ResType::Scene, {}, nullptr));
    ASSERT_TRUE(std::filesystem::remove(rig.folder.Path() / "sky.gim"));
    EXPECT_TRUE(files.Load(data.get(), nullptr, nullptr));
    EXPECT_TRUE(scene->GetSkyBox());
}

TEST_P(SceneLoading, MissingLightMapsDoNotChangeOthers) {
    scene->SetAmbientColor(kBlue);
    std::filesystem::create_directories(rig.folder.Path() / "maps/town0_content/lightmap");
    rig.WritePicture("maps/town0_content/lightmap/map.png", "rrrrgggg rrrrgggg");
    file.Add("Scene/Entities/ModelLightmaps/lightmap_0");
    file.Add("Scene/Entities/ModelLightmaps/lightmap_1", {{"Path", "map.png"}});
    const auto add = [&](int column, uint32_t texture, float left) {
        const XmlAttributes map = {
            {"texture_index", texture}, {"uv_ofs", Floats{left, 0}}, {"uv_scale", Floats{0.5f, 1}}};
        file.AddModel("white.gim", Cell(column)).children = {{"Lightmap", {}, {}, {{"Map", map}}}};
    };
    add(0, 0, 0), add(1, 1, 0), add(2, 1, 0.5f), add(3, 9, 0);
    Load(file);
    EXPECT_THAT(TakeWarnings(), HasSubstr("Lightmap path lost!"));
    EXPECT_EQ(Row(), "brgb....");
    EXPECT_EQ(CountModels(), 2);
}

TEST_P(SceneLoading, ModelsHaveTheirOwnLevelsOfDetail) {
    file.Add("Scene/LODConfig/Level", {{"InvisibleDistance", 7.f}, {"LODDistance", 6.f}}).value = "small";
    const XmlAttributes own = {
        {"MaxVisibleDistance", 100.f}, {"Level1Distance", 6.f}, {"Level1Model", file.UseFile("blue.gim")}};
    for (const int column : {0, 3}) file.AddModel("red.gim", Cell(column)).children = {{"LOD", own}};
    for (const int column : {4, 7})
        file.AddModel("green.gim", Cell(column)).children = {{"LOD", {{"PresetConfigName", "small"}}}};
    // Models of this level never disappear.
    file.Add("Scene/LODConfig/Level", {{"LODDistance", 6.f}}).value = "tall";
    file.AddModel("green.gim", Cell(6)).children = {{"LOD", {{"PresetConfigName", "tall"}}}};
    file.AddModel("red.gim", Cell(1)).children = {
        {"LOD", {{"Level1Distance", 1.f}, {"Level1Model", file.UseFile("blue.gim")}}}};
    Load(file);
    for (int frame = 0; frame < 60; ++frame) world.Update(0);
    EXPECT_EQ(Row(), "bb.rg.g.");
}

TEST_P(SceneLoading, ComponentGroupsContainEntities) {
    file.Add("Scene/Entities/ComponentGroups/AllFiles/File", {{"Path", "house.cmp"}});
    file.Add("Scene/Entities/ComponentGroups/Groups/Group",
             {{"PathIndex", 0u}, {"Flag", 8u}, {"Position", SceneFile::Xyz(Cell(2))}},
             {file.Entity("red.gim", {}, {{"Name", "wall"}}), file.Entity("green.gim", {2, 0, 0}),
              file.Entity("blue.gim", {4, 0, 0}, {{"Flag", 0x4000002u}})});
    file.Add("Scene/Entities/ComponentGroups/Groups/Empty");
    ASSERT_EQ(Load(file), 0);
    EXPECT_EQ(Row(), "..rg....");
    EXPECT_EQ(Find("wall")->GetSpaceNode()->GetParent()->GetResName().View(), "house.cmp");
}

TEST_P(SceneLoading, LightsAndTracksBelongToTheirLayer) {
    Write("way.trk", TrackFile{.times = {0, 1000}, .segments = {{.positions = {{0, 0, 0}, {10, 0, 0}}}}}.Bytes());
    file.AddLight("Scene", {{"Name", "lamp"}, {"Type", 1}, {"Position", Floats{1, 2, 3}}, {"Track", "way.trk"}},
                  {1, 0, 0, 1});
    file.AddLight("Scene", {{"Name", "off"}, {"Usage", 0}, {"Direction", Floats{0, 0, 0}}, {"Track", "no.trk"}},
                  {1, 1, 1, 1});
    file.AddLight("Scene", {{"Name", "baked"}, {"Usage", 2}}, {1, 1, 1, 1});
    file.Add("Scene/Tracks/Files/File", {{"Path", "way.trk"}});
    file.Add("Scene/Tracks/Tracks/Track", {{"Name", "way"}, {"BaseMatrix", SceneFile::Placed({0, 5, 0})}});
    file.AddTrigger({}, 1, {});
    const int32_t id = Load(file);

    const ILight &lamp = *Find<ILight>("lamp", TypeId::kLight), &off = *Find<ILight>("off", TypeId::kLight);
    LightInfo info;
    lamp.GetLightInfo(info);
    EXPECT_THAT(info.attenuation, testing::ElementsAre(0, 0.045f, 0));
    EXPECT_EQ(lamp.GetRenderLight().GetPosition(), Vector3(1, 2, 3));
    EXPECT_EQ(lamp.GetBakeColor(), (math3d::Color{1, 0, 0, 1}));
    EXPECT_NE(lamp.GetSpaceNode()->GetTrack(), nullptr);
    EXPECT_FALSE(off.IsEnable());
    EXPECT_EQ(off.GetDirection(), Vector3(0, 0, 1));
    EXPECT_EQ(Find<ILight>("baked", TypeId::kLight), nullptr);
    EXPECT_EQ(scene->FindTrack("way")->GetOffset().position, Vector3(0, 5, 0));
    EXPECT_EQ(scene->GetTriggerCount(), 1);

    SceneFile other;
    other.AddModel("red.gim", Cell(0));
    EXPECT_EQ(Load(other), id + 1);
    files.Unload(id);
    EXPECT_EQ(scene->GetObjectMgr(TypeId::kLight)->GetObjectCount() + scene->GetTrackCount() + scene->GetTriggerCount(),
              0);
    EXPECT_EQ(Row(), "r.......");
}

TEST_P(SceneLoading, OnlyTheFirstLayerHasSettings) {
    file.Add("Scene/Global/BakeInfoTex");
    file.At("Scene/Global").attributes = {{"BackGroundColor", 0x0000FF}};
    file.AddLight("Scene/Global", {{"Name", "sun"}}, {1, 1, 1, 1});
    for (const float x : {1.f, 2.f})
        file.Add("Scene/PresetCameras/Camera", {{"Name", "start"}, {"Transform", SceneFile::Placed({x, 0, 0})}});
    const int32_t first = Load(file);
    file.At("Scene/Global").attributes = {{"BackGroundColor", 0xFF0000}};
    Load(file);
    files.Unload(first);

    EXPECT_EQ(Row(), "bbbbbbbb");
    EXPECT_EQ(scene->GetObjectMgr(TypeId::kLight)->GetObjectCount(), 1);
    EXPECT_TRUE(scene->IsDefaultLightEnabled());
    math3d::Matrix start;
    ASSERT_TRUE(files.GetPresetCamera("start", start));
    EXPECT_EQ(start.GetRow(3), Vector3(1, 0, 0));
    EXPECT_THAT(files.GetContentPath(), testing::EndsWith("town0_content"));
}

TEST_P(SceneLoading, AnEnvironmentFileDoesNotReplaceTheSunOfAScene) {
    const auto describe = [](float x) {
        SceneFile sun = WithEnvironment();
        sun.AddLight("Scene/Global", {{"Name", "sun"}, {"Type", 1}, {"Position", Floats{x, 0, 0}}}, {1, 1, 1, 1});
        sun.Add("Scene/PresetCameras/Camera", {{"Name", "start"}, {"Transform", SceneFile::Placed({x, 0, 0})}});
        return sun;
    };
    Write("env.scn", describe(1).Bytes());
    ASSERT_TRUE(files.AddSceneFile("env.scn", nullptr, nullptr));
    Load(SceneFile()); // has no settings, and must not change any
    EXPECT_EQ(scene->GetObjectMgr(TypeId::kLight)->GetObjectCount(), 1);
    files.Unload(1);
    Load(describe(2));
    math3d::Matrix start;
    EXPECT_TRUE(files.GetPresetCamera("start", start));
    EXPECT_EQ(start.GetRow(3).x, 2);
    EXPECT_EQ(scene->GetObjectMgr(TypeId::kLight)->GetObjectCount(), 1);
    EXPECT_EQ(Find<ILight>("sun", TypeId::kLight)->GetSpaceNode()->GetWorldPosition().x, 2);
}

TEST_P(SceneLoading, TheNextFirstLayerReplacesAllSettings) {
    const auto load = [&](float x, const char *light, const math3d::Matrix *placement = nullptr) {
        SceneFile town = WithEnvironment();
        town.AddLight("Scene/Global", {{"Name", light}, {"Type", 1}, {"Position", Floats{x, 0, 0}}}, {1, 1, 1, 1});
        town.Add("Scene/PresetCameras/Camera", {{"Name", "start"}, {"Transform", SceneFile::Placed({x, 0, 0})}});
        town.Add("Scene/LODConfig/Level", {{"InvisibleDistance", x}}).value = "small";
        town.Add("Scene/LODConfig/Level", {{"InvisibleDistance", x}}).value = light;
        return Load(town, placement);
    };
    scene->GetLODGroup().AddLevel("hero", {50, 40});
    files.Unload(load(1, "sun"));
    math3d::Matrix placement, start;
    placement.MakeTranslation(0, 7, 0);
    load(2, "moon", &placement);

    ASSERT_TRUE(files.GetPresetCamera("start", start));
    EXPECT_EQ(start.GetRow(3), Vector3(2, 7, 0));
    EXPECT_EQ(Find<ILight>("sun", TypeId::kLight), nullptr);
    EXPECT_EQ(Find<ILight>("moon", TypeId::kLight)->GetSpaceNode()->GetWorldPosition(), Vector3(2, 7, 0));
    LodDistances distances;
    ASSERT_TRUE(scene->GetLODGroup().GetLevelByName("small", distances));
    EXPECT_EQ(distances.invisible, 2);
    EXPECT_TRUE(scene->GetLODGroup().GetLevelByName("hero", distances));
    EXPECT_FALSE(scene->GetLODGroup().GetLevelByName("sun", distances));
}

TEST_P(SceneLoading, BrokenFilesDoNotChangeTheScene) {
    audio.missing = {"gone.wav", "nowhere"};
    const std::pair<std::function<void(SceneFile &)>, const char *> cases[] = {
        {[](SceneFile &f) { f.At("Scene").name = "Other"; }, "It contains no scene data!"},
        {[](SceneFile &f) {
             f.Add("Scene/Audio/Speakers/S", {{"Path", "gone.wav"}});
         },
         "Failed to load speaker gone.wav!"},
        {[](SceneFile &f) {
             f.Add("Scene/Audio/AreaReverbs/R", {{"Name", "nowhere"}});
         },
         "Fail to load speaker or reverb"},
        {[](SceneFile &f) { f.Add("Scene/Tracks/Files"), f.Add("Scene/Tracks/Tracks/T"); }, "Failed to load track !"},
        {[](SceneFile &f) {
             f.Add("Scene/Entities/ComponentGroups/AllFiles/File", {{"Path", "a"}});
             f.Add("Scene/Entities/ComponentGroups/Groups/G", {{"PathIndex", 0u}}, {{"Entity"}});
         },
         "Failed to create scene data!"},
        {[](SceneFile &f) { f.SetBounds({}, {}); }, ""},
    };
    const int nodes = SpaceNode::GetLiveCount();
    file.At("Scene/Global").attributes = {{"BackGroundColor", 0xFF}};
    file.AddModel("red.gim", Cell(0));
    for (const auto &[spoil, message] : cases) {
        SceneFile broken = file;
        spoil(broken);
        EXPECT_EQ(Load(broken), -1) << message;
        EXPECT_THAT(TakeWarnings(), HasSubstr(message));
    }
    Write("cut.scn", file.Bytes().substr(0, 60));
    EXPECT_FALSE(files.LoadFile("cut.scn", nullptr, nullptr) || files.LoadFile("none.scn", nullptr, nullptr));
    EXPECT_THAT(TakeWarnings(),
                AllOf(HasSubstr("Unable to read scene file"), HasSubstr("Unable to open file none.scn")));
    EXPECT_EQ(Row(), "........");
    EXPECT_EQ(SpaceNode::GetLiveCount(), nodes);
}

TEST_P(SceneLoading, SkipsBrokenEntities) {
    Write("cut.gim", rig.folder.Read("red.gim"));
    Write("cut.mesh", rig.folder.Read("red.mesh").substr(0, 100));
    file.AddModel("cut.gim", Cell(0));
    file.AddModel("red.gim", Cell(1), {{"FilePathIndex", 9u}});
    file.AddModel("red.gim", Cell(2), {{"Flag", 8u}});
    file.AddModel("green.gim", Cell(3), {{"Name", "last"}});
    file.AddGroup("all", {0, 1, 2, 3, 4});
    common::LoggedLines::ForFiles().Clear(); // the warnings about the file with the other encoding
    ASSERT_EQ(Load(file), 0);
    EXPECT_THAT(TakeWarnings(),
                AllOf(HasSubstr("entity path is not found"), HasSubstr("Unknown scene object, flag 8!")));
    scene->GetObjectGroup("all", false)->SetProperty(IObjectGroup::kVisibility, 0);
    EXPECT_FALSE(Find("last")->IsVisible());
    EXPECT_EQ(CountModels(), 1);
}

TEST_P(SceneLoading, SoundsPlayWhileTheirSceneIsActive) {
    SceneFile music;
    music.Add("Audio/FMODProjects/Project", {{"FilePath", "game.fev"}});
    music.Add("Audio/DefaultMusic", {{"Path", "theme.ogg"}, {"EffectPath", "game/wind"}});
    music.Add("Audio/Speakers/Speaker",
              {{"Path", "fire.wav"}, {"SoundType", 9u}, {"WorldMatrix", SceneFile::Placed({1, 2, 3})}});
    music.Add("Audio/Speakers/Speaker",
              {{"CueName", "inn"}, {"AreaShape", 0}, {"WorldMatrix", SceneFile::Placed({50, 0, 0}, 5)}});
    music.Add("Audio/AreaReverbs/Reverb", {{"Name", "cave"}, {"OuterRadius", 9.f}});
    Write("maps/town0_content/music.scn", music.Bytes());
    const auto heard = [&] {
        scene->Update(0);
        std::string names;
        const auto list = [&](const auto &all) {
            for (const FakeSoundState &sound : all) names += sound.isPlaying ? sound.name + ' ' : "";
        };
        list(audio.sounds), list(audio.events), list(audio.cues);
        return names + (audio.reverbs[0].isActive ? "cave" : "");
    };
    ASSERT_EQ(Load(file), 0);
    EXPECT_EQ(heard(), "fire.wav theme.ogg game/wind cave");
    EXPECT_EQ(audio.sounds[0].position, Vector3(1, 2, 3));
    EXPECT_EQ(scene->GetSoundProjectCount(), 1);
    audio.listener.position = {53, 0, 0};
    EXPECT_EQ(heard(), "fire.wav inn cave");
    world.SetActiveScene(nullptr);
    EXPECT_EQ(heard(), "");
    world.SetActiveScene(scene);
    EXPECT_EQ(heard(), "fire.wav inn cave");
    scene->StopSounds();
    EXPECT_EQ(audio.calls.back(), "end left cues");
    EXPECT_EQ(heard(), "");

    audio.isInitialized = false;
    file.At("Scene").children.push_back(music.At("Audio"));
    files.Unload(0);
    EXPECT_EQ(Load(file), 1);
}

TEST_F(SceneStage, LoadsLightsAndGroupsFromFiles) {
    Write("way.trk", TrackFile{.times = {0, 9}, .segments = {{}}}.Bytes());
    Write("sun.xml", R"(<Kivo><light Name="sun" Direction="1,0,0" Intensity="2" Track="way.trk"/></Kivo>)");
    ILight &sun = *world.CreateLightFromFile("sun.xml");
    scene->AddObject(&sun);
    EXPECT_EQ(std::pair(sun.GetDirection(), sun.GetIntensity()), std::pair(Vector3(1, 0, 0), 2.f));
    EXPECT_NE(sun.GetSpaceNode()->GetTrack(), nullptr);
    sun.SetEnable(false);

    Write("pair.xml", R"(<G><AllFiles><F Path="red.gim"/></AllFiles><Models><M FilePathIndex="0" Position="-7,3,4"/>
        <M FilePathIndex="-1"/><M FilePathIndex="0" Flag="67108864"/></Models></G>)");
    ISpaceNode &group = *world.LoadObjectGroup("pair.xml");
    EXPECT_EQ(group.GetChildCount(), 1);
    scene->AddNode(&group);
    EXPECT_EQ(Row(), "r.......");

    EXPECT_EQ(world.LoadObjectGroup("sun.xml"), nullptr);
    EXPECT_FALSE(world.CreateLightFromFile("none.xml") || world.CreateLightFromFile("red.mesh"));
    EXPECT_THAT(TakeWarnings(), AllOf(HasSubstr("unable to open none.xml"), HasSubstr("unable to read red.mesh")));
}

} // namespace
} // namespace kivo::tests
