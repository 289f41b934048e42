#include "samples/assets/Land.h"

namespace kivo::samples {

namespace {

constexpr Vector3 kZenith = {0.24f, 0.45f, 0.74f}, kMiddle = {0.62f, 0.74f, 0.84f}, kHorizon = {0.93f, 0.79f, 0.65f};
constexpr Vector3 kGlow = {1, 0.68f, 0.36f};

// A panorama: blue at the top, warm at the horizon and even more around the sun, with sunlit clouds.
Vector3 GetSky(float u, float v) {
    const float up = std::cos(kTurn / 2 * v), around = std::sin(kTurn / 2 * v);
    const Vector3 direction = {around * std::cos(kTurn * u), up, -around * std::sin(kTurn * u)};
    const float sun = std::max(direction.Dot(kToSun.Normalized()), 0.f);
    const auto mix = [](const Vector3 &from, const Vector3 &to, float share) { return from + (to - from) * share; };

    Vector3 sky = mix(mix(kHorizon, kMiddle, Ramp(0, 0.24f, up)), kZenith, Ramp(0.1f, 0.8f, up));
    sky = mix(sky, kGlow, 0.75f * std::pow(sun, 6.f) * Ramp(0.7f, 0, up));

    // The clouds are on a plane high above, so that they get denser towards the horizon.
    const float x = direction.x / std::max(up + 0.12f, 0.05f), z = direction.z / std::max(up + 0.12f, 0.05f);
    float cloud = 0;
    for (const float size : {1.f, 2.f, 4.f, 8.f, 16.f}) cloud += Noise(0.9f * size * x + 7, 1.5f * size * z + 3) / size;
    const float cover = Ramp(0.1f, 0.75f, cloud) * Ramp(0.03f, 0.16f, up);
    sky = mix(sky, mix({0.86f, 0.75f, 0.71f}, {0.98f, 0.90f, 0.78f}, Ramp(0.2f, 0.9f, cloud) * (0.4f + 0.6f * sun)),
              0.85f * cover);

    return mix(sky, {1, 0.98f, 0.88f}, Ramp(0.9986f, 0.9993f, sun) + 0.6f * std::pow(sun, 300.f));
}

} // namespace

void AddSky(Assets &assets) {
    const tests::MaterialFile paint = {
        .technique = "common\\shader\\sky.fx::TShader", .values = {{"Tex0", "land/sky.dds"}}, .mode = 1};
    // Seen from the inside, u must run the other way. Otherwise, panoramas would be mirrored.
    const Shape ball =
        Shape::Ball(1, 48, 32).InsideOut().With([](ShapeVertex &vertex) { vertex.uv.x = 1 - vertex.uv.x; });
    Add(assets, "land/sky", tests::ModelFile::Of(ball, paint));
    assets["land/sky.dds"] = tests::PaintPicture(1024, 512, false, GetSky);
}

} // namespace kivo::samples
