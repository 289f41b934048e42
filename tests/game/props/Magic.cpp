/*
 * Creates two endless effects and the models they show: a wand that leaves a glowing trail, and a
 * flock of flapping birds. The files are linked by path: each effect names its model, and the bird
 * names its animation. The bird's mesh and its animation share the skeleton in kBones, so a change
 * to the bones affects both. AddMagic stores everything under the names that these links expect.
 */
#include "tests/game/props/Assets.h"
#include "tests/support/AnimFile.h"
#include "tests/support/ModelFile.h"
#include "tests/support/Pictures.h"
#include "tests/support/SfxFile.h"

namespace kivo::props {

using namespace tests;
using math3d::Vector3;

namespace {

constexpr int32_t kBlended = 0; // "BlendMode"

MaterialFile Paint(std::vector<float> color, std::vector<float> glow = {0, 0, 0, 0}) {
    return {.values = {{"DiffuseMtl", std::move(color)}, {"EmissiveMtl", std::move(glow)}}, .mode = 1};
}

// --- A wand that points along z, away from the hand

constexpr float kWandLength = 0.62f;

// Moving the rod by half its length puts its end at the origin, where the hand is, and its other
// end at kWandLength, where the tip and the effects sit.
ModelFile MakeWand() {
    return ModelFile::Of(Shape::Box({0.016f, 0.016f, kWandLength / 2}).Moved({0, 0, kWandLength / 2}),
                         Paint({0.25f, 0.16f, 0.3f, 1}), "rod")
        .Add(Shape::Ball(0.05f).Moved({0, 0, kWandLength}), Paint({0, 0, 0, 1}, {1, 0.85f, 1, 1}), "tip");
}

SfxFile MakeSpell() {
    // Supplies FxLifeSpan along with the offset, which is why the trail and the light do not set
    // it themselves, unlike the wand.
    const auto atTip = [](SfxElement record) {
        record.attributes.insert({{"FxLifeSpan", 1.f}, {"PosOffset", Xyz(0, 0, kWandLength)}});
        return WithTrack(std::move(record), {"TrackFixPoint"});
    };
    const SfxElement wand = SfxRecord("Model", "wand", {{"ModelName", "magic/wand.gim"}, {"FxLifeSpan", 1.f}},
                                      {SfxCurve("ScaleFrame", {{0, 1}})});
    const SfxElement trail = SfxRecord(
        "PolyTube", "trail",
        {{"Texture", "magic/streak.png"},
         {"BlendMode", kBlended},
         {"TrailWidth", 0.18f},
         {"TrailLength", 12.f},
         {"NodeLen", 0.1f},
         {"MidIntrpSum", 3},
         {"SectionLifespan", 1.4f},
         {"ColorStyle", 2},
         {"WindStrength", Xyz(0, -0.25f, 0)}},
        {SfxColorCurve("ColorFrame", {{0, 0xFFFFF0FF}, {0.2f, 0xF0FF60E0}, {0.6f, 0xA09050FF}, {1, 0x004060FF}})});
    const SfxElement light = SfxRecord("LightingFx", "light", {},
                                       {SfxColorCurve("LightColor", {{0, 0xFFFF60E0}}),
                                        SfxCurve("LightRange", {{0, 1.6f}}), SfxCurve("Intensity", {{0, 0.9f}})});
    return {{{"EndLessPlay", true}}, {wand, atTip(trail), atTip(light)}};
}

// --- Birds that fly along z

enum : uint8_t { kBody, kLeftWing, kRightWing };
// The order must match the enum above, whose values serve both as bone indices of the mesh and as
// indices into this list. Both wings hinge at the middle of the body.
const std::vector<Bone> kBones = {{"body"}, Bone::At("left", kBody, {}), Bone::At("right", kBody, {})};

Shape Oval(const Vector3 &half) {
    return Shape::Ball(1, 8, 4).With([&](ShapeVertex &vertex) {
        vertex.position = {vertex.position.x * half.x, vertex.position.y * half.y, vertex.position.z * half.z};
    });
}

ModelFile MakeBird() {
    Shape bird = Oval({0.03f, 0.03f, 0.11f});
    for (const auto &[bone, side] : {std::pair{kLeftWing, -1.f}, {kRightWing, 1.f}}) {
        // Bends the wing backward toward its tip: z shifts by 0.03 at the body, but by about
        // -0.047 at x = 0.22. Since it depends on the distance from the body, it has to run after
        // the wing has been moved into place.
        const auto sweep = [](ShapeVertex &vertex) {
            vertex.position.z += 0.03f - 1.6f * vertex.position.x * vertex.position.x;
        };
        bird.Add(Oval({0.11f, 0.008f, 0.045f}).Moved({0.11f * side, 0, 0}).With(sweep).OnBone(bone));
    }
    ModelFile file = ModelFile::Of(bird, Paint({1, 1, 1, 1}, {0.25f, 0.25f, 0.25f, 0}));
    file.mesh.bones = kBones;
    // Refers to the file that AddMagic writes from MakeFlight.
    file.sections = {{"GisFiles", {}, {}, {{"Gis", {{"value", "magic/bird.gis"}}}}}};
    return file;
}

AnimFile MakeFlight() {
    // One beat takes 400 milliseconds, with the lower pose at 170, so one stroke is faster than
    // the other.
    Clip flap = {"flap", {0, 170, 400}};
    for (const auto &[bone, side] : {std::pair{kLeftWing, -1.f}, {kRightWing, 1.f}}) {
        // A single position key, at the origin, is enough because the wings only rotate. The loop
        // below adds one rotation for each of the three times.
        KeyBlock keys = {{{}}, {}};
        // The first and last angles are equal, so the clip repeats smoothly. Multiplying by `side`
        // mirrors them, so that both wings rise and fall together.
        for (const float angle : {0.7f, -0.5f, 0.7f})
            keys.rotations.emplace_back().SetAxisAngle({0, 0, 1}, angle * side);
        flap.tracks.push_back({kBones[bone].name, keys});
    }
    return {{flap}};
}

// They turn slowly compared to their speed, so they circle around the center.
SfxFile MakeFlock() {
    return {{{"EndLessPlay", true}},
            {SfxRecord("GroupCluster", "birds",
                       {{"ModelName", "magic/bird.gim"},
                        {"ModelCount", 14},
                        {"ModelSizeRandom", 0.4f},
                        {"FxLifeSpan", 1.f},
                        {"RegionSize", Xyz(2.2f, 0.7f, 2.2f)},
                        {"ViewHideDist", 0.2f},
                        {"UpdownAngle", 12.f},
                        {"TurningSpeed", 110.f},
                        {"SpeedMin", 0.7f},
                        {"SpeedMax", 0.9f},
                        {"Alignment", 0.01f},
                        {"SeparationSpaceFactor", 0.3f}})}};
}

} // namespace

void AddMagic(Assets &assets) {
    // Ignores the first coordinate, which gives a stripe that is full along its middle and fades
    // to 0 where y is -1 or 1.
    assets["magic/streak.png"] = PaintSpot([](float, float y) { return std::pow(1 - y * y, 3.f); });
    assets["magic/spell.sfx"] = MakeSpell().Text();
    assets["magic/flock.sfx"] = MakeFlock().Text();
    Add(assets, "magic/wand", MakeWand());
    Add(assets, "magic/bird", MakeBird());
    // Kept in a variable because two files come from it: the animation itself and its extras.
    const AnimFile flight = MakeFlight();
    assets["magic/bird.gis"] = flight.Bytes();
    assets["magic/bird.ags"] = EncodeTextXml(flight.extras);
}

} // namespace kivo::props
