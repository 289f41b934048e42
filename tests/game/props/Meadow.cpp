/*
 * Assembles the landscape around the yard as one scene file, along with the fir and sky models and
 * a painted sky. MakeScene sets up sky, fog, sun and terrain and scatters the firs, asking Land.h
 * for the height and for places without path or pond. AddMeadow then lets AddGarden extend the
 * same scene before it is written out. The sky and the fog share one haze color, so that distant
 * hills blend into the horizon.
 */
#include "tests/game/props/Garden.h"
#include "tests/game/props/Land.h"
#include "tests/support/ModelFile.h"
#include "tests/support/SceneFile.h"

#include <random>

namespace kivo::props {

using math3d::Vector3;
using tests::MaterialFile;
using tests::ModelFile;
using tests::Ramp;
using tests::SceneFile;
using tests::Shape;
using tests::ShapeVertex;
using Floats = std::vector<float>;

namespace {

constexpr float kTurn = 2 * std::numbers::pi_v<float>;
constexpr float kReach = 150;
// The fog color in MakeScene is the same in bytes: 0.80, 0.84 and 0.86 times 255 are about 204,
// 214 and 219. Change both together, or the horizon shows an edge.
constexpr Vector3 kHaze = {0.80f, 0.84f, 0.86f};

MaterialFile Paint(Floats color) { return {.values = {{"DiffuseMtl", std::move(color)}}, .mode = 1}; }

// Makes an open cone without a base: v = 0 is the apex and v = 1 the rim. The normal combines
// `out` times height with up times radius, which is perpendicular to the slanted side.
Shape MakeCone(float bottom, float radius, float height) {
    return Shape::Grid(12, 1, [&](float u, float v) {
        const Vector3 out = {std::cos(kTurn * u), 0, std::sin(kTurn * u)};
        return ShapeVertex{.position = out * (radius * v) + Vector3{0, bottom + height * (1 - v), 0},
                           .normal = (out * height + Vector3{0, radius, 0}).Normalized()};
    });
}

ModelFile MakeFir() {
    // The tiers span heights 0.6 to 2.3, 1.4 to 2.9 and 2.2 to 3.5, so each overlaps the next. The
    // trunk starts at -0.3, below the ground, so that no gap shows on a slope.
    return ModelFile::Of(MakeCone(0.6f, 1.1f, 1.7f).Add(MakeCone(1.4f, 0.85f, 1.5f)).Add(MakeCone(2.2f, 0.58f, 1.3f)),
                         Paint({0.16f, 0.38f, 0.24f, 1}), "crown")
        .Add(MakeCone(-0.3f, 0.2f, 2.5f), Paint({0.36f, 0.25f, 0.16f, 1}), "trunk");
}

// A texture for the inside of a sphere: blue at the top, haze at the horizon, and clouds in between.
std::string PaintSky() {
    return tests::PaintPicture(512, 256, false, [](float u, float v) {
        const float up = 1 - 2 * v, angle = kTurn * u;
        // The factors of `angle` are whole numbers, so the clouds meet without a seam where u
        // wraps from 1 to 0.
        const float puffs = std::sin(3 * angle + 31 * up) + 0.6f * std::sin(7 * angle - 53 * up + 1) +
                            0.3f * std::sin(17 * angle + 90 * up);
        // Clouds cover at most 0.7 of the blue and are confined to `up` between 0.02 and 0.5, away
        // from both the horizon and the top.
        const float cloud = 0.7f * Ramp(0.4f, 1.7f, puffs) * Ramp(0.02f, 0.1f, up) * Ramp(0.5f, 0.2f, up);
        const Vector3 clear = kHaze + (Vector3{0.30f, 0.52f, 0.82f} - kHaze) * std::sqrt(Ramp(0.01f, 0.42f, up));
        return clear + (Vector3{1, 0.98f, 0.95f} - clear) * cloud;
    });
}

SceneFile MakeScene() {
    constexpr uint32_t kShaded = SceneFile::kModel | SceneFile::kFog | SceneFile::kReceivesShadow;
    SceneFile scene;
    scene.Add("Scene/Global/BakeInfoTex");
    scene.Add("Scene/Global/Sky", {{"Path", "meadow/sky.gim"}});
    scene.Add("Scene/Global/AmbientLight", {{"Color", "255,112,122,138"}});
    scene.Add("Scene/Global/Fog", {{"Mode", 4}, {"Color", "255,204,214,219"}, {"Start", 14.f}, {"End", kReach}});
    // Everything in a sphere in front of the camera casts shadows.
    scene.AddLight("Scene/Global",
                   {{"Name", "sun"},
                    {"Direction", Floats{0.45f, -0.7f, 0.55f}},
                    {"Usage", 9},
                    {"ShadowQuality", 2},
                    {"ShadowCasterCenter", 12.f},
                    {"ShadowCasterRadius", 13.f},
                    {"ShadowDepthBias", 0.0001f}},
                   {0.9f, 0.82f, 0.68f, 1});

    scene.Add("Scene/Terrain", {{"File", "meadow/land"}, {"DetourColor", 1}});
    for (const float distance : {50.f, 100.f, 160.f}) scene.Add("Scene/Terrain/LODs/LOD", {{"Distance", distance}});
    // These become instances of one model.
    std::minstd_rand dice(7);
    const auto roll = [&] { return float(dice() % 1000) / 1000; };
    for (int i = 0; i < 260; ++i) {
        // Distances run from 12 to 92 and favor the near end: a roll of 0.5 gives 32. All three
        // rolls happen before the test below, so changing that test does not move the other trees.
        const float angle = kTurn * roll(), far = roll(), distance = 12 + 80 * far * far, size = 0.6f + 0.6f * roll();
        const float x = distance * std::cos(angle), z = distance * std::sin(angle);
        // The sine leaves curved clearings in the forest. Only firs closer than 20 also get
        // kDetour; the mask in AddLand ends the walkable area at 18.
        if (std::sin(3 * angle + distance * 0.08f) > -0.3f && IsOpenLand(x, z))
            scene.AddModel("meadow/fir.gim", {x, GetLandHeight(x, z), z},
                           {{"Scale", Floats{size, size, size}},
                            {"Flag", distance < 20 ? kShaded | SceneFile::kDetour : kShaded}});
    }
    return scene;
}

} // namespace

// The terrain around the yard: a scene file with a sky, light and haze.
void AddMeadow(Assets &assets) {
    const MaterialFile sky = {
        .technique = "common\\shader\\sky.fx::TShader", .values = {{"Tex0", "meadow/sky.dds"}}, .mode = 1};
    const std::pair<std::string, ModelFile> models[] = {
        {"fir", MakeSolid(MakeFir(), {0.6f, 1, 0.6f})},
        {"sky", ModelFile::Of(Shape::Ball(1, 48, 32).InsideOut(), sky)}};
    for (const auto &[name, model] : models) Add(assets, "meadow/" + name, model);
    assets["meadow/sky.dds"] = PaintSky();
    SceneFile scene = MakeScene();
    // The land is level at the origin, so its height there holds for the whole garden. This must
    // come before the scene is turned into bytes, or the garden would be missing from the file.
    AddGarden(assets, scene, GetLandHeight(0, 0));
    assets["meadow/meadow.scn"] = scene.Bytes();
}

} // namespace kivo::props
