/*
 * Compares two ways to fill a bone palette, whose entries hold a rotation as quaternion, a
 * position and one scale. Matrices serve as the reference: the first test checks entries made from
 * them by moving points, and the second compares them with entries made from poses by PlaceBones.
 * The last test covers poses that do not fit such an entry, where the conversion has to return
 * false. The random numbers have fixed seeds, so a failure can be repeated.
 */
#include "engine/world/anim/BonePalette.h"
#include "engine/math3d/Quaternion.h"
#include "engine/world/mesh/MeshArrays.h"

#include <gmock/gmock.h>
#include <random>

namespace kivo::world {
namespace {

using math3d::Matrix;
using math3d::Quaternion;
using math3d::Vector3;

// Random axes and angles, so that each component of the quaternion is the largest one at times.
TEST(BonePalette, MatchesMatrices) {
    std::mt19937 random;
    std::uniform_real_distribution<float> share(-1, 1);
    const auto draw = [&] { return Vector3{share(random), share(random), share(random)}; };
    const auto makeBone = [&](float scale) {
        // Angles reach 4 radians either way, more than half a turn, so w takes both signs.
        Matrix bone = Matrix::MakeRotation(draw().Normalized(), 4 * share(random));
        for (int row = 0; row < 3; ++row) bone.SetRow(row, bone.GetRow(row) * scale);
        bone.SetRow(3, draw());
        return bone;
    };
    constexpr size_t kBones = 203; // not a multiple of 4
    std::vector<Matrix> inverseBinds, pose;
    std::vector<PaletteSlot> slots;
    for (size_t bone = 0; bone < kBones; ++bone) {
        inverseBinds.push_back(makeBone(1));
        // Bone 7 has scale zero, which must collapse it to its position. The others get a scale
        // between 0.5 and 2.5.
        pose.push_back(makeBone(bone == 7 ? 0 : 1.5f + share(random)));
        // Slots run backwards from 203 to 1, so mixing up slot and bone fails, and slot 0 is left
        // out.
        slots.push_back({uint8_t(kBones - bone), uint8_t(bone)});
    }
    // Fills the palette beforehand, so that a write to the unused slot 0 shows up.
    const PaletteBone untouched = {1, 2, 3, 4, 5, 6, 7, 8};
    std::vector<PaletteBone> palette(kBones + 1, untouched);
    FillPalette(palette, slots, inverseBinds, pose);

    EXPECT_EQ(palette[0], untouched);
    for (const auto [slot, bone] : slots) {
        Matrix whole;
        // A point goes through the inverse bind matrix first and then through the pose.
        math3d::Multiply(inverseBinds[bone], pose[bone], whole);
        const auto &[x, y, z, w, placeX, placeY, placeZ, scale] = palette[slot];
        for (const Vector3 &point : {Vector3{1, 0, 0}, Vector3{0, 1, 0}, Vector3{0, 0, 1}}) {
            Vector3 expected = point;
            math3d::TransformPointAffine(expected, whole);
            // The order matters: rotate, scale, then move. Scaling last would scale the position
            // as well.
            const Vector3 shown = Quaternion{x, y, z, w}.Rotate(point) * scale + Vector3{placeX, placeY, placeZ};
            EXPECT_LT((shown - expected).Length(), 1e-5f) << int(bone);
        }
    }
    // An empty list of slots has to be accepted.
    slots.clear();
    FillPalette(palette, slots, inverseBinds, pose);
}

// Bones with several roots. They all rotate, move, and scale.
struct Pose {
    Pose() {
        std::mt19937 random(1);
        std::uniform_real_distribution<float> share(-1, 1);
        const auto draw = [&] { return Vector3{share(random), share(random), share(random)}; };
        for (size_t bone = 0; bone < 101; ++bone) {
            // The same scale on each axis, from 0.9 to 1.1, as an entry has room for one number.
            const float scale = 1 + share(random) / 10;
            bones.push_back(
                {draw(), Quaternion().SetAxisAngle(draw().Normalized(), 4 * share(random)), {scale, scale, scale}});
            order.push_back(uint8_t(bone));
            // Bones 0, 20, 40, 60, 80 and 100 are roots. Others hang on a lower index: bones 4 and
            // 5 both have parent 3, which makes branches as well as chains. The plain order 0 to
            // 100 therefore places parents first.
            parents.push_back(bone % 20 == 0 ? kNoBone : uint8_t(bone - 1 - bone % 3 / 2));
        }
    }

