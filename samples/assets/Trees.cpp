#include "samples/assets/Land.h"

#include <random>

namespace kivo::samples {

namespace {

// Tiers of branches, each darker towards its lower edge.
Shape MakeFir() {
    constexpr int kTiers = 4;
    Shape fir = Dyed(Rod({0, -0.3f, 0}, {0, 1.4f, 0}, 0.17f, 0.1f, 6), kBark);
    for (int tier = 0; tier < kTiers; ++tier) {
        const float radius = 1.35f - 0.29f * float(tier), foot = 0.65f + 0.85f * float(tier);
        const Shape boughs = Revolved({{0, foot + 1.5f}, {radius, foot}, {0.3f * radius, foot + 0.15f}}, 10);
        fir.Add(Dyed(boughs.With([&](ShapeVertex &vertex) {
            const float angle = std::atan2(vertex.position.z, vertex.position.x);
            const float reach = std::hypot(vertex.position.x, vertex.position.z) / radius;
            vertex.position.y -= 0.13f * reach * std::cos(5 * angle + float(tier));
        }),
                     kFir));
    }
    return fir;
}

Shape MakeBirch() {
    Shape birch = Dyed(Rod({0, -0.3f, 0}, {0.12f, 2.7f, 0}, 0.12f, 0.06f, 7), kBirch);
    birch.Add(Dyed(Rod({0.07f, 1.6f, 0}, {0.75f, 2.6f, 0.2f}, 0.05f, 0.03f, 5), kBirch));
    const std::pair<Vector3, float> leaves[] = {{{0, 3.2f, 0}, 1.05f},
                                                {{0.75f, 2.75f, 0.25f}, 0.72f},
                                                {{-0.65f, 2.75f, -0.2f}, 0.74f},
                                                {{0.15f, 4.05f, 0.1f}, 0.74f}};
    Shape crown;
    for (const auto &[center, size] : leaves)
        crown.Add(Egg(Vector3{1, 0.88f, 1} * size, 12, 8).With([&](ShapeVertex &vertex) {
            const Vector3 at = vertex.position;
            vertex.position = center + at * (1 + 0.07f * std::sin(9 * at.x + 3) * std::cos(8 * at.y + 7 * at.z));
        }));
    return birch.Add(Dyed(crown, kAutumn));
}

Shape MakeRock() {
    return Dyed(Egg({0.5f, 0.32f, 0.42f}, 9, 6).With([](ShapeVertex &vertex) {
        const Vector3 at = vertex.position;
        vertex.position = at * (1 + 0.16f * std::sin(7 * at.x + 5 * at.y) + 0.1f * std::cos(11 * at.z));
    }),
                kStone);
}

// Blades that spread from one root, dark at the bottom and dry at the tips. `blossoms` of them have a flower of that
// color.
std::string PaintBlades(int blades, float width, int blossoms, const Vector3 &color) {
    return tests::PaintSprite(64, 64, [&](float column, float row) {
        const float across = (column - 31.5f) / 64, up = (63.5f - row) / 64;
        float inside = -1, flower = -1;
        for (int blade = 0; blade < blades; ++blade) {
            const float side = float(blade) / float(blades - 1) - 0.5f,
                        height = 0.8f + 0.16f * std::sin(float(blade) * 2.4f);
            const float part = up / height, half = width * (1 - part * part * part);
            // Leave out the tip where it is thinner than a pixel, because it would look like a row of dots.
            if (half > 0.5f / 64) inside = std::max(inside, half - std::abs(across - side * (0.16f + 0.76f * part)));
            if (blade < blossoms)
                flower = std::max(flower, 0.075f - std::hypot(across - side * 0.8f, up - 0.9f * height));
        }
        const Vector3 green = Vector3{0.22f, 0.33f, 0.13f} + Vector3{0.44f, 0.40f, 0.16f} * up;
        const Vector3 shown = flower > 0 ? color * (flower > 0.05f ? 0.8f : 1.f) : green;
        // The lowest rows are in the ground and stay empty. The texture repeats, so they would show above the tips.
        const float shape = row < 60 ? std::max(inside, flower) : -1;
        uint32_t pixel = uint32_t(std::clamp(0.5f + 64 * shape, 0.f, 1.f) * 255);
        for (const float channel : {shown.x, shown.y, shown.z})
            pixel = pixel << 8 | uint32_t(std::clamp(channel, 0.f, 1.f) * 255);
        return pixel;
    });
}

// Two crossed cards. Their normals point up, so that they are lit like the ground.
tests::ModelFile MakeTuft(const std::string &picture, float height) {
    Shape cards;
    for (const float angle : {0.f, kTurn / 4})
        cards.Add(Shape::Quad({0, height * 7 / 16 - 0.03f, 0}, Vector3{std::cos(angle), 0, std::sin(angle)} * 0.27f,
                              {0, height / 2, 0}));
    return tests::ModelFile::Of(cards.With([](ShapeVertex &vertex) {
        vertex.normal = {0, 1, 0};
    }),
                                {.technique = "common\\shader\\vegetation.fx::TShader",
                                 .values = {{"Tex0", picture}, {"bigwind_period", 0.45f}},
                                 .mode = 3,
                                 .states = {{"CullBack", false}, {"AlphaRef", 110}}});
}

} // namespace

void AddTrees(Assets &assets) {
    const Shape trunk = Shape::Box({0.25f, 1, 0.25f}); // branches do not block the way
    Add(assets, "land/fir", Solid(Painted(MakeFir()), trunk));
    Add(assets, "land/birch", Solid(Painted(MakeBirch()), trunk));
    Add(assets, "land/rock", Painted(MakeRock()));
    Add(assets, "land/grass", MakeTuft("land/blades.png", 0.42f));
    Add(assets, "land/flowers", MakeTuft("land/blossoms.png", 0.5f));
    Add(assets, "land/reeds", MakeTuft("land/reeds.png", 1.15f));
    assets["land/blades.png"] = PaintBlades(9, 0.036f, 0, {});
    assets["land/blossoms.png"] = PaintBlades(7, 0.02f, 5, {1, 0.90f, 0.55f});
    assets["land/reeds.png"] = PaintBlades(6, 0.022f, 0, {});
}

} // namespace kivo::samples
