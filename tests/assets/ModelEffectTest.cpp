#include "engine/render/effect/StatesCache.h"
#include "tests/assets/Studio.h"
#include "tests/engine/kvimage/ContainerFiles.h"

namespace kivo::render {
namespace {

using tests::Rgb;
using enum ShaderSemantic;

constexpr Four kWhite{1, 1, 1, 1};

Rgb Near(float red, float green, float blue) {
    return {uint32_t(red * 255) << 16 | uint32_t(green * 255) << 8 | uint32_t(blue * 255), 4};
}

class ModelEffect : public testing::Test, public Studio {
protected:
    ModelEffect() : Studio(65, 65) {
        states.SetSampler(0, Nearest());
        states.SetSampler(2, Nearest());
    }
    void TearDown() override { EXPECT_EQ(GetWarnings(), ""); }

    static StatesPtr Nearest() {
        return StatesCache::Instance().GetSamplerStates(
            {.minFilter = fx::FilterNearest, .magFilter = fx::FilterNearest});
    }
    void SetValue(ParamKey key, const Four &value) { ASSERT_TRUE(values->SetVector4(key, value.data())); }
    Rgb ShowMiddle(const Mesh &mesh = MakeWall(), const math3d::Matrix &world = Place(0, 0, 0)) {
        return Show(mesh, world).At(32, 32);
    }
};

TEST_F(ModelEffect, MultipliesTextureColorAndLightAndAddsEmission) {
    UseModel();
    scene.ambient = kWhite;
    EXPECT_EQ(ShowMiddle(), Rgb(0xffffff)) << "without a picture";
    values->SetTexture("Tex0", MakeTexture("rg bw").get());
    EXPECT_EQ(Show(MakeWall()).Letters(2, 2), "rg bw");

    math3d::Matrix shift = Place(0, 0, 0);
    shift.m[2][0] = 0.5f;
    Set(TexTransform0, shift);
    EXPECT_EQ(Show(MakeWall()).Letters(2, 2), "gr wb");

    values->SetTexture("Tex0", nullptr);
    scene.ambient = {0.5f, 0.5f, 1};
    SetValue(DiffuseMtl, {1, 0.5f, 0.25f, 1});
    SetValue(EmissiveMtl, {0, 0.5f, 0});
    EXPECT_EQ(ShowMiddle(), Near(0.5f, 0.75f, 0.25f));
}

TEST_F(ModelEffect, AllLightTypesUseTheCosineOfTheAngle) {
    UseModel();
    scene.ambient = {0.1f, 0.1f, 0.1f};
    scene.directional = {.color = {0.8f, 0, 0}, .place = {0, -3, 4}};     // cosine 0.8
    scene.shadowCasting = {.color = {0, 1, 0}, .place = {0.8f, 0, 0.6f}}; // cosine 0.6
    EXPECT_EQ(ShowMiddle(), Near(0.74f, 0.7f, 0.1f));
    scene.directional.place = {0, 0, -1};
    EXPECT_EQ(ShowMiddle(), Near(0.1f, 0.7f, 0.1f)) << "light from behind takes nothing away";

    scene = {};
    for (int count = 1; count <= 4; ++count) {
        scene.points.push_back({.color = {0, 0, 0.4f}, .place = {0, 0, -0.25f, 0.5f}});
        EXPECT_EQ(ShowMiddle(), Near(0, 0, 0.2f * count));
    }
    EXPECT_EQ(Show(MakeWall()).At(48, 32), Rgb(0)) << "beyond their range";
    scene.directional = {.color = {1, 0, 0}, .place = {0, 0, 1}};
    EXPECT_EQ(ShowMiddle(), Near(1, 0, 0.8f));
    scene.shadowCasting = {.color = {0, 1, 0}, .place = {0, 0, 1}};
    EXPECT_EQ(ShowMiddle(), Near(1, 1, 0.8f));
    scene.directional = {};
    EXPECT_EQ(ShowMiddle(), Near(0, 1, 0.8f));
    scene.shadowCasting = {};
    scene.points.resize(1);
    scene.points[0].cutOff[0] = 2;
    EXPECT_EQ(ShowMiddle(), Near(0, 0, 0.1f));
    scene.points.clear();
    EXPECT_EQ(ShowMiddle(), Rgb(0)) << "what the last draw left in the list does not shine";
}

// The light is above the center of the wall and shines to the left. The soft edge of its cone is centered at 45
// degrees.
TEST_F(ModelEffect, SpotLightsIlluminateTheirCone) {
    UseModel();
    const float slope = 1 / (std::cos(0.7f) - std::cos(0.9f)), side = std::sqrt(0.5f);
    scene.points = {{.unused = {-side * slope, 0, side * slope, -std::cos(0.9f) * slope},
                     .color = {1, 0, 0, 2},
                     .place = {0, 0, -0.5f, 100}}};
    const tests::Picture wall = Show(MakeWall());
    EXPECT_GT(wall.At(16, 32).value, 0xa00000u) << "along its axis";
    EXPECT_EQ(wall.At(48, 32), Rgb(0));
    EXPECT_THAT(wall.At(32, 32).value >> 16, testing::AllOf(testing::Gt(60u), testing::Lt(200u))) << "at its edge";
}

TEST_F(ModelEffect, NormalsFollowStretchedAndMirroredSurfaces) {
    UseModel();
    scene.directional = {.color = kWhite, .place = {0, 0, 1}};
    Mesh slope = MakeWall();
    for (Vertex &vertex : slope.vertices) vertex.position[2] = vertex.position[0], vertex.normal = {1, 0, -1};
    math3d::Matrix world = Place(0, 0, 0);
    world.m[2][2] = 0.75f;
    EXPECT_EQ(ShowMiddle(slope, world), Near(0.8f, 0.8f, 0.8f));
    world.m[0][0] = -1;
    states.Set(StateGroup::Rasterizer, StatesCache::Instance().GetRasterizerStates({.cullMode = fx::CullFront}));
    EXPECT_EQ(ShowMiddle(slope, world), Near(0.8f, 0.8f, 0.8f));
}

TEST_F(ModelEffect, HighlightsAppearWhereTheLightIsReflected) {
    UseModel();
    scene.directional = {.color = kWhite, .place = {0, 0, 1}};
    SetValue(DiffuseMtl, {0, 0, 0, 1});
    EXPECT_EQ(ShowMiddle(MakeBall()), Rgb(0));
    SetValue(SpecularMtl, {0, 1, 0});
    const tests::Picture ball = Show(MakeBall());
    EXPECT_EQ(ball.At(32, 32), Near(0, 1, 0));
    EXPECT_EQ(ball.At(56, 32), Near(0, 0, 0));
}

TEST_F(ModelEffect, NormalMapsChangeTheDirectionOfTheSurface) {
    UseModel({{"NORMAL_MAP_ENABLE", "TRUE"}});
    // The normals of red pixels point right, down and away from the wall; those of green ones left, up and away.
    values->SetTexture("NormalMap", MakeTexture("rrgg rrgg").get());
    scene.directional = {.color = {1.74f, 0, 0}, .place = {-1, 0, 0}};
    scene.shadowCasting = {.color = {0, 1.74f, 0}, .place = {0, -1, 0}};
    EXPECT_EQ(Show(MakeWall()).Letters(2, 1), "rg");

    Mesh mirrored = MakeWall();
    for (Vertex &vertex : mirrored.vertices) vertex.uv[0] = 1 - vertex.uv[0], vertex.tangent = {-1, 0, 0};
    scene.directional.color = {};
    EXPECT_EQ(Show(mirrored).Letters(2, 1), "g.") << "green still looks up";

    values->SetTexture("NormalMap", nullptr);
    scene.directional = {.color = {1.74f, 0, 0}, .place = {0, 0, 1}};
    EXPECT_EQ(ShowMiddle(), Rgb(0xff0000)) << "without a picture it is flat";
}

// What is raised on the front is a dent on the back.
TEST_F(ModelEffect, NormalMapsAlsoShapeTheBack) {
    UseModel({{"NORMAL_MAP_ENABLE", "TRUE"}});
    states.Set(StateGroup::Rasterizer, StatesCache::Instance().GetRasterizerStates({.cullMode = fx::CullNone}));
    values->SetFloat("frontWinding", 1);
    values->SetTexture("NormalMap", MakeTexture("rrgg rrgg").get());
    scene.directional = {.color = {1.74f, 0, 0}, .place = {1, 0, 0}};
    scene.shadowCasting = {.color = {0, 1.74f, 0}, .place = {0, 1, 0}};
    Mesh wall = MakeWall();
    for (Vertex &vertex : wall.vertices) vertex.normal = {0, 0, 1};
    for (size_t i = 0; i < wall.indices.size(); i += 3) std::swap(wall.indices[i], wall.indices[i + 1]);
    EXPECT_EQ(Show(wall).Letters(2, 1), "rg");
}

TEST_F(ModelEffect, AppliesAlphaTestAndAlphaBlending) {
    UseModel({{"ALPHA_TEST_ENABLE", "TRUE"}});
    scene.ambient = kWhite;
    SetValue(EmissiveMtl, {0, 0, 1});
    values->SetTexture("Tex0", MakeTexture("r- -g").get());
    EXPECT_EQ(Show(MakeWall()).Letters(2, 2), "m. .c");
    values->SetFloat(AlphaMtl, 0.25f);
    states.Set(StateGroup::Blend, StatesCache::Instance().GetBlendPreset(BlendPreset::Alpha));
    EXPECT_EQ(Show(MakeWall()).At(8, 8), Near(0.25f, 0, 0.25f));
}

TEST_F(ModelEffect, SupportsASeparateAlphaTexture) {
    scene.ambient = kWhite;
    // The left half is transparent. The alpha is stored as bytes, and as an ETC1 block with a black and a white half.
    const std::string alphas[] = {
        image::KTXFile::Entry("AlPitch", std::string("\4\0\0\0", 4)) +
            image::KTXFile::Entry("AlChann", std::string("\0\0\xff\xff\0\0\xff\xff\0\0\xff\xff\0\0\xff\xff", 16)),
        image::KTXFile::Entry("AlChanl", std::string("\x0f\x0f\x0f\0\0\0\0\0", 8))};
    for (const std::string &alpha : alphas) {
        const std::string name = std::to_string(alpha.size()) + ".ktx";
        const image::KTXFile file{
            .glType = 0x1401, .glFormat = 0x1907, .extras = alpha, .levels = {std::string(48, '\xff')}};
        folder.Write(name, file.Bytes());
        for (const char *effect : {"common/shader/model.fx::TShader", "<ModelNormalTech>::TNoShader"}) {
            const auto macros = MakeMacroSet({{"SEPARATE_ALPHA_TEX", "TRUE"}, {"ALPHA_TEST_ENABLE", "TRUE"}});
            Use(TechniqueMgr::Instance().CreateTechniqueByName(effect, macros.get(), false));
            values->SetFloat("alphaRef", 0.5f);
            values->SetTexture("Tex0", TextureMgr::Instance().CreateTexture(name.c_str()).get());
            EXPECT_EQ(Show(MakeWall()).Letters(2, 1), ".w") << name << ' ' << effect;
        }
    }
}

TEST_F(ModelEffect, BonesTransformVerticesAndNormals) {
    UseModel({{"GPU_SKIN_ENABLE", "TRUE"}});
    scene.directional = {.color = kWhite, .place = {0, 0, 1}};
    std::array<Four, 180> bones{};
    bones[0] = {0, 0, 0, 1}, bones[1] = {-0.5f, 0.5f, 0, 0.25f};
    bones[2] = {0, 0, 0, 1}, bones[3] = {1.5f, 0.5f, 0, 0.25f};
    const float half = std::sqrt(0.5f);
    bones[4] = {0, 0, half, half}, bones[5] = {0, 0, 0, 1};                    // a quarter turn to the left
    bones[178] = {0, 0.5f, 0, std::sqrt(0.75f)}, bones[179] = {0, 0, 0, 0.5f}; // 60 degrees
    Set(SkinBones, bones);
    auto bind = [](std::array<uint8_t, 4> indices, Four weights) {
        Mesh mesh = MakeWall();
        for (Vertex &vertex : mesh.vertices) vertex.bones = indices, vertex.weights = weights;
        return mesh;
    };
    EXPECT_EQ(Show(bind({0}, {1})).Letters(2, 2), "w. ..");
    EXPECT_EQ(Show(bind({0, 1, 0, 1}, {0.25f, 0.25f, 0.25f, 0.25f})).Letters(2, 2), ".w ..");
    EXPECT_EQ(ShowMiddle(bind({89}, {1})), Near(0.5f, 0.5f, 0.5f));
    values->SetTexture("Tex0", MakeTexture("rg bw").get());
    EXPECT_EQ(Show(bind({2}, {1})).Letters(2, 2), "gw rb");
}

TEST_F(ModelEffect, LightMapsReplaceTheAmbientLight) {
    UseModel({{"LIGHT_MAP_ENABLE", "TRUE"}});
    scene.ambient = kWhite;
    values->SetTexture(LightMap, MakeTexture("rg bw").get());
    EXPECT_EQ(Show(MakeWall()).Letters(2, 2), "rg bw");

    math3d::Matrix corner = Place(0, 0, 0, 0.5f);
    corner.m[2][0] = corner.m[2][1] = 0.5f;
    values->SetMatrix(LightMapTransform, corner.m[0]);
    for (const float encoding : {0, 1, 2}) {
        SetValue(LightMapScale, {encoding, 0.25f, 0.5f, 0.75f});
        EXPECT_EQ(Show(MakeWall()).At(8, 8), Near(0.25f, 0.5f, 0.75f));
    }
    SetValue(LightMapScale, {1, 0.5f, 0.5f, 0.5f});
    scene.directional = {.color = {0.5f, 0, 0}, .place = {0, 0, 1}};
    EXPECT_EQ(ShowMiddle(), Near(1, 0.5f, 0.5f));
    Set(MainlightLightmap, 1.f);
    EXPECT_EQ(ShowMiddle(), Near(0.5f, 0.5f, 0.5f)) << "a light that is baked in does not shine twice";
}

TEST_F(ModelEffect, InstancesHaveTheirOwnTransformAndLightMapRegion) {
    auto instance = [](float x, float y, Four part, Four scale) {
        return Instance{scale, part, {{0.4f, 0, 0, x}, {0, 0.4f, 0, y}, {0, 0, 0.4f, 0}}};
    };
    Mesh walls = MakeWall();
    walls.instances = {instance(-0.5f, 0.5f, {0.5f, 0.5f, 0.5f, 0}, kWhite),
                       instance(0.5f, -0.5f, {0.5f, 0.5f, 0.5f, 0.5f}, {1, 1, 0, 1})};

    UseModel({{"INSTANCE_TYPE", "INSTANCE_TYPE_PRS"}});
    scene.directional = {.color = kWhite, .place = {0, 0, 1}};
    EXPECT_EQ(Show(walls).Letters(2, 2), "w. .w");

    UseModel({{"INSTANCE_TYPE", "INSTANCE_TYPE_PRS_LM"}, {"LIGHT_MAP_ENABLE", "TRUE"}});
    scene = {};
    values->SetTexture(LightMap, MakeTexture("rg bw").get());
    EXPECT_EQ(Show(walls).Letters(2, 2), "g. .m");
}

TEST_F(ModelEffect, TheAmbientCubeLightsEachDirection) {
    UseModel({{"DYNAMIC_GI_ENABLE", "TRUE"}});
    Set(DynamicGi, std::array<Four, 6>{{{1, 0, 0}, {0, 1, 0}, {0, 0, 1}, {1, 1, 0}, {}, {1, 0, 1}}});
    const std::pair<std::array<float, 3>, uint32_t> sides[] = {{{1, 0, 0}, 0xff0000},
                                                               {{-1, 0, 0}, 0x00ff00},
                                                               {{0, 1, 0}, 0x0000ff},
                                                               {{0, -1, 0}, 0xffff00},
                                                               {{0, 0, -1}, 0xff00ff}};
    for (const auto &[normal, color] : sides) {
        Mesh wall = MakeWall();
        for (Vertex &vertex : wall.vertices) vertex.normal = normal;
        EXPECT_EQ(ShowMiddle(wall), Rgb(color, 1));
    }
}

TEST_F(ModelEffect, LinearFogGrowsFromItsStartToItsEnd) {
    UseModel();
    scene = {.ambient = {1, 0, 0}, .fogMode = 4, .fogColour = {0, 0, 1}, .fogInfo = {4, 8}};
    for (const auto &[z, fog] : {std::pair{-4.9f, 0.f}, {-1, 0}, {0, 0.25f}, {2, 0.75f}, {4.9f, 1}})
        EXPECT_EQ(ShowMiddle(MakeWall(), Place(0, 0, z)), Near(1 - fog, 0, fog)) << z;
    EXPECT_EQ(ShowMiddle(MakeWall(), Place(0, 0, -5.1f)), Rgb(0)) << "in front of the near plane";
    scene.fogMode = 1;
    EXPECT_EQ(ShowMiddle(), Rgb(0xff0000));
}

TEST_F(ModelEffect, HeightFogIsDenserAtTheGround) {
    UseModel();
    scene = {.ambient = {1, 0, 0}, .fogMode = 5, .fogColour = {0, 0, 1}, .fogInfo = {0.2f, 1, -0.5f, 0.5f}};
    const tests::Picture wall = Show(MakeWall());
    EXPECT_EQ(wall.At(32, 4), Rgb(0xff0000));
    EXPECT_EQ(wall.At(32, 32), Near(std::exp(-0.5f), 0, 1 - std::exp(-0.5f)));
    EXPECT_EQ(wall.At(32, 60), Near(std::exp(-1.f), 0, 1 - std::exp(-1.f)));
}

TEST_F(ModelEffect, ExponentialFogUsesItsDensity) {
    UseModel();
    for (const auto &[mode, power] : {std::pair(2, 1), {3, 2}}) {
        scene = {.ambient = {1, 0, 0}, .fogMode = mode, .fogColour = {0, 0, 1, 0.2f}, .fogInfo = {0, 1}};
        for (const float z : {-4.f, 0.f, 4.f}) {
            const float left = std::exp(-std::pow(0.2f * (z + 5), float(power)));
            EXPECT_EQ(ShowMiddle(MakeWall(), Place(0, 0, z)), Near(left, 0, 1 - left)) << mode << z;
        }
    }
}

TEST_F(ModelEffect, FogFadesAdditiveMaterialsToBlack) {
    UseModel();
    scene = {.ambient = {1, 0, 0}, .fogMode = 4, .fogColour = {0, 0, 1}, .fogInfo = {4, 8}};
    values->SetFloat("isAdded", 1);
    EXPECT_EQ(ShowMiddle(), Near(0.75f, 0, 0));
}

TEST_F(ModelEffect, DebugModesShowColorLightOrMaterial) {
    scene.ambient = {0, 0.5f, 0.5f};
    auto show = [&](const char *mode) {
        UseModel({{"KIVO_DEBUG_MODE", mode}});
        SetValue(DiffuseMtl, {1, 1, 0, 1});
        values->SetFloat(MaterialSeed, 0);
        return ShowMiddle();
    };
    EXPECT_EQ(show("KIVO_DEBUG_MODE_MTL"), Near(1, 1, 0));
    EXPECT_EQ(show("KIVO_DEBUG_MODE_LIT"), Near(0, 0.5f, 0.5f));
    const Rgb first = show("KIVO_DEBUG_MODE_BATCH");
    values->SetFloat(MaterialSeed, 0.5f);
    EXPECT_NE(ShowMiddle(), Rgb(first.value, 40));
}

} // namespace
} // namespace kivo::render
