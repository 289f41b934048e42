/*
 * Checks the keys of bone tracks from their packed bytes to the sampled pose. A block of test keys
 * is turned into bytes, read into a track, and then sampled, edited or written again, so most
 * expectations compare either numbers or whole byte strings. The tests begin with the arithmetic
 * of a single pose, go on to the packed number formats, and end with complete tracks. Each of the
 * channels position, rotation and scale is either animated, with one value per key, or constant,
 * with a single value. Rotations are quaternions if the Euler order is 0 and three angles
 * otherwise.
 */
#include "engine/world/track/BoneKeyTrack.h"
#include "tests/engine/world/track/TrackFixture.h"

namespace kivo::world {
namespace {

using namespace tests;
using math3d::Quaternion;
using math3d::Vector3;

// Reads a complete track. No bytes may remain, so a wrong size in the reader shows up here even if
// the values look right.
BoneKeyTrack Read(const std::string &bytes, uint16_t count, uint32_t packFlags = 0) {
    common::ByteReader reader(bytes.data(), bytes.size());
    BoneKeyTrack track;
    EXPECT_TRUE(track.ReadBinary(reader, count, packFlags));
    EXPECT_EQ(reader.Remaining(), 0u);
    return track;
}

TransInfo Sample(const BoneKeyTrack &track, size_t key, float t, Interpolation mode, bool loop = false) {
    // The unusual position shows whether Sample has written anything at all.
    TransInfo sample = {.position = {-7, -7, -7}};
    track.Sample(key, t, sample, loop, mode);
    return sample;
}

// --- TransInfo

TEST(TransInfo, ConvertsMatricesToAllRotationFormats) {
    math3d::Matrix matrix, again;
    Placement({1, 2, 3}, Turn(Vector3{1, 2, -1}.Normalized(), 0.9f), {2, 3, 4}).ToMatrix(matrix);
    for (uint8_t order = 0; order <= 6; ++order) {
        TransInfo key = {.eulerOrder = order};
        key.SetFromMatrix(matrix);
        key.ToMatrix(again);
        EXPECT_TRUE(again.NearlyEquals(matrix)) << int(order);
        // Row 0 of the matrix is the X axis including its scale of 2, hence the factor.
        EXPECT_THAT(key.GetQuaternion().Rotate(kX) * 2, IsNear(matrix.GetRow(0))) << int(order);
    }
}

TEST(TransInfo, AddsRotationsInTheOrderOfMatrices) {
    // A rotation about Z turns X to Y, one about X turns Y to Z.
    const TransInfo aboutZ = {{1, 0, 0}, Turn(kZ, kQuarterTurn)}, aboutX = {{0, 2, 0}, Turn(kX, kQuarterTurn)};
    Transform zThenX = Placement({}, aboutZ.rotation);
    zThenX.Combine(Placement({}, aboutX.rotation));
    ASSERT_THAT(zThenX.TransformPoint(kX), IsNear(kZ));

    TransInfo sum = aboutZ, pre = aboutZ, post = aboutZ, difference;
    AddOrSubtract(sum, aboutX, 1);
    TransInfoAdd(pre, aboutX, 1, false);
    // With true, the added rotation is applied first. The turn about X leaves the X axis in place
    // and the one about Z then takes it to Y. With false it ends at Z, as in the two cases above.
    TransInfoAdd(post, aboutX, 1, true);
    EXPECT_THAT(sum.rotation.Rotate(kX), IsNear(kZ));
    EXPECT_THAT(pre.rotation.Rotate(kX), IsNear(kZ));
    EXPECT_THAT(post.rotation.Rotate(kX), IsNear(kY));
    EXPECT_EQ(sum.position, (Vector3{1, 2, 0}));
    // Scales are added like positions: 1 + 1 = 2.
    EXPECT_EQ(sum.scale, (Vector3{2, 2, 2}));

    // The difference is what must be added to the first pose to get the second, so subtracting it
    // from the sum leads back to aboutZ.
    Difference(aboutZ, sum, difference);
    EXPECT_TRUE(AreAlike(difference.rotation, aboutX.rotation));
    AddOrSubtract(sum, difference, -1);
    EXPECT_TRUE(AreAlike(sum.rotation, aboutZ.rotation) && sum.position == aboutZ.position);

    TransInfo back;
    // A weight of -0.5 turns halfway in the opposite direction.
    TransInfoAdd(back, aboutZ, -0.5f, false);
    EXPECT_TRUE(AreAlike(back.rotation, Turn(kZ, -kQuarterTurn / 2)));
    EXPECT_EQ(back.position.x, -0.5f);
}

TEST(TransInfo, EulerAnglesAreNotAdded) {
    CapturedLog log;
    TransInfo a, euler = {.position = kX, .eulerOrder = 1};
    // Each of these three calls meets Euler angles in one of its poses and must leave its target
    // as it was.
    TransInfoAdd(a, euler, 1, false);
    Difference(a, euler, a);
    AddOrSubtract(euler, {.position = kY}, 1);
    EXPECT_EQ(a.position, Vector3{});
    EXPECT_EQ(euler.position, kX);
    EXPECT_TRUE(log.Has("TransInfo uses euler angles and function 'TransInfoAdd' does not support this now."));
}

TEST(TransInfo, MixesChannelsWithTheirOwnWeights) {
    TransInfo a;
    Lerp3(a, {{4, 0, 0}, Turn(kY, 5), {3, 3, 3}}, {0.25f, 0.5f, 0});
    EXPECT_EQ(a.position, kX);
    // 5 radians are more than half a turn. The short way is 5 - 2 pi, and half of it is 2.5 - pi.
    EXPECT_THAT(a.rotation.Rotate(kX), IsNear(Turn(kY, 2.5f - 2 * kQuarterTurn).Rotate(kX))) << "the short way";
    EXPECT_EQ(a.scale.x, 1);

    TransInfo euler = {.eulerOrder = 2};
    Lerp(euler, {.rotation = {5, 0, 0}, .eulerOrder = 2}, 0.5f);
    // Angles of the same Euler order are mixed as plain numbers.
    EXPECT_EQ(euler.rotation.x, 2.5f);

    // The second placement is expressed in the frame of the first: the offset (0, 4, 0) is turned
    // back to (4, 0, 0) and divided by the scale 2. The rotation is not filled in, although the
    // second placement has one.
    const TransInfo seen =
        TransInfo::FromTransform(Placement(kX, Turn(kZ, kQuarterTurn), {2, 2, 2}), Placement({1, 4, 0}, Turn(kX, 1)));
    EXPECT_THAT(seen.position, IsNear({2, 0, 0}));
    EXPECT_EQ(seen.scale.x, 0.5f);
    EXPECT_EQ(seen.rotation, Quaternion{});
}

// --- Packing

TEST(KeyPacking, HalfFloatsAreTruncated) {
    for (auto [value, half] : {std::pair{0.f, 0},
                               {1.f, 0x3C00},
                               {-2.f, 0xC000},
                               {65504.f, 0x7BFF},
                               {0x1p-14f, 0x0400},
                               {0x1.8p-15f, 0x0300},
                               {0x1p-24f, 1},
                               {-INFINITY, 0xFC00}}) {
        EXPECT_EQ(FloatToHalf(value), half) << value;
        EXPECT_EQ(HalfToFloat(uint16_t(half)), value);
    }
    // The next half after 1 is 1.0009766. Rounding to the nearest would reach it, but truncation
    // stays at 1.
    EXPECT_EQ(FloatToHalf(1.00097f), 0x3C00);
    // Values below the smallest half, 2^-24, become 0, and those above the largest one become
    // infinity.
    EXPECT_EQ(FloatToHalf(1e-9f), 0);
    EXPECT_EQ(FloatToHalf(1e9f), 0x7C00);
    EXPECT_TRUE(std::isnan(HalfToFloat(FloatToHalf(NAN))));
}

// The top two bits name the omitted component. The other three follow in cyclic order, starting
// after it, with 10 bits each.
TEST(KeyPacking, QuaternionsOmitTheirLargestComponent) {
    const auto word = [](uint32_t left, uint32_t a, uint32_t b, uint32_t c) {
        return left << 30 | a << 20 | b << 10 | c;
    };
    // 0.1, 0.2, and 0.3 are stored as 584, 656, and 729; 0.5 as 873.
    const float large = std::sqrt(0.86f);
    const std::pair<Quaternion, uint32_t> cases[] = {
        {{large, 0.1f, 0.2f, 0.3f}, word(0, 584, 656, 729)}, {{0.3f, large, 0.1f, 0.2f}, word(1, 584, 656, 729)},
        {{0.2f, 0.3f, large, 0.1f}, word(2, 584, 656, 729)}, {{-0.1f, -0.2f, -0.3f, -large}, word(3, 584, 656, 729)},
        {{0.5f, 0.5f, 0.5f, 0.5f}, word(1, 873, 873, 873)},
    };
    for (const auto &[q, packed] : cases) {
        EXPECT_EQ(PackQuaternion(q), packed);
        // A quaternion and its negative are the same rotation. Packing negates the whole one if
        // the omitted component is negative, so only the absolute value of the product is
        // compared.
        EXPECT_NEAR(std::abs(UnpackQuaternion(packed).Dot(q)), 1, 1e-5f);
    }
    // Three components of -0.7071 already have squares that add up to 1.5, which leaves nothing
    // for w.
    EXPECT_EQ(UnpackQuaternion(word(3, 0, 0, 0)).w, 0) << "no root of a negative number";
}

// --- The stored forms

const KeyBlock kAllMoving = {.positions = {{0, 0, 0}, {1, 2, 3}},
                             .rotations = {Turn(kX, 0.5f), Turn(kY, 1)},
                             .scales = {{1, 1, 1}, {2, 0.5f, 4}}};

// Bit 2 halves the rotations, bit 4 halves the scales, and bit 8 packs quaternions into 4 bytes.
// Bit 8 wins over bit 2, and has no effect on Euler angles.
TEST(BoneKeyTrack, ReadsAndWritesAllPackings) {
    const struct {
        uint8_t eulerOrder;
        uint32_t flags;
        size_t rotationSize, scaleSize;
    } cases[] = {{0, 0, 16, 12}, {0, 2, 8, 12}, {0, 8, 4, 12}, {0, 14, 4, 6},
                 {3, 0, 12, 12}, {3, 6, 6, 6},  {3, 8, 12, 12}};
    for (const auto &c : cases) {
        SCOPED_TRACE(&c - cases);
        KeyBlock block = kAllMoving;
        block.eulerOrder = c.eulerOrder;
        const std::string bytes = block.Bytes(c.flags);
        // 4 bytes come before the keys, and each of the two keys has a position of 12 bytes.
        ASSERT_EQ(bytes.size(), 4 + 2 * (12 + c.rotationSize + c.scaleSize));
        const BoneKeyTrack track = Read(bytes, 2, c.flags);
        EXPECT_EQ(track.positions[1], block.positions[1]);
        EXPECT_NEAR(track.rotations[1].y, block.rotations[1].y, 1e-3f);
        EXPECT_EQ(track.scales[1], block.scales[1]);

        common::ByteWriter writer;
        track.WriteBinary(writer, c.flags);
        EXPECT_EQ(writer.Bytes(), bytes);
        EXPECT_EQ(track.GetByteSize(c.flags), bytes.size());
        for (size_t size : {bytes.size(), bytes.size() - 1}) {
            // The second reader is copied before the first one moves, so both start at the first
            // byte. With one byte cut off, skipping and reading must both fail.
            common::ByteReader skipping(bytes.data(), size), reading = skipping;
            EXPECT_EQ(BoneKeyTrack::SkipBinary(skipping, 2, c.flags) && !skipping.Remaining(), size == bytes.size());
            EXPECT_EQ(BoneKeyTrack().ReadBinary(reading, 2, c.flags), size == bytes.size());
        }
    }
}

TEST(BoneKeyTrack, EqualKeysAreWrittenOnce) {
    BoneKeyTrack track =
        Read(KeyBlock{.positions = {kX, kX * 1.00005f}, .scales = {{1, 1, 1}, {1.0005f, 1, 1}}}.Bytes(), 2);
    common::ByteWriter writer;
    // The positions differ by only 0.00005 and count as equal. The scale 1.0005 becomes 1 as a
    // half, so that channel is constant in the bytes too.
    track.WriteBinary(writer, PackFlag::kHalfScales);
    EXPECT_EQ(writer.Bytes(), KeyBlock{.positions = {kX}}.Bytes(PackFlag::kHalfScales));

    const BoneKeyTrack before = track;
    track.CollapseConstantChannels(TransChannel::kAll);
    EXPECT_FALSE(track.positions.IsAnimated());
    // In full precision, a difference of 0.0005 is large enough to keep the scale animated.
    EXPECT_TRUE(track.scales.IsAnimated());
    EXPECT_FALSE(track.Equals(before));
    track.ExpandChannels(TransChannel::kPosition);
    EXPECT_TRUE(track.Equals(before));
}

TEST(BoneKeyTrack, ReadsXml) {
    utils::XmlDoc doc;
    ASSERT_TRUE(
        doc.LoadFromMemory("<Keys HasPositionKeys='true' HasRotationKeys='true' EulerFlags='2' Scale='2,3,4'>"
                           "<A Position='1,2,3' Scale='9,9,9'/><B Euler='0.5,0,0' Rotation='1,0,0,0'/></Keys>"));
    BoneKeyTrack track;
    track.ReadXml(doc);
    // Scale keys are not announced, so the scale of the root applies and the 9s are ignored. With
    // Euler angles in use, the quaternion of B is ignored as well. Absent attributes of announced
    // channels read as zero.
    const KeyBlock expected = {{{1, 2, 3}, {}}, {{}, {0.5f, 0, 0}}, {{2, 3, 4}}, 2};
    EXPECT_TRUE(track.Equals(Read(expected.Bytes(), 2)));

    ASSERT_TRUE(doc.LoadFromMemory("<Keys Rotation='0,1,0,0'><A Position='1,2,3'/></Keys>"));
    // Reading again replaces the old content completely, including the Euler order and the number
    // of keys.
    track.ReadXml(doc);
    EXPECT_TRUE(track.Equals(Read(KeyBlock{.rotations = {{0, 1, 0, 0}}}.Bytes(), 1)));
}

// --- Sampling and editing

TEST(BoneKeyTrack, InterpolatesLinearOrCubic) {
    using enum Interpolation;
    // Euler angles are interpolated as plain numbers, so position and rotation must give the same
    // x.
    const auto along = [](std::vector<float> xs) {
        KeyBlock block = {.positions = {}, .rotations = {}, .eulerOrder = 1};
        for (float x : xs) block.positions.push_back(kX * x), block.rotations.push_back({x, 0, 0});
        return Read(block.Bytes(), uint16_t(xs.size()));
    };
    // The cubic needs five keys, and the track with four falls back to the linear 2.5. Midway
    // between keys 1 and 2 it gives (-0 + 9 * 1 + 9 * 4 - 9) / 16 = 2.25. At the ends, the missing
    // neighbour is the end key itself, or the key at the other end in a loop: (-16 + 0 + 9 - 4) /
    // 16 = -0.6875.
    const BoneKeyTrack four = along({0, 1, 4, 9}), five = along({0, 1, 4, 9, 16});
    const struct {
        const BoneKeyTrack &track;
        size_t key;
        Interpolation mode;
        bool loop;
        float x;
    } cases[] = {
        {five, 1, Linear, false, 2.5f},   {five, 1, Cubic, false, 2.25f},   {four, 1, Cubic, false, 2.5f},
        {five, 0, Cubic, false, 0.3125f}, {five, 0, Cubic, true, -0.6875f}, {five, 3, Cubic, false, 12.8125f},
        {five, 3, Cubic, true, 13.8125f}, {five, 4, Cubic, true, 16},       {five, 99, Linear, false, 16},
    };
    for (const auto &c : cases) {
        const TransInfo sample = Sample(c.track, c.key, 0.5f, c.mode, c.loop);
        EXPECT_FLOAT_EQ(sample.position.x, c.x) << &c - cases;
        EXPECT_FLOAT_EQ(sample.rotation.x, c.x) << &c - cases;
    }
    // The plain cubic would give 0.5625 here and leave the resting value.
    EXPECT_EQ(Sample(along({0, 1, 1, 9, 16}), 1, 0.5f, Cubic).position.x, 1) << "it rests between equal keys";
    // An unknown mode leaves the sample untouched.
    EXPECT_EQ(Sample(five, 1, 0.5f, Interpolation(2)).position.x, -7);
    EXPECT_FLOAT_EQ(Sample(along({0, 2400}), 0, 5e-5f, Linear).position.x, 0.12f) << "the first instant of an hour";
    const TransInfo only = Sample(along({3}), 5, 0.5f, Linear);
    EXPECT_EQ(std::pair(only.position.x, int(only.eulerOrder)), std::pair(3.f, 1));
}

TEST(BoneKeyTrack, CubicRotationsFollowTheCurveOfNumbers) {
    KeyBlock block = {.rotations = {}};
    for (float angle : {0.f, 0.1f, 0.4f, 0.9f, 1.6f}) block.rotations.push_back(Turn(kZ, angle));
    Quaternion &third = block.rotations[2];
    // The negated quaternion is the same rotation, so the result must not depend on the sign. The
    // angles are squares divided by 10, which makes the cubic 2.25 / 10 = 0.225.
    third = {-third.x, -third.y, -third.z, -third.w};
    const BoneKeyTrack track = Read(block.Bytes(), 5);
    EXPECT_THAT(Sample(track, 1, 0.5f, Interpolation::Linear).rotation.Rotate(kX), IsNear(Turn(kZ, 0.25f).Rotate(kX)));
    EXPECT_THAT(Sample(track, 1, 0.5f, Interpolation::Cubic).rotation.Rotate(kX), IsNear(Turn(kZ, 0.225f).Rotate(kX)));
}

TEST(BoneKeyTrack, AddsAndRemovesKeysExceptTheFirst) {
    BoneKeyTrack track = Read(KeyBlock{.positions = {kX, kY}}.Bytes(), 2);
    // This removal is refused, as kY is still among the keys below. The two insertions after it,
    // before the first key and beyond the end, are refused too and return the unchanged count.
    track.RemoveKey(1);
    EXPECT_EQ(track.InsertKey(0, {}), 2);
    EXPECT_EQ(track.InsertKey(3, {}), 2);
    EXPECT_EQ(track.InsertKey(1, {.position = kZ, .scale = {5, 5, 5}}), 3);
    track.RemoveKey(0);
    EXPECT_EQ(track.positions.keys, (std::vector{kX, kZ, kY}));
    // A constant channel ignores the value of an inserted key, here the scale 5.
    EXPECT_FALSE(track.scales.IsAnimated());

    math3d::Matrix matrix;
    Placement({7, 7, 7}, {}, {2, 2, 2}).ToMatrix(matrix);
    // Setting one key to another scale makes the channel animated, while the position in the
    // matrix is ignored. The keys are then 1, 1, 2, and removing the middle one leaves 1, 2.
    track.SetKeyFromMatrix(2, matrix, TransChannel::kScale);
    track.RemoveKey(1);
    EXPECT_TRUE(track.Equals(Read(KeyBlock{.positions = {kX, kY}, .scales = {{1, 1, 1}, {2, 2, 2}}}.Bytes(), 2)));
}

TEST(BoneKeyTrack, CanBeScaledAndRelativeToABindPose) {
    BoneKeyTrack track = Read(kAllMoving.Bytes(), 2);
    // A scale of 0 in the bind pose cannot be divided by, so that component of the keys stays as
    // it is. The position is subtracted: (1, 2, 3) becomes (0, 2, 3).
    track.MakeRelativeToBindPose({.position = kX, .scale = {}});
    EXPECT_EQ(track.scales[1], (Vector3{2, 0.5f, 4}));
    track.MakeRelativeToBindPose({.scale = {2, 0, 2}});
    track.ScalePositionsAndScales(2);
    EXPECT_EQ(track.positions[1], (Vector3{0, 4, 6}));
    // After the division by (2, 0, 2) the scale is (1, 0.5, 2), and the factor 2 doubles it.
    EXPECT_EQ(track.scales[1], (Vector3{2, 1, 4}));
    EXPECT_EQ(track.rotations.keys, kAllMoving.rotations);
}

} // namespace
} // namespace kivo::world
