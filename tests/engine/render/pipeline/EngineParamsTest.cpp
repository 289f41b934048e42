// Checks the value of every shader semantic. The test effect has a single parameter, and draws its bits: each pixel
// shows one number.
#include "engine/render/pipeline/EngineParams.h"
#include "engine/kvimage/PixelFormats.h"
#include "engine/render/pipeline/LightBase.h"
#include "engine/render/shadow/IShadowMap.h"
#include "engine/render/target/IRenderCommand.h"
#include "tests/engine/render/pipeline/Stage.h"

namespace kivo::render {
namespace {

using Numbers = std::vector<float>;

// One number takes one pixel column, so the window must be at least as wide as the longest
// parameter: four light records of 20 numbers fill exactly 80 columns.
constexpr int32_t kWidth = 80, kHeight = 16;

Numbers operator+(Numbers a, const Numbers &b) { return a.insert(a.end(), b.begin(), b.end()), a; }

// Gives a matrix in row order for row vectors, so the translation stands in the last row, at
// indices 12 to 14. It covers the matrices here that scale and shift without rotation.
Numbers Scale(float x, float y, float z, math3d::Vector3 shift) {
    return {x, 0, 0, 0, 0, y, 0, 0, 0, 0, z, 0, shift.x, shift.y, shift.z, 1};
}

// Lays out five rows of four numbers: the cone of a spot light, color and type, the light's own
// shader parameters, position or direction with the range, and cutoff and bias. The defaults suit
// a light without a cone or parameters of its own; tests that need other values there write the
// numbers out.
Numbers Record(math3d::Vector3 color, float type, math3d::Vector3 position, float range = 0.001f) {
    return {0, 0, 0,          0,          color.x,    color.y, color.z, type, 0, 0,
            0, 0, position.x, position.y, position.z, range,   1,       0,    0, 0};
}
// An empty slot is still filled. Its color and type are 0 as for a light that is switched off, but
// its position is this fixed one, so the tests can tell the two apart.
const Numbers kNoLight = Record({}, 0, {135.103f, 0, 0});

// Passes a ready texture off as a shadow map, so a light can have one without a shadow pass. It
// holds a bare pointer, so the texture must outlive the light.
struct FakeShadowMap : IShadowMap {
    explicit FakeShadowMap(ITexture *texture) : texture(texture) {}
    TextureSize GetSize() const override { return texture->GetSize(); }
    ITexture *GetShadowTexture() const override { return texture; }
    ISceneContext *GetSceneContext() override { return nullptr; }
    void OnQualityChanged() override {}
    void DetachLight(const ILightBase &) override {}
    ITexture *const texture;
};

class EngineParamsTest : public testing::Test, protected Stage {
protected:
    explicit EngineParamsTest(const std::string &settings = {}) : Stage(settings, kWidth, kHeight) {
        // Positions from 0 to 1 become -1 to 1, so the square fills the viewport whatever its
        // matrices are. Tests can therefore change the world matrix and the camera and still find
        // the numbers in the same pixels.
        folder.Write("paint_gl.vs", "in vec3 position; void main() { gl_Position = vec4(2 * position.xy - 1, 0, 1); }");
        square.SetLightUsage(&scene->GetLightUsage());
        // The scene keeps the address, so a test can change `environment` later, between two
        // paints, without setting it again.
        scene->SetEnvironment(&environment);
    }
    // The frame parameters are global and hold bare pointers to textures, so they are emptied
    // before the next test can read them.
    ~EngineParamsTest() override { g_frameParams = {}; }

    // `shade` computes the pixel's color from the uniform `value`.
    Picture Paint(const std::string &parameter, const std::string &uniform, const std::string &shade) {
        // A test paints many effects in one folder. The counter gives each its own files, so no
        // effect overwrites or reuses the shaders of an earlier one.
        const std::string name = "paint" + std::to_string(effectCount_++);
        folder.Write(name + ".kfx", parameter + "technique TShader { pass { VertexShader = \"paint.vs\" vs_3_0 main;" +
                                        "PixelShader = \"" + name + ".ps\" ps_3_0 main; } }");
        folder.Write(name + "_gl.ps",
                     "uniform " + uniform + "; out vec4 colour; void main() { colour = " + shade + "; }");
        square.SetTechnique(renderer.CreateTechniqueByName(name + ".fx::TShader").get());
        return Show([&] { queue(); });
    }

