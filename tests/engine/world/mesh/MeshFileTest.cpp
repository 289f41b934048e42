/*
 * Writes meshes to bytes, reads them back and compares the results, then damages single values to
 * see which section refuses them. The samples come from RichMesh, which fills the sections of the
 * format, and kRichContext supplies the counts that the reader expects from outside. Read returns
 * null for success or the name of the failing section, so tests check the cause as well as the
 * failure. Some tests patch bytes at fixed offsets and therefore depend on the exact layout that
 * the writer produces.
 */
#include "engine/world/track/TrackData.h"
#include "tests/engine/world/mesh/SampleMeshes.h"
#include "tests/support/CapturedLog.h"

#include <gmock/gmock.h>

#include <numeric>

namespace kivo::world {
namespace {

using math3d::Vector2;
using math3d::Vector3;
using tests::AsBytes;
using tests::kRichContext;
using tests::RichMesh;

// Turns the null of a successful read into an empty string, so that results can be compared by
// content.
std::string FaultOf(const std::string &bytes) {
    const char *section = MeshFile().Read(AsBytes(bytes), kRichContext);
    return section ? section : "";
}

// One set of expected values serves all versions with both vertex encodings. This works because
// the sample uses small numbers such as 0.5 and 3, which half floats hold exactly.
TEST(MeshFile, AllVersionsGiveTheSameMesh) {
    for (const uint32_t version : {0x30019, 0x40000, 0x50000, 0x50001, 0x50002}) {
        for (const auto &[isSkeletal, halfFloats] :
             {std::pair(false, false), {false, true}, {true, false}, {true, true}}) {
            SCOPED_TRACE(testing::Message() << std::hex << version << ' ' << isSkeletal << halfFloats);
            tests::MeshFile source = RichMesh(isSkeletal, version);
            source.halfFloats = halfFloats;
            MeshFile file;
            ASSERT_STREQ(file.Read(AsBytes(source.Bytes()), kRichContext), nullptr);

            const MeshVertexData &vertices = file.vertices;
            EXPECT_EQ(vertices.GetPositions()[3], (Vector3{-1, -1, 0.5f}));
            // Vertex 4 is the first corner of the right square, at (1, 1, 0). Each frame adds its
            // number to y, so frame 2 gives 1 + 2 = 3.
            EXPECT_EQ(vertices.GetPositions(2)[4], (Vector3{1, 3, 0}));
            EXPECT_EQ(vertices.GetNormals(2)[7], (Vector3{0, 0, -1}));
            // Versions before 0x50001 give another tangent for the same mesh.
            EXPECT_EQ(vertices.tangents[5], (version >= 0x50001 ? Vector3{1, 0, 0} : Vector3{0, 1, 0}));
            // The sub-mesh counts its indices from zero. Its 0, 1, 3, 0, 3, 2 are shifted by the
            // four vertices of the first sub-mesh. They then run from 4 to 7, a span of 4.
            EXPECT_THAT(vertices.GetIndices(vertices.ranges[1]), testing::ElementsAre(4, 5, 7, 4, 7, 6));
            EXPECT_EQ(vertices.ranges[1].lowestIndex, 4u);
            EXPECT_EQ(vertices.ranges[1].indexSpan, 4u);
            EXPECT_EQ(vertices.GetUVs(0)[5], (Vector2{1, 0}));
            EXPECT_EQ(vertices.GetUVs(1)[2], (Vector2{0, 1}));
            EXPECT_EQ(vertices.GetUVs(1)[7], Vector2()); // the second sub-mesh has only one channel
            EXPECT_EQ(vertices.colors[3], 0x80112233);
            EXPECT_EQ(vertices.colors[4], 0xFFFFFFFF);
            EXPECT_EQ(vertices.bones.size(), isSkeletal ? 8u : 0u);

            EXPECT_THAT(file.keyTimes->GetKeys(), testing::ElementsAre(0, 100, 300));
            EXPECT_EQ(file.tracks.at(1)->GetSegments()[0].positions[1].x, 6);
            EXPECT_EQ(file.parts.at(0).indices.size(), 36u);
            EXPECT_EQ(file.parts.at(1).weights.size(), isSkeletal ? 4u : 0u);
        }
    }
}

TEST(MeshFile, ReadsSkeletons) {
    tests::MeshFile source = RichMesh(true);
    // The 77 is no valid bone, but it comes after the end mark 255, so it is accepted and read as
    // 255.
    source.subMeshes[0].shape.vertices[0].bones = {1, 0, 255, 77};
    MeshFile file;
    ASSERT_STREQ(file.Read(AsBytes(source.Bytes()), kRichContext), nullptr);
    EXPECT_THAT(file.skeleton.names, testing::ElementsAre("arm", "root"));
    EXPECT_EQ(file.skeleton.root, 1);
    EXPECT_EQ(file.skeleton.inverseBindMatrices[0].GetRow(3), (Vector3{-1, -2, -3}));
    EXPECT_EQ(file.vertices.bones[0], (BoneIndices{1, 0, 255, 255}));

    // With two bones that lack a parent there is no single root. The file is still valid, but the
    // skeleton has no root index.
    source.bones[0].parent = 255;
    ASSERT_STREQ((file = {}).Read(AsBytes(source.Bytes()), kRichContext), nullptr);
    EXPECT_EQ(file.skeleton.root, kNoBone);
}

// A count of 0, or of 255 and above, means no skeleton, because 255 as an index stands for no
// bone. The rest of the file must still be read.
TEST(MeshFile, IgnoresTooManyBones) {
    constexpr size_t kCount = 12; // offset of the bone count: after the header, and two bytes for "no animation"
    tests::MeshFile source = {RichMesh(true).subMeshes};
    source.bones = RichMesh(true).bones;
    for (const uint16_t count : {0, 255, 0xFFFF}) {
        std::string bytes = source.Bytes();
        // Each bone takes 1 + 32 + 64 = 97 bytes, so with two bones the offset is 12 + 2 + 194 + 2
        // = 210. The four bytes there are moved up to follow the count directly, since no bone
        // table is read.
        const size_t tableOffset = kCount + 2 + source.bones.size() * (1 + 32 + 64) + 2;
        const std::string rest = '\0' + bytes.substr(tableOffset, 4); // the byte means "no animation bounds"
        std::memcpy(&bytes[kCount], &count, 2);
        bytes.replace(kCount + 2, rest.size(), rest);
        MeshFile file;
        ASSERT_STREQ(file.Read(AsBytes(bytes), kRichContext), nullptr) << count;
        EXPECT_EQ(file.skeleton.GetBoneCount(), 0u);
        EXPECT_EQ(file.vertices.vertexCount, 8u);
    }
}

// With the last context value set, red and blue change places in the vertex colors: 0x80112233
// becomes 0x80332211. The colors of the geometry parts stay as they are.
TEST(MeshFile, ConvertsOnlyVisibleColors) {
    MeshFile file;
    ASSERT_STREQ(file.Read(AsBytes(RichMesh(false).Bytes()), {2, 0, true}), nullptr);
    EXPECT_EQ(file.vertices.colors[0], 0x80332211);
    EXPECT_EQ(file.parts[0].colors[0], 0xFF445566);
}

// Every shorter piece of a valid file must be refused, which covers a cut inside each section.
TEST(MeshFile, RefusesTruncatedFiles) {
    for (const bool isSkeletal : {false, true}) {
        const std::string bytes = RichMesh(isSkeletal, 0x50001).Bytes();
        for (size_t size = 0; size < bytes.size(); ++size) ASSERT_NE(FaultOf(bytes.substr(0, size)), "") << size;
    }
}

// Each case spoils one value of a valid mesh, mostly by going one step too far: index 4 for 4
// vertices, 24 for the 24 of the box, bone 2 for 2 bones. Giving the root bone the parent 0 closes
// a circle, as bone 0 already has the parent 1.
TEST(MeshFile, RefusesInvalidIndices) {
    const std::pair<const char *, void (*)(tests::MeshFile &)> cases[] = {
        {"header", [](auto &mesh) { mesh.version = 0x30018; }},
        {"header", [](auto &mesh) { mesh.version = 0x50003; }},
        {"key times", [](auto &mesh) { mesh.keyTimes[1] = NAN; }},
        {"skeleton", [](auto &mesh) { mesh.bones[0].parent = 2; }},
        {"skeleton", [](auto &mesh) { mesh.bones[1].parent = 0; }},
        {"animation bounds", [](auto &mesh) { mesh.bones.resize(255); }}, // read from a wrong position
        {"vertices", [](auto &mesh) { mesh.subMeshes[1].shape.indices[2] = 4; }},
        {"vertices", [](auto &mesh) { mesh.subMeshes[1].shape.vertices[0].bones[1] = 2; }},
        {"vertices", [](auto &mesh) { mesh.subMeshes[0].uvChannels = 9; }},
        {"geometry parts", [](auto &mesh) { mesh.parts[0].shape.indices[0] = 24; }},
        {"geometry parts", [](auto &mesh) { mesh.parts[1].shape.vertices[0].bones[0] = 2; }},
    };
    for (const auto &[section, spoil] : cases) {
        tests::MeshFile source = RichMesh(true);
        spoil(source);
        EXPECT_EQ(FaultOf(source.Bytes()), section) << &spoil - &cases[0].second;
    }
}

// In a file without animation, the vertex block begins at 16. It has ten bytes for each sub-mesh.
constexpr size_t kLodMarker = 36, kVertexCount = 38, kTriangleCount = 42;

// Overwrites as many bytes as are given, so everything behind them keeps its position.
std::string Patched(size_t offset, std::string_view bytes) {
    return tests::MeshFile{RichMesh(false).subMeshes}.Bytes().replace(offset, bytes.size(), bytes);
}

TEST(MeshFile, RefusesWrongCountsBeforeAllocating) {
    // The offsets 16 and 20 lie in the entry of the first sub-mesh, the other two hold the totals.
    // The small capacity proves that a huge count is refused before memory is reserved for it.
    for (const size_t offset : {size_t(16), size_t(20), kVertexCount, kTriangleCount}) {
        MeshFile file;
        EXPECT_STREQ(file.Read(AsBytes(Patched(offset, "\xff\xff\xff\xff")), kRichContext), "vertices") << offset;
        EXPECT_LT(file.vertices.positions.capacity() + file.vertices.indices.capacity(), 100u);
    }
}

TEST(MeshFile, IgnoresLodsInMeshFiles) {
    tests::CapturedLog log;
    MeshFile file;
    // The explicit length is needed because a plain "\0" would become an empty view and patch
    // nothing.
    ASSERT_STREQ(file.Read(AsBytes(Patched(kLodMarker, {"\0", 1})), kRichContext), nullptr);
    EXPECT_TRUE(log.Has("mesh lod is not supported!"));
    EXPECT_EQ(file.vertices.ranges.at(1).triangleCount, 0u);
}

TEST(HalfFloat, ConvertsAllValuesExactly) {
    // Three more than the 65536 possible values, so the length is no multiple of four and the bulk
    // conversion must also handle a remainder. The numbers wrap around to 0, 1 and 2 at the end.
    std::vector<uint16_t> halves(0x10003);
    std::iota(halves.begin(), halves.end(), 0);
    std::vector<uint32_t> all(halves.size());
    HalvesToFloats(halves.data(), all.data(), all.size());
    for (uint32_t bits = 0; bits < all.size(); ++bits) {
        ASSERT_EQ(all[bits], std::bit_cast<uint32_t>(HalfToFloat(uint16_t(bits)))) << bits;
        const float expected = __extension__ std::bit_cast<_Float16>(uint16_t(bits));
        // Comparing bits tells -0 from 0 and makes NaN comparable. All NaN values must become the
        // one pattern 0xFFC00000.
        ASSERT_EQ(std::bit_cast<uint32_t>(HalfToFloat(uint16_t(bits))),
                  std::isnan(expected) ? 0xFFC00000 : std::bit_cast<uint32_t>(expected));
    }
}

} // namespace
} // namespace kivo::world
