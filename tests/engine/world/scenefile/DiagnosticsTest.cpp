/*
 * Checks that the scene loader reports misspelled names and unusable values, both in text and in
 * binary files. MakeFull builds one correct scene tree from shared attribute lists, and
 * LoadAndTakeWarnings encodes such a tree, reads it under a fresh path, loads its environment and
 * returns the warnings. The main test first demands silence for the correct tree, then loads the
 * misspelled copies one by one and expects the matching warning. The sample tree must therefore be
 * both complete and valid: what it lacks is not tested, and a mistake in it makes the first check
 * fail.
 */
#include "engine/world/scenefile/SceneUnserializer.h"
#include "tests/support/Misspellings.h"
#include "tests/support/world/SceneStage.h"

namespace kivo::tests {
namespace {

using namespace world;
using testing::AllOf, testing::HasSubstr;
using Floats = std::vector<float>;

// The initialisers run from left to right, so kMatrix is ready when kSixteen copies it. kSixteen
// serves attributes such as SHR that need as many numbers as a matrix but do not place anything.
const Floats kXyz = {1, 1, 1}, kFour = {1, 1, 1, 1}, kMatrix = SceneFile::Placed({1, 2, 3}), kSixteen = kMatrix;

// Attributes are grouped by the type of their value, so a new one belongs in the loop that has its
// type. The Track value equals the path that MakeFull lists under Scene/Tracks/Files.
XmlAttributes Light(const char *name) {
    XmlAttributes light = {{"Name", name}, {"Type", 2}, {"Usage", 1}, {"Enable", true}, {"Track", "x.trk"}};
    for (const char *vector : {"Position", "Direction"}) light[vector] = kXyz;
    for (const char *number : {"Intensity", "LispsmRate", "ShadowDepthBias", "ShadowAlpha", "ShadowWidth",
                               "ShadowCasterCenter", "ShadowCasterRadius", "Range", "Attenuation_0", "Attenuation_1",
                               "Attenuation_2", "InnerConeAngle", "OuterConeAngle"})
        light[number] = 1.5f;
    for (const char *whole : {"Priority", "ShadowQuality", "LightChannel"}) light[whole] = 1;
    for (const char *four : {"CustomAttr", "CustomAttr2"}) light[four] = kFour;
    for (const char *on : {"BakeBindRealtime", "DeferedLitEnable", "DeferedShadowEnable", "LispsmEnable",
                           "ShadowDuplex", "IsShadowBlur", "ShadowBlendAll"})
        light[on] = true;
    return light;
}
// The children are the same for lights of the scene and lights of an environment. Diffuse has no
// attributes of its own, so its two Key entries stand in the last braces of the node, while
// BakeAttr has attributes and no children.
const std::vector<BinaryXmlNode> kLightParts = {
    {"Diffuse", {}, {}, {{"Key", {{"Color", kFour}}}, {"Key", {{"Color", kFour}}}}},
    {"BakeAttr",
     {{"BakeColor", kFour}, {"BakeIntensity", 1}, {"BakeRange", 1}, {"BakeCutoffPower", 1}, {"BakeCastShadow", true}}}};

// Used for a model of the scene and for a model inside a component group. FilePathIndex is 0
// because MakeFull adds just one file to each AllFiles list, so a higher index would have no
// entry.
XmlAttributes Entity() {
    return {{"FilePathIndex", 0},
            {"Flag", SceneFile::kModel | SceneFile::kDetour},
            {"Name", "x"},
            {"RenderLevel", 1},
            {"ModelFlag", 1},
            {"LightChannel", 1},
            {"BillboardType", 1},
            {"Position", kXyz},
            {"Scale", kXyz},
            {"Rotation", kMatrix},
            {"DetourModelType", 1},
            {"DetourAreaType", 1},
            {"UUID", "00000001-00000002-00000003-00000004"}};
}

// Adds all elements that an environment can have.
void AddEnvironment(SceneFile &file, const std::string &path) {
    const auto add = [&](const char *name, XmlAttributes attributes) { file.Add(path + '/' + name, attributes); };
    // This is an attribute of the environment element itself, so it is set in place. The helper
    // above would put it on a child.
    file.At(path).attributes["MainlightLightmap"] = true;
    add("Sky", {{"Path", ""}, {"RotationY", 1}, {"FogDensity", 1}});
    add("UserProperty/P", {{"type", 3}, {"key", "x"}, {"value", 1}});
    add("BackgroudColor", {{"Color", "255,1,1,1"}});
    add("BakeInfoTex", {{"enable_GI", true}, {"sky_light_color", kFour}, {"globalAmbientColor", kFour}});
    add("PostProcess", {{"config", ""}});
    add("LightmapTintInfo", {{"TintColor", "255,1,1,1"}, {"TintFactor", 1}});
    add("WeatherIntensity", {{"RainIntensity", 1}, {"RippleIntensity", 1}, {"SnowIntensity", 1}});
    add("CharacterLightFactor", {{"CharacterLightFactor", 1}});
    add("CharacterLight", {{"CustomAttr", true},
                           {"CharacterLight0", 1},
                           {"CharacterLight1", 1},
                           {"CharacterLight2", 1},
                           {"CharacterLight3", 1}});
    add("SceneIllum", {{"TextureFile", ""}, {"Param", kFour}});
    add("SceneTime", {{"LightmapWeight", kFour}, {"ShadowColor", kFour}});
    add("AmbientLight", {{"Color", "255,1,1,1"}});
    add("AmbientLight/PBR", {{"Reflect", ""},
                             {"ReflectRot", Floats{1, 0, 0, 0, 1, 0, 0, 0, 1}},
                             {"SHR", kSixteen},
                             {"SHG", kSixteen},
                             {"SHB", kSixteen},
                             {"Exposure", 1}});
    XmlAttributes fog = {{"Culling", true},      {"Mode", 5},    {"Color", "255,1,1,1"}, {"DistantColor", "255,1,1,1"},
                         {"fog_info_ex", kFour}, {"texture", ""}};
    // These attributes all take a plain number, so one value serves them. Mode and the colours
    // need particular forms and are set above.
    for (const char *number :
         {"Start", "End", "Density", "ShaderDensity", "Distant", "Custom0", "Custom1", "Custom2", "power"})
        fog[number] = 1;
    add("Fog", fog);
    add("Cameras", {{"DefaultMinZ", 1}, {"DefaultMaxZ", 1}});
    add("Background", {{"TextureFile", ""}});
    add("DynamicGiMap", {{"Path", ""}});
    add("SceneRadiance", {{"PX", kXyz}, {"NX", kXyz}, {"PY", kXyz}, {"NY", kXyz}, {"PZ", kXyz}, {"NZ", kXyz}});
    file.Add(path + "/Lights/L", Light("x"), kLightParts);
}

// Returns a scene file with all elements that are possible.
SceneFile MakeFull() {
    SceneFile file;
    // The attributes and children arrive by value, so they can be moved into the tree without
    // touching the shared constants, such as kLightParts, that callers pass.
    const auto add = [&](const char *path, XmlAttributes attributes, std::vector<BinaryXmlNode> children = {}) {
        file.Add(path, std::move(attributes), std::move(children));
    };
    // The box reaches from 0 to 9 on each axis, so it contains the positions 1, 1, 1 and 1, 2, 3
    // that the entries use.
    file.SetBounds({}, {9, 9, 9});
    add("Scene/Entities/ModelLightmaps/LightMapPath", {{"Path", "maps"}});
    // The only light map, so 0 is the only valid texture_index for the Map of the model below.
    // MissingLightMapsAreLogged changes that index to 7 to get a warning.
    add("Scene/Entities/ModelLightmaps/lightmap_0", {{"Path", "x.dds"}});
    add("Scene/Entities/AllFiles/File", {{"Path", "x.gim"}});
    add("Scene/Entities/Vegetation/Mesh", {{"FilePathIndex", 0}, {"Size", 1}, {"LightMapPathIdx", 0}});
    // The order of these children matters: MissingLightMapsAreLogged reaches the Map by position,
    // as the first child of the second child of the first model. Putting an element before
    // Lightmap would make that test change the wrong node.
    add("Scene/Entities/Models/Model", Entity(),
        {{"AttrExtra", {}, {}, {{"Attr", {{"Key", "x"}, {"Val", "x"}}}}},
         {"Lightmap",
          {},
          {},
          {{"Map",
            {{"uv_ofs", Floats{0, 0}},
             {"uv_scale", Floats{1, 1}},
             {"encode_type", 1},
             {"lightmap_scale", kXyz},
             {"texture_index", 0},
             {"index", 0}}}}},
         {"LOD", {{"PresetConfigName", "x"}, {"MaxVisibleDistance", 1}, {"Level1Distance", 1}, {"Level1Model", 0}}},
         {"Mirrors", {{"UUID", "x"}}}});
    add("Scene/Entities/Fxes/Fx", {{"FilePathIndex", 0}, {"Flag", SceneFile::kEffect}});
    add("Scene/Entities/Groups/Group", {{"Name", "x"}}, {{"Member", {{"Type", 0}, {"Index", 0}}}});
    add("Scene/Entities/ComponentGroups/AllFiles/File", {{"Path", "x"}});
    add("Scene/Entities/ComponentGroups/Groups/Group", {{"PathIndex", 0}, {"Flag", 1}, {"Position", kXyz}},
        {{"Model", Entity()}});
    // Both indices refer to nothing.
    add("Scene/Entities/ComponentGroups/Groups/Group", {{"PathIndex", 7}, {"Flag", 0}});
    // One texture is listed, so 7 is out of range, and Flag is 0, unlike in the complete decal
    // further down. AreLogged expects no warning for the whole tree, so such an entry must load
    // without a message.
    add("Scene/DecalObjects/Objs/Decal", {{"TextureID", 7}, {"Flag", 0}, {"Name", "x"}});
    add("Scene/Lights/Light", Light("y"), kLightParts);
    add("Scene/Tracks/Files/File", {{"Path", "x.trk"}});
    add("Scene/Tracks/Tracks/Track", {{"FilePathIndex", 0}, {"Name", "x"}, {"BaseMatrix", kMatrix}});
    add("Scene/DecalObjects/Textures/Texture", {{"Path", "x.dds"}});
    add("Scene/DecalObjects/Objs/Decal", {{"TextureID", 0},
                                          {"Flag", 1},
                                          {"Name", "x"},
                                          {"Effect", ""},
                                          {"Transform", kMatrix},
                                          {"UV1", Floats{0, 0}},
                                          {"UV2", Floats{1, 1}},
                                          {"RenderLevel", 1},
                                          {"Quad", true}});
    add("Scene/PointCloud", {{"Path", "x"}});
    add("Scene/Audio/FMODProjects/Project", {{"FilePath", "x.fev"}});
    add("Scene/Audio/DefaultMusic", {{"Path", "x"}, {"CueName", "x"}, {"EffectPath", "x"}, {"EffectCueName", "x"}});
    add("Scene/Audio/Speakers/Speaker",
        {{"CueName", "x"}, {"EffectCueName", "x"}, {"SoundType", 1}, {"AreaShape", 1}, {"WorldMatrix", kMatrix}});
    add("Scene/Audio/AreaReverbs/Reverb",
        {{"Name", "x"}, {"InnerRadius", 1}, {"OuterRadius", 1}, {"WorldMatrix", kMatrix}});
    add("Scene/Terrain", {{"File", "x"}, {"DetourColor", 1}}, {{"LODs", {}, {}, {{"Level", {{"Distance", 1}}}}}});
    add("Scene/LODConfig/Preset", {{"InvisibleDistance", 1}, {"LODDistance", 1}});
    add("Scene/PresetCameras/Camera", {{"Name", "x"}, {"Transform", kMatrix}});
    // These elements are added without attributes, so only their names can be misspelled. The
    // joined string lives until the end of the statement, which keeps its pointer valid during the
    // call.
    for (const char *name : {"Detour", "TerrainDetour", "Collision"}) add((std::string("Scene/") + name).c_str(), {});
    file.At("Scene/Global").attributes["ContentPath"] = "content";
    add("Scene/Global/Mirrors/Mirror", {{"Name", "x"},
                                        {"BackGround", ""},
                                        {"asReflection", true},
                                        {"Quality", 1},
                                        {"BackGroundProp", kFour},
                                        {"BackGroundMove", kFour},
                                        {"Transform", kMatrix},
                                        {"UUID", "00000001-00000002-00000003-00000004"}});
    AddEnvironment(file, "Scene/Global");
    // The path does not start with Scene, so triggers form a branch of their own beside it. Their
    // rotation has nine numbers, where the transforms of the other entries use kMatrix.
    add("Triggers/Trigger", {{"name", "x"}, {"pos", kXyz}, {"scale", kXyz}, {"rot", Floats{1, 0, 0, 0, 1, 0, 0, 0, 1}}},
        {{"Event",
          {{"type", 9},
           {"target", "x"},
           {"function", 1},
           {"start", kXyz},
           {"end", kXyz},
           {"value0", 1},
           {"value1", 1},
           {"value2", 1},
           {"value3", 1}}}});
    return file;
}

// Names of list entries, such as Model in Models or Key in Diffuse, which GetMisspelledCopies
// receives along with the tree. The name of such an entry need not be fixed: a light in
// EnvironmentTest.cpp has a K in Diffuse, and its colour is still read. If MakeFull gets a new
// kind of list entry, check whether it belongs here.
const std::set<std::string> kFreeNames = {"File",   "Mesh",    "Model",   "Attr",   "Map",     "Fx",
                                          "Group",  "Member",  "Light",   "Key",    "Track",   "Texture",
                                          "Decal",  "Project", "Speaker", "Reverb", "Level",   "Preset",
                                          "Camera", "Mirror",  "L",       "P",      "Trigger", "Event"};

// Runs with text and with binary files.
class SceneDiagnostics : public SceneStage, public testing::WithParamInterface<bool> {
protected:
    // Returns the warnings about the file, without those about its resources.
    std::string LoadAndTakeWarnings(const BinaryXmlNode &root) {
        // The parameter gives one digit and the counter the rest, so the second binary file is
        // maps/12.scn. Messages contain the path, so the same mistake gives a different text in
        // each read of a test.
        const std::string path = "maps/" + std::to_string(GetParam()) + std::to_string(++read_) + ".scn";
        utils::XmlDoc document;
        // A text that cannot be parsed fails here, which separates a broken encoding from a
        // missing warning later.
        EXPECT_TRUE(document.LoadFromMemory(GetParam() ? EncodeBinaryXml(root) : EncodeTextXml(root)));
        SceneUnserializer file;
        file.Read(document, path, {.withSettings = true});
        // A misspelled element can leave the file without an environment, and then there is
        // nothing to load. Otherwise the environment gets the path of the scene file, so that its
        // warnings name the same file.
        if (const utils::XmlDoc &environment = file.GetSettings().environment)
            scene->LoadEnv(environment, path.c_str(), false);
        // Taken only after both steps, because reading the file and loading its environment can
        // each add warnings.
        const std::string warnings = TakeWarnings();
        // Warnings that do not mention the file at all would be useless to a user, so this is
        // checked for each read, whatever the calling test expects.
        EXPECT_TRUE(warnings.empty() || warnings.find(path) != std::string::npos) << warnings;
        return warnings;
    }

private:
    // GoogleTest makes a new fixture for each test, so the count starts again at 0 and paths are
    // unique only within one test.
    int read_ = 0;
};
// The empty prefix keeps the names short, as in SceneDiagnostics.AreLogged/Text. False stands for
// text and true for binary, the same meaning that LoadAndTakeWarnings gives to the parameter.
INSTANTIATE_TEST_SUITE_P(, SceneDiagnostics, testing::Bool(), [](auto info) { return info.param ? "Binary" : "Text"; });

TEST_P(SceneDiagnostics, AreLogged) {
    const SceneFile file = MakeFull();
    // Must come first: if the correct tree caused warnings, the substring checks below could be
    // met by a message that has nothing to do with the slip.
    EXPECT_EQ(LoadAndTakeWarnings(file.root), "");
    for (const auto &[root, warning] : GetMisspelledCopies(file.root, kFreeNames))
        EXPECT_THAT(LoadAndTakeWarnings(root), HasSubstr(warning));
}

TEST_P(SceneDiagnostics, MissingLightMapsAreLogged) {
    SceneFile file = MakeFull();
    // Follows the first model, its Lightmap and the first Map. The name stays correct and only the
    // value is out of range, a case that the misspelled copies do not cover.
    file.At("Scene/Entities/Models").children[0].children[1].children[0].attributes["texture_index"] = 7;
    EXPECT_THAT(LoadAndTakeWarnings(file.root), HasSubstr("Map.texture_index cannot be \"7\""));
}

// The light file has one unknown name and one value that is not a number. Both messages are
// required, so reading must go on after the first mistake.
TEST_F(SceneStage, LogsMistakesInLightFiles) {
    Write("lamp.xml", "<Kivo><light Type='1' Rnage='7' Intensity='high'/></Kivo>");
    scene->AddObject(world.CreateLightFromFile("lamp.xml"));
    EXPECT_THAT(TakeWarnings(), AllOf(HasSubstr("lamp.xml: unknown attribute light.Rnage"),
                                      HasSubstr("lamp.xml: light.Intensity cannot be \"high\"")));
}

} // namespace
} // namespace kivo::tests
