/*
 * Tests how a scene takes over an environment, at once or as a blend over time, and how point
 * clouds are read and sampled. Most tests parse a short XML element, pass it to LoadEnv or
 * BlendEnv and then compare the state of the scene, the drawn picture or the logged warnings with
 * fixed values. Loads within one test act on the same scene, so their order matters: several
 * checks show what a later load keeps, resets or replaces. Blends advance only when a test waits,
 * which makes values in the middle of a blend predictable. The point cloud tests build files in
 * memory and read them directly or through a scene.
 */
#include "engine/common/log/LoggedLines.h"
#include "engine/render/effect/IParamTable.h"
#include "engine/render/material/IMaterial.h"
#include "engine/world/objects/ILight.h"
#include "engine/world/scene/EnvBlend.h"
#include "engine/world/scene/EnvironmentXml.h"
#include "engine/world/scene/PointCloudMgr.h"
#include "tests/support/world/SceneStage.h"

#include <numeric>

namespace kivo::tests {
namespace {

using namespace world;
using math3d::Color, math3d::Vector3;
using testing::HasSubstr;

class Environment : public SceneStage {
protected:
    // The attributes go into the start tag and the children behind an empty BakeInfoTex, so no
    // environment in these tests is without that element.
    static utils::XmlDoc Parse(const std::string &children, const std::string &attributes = {}) {
        utils::XmlDoc element;
        EXPECT_TRUE(element.LoadFromMemory("<Env " + attributes + "><BakeInfoTex/>" + children + "</Env>"));
        return element;
    }
    // Loads under the name env.xml, which warnings then contain. The last argument is true here,
    // while tests that load the environment of the scene itself pass false.
    void LoadEnv(const std::string &children, const std::string &attributes = {}) {
        scene->LoadEnv(Parse(children, attributes), "env.xml", true);
    }