    // Declares the parameter with enough rows for the expected numbers, draws it, and compares
    // pixel by pixel. Only the expected numbers are compared, so a test may check just the start
    // of a parameter. An integer is converted to float in the shader and is the same in all
    // pixels.
    void ExpectNumbers(const std::string &semantic, const Numbers &expected, bool isInt = false) {
        // Rounds up to whole rows of four: 11 numbers need (11 + 3) / 4 = 3 rows, and a single
        // number needs one.
        const std::string rows = "[" + std::to_string((expected.size() + 3) / 4) + "]";
        // The pixel column selects the number: column 6 shows value[1][2].
        const std::string number = isInt ? "float(value)" : "value[int(gl_FragCoord.x) / 4][int(gl_FragCoord.x) % 4]";
        const Picture picture =
            Paint((isInt ? "int value : " : "float4 value" + rows + " : ") + semantic + ";",
                  isInt ? "int value" : "vec4 value" + rows,
                  "vec4(uvec4(floatBitsToUint(" + number + ")) >> uvec4(24, 16, 8, 0) & 255u) / 255");
        // The shader puts the highest byte of the float in red and the lowest in alpha. Shifting
        // the ARGB value left by 8 drops alpha and puts red on top again: 1.0 is 0x3f800000, is
        // read as 0x3f8000 in the color bits, and becomes 0x3f800000. The lost byte changes a
        // number by about 3e-5 of its value at most, which the relative tolerance of 2e-4 covers.
        // The absolute part is for expected zeros.
        for (uint32_t i = 0; i < expected.size(); ++i)
            EXPECT_NEAR(std::bit_cast<float>(picture.Argb(i, 8) << 8), expected[i], 1e-6 + 2e-4 * std::abs(expected[i]))
                << semantic << "[" << i << "]";
    }
    void ExpectNumbers(std::initializer_list<std::pair<const char *, Numbers>> cases) {
        for (const auto &[semantic, expected] : cases) ExpectNumbers(semantic, expected);
    }

    // Samples one point, the middle of a flat texture or the upward direction of a cube, and
    // paints the whole square with it. One pixel is therefore enough to read the result.
    Rgb ReadTexture(const std::string &semantic, bool isCube = false) {
        return Paint("texture value : " + semantic + "; SamplerTexture[0] = value;",
                     isCube ? "samplerCube value" : "sampler2D value",
                     isCube ? "texture(value, vec3(0, 1, 0))" : "texture(value, vec2(0.5))")
            .At(8, 8);
    }
    ITexture *Plain(uint32_t color) { return renderer.GetDefaultTexture(color, TextureKind::Normal); }

    // `red` sets both the red channel and the x position, which makes a light recognizable in the
    // records. The intensity of 2 doubles the color: red 3 is expected as color {6, 1, 0} at {3,
    // 2, 3}. The direction has length 1, so normalizing would not change it.
    LightBase &AddLight(LightType type, float red) {
        auto &light = static_cast<LightBase &>(*lights.emplace_back(renderer.CreateLight(type)));
        light.SetDiffuse({red, 0.5f, 0, 1});
        light.SetIntensity(2);
        light.SetPosition({red, 2, 3});
        light.SetDirection({0, 0.6f, 0.8f});
        light.SetRange(40);
        scene->GetLightUsage().AddLight(&light);
        return light;
    }

