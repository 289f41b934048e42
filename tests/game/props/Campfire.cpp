/*
 * Builds a campfire: a mesh of stones and logs, two painted textures, and an effect made of five
 * elements in layers. AddCampfire puts them all into the asset map. The parts refer to each other
 * by path, so the texture names inside the effect must equal the keys under which the pictures are
 * stored. Four elements go through Emit, which turns a compact Emission into attributes and fills
 * in shared defaults.
 */
#include "tests/game/props/Assets.h"
#include "tests/game/props/Land.h"
#include "tests/support/ModelFile.h"
#include "tests/support/Pictures.h"
#include "tests/support/SfxFile.h"

namespace kivo::props {

using namespace tests;
using math3d::Vector3;

namespace {

constexpr float kTurn = 2 * std::numbers::pi_v<float>;
enum : int32_t { kBlended = 0, kAdded = 2 }; // "BlendMode"
enum : int32_t { kRing = 2, kCone = 3 };     // "EmissionType"

// Falls from 1 in the middle to 0 on the unit circle. The clamp keeps the corners, where x * x + y
// * y exceeds 1, at 0 instead of a negative cube.
float Glow(float x, float y) { return std::pow(std::max(1 - x * x - y * y, 0.f), 3.f); }

float Puff(float x, float y) {
    const float lumps = std::sin(5 * x + 2 * std::sin(4 * y)) + std::sin(6 * y + 1 + 2 * std::sin(3 * x)) +
                        0.5f * std::sin(11 * x - 9 * y);
    // The waves add up to between -2.5 and 2.5, so this factor stays between 0.3 and 1.2. The
    // lumps thus tear no holes into the puff, and its edge still fades to 0 with Glow.
    return std::pow(Glow(x, y), 0.7f) * (0.75f + 0.18f * lumps);
}

// A ring of stones, and logs that lean on each other.
ModelFile MakeHearth() {
    Shape stones, logs;
    for (int i = 0; i < 11; ++i) {
        // The sine of i * i gives sizes from 0.095 to 0.135 that look irregular but are the same
        // in every run.
        const float angle = kTurn * float(i) / 11, size = 0.115f + 0.02f * std::sin(float(i * i));
        stones.Add(Shape::Ball(size, 7, 4).Moved({0.44f * std::cos(angle), 0.04f, 0.44f * std::sin(angle)}));
    }
    for (int i = 0; i < 5; ++i) {
        const Vector3 out = {std::cos(kTurn * float(i) / 5), 0, std::sin(kTurn * float(i) / 5)};
        // These two and their cross product are perpendicular unit vectors, so `lean` is a pure
        // rotation. It turns the y axis of a box toward a point above the center.
        const Vector3 side = {-out.z, 0, out.x}, along = (Vector3{0, 0.8f, 0} - out).Normalized();
        const auto lean = [&](const Vector3 &v) { return side * v.x + along * v.y + side.Cross(along) * v.z; };
        // A log is 0.4 long, and `along` is about 0.78 inward and 0.62 up. From a middle 0.17 out
        // and 0.12 up, the upper end comes within 0.014 of the axis at height 0.245, and the lower
        // end is 0.33 out at about height 0. Normals are directions, so they get the rotation
        // without the offset.
        logs.Add(Shape::Box({0.04f, 0.2f, 0.04f}).With([&](ShapeVertex &vertex) {
            vertex.position = lean(vertex.position) + out * 0.17f + Vector3{0, 0.12f, 0};
            vertex.normal = lean(vertex.normal);
        }));
    }
    const auto paint = [](std::vector<float> color) {
        return MaterialFile{.values = {{"DiffuseMtl", color}}, .mode = 1};
    };
    return ModelFile::Of(stones, paint({0.42f, 0.40f, 0.38f, 1}), "stones")
        .Add(logs, paint({0.20f, 0.12f, 0.08f, 1}), "logs");
}

struct Range {
    float least, most;
};
// `radius` belongs to the area that emits, whereas `size` is the radius of the particles
// themselves.
struct Emission {
    int32_t shape;
    float radius, perSecond;
    Range life, speed, size;
};

// Writes each range as a pair of attributes: a life of {3, 4} becomes MinSpriteLifespan 3 and
// MaxSpriteLifespan 4.
SfxElement Emit(std::string kind, std::string name, const Emission &how, XmlAttributes fields, SfxElements curves) {
    for (const auto &[field, range] :
         {std::pair{"SpriteLifespan", how.life}, {"SpriteVelocity", how.speed}, {"Radius", how.size}})
        fields.insert({{std::string("Min") + field, range.least}, {std::string("Max") + field, range.most}});
    fields.insert({{"EmissionType", how.shape}, {"EmissionHight", 1.f}, {"ParticlesPerSecond", how.perSecond}});
    // Inserting leaves a key that is already present alone, so these are defaults. The sparks rely
    // on that for their own Texture and PreEmitTime.
    fields.insert({{"FxLifeSpan", 1.f}, {"PreEmitTime", 3.f}, {"Texture", "campfire/puff.png"}});
    fields.insert({{"OrigDegree", 0.f}, {"OrigDegreeRandom", 180.f}, {"RotDegreeSpeedRandom", 90.f}});
    curves.push_back(SfxCurve("EmissionRadiusFrame", {{0, how.radius}}));
    return SfxRecord(std::move(kind), std::move(name), std::move(fields), std::move(curves));
}

SfxFile MakeFire() {
    // The flames lie over the smoke, and what glows over both.
    const SfxElement smoke =
        Emit("ParticleSystem", "smoke", {kCone, 0.2f, 9, {3, 4}, {0.7f, 0.9f}, {0.2f, 0.3f}},
             {{"BlendMode", kBlended}, {"Gravity", 0.12f}, {"AccelForward", Xyz(1, 0.5f, -0.4f)}, {"Friction", 0.15f}},
             {SfxColorCurve("ColorFramePar", {{0.08f, 0x00403028}, {0.28f, 0x70383638}, {1, 0x00909094}}),
              SfxCurve("SpriteScaleFrame", {{0, 0.6f}, {1, 3}})});
    // At 70 per second and a mean life of 0.725 seconds, about 51 flames exist at a time. Their
    // RenderBias of 1 lies between the smoke, which sets none, and the core with 2.
    const SfxElement flames = Emit(
        "ParticleSystem", "flames", {kRing, 0.17f, 70, {0.55f, 0.9f}, {0.25f, 0.5f}, {0.15f, 0.22f}},
        {{"BlendMode", kBlended}, {"Gravity", 1.7f}, {"RenderBias", 1}},
        {SfxColorCurve("ColorFramePar", {{0, 0x00FFC040}, {0.15f, 0xE0FF9018}, {0.6f, 0xC0F04808}, {1, 0x00801808}}),
         SfxCurve("SpriteScaleFrame", {{0, 0.8f}, {0.25f, 1.1f}, {1, 0.3f}})});
    const SfxElement core =
        Emit("ParticleSystem", "core", {kRing, 0.1f, 35, {0.4f, 0.65f}, {0.25f, 0.5f}, {0.13f, 0.19f}},
             {{"BlendMode", kAdded}, {"Gravity", 1.7f}, {"RenderBias", 2}},
             {SfxColorCurve("ColorFramePar", {{0, 0x00FFE090}, {0.2f, 0xA0FFC860}, {1, 0x00FF8020}}),
              SfxCurve("SpriteScaleFrame", {{0, 1}, {1, 0.4f}})});
    const SfxElement sparks =
        Emit("ParticlePolyTube", "sparks", {kCone, 0.5f, 12, {0.8f, 1.8f}, {1, 2}, {0.012f, 0.02f}},
             {{"BlendMode", kBlended},
              {"Texture", "campfire/glow.png"},
              {"Friction", 0.5f},
              {"RandomSum", Xyz(0.25f, 0.1f, 0.25f)},
              {"PreEmitTime", 0.f},
              {"Steps", 4},
              {"StepFrameCount", 0.035f},
              {"RenderBias", 2}},
             {SfxColorCurve("ColorFrame", {{0, 0xFFFFF0A0}, {0.7f, 0xFFFF8020}, {1, 0x00FF4000}}),
              SfxCurve("WidthScaleFrame", {{0, 1}})});
    // A single sprite emits nothing, so it bypasses Emit and has to set its own FxLifeSpan and
    // Texture.
    const SfxElement shine = SfxRecord("Sprite", "shine",
                                       {{"Texture", "campfire/glow.png"},
                                        {"BlendMode", kAdded},
                                        {"Radius", 0.9f},
                                        {"DepthBiasWorld", 0.9f},
                                        {"FxLifeSpan", 1.f}},
                                       {SfxColorCurve("ColorFrame", {{0, 0x60FF6018}})});
    return {{{"EndLessPlay", true}}, {smoke, flames, core, sparks, shine}};
}

} // namespace

void AddCampfire(Assets &assets) {
    assets["campfire/glow.png"] = PaintSpot(Glow);
    assets["campfire/puff.png"] = PaintSpot(Puff);
    assets["campfire/fire.sfx"] = MakeFire().Text();
    for (auto &[extension, bytes] : MakeSolid(MakeHearth(), {0.45f, 0.6f, 0.45f}).Files())
        assets["campfire/hearth" + extension] = std::move(bytes);
}

} // namespace kivo::props