    // Refers to the live state, so tests see each change without asking the scene again. It is
    // bound right after the base class is constructed, so the scene must exist by then.
    SceneEnvironment &environment = scene->GetEnvironment();
};

TEST_F(Environment, FogNeedsAmbientLightInTheFile) {
    const std::string fog = R"(<Fog Mode="5" Color="255,255,0,0" End="40" fog_info_ex="1,2,3,4"/>)";
    LoadEnv(fog, R"(BackGroundColor="1193046")");
    // 1193046 is 0x123456. The attribute has no alpha, and the scene makes the colour opaque.
    EXPECT_EQ(environment.backgroundColor.value, 0xFF123456);
    // The Fog element was present but had no AmbientLight beside it, so it has no effect.
    EXPECT_EQ(environment.fog.mode, FogDesc::kNone);

    LoadEnv(R"(<AmbientLight Color="255,0,255,0"/>)" + fog);
    EXPECT_EQ(scene->GetAmbientColor(), kGreen);
    // Colours in the file start with alpha, while Color starts with red: 255,255,0,0 is opaque
    // red.
    EXPECT_EQ(environment.fog.color.current, (Color{1, 0, 0, 1}));
    // The file has no Distant, and the expected 80 is twice its End of 40. The 4 is the last
    // number of fog_info_ex.
    EXPECT_EQ(std::pair(environment.fog.distant, environment.fog.heightInfo[3]), std::pair(80.f, 4.f));
    ASSERT_EQ(scene->GetMacros().size(), 1u);
    EXPECT_EQ(scene->GetMacros()[0].value, "FOG_TYPE_HEIGHT");

    // Fog can also be given by attributes of the environment element. This one has no end, so the
    // 40 of the previous load stays.
    LoadEnv("<AmbientLight/>", R"(FogMode="4" FogStart="3" FogColor="255")");
    EXPECT_EQ(std::tuple(environment.fog.mode, environment.fog.start.current, environment.fog.end),
              std::tuple(4, 3, 40));
    // The number 255 is 0x0000FF, which is blue. Unlike the background colour, it keeps its alpha
    // of 0.
    EXPECT_EQ(environment.fog.color.current, (Color{0, 0, 1, 0}));
}

TEST_F(Environment, MissingFogResetsThePreviousOne) {
    const auto getFog = [&] {
        const FogDesc &fog = environment.fog;
        return std::tuple(fog.mode, fog.custom0.current, fog.custom1, fog.density);
    };
    // These values differ from the defaults, so that anything left over from this fog shows up in
    // the later checks.
    const std::string mist = R"(<AmbientLight/><Fog Mode="5" Density="0.5" Custom0="2" Custom1="9"/>)";
    LoadEnv(mist);
    LoadEnv("<AmbientLight/>");
    EXPECT_EQ(std::get<0>(getFog()), FogDesc::kNone);
    // Fog of the scene itself starts from the default values, even if it is loaded several times at a height.
    for (int time = 0; time < 2; ++time) {
        LoadEnv(mist);
        scene->LoadEnv(Parse(R"(<AmbientLight/><Fog Mode="5" Custom0="1"/>)"), "land.scn", false, {0, 30, 0});
        // The height of 30 is added to both limits: 1 becomes 31, and the missing Custom1 becomes
        // 0 + 30. If values of the mist remained, Custom1 would be 39 and the density 0.5.
        EXPECT_EQ(getFog(), std::tuple(5, 31, 30, 0));
    }
    scene->LoadEnv(Parse("<AmbientLight/>"), "land.scn", false);
    EXPECT_EQ(std::get<0>(getFog()), FogDesc::kNone);
}

TEST_F(Environment, DetectsAMissingBackgroundColor) {
    EXPECT_FALSE(environment.HasChosenBackground());
    // All three cases end with the same opaque black, so the colour alone cannot tell whether the
    // file chose it. The case without a colour comes second, to show that an earlier choice is
    // forgotten.
    for (const auto &[children, attributes, isChosen] : {std::tuple("", R"(BackGroundColor="0")", true),
                                                         {"", "", false},
                                                         {R"(<BackgroudColor Color="255,0,0,0"/>)", "", true}}) {
        LoadEnv(children, attributes);
        EXPECT_EQ(environment.backgroundColor.value, 0xFF000000);
        EXPECT_EQ(environment.HasChosenBackground(), isChosen);
    }
}

// With the shader of the other kind, height fog would be invisible, and linear fog would hide everything.
TEST_F(Environment, EachFogTypeHasItsOwnShaders) {
    // Returns the value of the last macro, or an empty string if the scene has none, as with the
    // linear fog that is loaded first.
    const auto getShaders = [&] {
        const auto macros = scene->GetMacros();
        return macros.empty() ? std::string() : macros.back().value;
    };
    LoadEnv(R"(<AmbientLight/><Fog Mode="4" End="40"/>)");
    EXPECT_EQ(getShaders(), "");
    LoadEnv(R"(<AmbientLight/><Fog Mode="5"/>)");
    EXPECT_EQ(getShaders(), "FOG_TYPE_HEIGHT");
    // Sets the same mode 4 that the first file had. After height fog the scene must name the
    // linear shader explicitly.
    scene->SetFogParams({.mode = FogDesc::kLinear, .end = 40});
    EXPECT_EQ(getShaders(), "FOG_TYPE_LINEAR");
    for (const auto &[mode, shaders] :
         {std::pair(FogDesc::kExponential, "FOG_TYPE_EXP"), {FogDesc::kExponentialSquared, "FOG_TYPE_EXP2"}}) {
        scene->SetFogParams({.mode = mode, .density = 0.01f});
        EXPECT_EQ(getShaders(), shaders);
    }
    // A mode in the attributes must select the shader just as a Fog element does.
    LoadEnv("<AmbientLight/>", R"(FogMode="5")");
    EXPECT_EQ(getShaders(), "FOG_TYPE_HEIGHT");
    LoadEnv(R"(<AmbientLight/><Fog Mode="1"/>)");
    EXPECT_EQ(getShaders(), "FOG_TYPE_LINEAR");
}

TEST_F(Environment, ReflectionsCanBeRotatedWithoutTheirOwnTexture) {
    // The nine numbers are three rows, so the first row is 0, 0, -1. No Reflect texture is given,
    // and the rotation must still apply.
    LoadEnv(R"(<AmbientLight><PBR ReflectRot="0,0,-1,0,1,0,1,0,0"/></AmbientLight>)");
    EXPECT_EQ(environment.reflectionRotation.GetRow(0), (Vector3{0, 0, -1}));
    // A PBR element without a rotation brings back the unrotated first row instead of keeping the
    // previous one.
    LoadEnv("<AmbientLight><PBR/></AmbientLight>");
    EXPECT_EQ(environment.reflectionRotation.GetRow(0), (Vector3{1, 0, 0}));
}

TEST_F(Environment, BlendsToTheTargetValues) {
    SceneFile file;
    file.AddLight("Scene", {{"Name", "sun"}}, {1, 1, 1, 1});
    Load(file);
    // Refers to an object of the loaded scene file, so it must not be used after the file is
    // unloaded at the end of the test.
    const ILight &sun = *Find<ILight>("sun", TypeId::kLight);
    const utils::XmlDoc dusk =
        Parse(R"(<WeatherIntensity RainIntensity="1"/><Fog Color="255,0,0,0" Start="10" End="50"/>
        <Lights><L Name="sun" Intensity="3"><Diffuse><K Color="1,0,0,1"/></Diffuse></L></Lights>
        <AmbientLight><PBR Exposure="2"/></AmbientLight>)");
    // Collects one value from each group that a blend changes. The expected lists below follow
    // this order.
    const auto state = [&] {
        return std::vector{environment.weather[0],
                           environment.fog.color.current.r,
                           environment.fog.start.current,
                           environment.fog.end,
                           environment.lightmapWeight[2],
                           environment.exposure,
                           sun.GetIntensity(),
                           sun.GetDiffuse().g,
                           environment.shadowColor.a};
    };
    // The alpha of 7 is limited to 1 before the blend starts. Otherwise it would not be 0.5
    // halfway.
    EnvBlendOptions options = {.lightmapWeight = {1, 1, 4, 0}, .shadowColor = {0, 0, 0, 7}, .duration = 1000};
    scene->BlendEnv(dusk, options);
    Wait(500);
    // After 500 of 1000 ms each value is halfway: the intensity goes from 1 to 3 and is 2, the
    // exposure from 1 to 2 and is 1.5, and the fog end from 0 to 50 and is 25.
    EXPECT_EQ(state(), (std::vector<float>{0.5, 0.5, 5, 25, 2, 1.5, 2, 0.5, 0.5}));
    // Far more time than the blend needs, to show that values stop at their targets instead of
    // running past them.
    Wait(9000);
    EXPECT_EQ(state(), (std::vector<float>{1, 0, 10, 50, 4, 2, 3, 0, 1}));
    // A finished blend must not write its targets again, so a value that is set afterwards stays.
    environment.weather[0] = 0.25f;
    Wait(1);
    EXPECT_EQ(environment.weather[0], 0.25f);

    // With a duration of 0 the targets apply within the call, so no waiting is needed before the
    // check.
    options.duration = 0;
    scene->BlendEnv(dusk, options);
    EXPECT_EQ(environment.weather[0], 1);
    options.duration = 1000;
    scene->BlendEnv(dusk, options);
    // Unloads the file with the light in the middle of a blend that changes this light. No check
    // follows: the blend just has to survive the remaining time.
    files.Unload(0);
    Wait(500);
}

TEST_F(Environment, BlendsFogSmoothly) {
    // Gets the fog in the form that the renderer receives. During a blend it can differ from the
    // fog stored in the environment, so smoothness is measured here.
    const auto getShown = [&] {
        render::SceneEnvironment shown;
        environment.Describe(shown);
        return shown.fog;
    };
    // Returns the amount of fog at a distance of 50, and 1 above the ground.
    const auto getShare = [&] {
        const auto fog = getShown();
        const float thickness = 50 * fog.density;
        // The part of the height range that lies above the point. With limits 0 and 9 it is 8 / 9.
        // The lower bound of 0.001 avoids a division by zero if both limits are equal.
        const float below = (fog.maxHeight - 1) / std::max(fog.maxHeight - fog.minHeight, 0.001f);
        // Indexed by the fog mode, and modes 0 and 1 count as no fog. All entries are computed
        // each time, so the linear one may be infinite or NaN when start equals end, but only the
        // entry of the current mode is used.
        const float shares[] = {0,
                                0,
                                1 - std::exp(-thickness),
                                1 - std::exp(-thickness * thickness),
                                (50 - fog.start) / (fog.end - fog.start),
                                1 - std::exp(-thickness * below)};
        // Linear fog from 5 to 80 gives 45 / 75 = 0.6 at a distance of 50. Outside its range the
        // formula leaves 0 to 1, hence the clamp.
        return std::clamp(shares[fog.mode], 0.f, 1.f);
    };
    const auto getFog = [&] {
        const auto fog = getShown();
        return std::tuple(fog.mode, fog.color, fog.density, fog.start, fog.end, fog.minHeight, fog.maxHeight, fog.power,
                          fog.extra[0], fog.distance);
    };
    // One fog for each mode, so index i has mode i + 1. The checks after the loops rely on this
    // order and on the end of 80 in airs[3].
    const std::string airs[] = {R"(<Fog Mode="1" Color="255,90,100,110"/>)",
                                R"(<Fog Mode="2" Color="255,200,210,220" Density="0.02"/>)",
                                R"(<Fog Mode="3" Color="255,160,160,190" Density="0.03"/>)",
                                R"(<Fog Mode="4" Color="255,250,240,230" Start="5" End="80"/>)",
                                R"(<Fog Mode="5" Density="0.04" Custom0="0" Custom1="9" fog_info_ex="4,3,2,1"/>)"};
    // Tries each ordered pair, including blends from a fog to itself, because the way between two
    // modes can differ by direction.
    for (const std::string &before : airs)
        for (const std::string &after : airs) {
            SCOPED_TRACE(before + after);
            LoadEnv("<AmbientLight/>" + before);
            float last = getShare(), leap = 0;
            scene->BlendEnv(Parse(after), {.duration = 1000});
            // The last comparison is at 1000 ms, where the blend ends, and the last wait goes 20
            // ms beyond it.
            for (int step = 0; step <= 50; ++step, Wait(20)) {
                leap = std::max(leap, std::abs(getShare() - last));
                last = getShare();
            }
            // An even change from 0 to 1 would be 0.02 for each step. The limit leaves room for
            // curved changes, but a sudden switch between visibly different fogs exceeds it.
            EXPECT_LT(leap, 0.08f);
            const auto blended = getFog();
            // Loads the target directly, to show that a finished blend leaves the same fog as a
            // plain load, with nothing of the fog before it.
            LoadEnv("<AmbientLight/>" + after);
            EXPECT_EQ(blended, getFog());
        }
    // If a script or a file sets the fog during a blend, that value wins.
    scene->BlendEnv(Parse(airs[1]), {.duration = 1000});
    LoadEnv("<AmbientLight/>" + airs[3]);
    Wait(500);
    EXPECT_EQ(std::pair(environment.fog.mode, environment.fog.end), std::pair(4, 80.f));
    scene->BlendEnv(Parse(airs[1]), {.duration = 1000});
    scene->SetFogParams({.mode = FogDesc::kLinear, .end = 40});
    // Longer than the blend would last, so the result shows that the blend does not overwrite the
    // value later on.
    Wait(2000);
    EXPECT_EQ(std::pair(environment.fog.mode, environment.fog.end), std::pair(4, 40.f));
    LoadEnv("<AmbientLight/>" + airs[3]);
    // A new blend can replace one that is still running. Nothing of the old one may remain.
    for (const char *next : {R"(<Fog Mode="4" Start="5"/>)", "<WeatherIntensity/>"}) {
        scene->BlendEnv(Parse(airs[4]), {.duration = 1000});
        Wait(400);
        // On the way to height fog, the shown end of the linear fog moves far beyond its 80. This
        // makes sure that the first blend has changed something that the next one must undo.
        EXPECT_GT(getShown().end, 200);
        scene->BlendEnv(Parse(next), {.duration = 1000});
        Wait(2000);
        EXPECT_EQ(getShown().end, 80);
    }
    // If the scene moves during the blend, the height of the fog must move too.
    scene->BlendEnv(Parse(airs[4]), {.duration = 1000});
    Wait(400);
    scene->TranslateAll({0, 30, 0});
    Wait(2000);
    // The target has limits 0 and 9, and the move adds 30 to both, although it happens before the
    // blend is over.
    EXPECT_EQ(std::pair(getShown().minHeight, getShown().maxHeight), std::pair(30.f, 39.f));
}

TEST_F(Environment, TheSkyHasAMaterialAndATint) {
    MaterialFile paint = {.technique = "common\\shader\\sky.fx::TShader", .mode = 1};
    // The faces of the box point inwards, because the camera looks at the sky from inside.
    Save("sky", ModelFile::Of(Shape::Box({1, 1, 1}).InsideOut(), paint));
    Add("green.gim", Cell(1) * 10).GetSpaceNode()->SetScale({10, 10, 10});
    // Changes the shared paint and encodes it into the element, so each call gives an environment
    // with the same model and another tint.
    const auto sky = [&](std::vector<float> tint) {
        paint.values = {{"SkyboxTintColor", tint}};
        return R"(<Sky Path="sky.gim"><Material>)" + EncodeTextXml(paint.ToNode()) + "</Material></Sky>";
    };
    LoadEnv(sky({0, 0, 1, 1}));
    // The second letter is the green object in front of the sky. It must keep its colour in both
    // pictures.
    EXPECT_EQ(Row(), "bgbbbbbb");
    scene->BlendEnv(Parse(sky({1, 0, 0, 1})), {.duration = 100});
    Wait(100);
    EXPECT_EQ(Row(), "rgrrrrrr");
}

TEST_F(Environment, ABlendMayContainOnlyTheTintOfTheSky) {
    // The same messages for env.xml come again in the loop below, so the record of logged lines is
    // emptied here and before each round.
    common::LoggedLines::ForFiles().Clear();
    MaterialFile paint = {.technique = "common\\shader\\sky.fx::TShader", .mode = 1};
    Save("sky", ModelFile::Of(Shape::Box({1, 1, 1}).InsideOut(), paint));
    LoadEnv(R"(<Sky Path="sky.gim"/>)");
    const auto tint = [](const char *parameter) {
        // The Sky has no Path, so the tint must apply to the model that is already loaded. The
        // unknown light adds one more mistake, which has to be reported together with that of the
        // parameter.
        return std::string("<Sky><Material><Material><ParamTable><") + parameter +
               R"( Value="1,0,0,1"/></ParamTable></Material></Material></Sky><Lights><L Name="snu"/></Lights>)";
    };
    LoadEnv(tint("SkyboxTintColor"));
    EXPECT_EQ(Row(), "rrrrrrrr");
    const char *noLight = "env.xml: L.Name cannot be \"snu\"";
    EXPECT_THAT(TakeWarnings(), testing::HasSubstr(noLight));
    for (const bool isBlend : {false, true}) {
        common::LoggedLines::ForFiles().Clear();
        const utils::XmlDoc element = Parse(tint("SkyboxTintColour"));
        if (isBlend) {
            scene->BlendEnv(element, {});
            // BlendEnv gets no file name, so the mistakes are logged by a separate call that has
            // it. Both ways must give the same messages.
            LogEnvironmentDiagnostics(element, "env.xml", true);
        } else {
            scene->LoadEnv(element, "env.xml", true);
        }
        const std::string warnings = TakeWarnings();
        EXPECT_THAT(warnings, HasSubstr("unknown element <SkyboxTintColour>"));
        // One line for the parameter and one for the light. More would mean that a mistake was
        // reported twice.
        EXPECT_EQ(std::ranges::count(warnings, '\n'), 2) << warnings;
    }
}

TEST_F(Environment, TheBackgroundFillsTheWindow) {
    // Each group is a row of 16 pixels with its separating space. The picture has four rows of red
    // and green above four of blue and white, so a flipped or shifted background is noticed.
    const char *top = "rrrrrrrrgggggggg ", *bottom = "bbbbbbbbwwwwwwww ";
    rig.WritePicture("day.png", std::string(top) + top + top + top + bottom + bottom + bottom + "bbbbbbbbwwwwwwww");
    rig.WritePicture("night.png", "b");
    Add("white.gim", Cell(1));
    LoadEnv(R"(<Background TextureFile="day.png"/>)");
    EXPECT_EQ(Show().Letters(8, 4), "rwrrgggg rrrrgggg bbbbwwww bbbbwwww");
    // With a weight of 1 only the night picture is visible, which is blue everywhere.
    scene->SetBackground("day.png", "night.png", 1);
    EXPECT_EQ(Row(), "bwbbbbbb");
    // Checks a single pixel far to the right and far down, since the letters only sample the
    // picture.
    EXPECT_EQ(Show().At(127, 63), Rgb(kBlue));
    scene->SetBackgroundVisible(false);
    // Only the background disappears. The object in the second column stays.
    EXPECT_EQ(Row(), ".w......");
}

TEST_F(Environment, PostProcessFilesSetStagesAndParameters) {
    render::IRenderer &renderer = rig.renderer;
    ASSERT_TRUE(renderer.InitPostProcess());
    // The stages are activated before the lookup below, which uses their materials without a null
    // check.
    for (const char *stage : {"bloom", "color_grading"}) renderer.SetPostProcessActive(stage, true, 0);
    const auto params = [&](const char *stage) { return renderer.GetPostProcessMaterial(stage, 0)->GetParamTable(); };
    // For this parameter the two bytes of the first case mean true, and the English word does not.
    // The active attribute, on the other hand, does take the word true.
    for (const auto &[word, isTrue] : {std::pair("\xD5\xE6", true), {"true", false}}) {
        // The unknown parameter and the unknown stage stand between valid entries, so they must be
        // skipped without stopping the rest.
        Write("post.xml",
              std::string(R"(<Stages><bloom active="true"><P Key="Threshold" Val="0.25"/><P Key="no"/></bloom>
            <unknown/><color_grading active="true"><P Key="mask_enable" Val=")") +
                  word + R"("/></color_grading></Stages>)");
        LoadEnv(R"(<PostProcess config="post.xml"/>)");
        // Neither 0 nor 1, so a parameter that cannot be read makes the check fail in both cases.
        int32_t mask = -1;
        params("color_grading")->GetInt("mask_enable", mask);
        EXPECT_EQ(mask, isTrue);
    }
    float threshold = 0;
    params("bloom")->GetFloat("Threshold", threshold);
    EXPECT_EQ(threshold, 0.25f);
    EXPECT_TRUE(renderer.QueryPostProcess("bloom"));
    // Here the stages lie inside another root element, which must work too. A stage without the
    // active attribute is switched off.
    Write("off.xml", "<Kivo><Stages><bloom/></Stages></Kivo>");
    scene->LoadPostProcess("off.xml");
    EXPECT_FALSE(renderer.QueryPostProcess("bloom"));
    scene->LoadPostProcess("none.xml");
    EXPECT_THAT(TakeWarnings(), HasSubstr("load postprocess error none.xml"));
}

TEST_F(Environment, LogsMistakesInPostProcessFiles) {
    ASSERT_TRUE(rig.renderer.InitPostProcess());
    const std::string right = R"(<Stages><bloom active="true"><P Key="Threshold" Val="0.25"/></bloom>
        <color_grading active="true"><P Key="mask_enable" Val="false"/></color_grading></Stages>)";
    int count = 0;
    // Puts one slip into the correct text, loads it as a new file and returns the warnings. The
    // word must occur in the text, because replace throws if find returns npos.
    const auto complain = [&](std::string_view word, const char *slip) {
        std::string text = right;
        text.replace(text.find(word), word.size(), slip);
        // The first replacement changed the start tag, so the last match is the end tag. Both must
        // change, or the XML would not be well formed.
        if (word == "bloom") text.replace(text.rfind(word), word.size(), slip);
        const std::string path = "post" + std::to_string(count++) + ".xml";
        Write(path, text);
        scene->LoadPostProcess(path.c_str());
        return TakeWarnings();
    };
    // Shows that the correct text has no warnings. It also uses up post0.xml, so the case in row n
    // of the table below must expect post n.
    EXPECT_EQ(complain("bloom", "bloom"), "");
    for (const auto &[word, slip, warning] : {std::tuple("bloom", "blom", "post1.xml: unknown element <blom>"),
                                              {"active", "actve", "post2.xml: unknown attribute bloom.actve"},
                                              {"true", "yes", "post3.xml: bloom.active cannot be \"yes\""},
                                              {"Threshold", "Treshold", "post4.xml: P.Key cannot be \"Treshold\""},
                                              {"Key", "Kay", "post5.xml: unknown attribute P.Kay"},
                                              {"Val", "Vla", "post6.xml: unknown attribute P.Vla"},
                                              {"0.25", "low", "post7.xml: P.Val cannot be \"low\""},
                                              {"0.25", "0,25", "post8.xml: P.Val cannot be \"0,25\""},
                                              {"false", "true", "post9.xml: P.Val cannot be \"true\""}}) {
        const std::string warnings = complain(word, slip);
        EXPECT_THAT(warnings, HasSubstr(warning));
        // One slip must give one line, without further warnings that follow from it.
        EXPECT_EQ(std::ranges::count(warnings, '\n'), 1) << warnings;
    }
}

TEST_F(Environment, APostProcessFileAppliesWhileItsSceneIsActive) {
    render::IRenderer &renderer = rig.renderer;
    ASSERT_TRUE(renderer.InitPostProcess());
    renderer.SetPostProcessActive("bloom", true, 0);
    render::IParamTable &params = *renderer.GetPostProcessMaterial("bloom", 0)->GetParamTable();
    const auto state = [&] {
        float threshold = 0;
        params.GetFloat("Threshold", threshold);
        return std::pair(renderer.QueryPostProcess("bloom"), threshold);
    };
    // Remembered before any file is loaded, because leaving the scene later must bring back this
    // state and not fixed defaults.
    const auto without = state();
    Write("glow.xml", R"(<Stages><bloom active="true"><P Key="Threshold" Val="0.25"/></bloom></Stages>)");
    Write("glare.xml", R"(<Stages><bloom active="true"><P Key="Threshold" Val="0.125"/></bloom></Stages>)");
    Scene *next = NewScene();
    next->LoadPostProcess("glow.xml");
    // The new scene is not active yet, so its file must wait.
    EXPECT_EQ(state(), without);
    world.SetActiveScene(next);
    EXPECT_EQ(state(), std::pair(true, 0.25f));
    // Now the scene is active, so a second file applies at once and replaces the first.
    next->LoadPostProcess("glare.xml");
    EXPECT_EQ(state(), std::pair(true, 0.125f));
    world.SetActiveScene(scene);
    EXPECT_EQ(state(), without);

    // Values that a script sets in the meantime must not change.
    world.SetActiveScene(next);
    params.SetFloat("Threshold", 0.75f);
    // Releasing the active scene switches its stage off. The threshold is no longer the 0.125 from
    // the file, so it is left at the 0.75 that was set by hand.
    next->Release();
    EXPECT_EQ(state(), std::pair(false, 0.75f));
}

// --- Point clouds

const PointCloudFile kCube = {.levels = {0, 1, 2, 3, 4, 5, 6, 7}};

bool Read(PointCloudData &data, const std::string &bytes) {
    return data.Read({reinterpret_cast<const uint8_t *>(bytes.data()), bytes.size()});
}

TEST_F(SceneStage, APointCloudLightsObjectsNearby) {
    // The scene names only cloud.bin, so the loader has to find it in the light map folder of the
    // scene's content.
    Write("maps/town0_content/lightmap/cloud.bin", kCube.Bytes());
    SceneFile file;
    file.Add("Scene/PointCloud", {{"Path", "cloud.bin"}});
    math3d::Matrix placement;
    placement.MakeTranslation(0, 0, 10);
    Load(file, &placement);
    const auto sample = [&](const Vector3 &point) {
        // The first value starts at -1, which no corner has. If it is still there afterwards, the
        // point was outside the cloud.
        PointCloudData::Record record = {-1};
        scene->GetPointClouds().Sample(point, record);
        return record[0];
    };
    // The cloud starts at z = 10 and extends towards smaller z, so z = 9 is one full unit inside
    // and gives the last corner.
    EXPECT_EQ(sample({1, 1, 9}), 7);
    EXPECT_EQ(sample({0.5f, 0.25f, 9.25f}), 0.5f + 2 * 0.25f + 4 * 0.75f);
    // Besides points just outside, NaN and a huge coordinate must be refused, since neither can be
    // turned into a cell index.
    for (const Vector3 &outside : {Vector3{-0.5f, 0, 10}, {0, 0, 10.5f}, {NAN, 0, 10}, {1e30f, 0, 10}})
        EXPECT_EQ(sample(outside), -1);
    scene->TranslateAll({5, 0, 0});
    // After the move by 5, this point lies where x = 1 was before, so it gives corner 1.
    EXPECT_EQ(sample({6, 0, 10}), 1);
    scene->ClearPointCloud();
    EXPECT_EQ(scene->GetPointClouds().GetCount(), 0);
}

TEST(PointCloud, CellsOfOneUnitAreCombined) {
    CapturedLog log;
    PointCloudData left, right, fine;
    // Each cloud has a single record, so none of them contains a whole cell. The manager receives
    // their addresses, and they are declared before it so that they outlive it.
    ASSERT_TRUE(Read(left, PointCloudFile{.size = {1, 1, 1}, .levels = {2}, .version = {}}.Bytes()));
    ASSERT_TRUE(Read(right, PointCloudFile{.size = {1, 1, 1}, .min = {1, 0, 0}, .levels = {4}}.Bytes()));
    ASSERT_TRUE(Read(fine, PointCloudFile{.size = {1, 1, 1}, .unit = 0.5f, .levels = {9}}.Bytes()));
    PointCloudMgr clouds;
    PointCloudData::Record record;
    // The first cloud sets the unit to 1, so the cloud with a unit of 0.5 is refused. Adding the
    // same cloud twice does no harm to the result below.
    clouds.Add(&left), clouds.Add(&left), clouds.Add(&fine);
    EXPECT_TRUE(log.Has("point cloud data is not match: system unit 1.000000, input data unit 0.500000"));
    // The record at x = 1 is still missing, so there is nothing to blend with.
    EXPECT_FALSE(clouds.Sample({0.5f, 0, 0}, record));
    clouds.Add(&right);
    ASSERT_TRUE(clouds.Sample({0.5f, 0, 0}, record));
    // Halfway between the 2 of the left cloud and the 4 of the right one.
    EXPECT_EQ(record[0], 3);

    // Each value equals its index, so the packed list shows where it goes. The record has three
    // blocks of nine: values 1, 2, 3, 0 of each block come first, then 4 to 7 of each, then the
    // last of each, and a constant 1 at the end.
    std::iota(record.begin(), record.end(), 0.f);
    EXPECT_THAT(PointCloudData::Pack(record),
                testing::ElementsAreArray({1, 2, 3,  0,  10, 11, 12, 9,  19, 20, 21, 18, 4,  5,
                                           6, 7, 13, 14, 15, 16, 22, 23, 24, 25, 8,  17, 26, 1}));
}

TEST(PointCloud, RefusesBrokenFiles) {
    CapturedLog log;
    const std::string whole = kCube.Bytes();
    // In turn: a file that is one byte short, an unsupported version, a unit of zero, a size whose
    // product of 2^90 does not fit into 64 bits, and an empty file.
    const std::string cases[] = {whole.substr(0, whole.size() - 1), PointCloudFile{.version = 2}.Bytes(),
                                 PointCloudFile{.unit = 0, .levels = {1}}.Bytes(),
                                 PointCloudFile{.size = {1 << 30, 1 << 30, 1 << 30}, .version = {}}.Bytes(), ""};
    for (const std::string &bytes : cases) {
        PointCloudData data;
        EXPECT_FALSE(Read(data, bytes));
        EXPECT_TRUE(data.IsEmpty());
    }
    PointCloudData bare, later;
    // The first eight bytes alone are accepted, although a file that breaks off inside its data is
    // not.
    EXPECT_TRUE(Read(bare, whole.substr(0, 8)));
    // Four extra bytes make the read return false, but the data before them is kept and can be
    // used.
    EXPECT_FALSE(Read(later, whole + "????"));
    // The nearest corner is taken: 0.6 rounds to 1 and 0.4 to 0, which gives corner 1.
    EXPECT_EQ((*later.FindCell({0.6f, 0.4f, 0}))[0], 1);
}

} // namespace
} // namespace kivo::tests
