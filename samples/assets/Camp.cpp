#include "samples/assets/Land.h"

namespace kivo::samples {

namespace {

constexpr Vector3 kColors[kDyes] = {
    {0.86f, 0.25f, 0.16f}, // scarlet
    {0.95f, 0.87f, 0.70f}, // cream
    {0.95f, 0.72f, 0.56f}, // skin
    {0.12f, 0.11f, 0.15f}, // ink
    {0.25f, 0.31f, 0.47f}, // indigo
    {0.50f, 0.31f, 0.19f}, // leather
    {0.98f, 0.72f, 0.28f}, // gold
    {0.42f, 0.30f, 0.22f}, // bark
    {0.23f, 0.42f, 0.27f}, // fir
    {0.66f, 0.72f, 0.34f}, // grass
    {0.93f, 0.60f, 0.20f}, // autumn
    {0.90f, 0.87f, 0.80f}, // birch
    {0.63f, 0.60f, 0.57f}, // stone
    {0.68f, 0.48f, 0.30f}, // wood
    {0.22f, 0.17f, 0.15f}, // coal
    {1.00f, 1.00f, 1.00f}, // light
};

std::string PaintDyes() {
    return tests::PaintPicture(8 * kDyes, 32, false, [](float u, float v) {
        return kColors[size_t(u * float(kDyes))] * std::lerp(0.88f, 0.55f, v);
    });
}

// Boards in a frame, with a diagonal brace. The brace has soft edges, because hard ones would look jagged on a large
// crate.
std::string PaintCrate() {
    return tests::PaintPicture(256, 256, true, [](float u, float v) {
        const float edge = std::min(std::min(u, 1 - u), std::min(v, 1 - v)), brace = std::abs(u - v) / 1.414f;
        const bool isFrame = edge < 0.13f, isBrace = !isFrame && brace < 0.075f;
        const bool isUpright = isFrame && std::min(u, 1 - u) <= std::min(v, 1 - v);
        const float along = isUpright ? v : isBrace ? (u + v) / 2 : u, across = isUpright ? u : isBrace ? u - v : v;
        const float board = isFrame || isBrace ? 0 : std::floor(v * 5.5f),
                    seam = std::abs(v * 5.5f - std::round(v * 5.5f));
        float light = 0.80f + 0.10f * Noise(6 * along + 13 * board, 55 * across) + 0.06f * Noise(3 * board, 1);
        if (isFrame || isBrace)
            light = (light + 0.16f) * (isFrame ? 1 : Ramp(0.079f, 0.067f, brace));
        else
            light *= Ramp(0, 0.07f, seam) * Ramp(0.13f, 0.17f, edge) * Ramp(0.07f, 0.1f, brace);
        const float nail = std::hypot(std::min(u, 1 - u) - 0.065f, std::min(v, 1 - v) - 0.065f);
        if (isFrame) light = std::lerp(0.35f, light, Ramp(0.015f, 0.021f, nail));
        return Vector3{0.76f, 0.54f, 0.33f} * std::max(light, 0.25f);
    });
}

// Open in front, with a pole at each end that holds the ridge.
Shape MakeTent() {
    constexpr float kWidth = 1.35f, kHeight = 1.75f, kLength = 1.5f;
    Shape canvas, inside, poles;
    for (const float side : {-1.f, 1.f}) {
        // One side of the roof, from the sagging ridge to the ground.
        const Shape slope = Shape::Grid(6, 5, [&](float u, float v) {
            const float z = side * (2 * u - 1) * kLength,
                        sag = 0.16f * (1 - (2 * u - 1) * (2 * u - 1)) + 0.18f * v * (1 - v);
            return ShapeVertex{.position = {side * kWidth * v, kHeight * (1 - v) - sag * (1 - v * v), z},
                               .normal = Vector3{side * kHeight, kWidth, 0}.Normalized()};
        });
        canvas.Add(slope);
        inside.Add(slope.InsideOut().With([&](ShapeVertex &vertex) {
            vertex.position.x -= 0.02f * side;
            vertex.position.z *= 0.985f; // otherwise it would show at the hem
        }));
        poles.Add(Rod({0, 0, side * kLength}, {0, kHeight + 0.12f, side * (kLength + 0.02f)}, 0.035f, 0.03f, 6));
    }
    const Shape back = Shape::Grid(1, 1, [](float u, float v) {
        return ShapeVertex{.position = {(1 - 2 * u) * kWidth * v, (kHeight - 0.02f) * (1 - v), kLength - 0.02f},
                           .normal = {0, 0, 1}};
    });
    return Dyed(canvas.Add(back), kCream)
        .Add(Dyed(inside.Add(back.InsideOut()), kLeather))
        .Add(Dyed(poles, kWood))
        .Add(Dyed(Rod({-0.5f, 0.1f, -0.9f}, {-0.5f, 0.1f, 0.9f}, 0.16f, 0.16f), kIndigo)); // a blanket
}

Shape MakeLog() {
    return Dyed(Rod({-0.85f, 0.2f, 0}, {0.85f, 0.22f, 0}, 0.2f, 0.18f, 10), kBark)
        .Add(Dyed(Rod({-0.9f, 0.2f, 0}, {0.9f, 0.22f, 0}, 0.15f, 0.14f, 10), kWood));
}

} // namespace

void AddCamp(Assets &assets) {
    assets["camp/dyes.dds"] = PaintDyes();
    assets["camp/crate.dds"] = PaintCrate();
    const Shape crate = Shape::Box({1, 1, 1});
    Add(assets, "camp/crate",
        Solid(tests::ModelFile::Of(crate, {.values = {{"Tex0", "camp/crate.dds"}}, .mode = 1}), crate));
    Add(assets, "camp/tent", Solid(Painted(MakeTent()), Shape::Box({1.35f, 1, 1.5f})));
    Add(assets, "camp/log", Solid(Painted(MakeLog()), Shape::Box({1, 1, 0.2f})));

    // An unlit 16:9 screen between posts. samples/CMakeLists.txt makes the video.
    constexpr float kHalfWidth = 3.2f, kHalfHeight = 1.8f;
    Shape stand = Dyed(Shape::Box({kHalfWidth + 0.12f, kHalfHeight + 0.12f, 0.05f}).Moved({0, 0, 0.08f}), kCoal);
    for (const float side : {-1.f, 1.f}) {
        const float x = side * (kHalfWidth + 0.2f);
        stand.Add(Dyed(Rod({x, -3.6f, 0.1f}, {x, kHalfHeight + 0.45f, 0.1f}, 0.12f, 0.1f), kWood));
        stand.Add(Dyed(Rod({x, -3.4f, 1.8f}, {x, 0.8f, 0.2f}, 0.08f, 0.07f, 6), kWood));
    }
    stand.Add(Dyed(Rod({-kHalfWidth - 0.5f, kHalfHeight + 0.2f, 0.1f}, {kHalfWidth + 0.5f, kHalfHeight + 0.2f, 0.1f},
                       0.09f, 0.09f),
                   kWood));
    Add(assets, "cinema/stand", Solid(Painted(stand), stand));
    assets["cinema/dark.dds"] = tests::PaintPicture(4, 4, false, [](float, float) {
        return Vector3{0.1f, 0.09f, 0.12f};
    });
    Add(assets, "cinema/screen",
        tests::ModelFile::Of(Shape::Quad({}, {kHalfWidth, 0, 0}, {0, kHalfHeight, 0}),
                             {.name = "picture",
                              .technique = "<ModelNormalTech>::TNoShader",
                              .values = {{"Tex0", "cinema/dark.dds"}},
                              .mode = 1}));
}

} // namespace kivo::samples
