/*
 * Furnishes the flat ground around the yard with grass, a pond and a lamp. AddGarden stores the
 * models and the painted blades in the asset map, then places the models in the scene by their
 * paths. The water and the stones take their outline from GetShore, so they fit together, while
 * SowGrass keeps clear of a plain circle around the same center. The positions in kPond and kLamp
 * count from the ground height that the caller passes in.
 */
#include "tests/game/props/Garden.h"

#include "tests/support/ModelFile.h"

#include <random>

namespace kivo::props {

using math3d::Vector3;
using tests::ModelFile;
using tests::SceneFile;
using tests::Shape;
using tests::ShapeVertex;
using Floats = std::vector<float>;

namespace {

constexpr float kTurn = 2 * std::numbers::pi_v<float>;
constexpr Vector3 kPond = {-5.2f, 0.03f, 7.0f}, kLamp = {-3.6f, 0, 9.9f}; // above the ground
constexpr float kPondRadius = 2.5f, kLampHeight = 2.3f;
// Ties the Mirror entry of the scene to the water model, which repeats this UUID in its Mirrors
// child. Both must stay equal.
constexpr const char *kMirror = "00000000-00000000-00000000-0000B0D1";

// Returns a .tga file of grass blades, dark at the bottom and transparent in between.
std::string PaintBlades() {
    constexpr int kSide = 64, kBlades = 9;
    common::ByteWriter out;
    // The length is explicit because the text begins with zero bytes, where a plain literal would
    // end. These 3 bytes, 9 zeros and three 16-bit words make up the 18 bytes of a .tga header.
    out.WriteText(std::string_view("\0\0\2", 3)); // true color
    out.WriteZeros(9);
    for (const int word : {kSide, kSide, 0x0820 /* 32 bits, from the bottom */}) out.Write<uint16_t>(uint16_t(word));
    for (int y = 0; y < kSide; ++y) {
        for (int x = 0; x < kSide; ++x) {
            // The first row is the lowest one, as the header says, so `up` grows with y.
            const float across = (float(x) + 0.5f) / kSide, up = (float(y) + 0.5f) / kSide;
            float inside = -1;
            for (int blade = 0; blade < kBlades; ++blade) {
                const float side = float(blade) / (kBlades - 1) - 0.5f;
                // `part` is 0 at the root of a blade and 1 at its tip. The blades are between 0.60
                // and 0.96 of the picture high.
                const float part = up / (0.78f + 0.18f * std::sin(float(blade) * 2.4f));
                // The blades fan out as they rise. The first one has side -0.5, so it starts at
                // 0.25 and ends at 0.04.
                const float middle = 0.5f + side * (0.5f + 0.42f * part * part);
                // This is the distance to the edge of the nearest blade, positive inside it. The
                // half width shrinks from 0.036 at the root to 0 at the tip and is negative above,
                // so nothing is drawn there.
                inside = std::max(inside, 0.036f * (1 - part * part * part) - std::abs(across - middle));
            }
            const Vector3 color = Vector3{0.24f, 0.39f, 0.19f} + Vector3{0.25f, 0.26f, 0.11f} * up;
            // The file stores blue, green, red, alpha. `inside` times kSide is a distance in
            // pixels, so alpha goes from 0 to 1 over one pixel around the edge, which smooths it.
            for (const float channel : {color.z, color.y, color.x, std::clamp(0.5f + kSide * inside, 0.f, 1.f)})
                out.Write<uint8_t>(uint8_t(channel * 255));
        }
    }
    return out.Take();
}

// Three crossed quads that are lit like the ground.
ModelFile MakeTuft() {
    Shape cards;
    for (const float angle : {0.f, kTurn / 3, 2 * kTurn / 3})
        cards.Add(Shape::Quad({0, 0.2f, 0}, Vector3{std::cos(angle), 0, std::sin(angle)} * 0.24f, {0, 0.2f, 0}));
    // The cards must be visible from both sides, hence no culling.
    return ModelFile::Of(cards.With([](ShapeVertex &vertex) {
        vertex.normal = {0, 1, 0};
    }),
                         {.technique = "common\\shader\\vegetation.fx::TShader",
                          .values = {{"Tex0", "meadow/blades.tga"}},
                          .mode = 3,
                          .states = {{"CullBack", false}, {"AlphaRef", 110}}});
}

// The radius swings three times per round between 0.8 and 1.0 of kPondRadius, that is from 2.0 to
// 2.5, so the shore never leaves the circle that the mirror and the grass use.
Vector3 GetShore(float angle) {
    return Vector3{std::cos(angle), 0, std::sin(angle)} * (kPondRadius * (0.9f + 0.1f * std::sin(3 * angle)));
}

ModelFile MakeWater() {
    // v = 0 is the center and v = 1 the shore, so one ring of 36 steps fills the whole pond.
    const auto at = [](float u, float v) {
        return ShapeVertex{.position = GetShore(kTurn * u) * v, .normal = {0, 1, 0}};
    };
    return ModelFile::Of(Shape::Grid(36, 1, at), {.technique = "common\\shader\\mirror.fx::TShader",
                                                  .values = {{"DiffuseMtl", Floats{0.52f, 0.68f, 0.76f, 1}}},
                                                  .mode = 1});
}

ModelFile MakeStones() {
    constexpr int kCount = 40;
    Shape stones;
    for (int i = 0; i < kCount; ++i) {
        const Vector3 position = GetShore(kTurn * float(i) / kCount);
        stones.Add(Shape::Ball(0.2f + 0.06f * std::sin(float(i) * 2.4f), 8, 5).With([&](ShapeVertex &vertex) {
            vertex.position = position + Vector3{vertex.position.x, 0.55f * vertex.position.y, vertex.position.z};
        }));
    }
    return ModelFile::Of(stones, {.values = {{"DiffuseMtl", Floats{0.55f, 0.53f, 0.49f, 1}}}, .mode = 1});
}

ModelFile MakeLampPost() {
    // Before the last move the post is centered on the origin. The foot is placed so that its
    // underside is level with that of the post, and both then end up at height 0.
    const Shape post = Shape::Box({0.04f, kLampHeight / 2, 0.04f})
                           .Add(Shape::Box({0.12f, 0.14f, 0.12f}).Moved({0, 0.14f - kLampHeight / 2, 0}))
                           .Moved({0, kLampHeight / 2, 0});
    return ModelFile::Of(post, {.values = {{"DiffuseMtl", Floats{0.16f, 0.17f, 0.19f, 1}}}, .mode = 1}, "post")
        .Add(Shape::Ball(0.17f, 16, 8).Moved({0, kLampHeight, 0}),
             {.values = {{"DiffuseMtl", Floats{0, 0, 0, 1}}, {"EmissiveMtl", Floats{1, 0.88f, 0.6f, 1}}}, .mode = 1},
             "globe");
}

// Places grass in patches around the yard, but not in the pond.
void SowGrass(SceneFile &scene, float ground) {
    constexpr uint32_t kSeeds = 2600;
    // The number of seeds is an upper bound, because the loop skips some of them.
    scene.AdmitPlants("meadow/tuft.gim", kSeeds);
    // A fixed seed makes the garden the same in every run.
    std::minstd_rand dice(11);
    const auto roll = [&] { return float(dice() % 1000) / 1000; };
    for (uint32_t i = 0; i < kSeeds; ++i) {
        // Squaring `far` crowds the grass near the yard: a roll of 0.5 gives a distance of 7.5,
        // halfway between 5.5 and 9.5, although the range goes up to 13.5.
        const float angle = kTurn * roll(), far = roll(), distance = 5.5f + 8 * far * far;
        const Vector3 position = {distance * std::cos(angle), ground, distance * std::sin(angle)};
        // The waves form the patches, the roll frays their edges, and subtracting `far` thins the
        // grass out with distance.
        const float lushness = std::sin(position.x * 0.9f) * std::cos(position.z * 0.7f + 1) + roll() - far;
        // The margin of 0.3 leaves room for the stones on the shore, whose radius is at most 0.26.
        if (lushness < 0 || std::hypot(position.x - kPond.x, position.z - kPond.z) < kPondRadius + 0.3f) continue;
        // Nine times the angle turns neighboring tufts differently without another roll.
        const float size = 0.7f + 0.4f * lushness, c = std::cos(9 * angle), s = std::sin(9 * angle);
        scene.AddPlant("meadow/tuft.gim", position, SceneFile::kReceivesShadow)
            .attributes.insert({{"Scale", Floats{size, size, size}},
                                {"Rotation", Floats{c, 0, -s, 0, 0, 1, 0, 0, s, 0, c, 0, 0, 0, 0, 1}}});
    }
}

} // namespace

void AddGarden(Assets &assets, SceneFile &scene, float ground) {
    const std::pair<std::string, ModelFile> models[] = {
        {"tuft", MakeTuft()}, {"water", MakeWater()}, {"stones", MakeStones()}, {"lamp", MakeLampPost()}};
    for (const auto &[name, model] : models) Add(assets, "meadow/" + name, model);
    assets["meadow/blades.tga"] = PaintBlades();

    const Vector3 pond = kPond + Vector3{0, ground, 0}, lamp = kLamp + Vector3{0, ground, 0};
    const uint32_t shaded = SceneFile::kModel | SceneFile::kFog | SceneFile::kReceivesShadow;
    // The mirror takes the same center as the water, and a size that covers the widest part of the
    // shore.
    scene.Add("Scene/Global/Mirrors/Mirror",
              {{"UUID", kMirror}, {"Quality", 0}, {"Transform", SceneFile::Placed(pond, kPondRadius)}});
    scene.AddModel("meadow/water.gim", pond, {{"Name", "pond"}}).children.push_back({"Mirrors", {{"UUID", kMirror}}});
    scene.AddModel("meadow/stones.gim", pond, {{"Flag", shaded}});
    scene.AddModel("meadow/lamp.gim", lamp, {{"Flag", shaded}});
    // The globe merely looks bright through its emissive color. This light, at the same height, is
    // what illuminates the surroundings.
    scene.AddLight("Scene/Global",
                   {{"Name", "lamp"},
                    {"Type", 1},
                    {"Position", SceneFile::Xyz(lamp + Vector3{0, kLampHeight, 0})},
                    {"Range", 6.5f},
                    {"Intensity", 0.9f}},
                   {1, 0.66f, 0.3f, 1});
    SowGrass(scene, ground);
}

} // namespace kivo::props