    std::vector<TransInfo> bones;
    std::vector<uint8_t> order, parents;
};

TEST(BonePalette, PosesGiveTheSamePaletteAsMatrices) {
    const Pose pose;
    const size_t count = pose.bones.size();
    std::vector<Matrix> matrices(count), inverseBinds(count);
    std::vector<PaletteBone> places(count), binds(count), byPose(count), byMatrices(count);
    std::vector<PaletteSlot> slots;
    for (const uint8_t bone : pose.order) {
        pose.bones[bone].ToMatrix(matrices[bone]);
        // Relies on the parent's matrix being complete, which the order of the bones ensures.
        if (pose.parents[bone] != kNoBone) matrices[bone].PostMultiply(matrices[pose.parents[bone]]);
        // Takes the transform of another bone. It need not be a true inverse, as both ways get the
        // same one.
        pose.bones[count - 1 - bone].ToMatrix(inverseBinds[bone]);
        ASSERT_TRUE(ToPaletteBone(inverseBinds[bone], binds[bone]));
        slots.push_back({uint8_t(count - 1 - bone), bone});
    }
    ASSERT_TRUE(PlaceBones(pose.bones, pose.order, pose.parents, places));
    FillPalette(byPose, slots, binds, places);
    FillPalette(byMatrices, slots, inverseBinds, matrices);
    for (size_t slot = 0; slot < count; ++slot) {
        const float sign = byPose[slot][3] * byMatrices[slot][3] < 0 ? -1 : 1; // q and -q are the same rotation
        // The sign applies to the four numbers of the quaternion, not to position and scale.
        for (size_t i = 0; i < 8; ++i)
            EXPECT_NEAR(byPose[slot][i] * (i < 4 ? sign : 1), byMatrices[slot][i], 1e-4f) << slot << " " << i;
    }
}

TEST(BonePalette, RefusesUnsupportedPoses) {
    const auto isShown = [](auto change) {
        Pose pose;
        // Spoils one bone in the middle of a chain, so a check of roots alone would miss it.
        change(pose.bones[50]);
        std::vector<PaletteBone> places(pose.bones.size());
        return PlaceBones(pose.bones, pose.order, pose.parents, places);
    };
    // The unchanged pose must pass, which shows that the refusals below come from the change.
    EXPECT_TRUE(isShown([](TransInfo &) {}));
    EXPECT_FALSE(isShown([](TransInfo &bone) { bone.scale.y *= 1.01f; }));
    EXPECT_FALSE(isShown([](TransInfo &bone) { bone.scale.z *= 1.01f; }));
    EXPECT_FALSE(isShown([](TransInfo &bone) { bone.scale = {}; }));
    EXPECT_FALSE(isShown([](TransInfo &bone) { bone.scale = -bone.scale; }));
    EXPECT_FALSE(isShown([](TransInfo &bone) { bone.scale.x = NAN; }));
    // The quaternion loses its unit length and is no longer a pure rotation.
    EXPECT_FALSE(isShown([](TransInfo &bone) { bone.rotation.w += 0.5f; }));
    EXPECT_FALSE(isShown([](TransInfo &bone) { bone.rotation.x = NAN; }));
    EXPECT_FALSE(isShown([](TransInfo &bone) { bone.eulerOrder = 1; }));

    PaletteBone out;
    Matrix sheared = Matrix::MakeRotation({0, 0, 1}, 1);
    EXPECT_TRUE(ToPaletteBone(sheared, out));
    // Stretches one element by 1 percent, so the rows are no longer of equal length and at right
    // angles.
    sheared.m[0][0] *= 1.01f;
    EXPECT_FALSE(ToPaletteBone(sheared, out));
}

} // namespace
} // namespace kivo::world