    SceneEnvironment environment;
    std::vector<std::unique_ptr<ILightBase>> lights;
    IRenderContext &square = Square(0xffff0080, 0);
    // Paint goes through this function, so a test changes how its frames are built by assigning
    // another one, for example with another step, target or viewport.
    std::function<void()> queue = [this] { Queue(); };

private:
    int effectCount_ = 0;
};

// The matrices can be checked by hand. The camera gives scales of 2 / 4, 2 / 8 and 1 / (11 - 1).
// For WorldViewProjection, x has the scale 2 * 0.5 = 1 and the shift (3 - 2) * 0.5 = 0.5, and z
// has the shift 10 * 0.1 - 0.1 = 0.9.
TEST_F(EngineParamsTest, Transforms) {
    square.SetWorldMatrix(Place(3, 10, 2));
    camera->SetOrtho(4, 8, 1, 11); // the center is at 2, 0.5, 0
    ExpectNumbers({
        {"World", Scale(2, 1, 1, {3, 0, 10})},
        {"View", Scale(1, 1, 1, {-2, -0.5f, 0})},
        {"Projection", Scale(0.5f, 0.25f, 0.1f, {0, 0, -0.1f})},
        {"WorldView", Scale(2, 1, 1, {1, -0.5f, 10})},
        {"ViewProjection", Scale(0.5f, 0.25f, 0.1f, {-1, -0.125f, -0.1f})},
        {"WorldViewProjection", Scale(1, 0.25f, 0.1f, {0.5f, -0.125f, 0.9f})},
        {"InverseWorld", Scale(0.5f, 1, 1, {-1.5f, 0, -10})},
        {"InverseView", Scale(1, 1, 1, {2, 0.5f, 0})},
        {"InverseWorldView", Scale(0.5f, 1, 1, {-0.5f, 0.5f, -10})},
        {"InverseViewProjection", Scale(2, 4, 10, {2, 0.5f, 1})},
        {"CameraInfo", {0.5f, 0.25f, 0.1f, -0.1f}},
        {"CameraPosition", {2, 0.5f, 0}},
    });
    camera->SetPerspective(90, 1, 1, 100);
    // With the near plane at 1 and the far plane at 100, the numbers are (1 - 100) / 2 and (1 +
    // 100) / 2.
    ExpectNumbers("ZBufferParams", {-49.5f, 50.5f, 0, 0});
    ExpectNumbers("World", {2, 0, 0, 0}); // only as many numbers as the parameter has

    const auto commands = renderer.CreateRenderCommand();
    // The matrix takes pixels of this viewport to clip space: y = 4 gives 4 * -0.25 + 2 = 1, y =
    // 12 gives -1, and the depths 0.25 and 0.75 give 0 and 1. Row 8, where the numbers are read,
    // lies inside the viewport.
    commands->SetViewport({0, 4, kWidth, 8, 0.25f, 0.75f});
    queue = [&] { Queue(StepType::Forward, kBackBuffer, commands.get()); };
    ExpectNumbers("ViewportTrans", Scale(2.f / kWidth, -0.25f, 2, {-1, 2, -0.5f}));
    EXPECT_EQ(GetWarnings(), "");
}

TEST_F(EngineParamsTest, Scene) {
    // Nearly all values differ from each other, so a semantic that reads the wrong field fails.
    // The fog color passes through bytes: 0.5 * 255 is cut to 127, and 2 * 255 = 510 wraps around
    // to 254.
    environment = {
        .ambient = {1, 2, 3, 4},
        .skyColor = {5, 6, 7, 8},
        .shadowColor = {9, 10, 11, 12},
        .fog = {2, {0.5f, 1, 2, 0}, 0.25f, 10, 20, 30, 40, 3, 0.125f, {4, 3, 2, 1}, Plain(kRed), 0x00ff8000, 600},
        .weather = {13, 14, 15, 16},
        .illuminationParams = {17, 18, 19, 20},
        .lightMapWeights = {21, 22, 23, 24},
        .lightMapTint = 0x33ff0080,
        .lightMapTintFactor = 25,
        .characterLightFactor = 26,
        .mainLightInLightMap = true,
        .rnmWeights = {27, 28, 29},
        .reflectionRotation = {{{1, 2, 3}, {4, 5, 6}, {7, 8, 9}}},
        .exposure = 30};
    environment.shRed.fill(31);
    environment.shGreen.fill(32);
    environment.shBlue.fill(33);
    scene->SetStaticEnvironment({1, 2, 3, 4, 5, 6, 7, 8, 9, 10, 11});
    ExpectNumbers({
        {"Ambient", {1, 2, 3, 4}},
        {"SkyColor", {5, 6, 7, 8}},
        {"ShadowColor", {9, 10, 11, 12}},
        {"WeatherIntensity", {13, 14, 15, 16}},
        {"SceneIllumMapParam", {17, 18, 19, 20}},
        {"LightMapWeight", {21, 22, 23, 24}},
        {"LightmapTintColor", {1, 0, 128 / 255.f, 0.2f}},
        {"LightmapTintFactor", {25}},
        {"CharacterLightFactor", {26}},
        {"MainlightLightmap", {1}},
        {"RNMWeigh", {27, 28, 29}},
        {"ReflectRot", {1, 4, 7, 0, 2, 5, 8, 0, 3, 6, 9, 0, 0, 0, 0, 1}},
        {"EnvExposure", {30}},
        {"EnvSHRed", Numbers(16, 31)},
        {"EnvSHGreen", Numbers(16, 32)},
        {"EnvSHBlue", Numbers(16, 33)},
        {"StaticEnv", {1, 2, 3, 4, 5, 6, 7, 8, 9, 10, 11, 0}},
        {"FogColor", {127 / 255.f, 1, 254 / 255.f, 0.25f}}, // alpha is the density of exponential fog
        {"FogInfo", {10, 20, 30, 40}},
        {"FogInfoEX", {4, 3, 2, 1}},
        {"HeightFogDensity", {0.125f}},
        {"DistantFog", {1, 128 / 255.f, 0, 600}},
    });
    ExpectNumbers("FogEnable", {1}, true);
    environment.fog.mode = SceneEnvironment::Fog::kHeight;
    ExpectNumbers("FogMode", {5}, true);
    // Height fog puts other values in the first two numbers of FogInfo. Here the density in alpha
    // passes through a byte too: 0.25 * 255 = 63.75 is cut to 63.
    ExpectNumbers({{"FogInfo", {0.25f, 3, 30, 40}}, {"FogColor", {127 / 255.f, 1, 254 / 255.f, 63 / 255.f}}});
    environment.fog.mode = SceneEnvironment::Fog::kNone;
    ExpectNumbers("FogEnable", {0}, true);
    // Without fog, the distance moves out to 1e7 while the color stays.
    ExpectNumbers("DistantFog", {1, 128 / 255.f, 0, 1e7f});

    EXPECT_EQ(ReadTexture("FogTexture"), Rgb(kRed));
    // No illumination map or reflection has been set yet, so these two read the fallbacks. White
    // leaves a color unchanged when multiplied.
    EXPECT_EQ(ReadTexture("SceneIllumMap"), Rgb(kWhite));
    EXPECT_NE(ReadTexture("EnvReflect", true), Rgb(0, 32)); // the engine's default sky
    environment.illuminationMap = Plain(kGreen);
    environment.reflection = renderer.GetDefaultTexture(kBlue, TextureKind::Cube);
    EXPECT_EQ(ReadTexture("SceneIllumMap"), Rgb(kGreen));
    EXPECT_EQ(ReadTexture("EnvReflect", true), Rgb(kBlue));
    EXPECT_EQ(GetWarnings(), "");
}

TEST_F(EngineParamsTest, Frame) {
    // The time needs more than float precision, since floats near 1e10 are about 1000 apart. The
    // shader gets the remainder: 10000123456 % 100000 = 23456 milliseconds, or 23.456 seconds. The
    // video is left out, so VideoTextureInfo describes the dummy.
    g_frameParams = {.runningTime = 1e10 + 123456,
                     .frameTime = 20,
                     .reflectionMap = Plain(kRed),
                     .reflectionHeight = 7,
                     .volumeFogColor = Plain(kGreen),
                     .volumeFogFront = Plain(kBlue),
                     .volumeFogBack = Plain(kWhite)};
    ExpectNumbers({
        {"ScreenSize", {80, 16, 1 / 80.f, 1 / 16.f}},
        {"RTSize", {80, 16, 1 / 80.f, 1 / 16.f}},
        {"FrameTime", {23.456f}},
        {"DeltaFrameTime", {20}},
        {"SceneReflectHeight", {7}},
        {"VideoTextureInfo", {1, 5}}, // for the square dummy texture
    });
    EXPECT_EQ(ReadTexture("SceneReflectMap"), Rgb(kRed));
    EXPECT_EQ(ReadTexture("TexVFogColor"), Rgb(kGreen));
    EXPECT_EQ(ReadTexture("TexVFogFront"), Rgb(kBlue));
    EXPECT_EQ(ReadTexture("TexVFogBack"), Rgb(kWhite));
    g_frameParams.video = Plain(kGreen);
    EXPECT_EQ(ReadTexture("VideoTexture"), Rgb(kGreen));

    environment.background = 0xff204060;
    // A transparent square is not part of the opaque picture, so the map holds just the
    // background. The shader doubles what it reads, 0x204060 to 0x4080c0, which distinguishes the
    // square from the bare background.
    square.SetSortLayer(layer::Transparent);
    const TexturePtr mirror = renderer.CreateTextureByFormat(32, 8, {}, TextureUsage::RenderTarget);
    const TargetId target = renderer.CreateTextureTargetWithDepth(mirror.get());
    queue = [&] { Queue(StepType::Base, target), renderer.AddRenderStep(StepType::Forward, kBackBuffer, scene.get()); };
    renderer.SetCaptureScreenOpaqueMap(true);
    renderer.SetActiveScreenOpaqueMap(true);
    EXPECT_EQ(Paint("texture value : ScreenOpaqueMap; SamplerTexture[0] = value;", "sampler2D value",
                    "2 * texture(value, vec2(0.5))")
                  .At(8, 8),
              Rgb(0x4080c0, 1));
    // The renderer's switches are set back so that they do not affect later frames.
    renderer.SetCaptureScreenOpaqueMap(false);
    renderer.SetActiveScreenOpaqueMap(false);
    EXPECT_EQ(GetWarnings(), "");
}

TEST_F(EngineParamsTest, CurrentRenderTarget) {
    const TexturePtr texture = renderer.CreateTextureByFormat(32, 8, {}, TextureUsage::RenderTarget);
    const TargetId target = renderer.CreateTextureTargetWithDepth(texture.get());
    queue = [&] { Queue(StepType::Base, target), renderer.AddRenderStep(StepType::Base, kBackBuffer, scene.get()); };
    ExpectNumbers("RTSize", {80, 16}); // although the step before has drawn to the texture

    const auto shown = renderer.CreateSceneContext();
    IRenderContext &screen = Square(kWhite, 0, 10, 4);
    screen.SetTechnique(renderer.GetSimpleTechnique(SimplePosition::World, SimpleColor::Texture).get());
    screen.SetTexture(0, texture.get());
    shown->SetCamera(camera.get());
    shown->AddRenderContext(screen);
    // The contexts are added by hand so that `square` goes to the texture and `screen` to the
    // window. `scene` is emptied first because this runs once for each Paint; `shown` keeps its
    // one context.
    queue = [&] {
        scene->Reset();
        scene->AddRenderContext(square);
        renderer.AddRenderStep(StepType::Base, target, scene.get());
        renderer.AddRenderStep(StepType::Base, kBackBuffer, shown.get());
    };
    // The size is painted as a color and seen through the texture: 32 and 8 become 0x20 in red and
    // 0x08 in green, and the reciprocals round to 0.
    EXPECT_EQ(Paint("float4 value : RTSize;", "vec4 value", "value / 255").At(8, 8), Rgb(0x200800));
    environment.background = 0xff204060;
    EXPECT_EQ(Paint("texture value : CurrentRenderTarget; SamplerTexture[0] = value;", "sampler2D value",
                    "2 * texture(value, vec2(0.5))")
                  .At(8, 8),
              Rgb(0x4080c0, 1));
}

TEST_F(EngineParamsTest, Draw) {
    // The count of 2 means rows of four. The nines lie beyond it and must not arrive, so the third
    // row is expected as zeros.
    const float bones[] = {1, 2, 3, 4, 5, 6, 7, 8, 9, 9, 9, 9};
    square.GetGeometry().SetSkinConst(bones, 2);
    square.SetDynamicGi({{{1, 2, 3}, {}, {}, {}, {}, {4, 5, 6}}});
    const InstanceRecord record{
        .lightMapRect = {0.25f, 0.5f, 0.75f, 0.625f}, .lightMapScale = {2, 3, 4}, .lightMap = Plain(kRed)};
    const math3d::Matrix shift = Place(3);
    // The instance and the matrix are set after the square is queued and still count. Both are
    // passed by address, so they must live until the frame is drawn.
    queue = [&] { Queue(), square.SetInstances({&record, 1}), square.SetMatrixSlot(0, &shift); };
    ExpectNumbers({
        {"TFactor", {1, 0, 0.50196f, 1}},
        {"SkinBones", {1, 2, 3, 4, 5, 6, 7, 8, 0, 0, 0, 0}},
        {"DynamicGi", Numbers{1, 2, 3, 0} + Numbers(16) + Numbers{4, 5, 6, 0}},
        {"TexTransform0", Scale(1, 1, 1, {3, 0, 10})},
        {"LightMapTransform", {0.5f, 0, 0, 0, 0, 0.125f, 0, 0, 0.25f, 0.5f, 1, 0, 0, 0, 0, 1}},
        {"LightMapScale", {2, 3, 4, 1}},
    });
    EXPECT_EQ(ReadTexture("LightMap"), Rgb(kRed));
}

TEST_F(EngineParamsTest, SupportsFourPointLightsAndOneDirectionalLight) {
    ExpectNumbers("DirLightAttr", kNoLight);
    EXPECT_EQ(ReadTexture("ShadowMap"), Rgb(kWhite));
    for (float red : {1, 2, 3, 4, 5, 6}) AddLight(LightType::Point, red);
    // The reference is subtracted from the color before the intensity is applied: (1 - 0.25) * 2 =
    // 1.5 and (0.5 - 0.25) * 2 = 0.5.
    lights[0]->SetPointLightRef({0.25f, 0.25f, 0, 0});
    lights[1]->SetLitEnable(false);
    const auto point = [](float red) { return Record({2 * red, 1, 0}, 1, {red, 2, 3}, 40); };
    // The light with red 2 is off and takes no slot, so the lights with red 1, 3, 4 and 5 fill the
    // four slots and the one with red 6 is left out.
    ExpectNumbers({
        {"PointLightAttrs", Record({1.5f, 0.5f, 0}, 1, {1, 2, 3}, 40) + point(3) + point(4) + point(5)},
        {"DirLightAttr", kNoLight},
        {"ShadowLightAttr", kNoLight},
        {"LightPosition", {1, 2, 3}},
    });
    ExpectNumbers("LightNum", {4}, true);

    // The entries are indices into the added lights, so 5 and 2 select the lights with red 6 and
    // red 3.
    const LightOrder order{5, 2, 30, 3}; // light 30 does not exist, so the list ends there
    square.SetLightUsage(&scene->GetLightUsage(), &order);
    ExpectNumbers("PointLightAttrs", point(6) + point(3) + kNoLight + kNoLight);
    EXPECT_EQ(GetWarnings(), "");

    square.SetLightUsage(&scene->GetLightUsage());
    AddLight(LightType::Directional, 7).SetShaderParam({1, 2, 3, 4});
    lights.back()->SetCutoffAndBias({5, 6, 7, 8});
    ExpectNumbers("DirLightAttr", {0, 0, 0, 0, 14, 1, 0, 3, 1, 2, 3, 4, 0, 0.6f, 0.8f, 0.001f, 5, 6, 7, 8});
    EXPECT_EQ(GetWarnings(), "");
    AddLight(LightType::Directional, 8);
    // The first directional light, with red 7 * 2 = 14, keeps the slot. The check runs twice to
    // draw several frames, and the error must still appear once.
    ExpectNumbers("DirLightAttr", {0, 0, 0, 0, 14});
    ExpectNumbers("DirLightAttr", {0, 0, 0, 0, 14});
    EXPECT_EQ(GetWarnings(), "[ERROR] more than one realtime dir light in the scene\n") << "not in each frame";
}

// The cone has an angle of 90 degrees, and fades from its center. Shaders use the cosine of half the angle.
TEST_F(EngineParamsTest, SpotLightsArePointLightsWithACone) {
    LightBase &spot = AddLight(LightType::Spot, 1);
    spot.SetInnerConeAngle(0);
    spot.SetOuterConeAngle(std::numbers::pi_v<float> / 2);
    // The factor makes the fade linear in the cosine c as c * slope + 1 - slope. That is 1 in the
    // center, where c = 1, and 0 at the edge, where c is the cosine of 45 degrees.
    const float slope = 1 / (1 - std::numbers::sqrt2_v<float> / 2);
    ExpectNumbers({
        {"PointLightAttrs",
         {0, 0.6f * slope, 0.8f * slope, 1 - slope, 2, 1, 0, 2, 0, 0, 0, 0, 1, 2, 3, 40, 1, 0, 0, 0}},
        {"DirLightAttr", kNoLight},
        {"ShadowLightAttr", kNoLight},
    });
    ExpectNumbers("LightNum", {1}, true);
}

TEST_F(EngineParamsTest, TheFirstLightWithAShadowMapIsTheMainLight) {
    LightBase &sun = AddLight(LightType::Directional, 1);
    sun.SetShadowMap(std::make_shared<FakeShadowMap>(Plain(kGreen)));
    sun.SetLightMatrix0(Place(1));
    sun.SetLightMatrix1(Place(2));
    sun.SetShadowAlpha(0.75f);
    sun.SetShadowBlendAll(true);
    ExpectNumbers({
        {"ShadowLightAttr", Record({2, 1, 0}, 3, {0, 0.6f, 0.8f})},
        {"DirLightAttr", kNoLight},
        {"LightDirection", {0, 0.6f, 0.8f}},
        {"LightViewProj", Scale(1, 1, 1, {1, 0, 10})},
        {"InvLightView", Scale(1, 1, 1, {2, 0, 10})},
        {"ShadowInfo", {0, 0.6f, 0.75f}},
        {"ShadowBlendAll", {1, 0.001f}},
    });
    EXPECT_EQ(ReadTexture("ShadowMap"), Rgb(kGreen));
    sun.SetLitEnable(false);
    // A main light that is switched off loses its color and type but keeps its direction, unlike
    // an empty slot.
    ExpectNumbers("ShadowLightAttr", Record({}, 0, {0, 0.6f, 0.8f}));
}

// The setting is passed to the constructor because it is read when the renderer starts, so it
// needs a fixture of its own.
struct OneLightTest : EngineParamsTest {
    OneLightTest() : EngineParamsTest("OneLightOptimize='true'") {}
};

TEST_F(OneLightTest, TheFirstLightIsTheMainLightWithoutShadows) {
    AddLight(LightType::Directional, 1);
    ExpectNumbers({{"ShadowLightAttr", Record({2, 1, 0}, 3, {0, 0.6f, 0.8f})}, {"DirLightAttr", kNoLight}});
}

// The main slot stays empty here: a point light that comes first is still listed among the point
// lights.
TEST_F(OneLightTest, APointLightKeepsItsParametersIfItIsFirst) {
    AddLight(LightType::Point, 1);
    ExpectNumbers({{"ShadowLightAttr", kNoLight}, {"PointLightAttrs", Record({2, 1, 0}, 1, {1, 2, 3}, 40)}});
}

} // namespace
} // namespace kivo::render
