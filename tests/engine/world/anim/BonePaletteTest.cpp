#include "engine/world/anim/BonePalette.h"
#include "engine/math3d/Quaternion.h"

#include <gmock/gmock.h>
#include <random>

namespace kivo::world {
namespace {

using math3d::Matrix;
using math3d::Quaternion;
using math3d::Vector3;

// By every axis and angle, so that each component of the quaternion is the largest at times.
TEST(BonePalette, HoldsWhatTheMatricesDo) {
    std::mt19937 random;
    std::uniform_real_distribution<float> share(-1, 1);
    const auto draw = [&] { return Vector3{share(random), share(random), share(random)}; };
    const auto makeBone = [&](float scale) {
        Matrix bone = Matrix::MakeRotation(draw().Normalized(), 4 * share(random));
        for (int row = 0; row < 3; ++row) bone.SetRow(row, bone.GetRow(row) * scale);
        bone.SetRow(3, draw());
        return bone;
    };
    constexpr size_t kBones = 203; // not by fours
    std::vector<Matrix> inverseBinds, pose;
    std::vector<PaletteSlot> slots;
    for (size_t bone = 0; bone < kBones; ++bone) {
        inverseBinds.push_back(makeBone(1));
        pose.push_back(makeBone(bone == 7 ? 0 : 1.5f + share(random)));
        slots.push_back({uint8_t(kBones - bone), uint8_t(bone)});
    }
    const PaletteBone untouched = {1, 2, 3, 4, 5, 6, 7, 8};
    std::vector<PaletteBone> palette(kBones + 1, untouched);
    FillPalette(palette, slots, inverseBinds, pose);

    EXPECT_EQ(palette[0], untouched);
    for (const auto [slot, bone] : slots) {
        Matrix whole;
        math3d::Multiply(inverseBinds[bone], pose[bone], whole);
        const auto &[x, y, z, w, placeX, placeY, placeZ, scale] = palette[slot];
        for (const Vector3 &point : {Vector3{1, 0, 0}, Vector3{0, 1, 0}, Vector3{0, 0, 1}}) {
            Vector3 expected = point;
            math3d::TransformPointAffine(expected, whole);
            const Vector3 shown = Quaternion{x, y, z, w}.Rotate(point) * scale + Vector3{placeX, placeY, placeZ};
            EXPECT_LT((shown - expected).Length(), 1e-5f) << int(bone);
        }
    }
    slots.clear();
    FillPalette(palette, slots, inverseBinds, pose);
}

} // namespace
} // namespace kivo::world
