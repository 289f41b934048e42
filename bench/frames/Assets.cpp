// frames_assets FOLDER: writes the resources of the games into this folder.

#include "bench/frames/Things.h"
#include "tests/support/AnimFile.h"
#include "tests/support/ModelFile.h"
#include "tests/support/SfxFile.h"

using namespace kivo;
using namespace kivo::bench;
using namespace kivo::tests;

namespace {

constexpr float kCycle = 1; // seconds; the length of the animation, and the life of a particle

const MaterialFile kPainted = {.values = {{"Tex0", "0.tga"}}, .mode = 1};

// Throws if the file cannot be opened or written. The flush makes a failed write show up in this
// check instead of in the destructor, where it would go unnoticed.
void Save(const std::filesystem::path &path, const std::string &bytes) {
    if (!(std::ofstream(path, std::ios::binary) << bytes << std::flush))
        throw std::runtime_error("Cannot write " + path.string());
}

// Expects kTextureSize squared pixels, top row first. The header has 18 bytes: 3, then zeros up to
// 12, then 6 for the size and format. Each side is a low byte and a zero high byte, so
// kTextureSize must fit in one char.
std::string EncodeTga(const std::vector<uint32_t> &pixels) {
    constexpr char kTrueColor = 2, kBits = 32, kTopFirstWithAlpha = 0x28;
    std::string file = {0, 0, kTrueColor};
    file.resize(12); // no palette, no offset
    file += {kTextureSize, 0, kTextureSize, 0, kBits, kTopFirstWithAlpha};
    // Lowest byte first gives blue, green, red, alpha: 0xFFFF9020 becomes 20 90 FF FF.
    for (const uint32_t pixel : pixels)
        for (const int shift : {0, 8, 16, 24}) file += char(pixel >> shift);
    return file;
}

void SaveCrate(const std::filesystem::path &stem) {
    ModelFile crate = ModelFile::Of(MakeCrate(), kPainted);
    crate.attributes["HwInstancingEnable"] = true;
    crate.Save(stem);
}

void SaveWorm(const std::filesystem::path &stem) {
    constexpr int kSegments = 30;
    ModelFile worm = ModelFile::Of(MakeWorm(), kPainted);
    worm.sections = {{"GisFiles", {}, {}, {{"Gis", {{"value", "worm.gis"}}}}}};
    Clip clip = {"wriggle", {}};
    // There are 31 keys, from 0 to 1000 milliseconds. The first and last have the phases 0 and 1,
    // which give the same bend, so the clip repeats without a jump.
    for (int key = 0; key <= kSegments; ++key) clip.times.push_back(1000 * kCycle * float(key) / kSegments);
    for (int bone = 0; bone < kBones; ++bone) {
        const std::string name = "bone" + std::to_string(bone);
        // The bone gets its height above the origin, but its track gets the offset from the bone
        // before it. For bone 0, bone - 1 wraps to 255.
        worm.mesh.bones.push_back(Bone::At(name, uint8_t(bone - 1), {0, float(bone) * kBoneLength, 0}));
        KeyBlock keys = {{{0, bone ? kBoneLength : 0, 0}}, {}};
        for (int key = 0; key <= kSegments; ++key)
            keys.rotations.emplace_back().SetAxisAngle({0, 0, 1}, GetBend(bone, float(key) / kSegments));
        clip.tracks.push_back({name, keys});
    }
    worm.Save(stem);
    AnimFile{{clip}}.Save(stem);
}

// 10,000 particles per second that live for one second keep 10,000 alive. A gravity of -200 moves
// a particle down by 100 * t * t, so the fall, the radius and the fade are those of Rain in the
// floor program.
SfxFile MakeRain() {
    constexpr int32_t kSphere = 0, kOwnColor = 1;
    const XmlAttributes fields = {
        {"Texture", "white.tga"},
        {"BlendMode", 0},
        {"ColorType", kOwnColor},
        {"FxLifeSpan", 1e6f},
        {"EmissionType", kSphere},
        {"Inside", true},
        {"PreEmitTime", 2 * kCycle},
        {"ParticlesPerSecond", 10'000 / kCycle},
        {"MinSpriteLifespan", kCycle},
        {"MaxSpriteLifespan", kCycle},
        {"MinSpriteVelocity", 0.f},
        {"MaxSpriteVelocity", 0.f},
        {"MinRadius", 1.f},
        {"MaxRadius", 1.f},
        {"Gravity", -200.f},
    };
    const SfxElements curves = {SfxCurve("EmissionRadiusFrame", {{0, 230}}), SfxCurve("SpriteScaleFrame", {{0, 1}}),
                                SfxColorCurve("ColorFramePar", {{0, 0xFFFFFFFF}, {1, 0x20FFFFFF}})};
    return {{}, {SfxRecord("ParticleSystem", "rain", fields, curves)}};
}

} // namespace

int main(int argc, char **argv) {
    if (argc != 2) {
        std::fputs("Usage: frames_assets FOLDER\n", stderr);
        return 2;
    }
    const std::filesystem::path folder = argv[1];
    SaveCrate(folder / "crate");
    SaveWorm(folder / "worm");
    Save(folder / "rain.sfx", MakeRain().Text());
    Save(folder / "white.tga", EncodeTga(std::vector(kTextureSize * kTextureSize, 0xFFFFFFFF)));
    for (int i = 0; i < kTextures; ++i) Save(folder / (std::to_string(i) + ".tga"), EncodeTga(PaintTexture(i)));
    return 0;
}
