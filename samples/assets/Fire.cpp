#include "samples/assets/Forms.h"
#include "tests/support/Pictures.h"
#include "tests/support/SfxFile.h"

namespace kivo::samples {

using namespace tests;

namespace {

enum : int32_t { kBlended = 0, kAdded = 2 };        // "BlendMode"
enum : int32_t { kBall = 0, kRing = 2, kCone = 3 }; // "EmissionType"

float Glow(float x, float y) { return std::pow(std::max(1 - x * x - y * y, 0.f), 3.f); }

float Puff(float x, float y) {
    const float lumps = Noise(3 * x + 9, 3 * y) + 0.6f * Noise(7 * x, 7 * y + 5);
    return std::pow(Glow(x, y), 0.7f) * (0.72f + 0.4f * lumps);
}

// A ring of stones, and logs that lean on each other over their coals.
Shape MakeHearth() {
    Shape stones, logs;
    for (int i = 0; i < 11; ++i) {
        const float angle = kTurn * float(i) / 11, size = 0.16f + 0.03f * std::sin(float(i * i));
        stones.Add(
            Egg(Vector3{1, 0.75f, 0.9f} * size, 8, 5).Moved({0.62f * std::cos(angle), 0.05f, 0.62f * std::sin(angle)}));
    }
    for (int i = 0; i < 5; ++i) {
        const float angle = kTurn * float(i) / 5;
        const Vector3 out = {std::cos(angle), 0, std::sin(angle)}, side = {-out.z, 0, out.x};
        logs.Add(Rod(out * 0.42f + Vector3{0, 0.04f, 0}, out * -0.06f + side * 0.05f + Vector3{0, 0.46f, 0}, 0.07f,
                     0.05f, 7));
    }
    return Dyed(stones, kStone).Add(Dyed(logs, kCoal)).Add(Dyed(Egg({0.38f, 0.06f, 0.38f}), kScarlet));
}

struct Range {
    float least, most;
};
struct Emission {
    int32_t shape;
    float radius, perSecond;
    Range life, speed, size;
};

SfxElement Emit(std::string kind, std::string name, const Emission &how, XmlAttributes fields, SfxElements curves) {
    for (const auto &[field, range] :
         {std::pair{"SpriteLifespan", how.life}, {"SpriteVelocity", how.speed}, {"Radius", how.size}})
        fields.insert({{std::string("Min") + field, range.least}, {std::string("Max") + field, range.most}});
    fields.insert({{"EmissionType", how.shape}, {"EmissionHight", 1.f}, {"ParticlesPerSecond", how.perSecond}});
    fields.insert({{"FxLifeSpan", 1.f}, {"PreEmitTime", 3.f}, {"Texture", "camp/puff.png"}});
    fields.insert({{"OrigDegree", 0.f}, {"OrigDegreeRandom", 180.f}, {"RotDegreeSpeedRandom", 90.f}});
    curves.push_back(SfxCurve("EmissionRadiusFrame", {{0, how.radius}}));
    return SfxRecord(std::move(kind), std::move(name), std::move(fields), std::move(curves));
}

SfxElement Shine(std::string name, float radius, math3d::Color32 color) {
    return SfxRecord("Sprite", std::move(name),
                     {{"Texture", "camp/glow.png"},
                      {"BlendMode", kAdded},
                      {"Radius", radius},
                      {"DepthBiasWorld", radius},
                      {"SmoothStopTime", 0.5f},
                      {"FxLifeSpan", 1.f}},
                     {SfxColorCurve("ColorFrame", {{0, color}}),
                      SfxColorCurve("SmoothStopFrame", {{0, 0xFFFFFFFF}, {1, 0x00FFFFFF}})});
}

SfxFile MakeFire() {
    // RenderBias draws the flames over the smoke, and the glowing parts over both.
    const SfxElement smoke =
        Emit("ParticleSystem", "smoke", {kCone, 0.2f, 7, {4, 6}, {0.8f, 1.1f}, {0.28f, 0.4f}},
             {{"BlendMode", kBlended}, {"Gravity", 0.14f}, {"AccelForward", Xyz(1, 0.5f, 0.3f)}, {"Friction", 0.12f}},
             {SfxColorCurve("ColorFramePar", {{0.08f, 0x00706058}, {0.25f, 0x34887C74}, {1, 0x00D0C0B4}}),
              SfxCurve("SpriteScaleFrame", {{0, 0.7f}, {1, 4}})});
    const SfxElement flames = Emit(
        "ParticleSystem", "flames", {kRing, 0.22f, 60, {0.6f, 1}, {0.35f, 0.7f}, {0.2f, 0.3f}},
        {{"BlendMode", kBlended}, {"Gravity", 2.2f}, {"RenderBias", 1}},
        {SfxColorCurve("ColorFramePar", {{0, 0x00FFC040}, {0.15f, 0xE0FF9A20}, {0.6f, 0xB8F05010}, {1, 0x00902008}}),
         SfxCurve("SpriteScaleFrame", {{0, 0.8f}, {0.25f, 1.1f}, {1, 0.25f}})});
    const SfxElement core =
        Emit("ParticleSystem", "core", {kRing, 0.13f, 35, {0.45f, 0.75f}, {0.35f, 0.7f}, {0.17f, 0.25f}},
             {{"BlendMode", kAdded}, {"Gravity", 2.2f}, {"RenderBias", 2}},
             {SfxColorCurve("ColorFramePar", {{0, 0x00FFE090}, {0.2f, 0xA0FFC860}, {1, 0x00FF8020}}),
              SfxCurve("SpriteScaleFrame", {{0, 1}, {1, 0.4f}})});
    const SfxElement sparks =
        Emit("ParticlePolyTube", "sparks", {kCone, 0.6f, 12, {1, 2.4f}, {1.2f, 2.6f}, {0.013f, 0.022f}},
             {{"BlendMode", kBlended},
              {"Texture", "camp/glow.png"},
              {"Friction", 0.4f},
              {"RandomSum", Xyz(0.3f, 0.1f, 0.3f)},
              {"PreEmitTime", 0.f},
              {"Steps", 4},
              {"StepFrameCount", 0.035f},
              {"RenderBias", 2}},
             {SfxColorCurve("ColorFrame", {{0, 0xFFFFF0A0}, {0.7f, 0xFFFF8020}, {1, 0x00FF4000}}),
              SfxCurve("WidthScaleFrame", {{0, 1}})});
    // The light flickers. The curve ends with its first value, so that it repeats without a jump.
    const SfxElement light = SfxRecord(
        "LightingFx", "light", {{"FxLifeSpan", 1.3f}},
        {SfxColorCurve("LightColor", {{0, 0xFFFF8A3C}}), SfxCurve("LightRange", {{0, 7}}),
         SfxCurve("Intensity",
                  {{0, 1}, {0.15f, 0.85f}, {0.3f, 1.1f}, {0.5f, 0.9f}, {0.7f, 1.15f}, {0.85f, 0.8f}, {1, 1}}, 3)});
    // Moves a record up, so that flat ground does not cut it off. The glow and the light are in the middle of the
    // flames, from where the light reaches the ground.
    const auto raise = [](float height, SfxElement record) {
        record.attributes["PosOffset"] = Xyz(0, height, 0);
        return WithTrack(std::move(record), {"TrackFixPoint"});
    };
    SfxElement shine = Shine("shine", 1.3f, 0x60FF6820);
    // Less than the distance to a hero in front of the fire, so that the glow does not cover him.
    shine.attributes["DepthBiasWorld"] = 0.8f;
    return {{{"EndLessPlay", true}},
            {smoke, raise(0.1f, flames), raise(0.1f, core), sparks, raise(0.6f, shine), raise(0.6f, light)}};
}

// Seeds and midges that the sun lights, all over the camp.
SfxFile MakeMotes() {
    return {{{"EndLessPlay", true}},
            {Emit("ParticleSystem", "motes", {kBall, 11, 26, {4, 7}, {0.1f, 0.3f}, {0.015f, 0.026f}},
                  {{"BlendMode", kAdded}, {"Texture", "camp/glow.png"}, {"RandomSum", Xyz(0.25f, 0.12f, 0.25f)}},
                  {SfxColorCurve("ColorFramePar",
                                 {{0, 0x00FFE0A0}, {0.2f, 0xC0FFE0A0}, {0.8f, 0xC0FFD080}, {1, 0x00FFD080}}),
                   SfxCurve("SpriteScaleFrame", {{0, 1}})})}};
}

// A ring that lights up on the ground where the player has clicked.
SfxFile MakeGoal() {
    return {{},
            {SfxRecord("Sprite", "ring",
                       {{"Texture", "camp/ring.png"},
                        {"BlendMode", kBlended},
                        {"Radius", 0.55f},
                        {"IsDecal", true},
                        {"FxLifeSpan", 0.8f}},
                       {SfxColorCurve("ColorFrame", {{0, 0x00FFF0C8}, {0.2f, 0xE0FFF0C8}, {1, 0x00FFD890}})})}};
}

} // namespace

void AddFire(Assets &assets) {
    assets["camp/glow.png"] = PaintSpot(Glow);
    assets["camp/puff.png"] = PaintSpot(Puff);
    assets["camp/ring.png"] =
        PaintSpot([](float x, float y) { return 1 - std::abs(std::hypot(x, y) - 0.82f) / 0.13f; });
    assets["camp/fire.sfx"] = MakeFire().Text();
    assets["camp/motes.sfx"] = MakeMotes().Text();
    assets["camp/goal.sfx"] = MakeGoal().Text();
    assets["hero/lantern.sfx"] = SfxFile({{"EndLessPlay", true}}, {Shine("shine", 0.22f, 0x90FFA040)}).Text();
    Add(assets, "camp/hearth", Solid(Painted(MakeHearth()), Shape::Box({0.6f, 1, 0.6f})));
}

} // namespace kivo::samples
