/*
 * Reads the vertex block of a mesh file into the mesh's vertex data, in the order in which the
 * bytes lie in the file. The ranges of the sub-meshes and the counts come first and are checked
 * against the remaining bytes, because the later arrays are sized from them. The first frame
 * follows with its indices, UVs and colors, then further frames and the skin. Failures are
 * recorded in the ByteReader, where the caller finds them. The header, key times and skeleton of
 * the file must be filled in beforehand.
 */
#include "engine/world/mesh/VertexBlock.h"

#include "engine/common/log/LogPrint.h"
#include "engine/math3d/ColorChannels.h"
#include "engine/world/mesh/ArrayReading.h"
#include "engine/world/mesh/HalfFloat.h"

namespace kivo::world {

using common::ByteReader;
using math3d::Vector2;
using math3d::Vector3;

namespace {

constexpr uint32_t kVersionWithTangents = 0x50001;
// Two 32-bit counts and two single bytes, as ReadRanges reads them.
constexpr uint32_t kRangeSize = 10;

// Compares the normals with the directions of the triangles. The average cosine is at least 0.5 for surfaces, even if
// they are rounded or have some reversed triangles. It is about 0 for plants, and -1 if all triangles are reversed.
bool HasForeignNormals(const MeshVertexData &mesh, const SubMeshRange &range) {
    constexpr float kMinCosine = 0.3f;
    const std::span<const uint16_t> indices = mesh.GetIndices(range);
    float area = 0, facingArea = 0;
    for (size_t i = 0; i < indices.size(); i += 3) {
        const uint16_t a = indices[i], b = indices[i + 1], c = indices[i + 2];
        const Vector3 &corner = mesh.positions[a];
        // Its length is twice the triangle's area, so large triangles weigh more; the factor of
        // two is in both sums and cancels out.
        const Vector3 front = (mesh.positions[b] - corner).Cross(mesh.positions[c] - corner);
        area += front.Length();
        facingArea += front.Dot((mesh.normals[a] + mesh.normals[b] + mesh.normals[c]).Normalized());
    }
    // Two triangles of equal size with cosines 1 and -0.6 average 0.2, which is below the limit.
    // If all triangles have no area, 0 < 0 gives false.
    return facingArea < kMinCosine * area;
}

class VertexBlockReader {
public:
    VertexBlockReader(ByteReader &in, const MeshFile::Context &context, MeshFile &file)
        : in_(in), context_(context), file_(file), out_(file.vertices) {}

    void Read() {
        if (!ReadRanges() || !ReadCounts()) return;
        out_.positions.resize(out_.vertexCount);
        ReadPacked(std::span(out_.positions));
        AppendArray(in_, out_.vertexCount, out_.normals);
        ReadTangents();
        // Must follow the positions and normals, which HasForeignNormals looks up.
        ReadIndices();
        ReadUVs();
        ReadColors();
        ReadFurtherFrames();
        if (file_.header.type == MeshFileHeader::kSkeletal)
            ReadSkin(in_, out_.vertexCount, file_.skeleton.GetBoneCount(), out_.bones, out_.weights);
    }

private:
    // Marks the reader as failed if the condition is false. The result is also false after an
    // earlier failure.
    bool Require(bool isSound) {
        if (!isSound) in_.Fail();
        return in_.Ok();
    }

    bool ReadRanges() {
        // The count comes from the context, not from this block, so it is compared with the bytes
        // before anything is allocated.
        if (!Require(uint64_t(context_.subMeshCount) * kRangeSize <= in_.Remaining())) return false;
        out_.ranges.resize(context_.subMeshCount);
        for (SubMeshRange &range : out_.ranges) {
            // The ranges lie end to end: 100 and 50 vertices start at 0 and 100. The sums have 64
            // bits and cannot wrap. If one exceeds these 32-bit fields, it also exceeds the file's
            // count, and ReadCounts fails.
            range.firstVertex = uint32_t(usedVertices_);
            range.firstTriangle = uint32_t(usedTriangles_);
            usedVertices_ += range.vertexCount = in_.Read<uint32_t>();
            usedTriangles_ += range.triangleCount = in_.Read<uint32_t>();
            range.uvChannelCount = in_.Read<uint8_t>();
            range.hasColors = in_.Read<uint8_t>();
            out_.uvChannelCount = std::max<uint32_t>(out_.uvChannelCount, range.uvChannelCount);
        }
        return in_.Ok();
    }

    bool ReadCounts() {
        // This case is not a failure of the reader: the mesh is left empty, with one blank range
        // for each sub-mesh. Testing Ok keeps a truncated file from being reported as this case.
        if (in_.Read<uint16_t>() == 0 && in_.Ok()) {
            common::LogError("mesh lod is not supported!");
            out_ = {.ranges = std::vector<SubMeshRange>(context_.subMeshCount)};
            return false;
        }
        out_.vertexCount = in_.Read<uint32_t>();
        triangleCount_ = in_.Read<uint32_t>();
        out_.frameCount = std::max<uint32_t>(file_.keyTimes ? file_.keyTimes->GetCount() : 0, 1);
        // Everything that is allocated from here on is a small multiple of this size.
        const uint64_t minSize = uint64_t(out_.vertexCount) * out_.frameCount * 2 * sizeof(Vector3);
        // The ranges may use less than the totals; ReadIndices checks the triangles left over. At
        // 12 bytes a vector, 1000 vertices in 2 frames need 48000 bytes for positions and normals.
        return Require(usedVertices_ <= out_.vertexCount && usedTriangles_ <= triangleCount_ &&
                       out_.uvChannelCount <= MeshVertexData::kMaxUVChannels && minSize <= in_.Remaining());
    }

    // A block has the same size for half floats, which fill only its first half.
    template <class Vector>
    void ReadPacked(std::span<Vector> out) {
        const std::span<const uint8_t> bytes = in_.ReadBytes(out.size_bytes());
        if (file_.header.encoding != MeshFileHeader::kHalfFloats || !in_.Ok()) return CopyArray(bytes, out.data());
        // Counts single floats: 100 vectors of 12 bytes are 300 values, whose halves take up 600
        // of the 1200 bytes.
        HalvesToFloats(bytes.data(), out.data(), out.size_bytes() / sizeof(float));
    }

    void ReadTangents() {
        // The version is tested first, because reading the flag from an older file would consume
        // two bytes of the next array.
        out_.storesTangents = file_.header.version >= kVersionWithTangents && in_.Read<uint16_t>();
        if (out_.storesTangents)
            AppendArray(in_, out_.vertexCount, out_.tangents);
        else
            FillArray(out_.tangents, out_.vertexCount, {0, 1, 0});
    }

    void ReadIndices() {
        AppendArray(in_, 3 * uint64_t(triangleCount_), out_.indices);
        if (!in_.Ok()) return;
        const auto check = [&](std::span<const uint16_t> indices) {
            const IndexLimits limits = FindLimits(indices);
            Require(indices.empty() || limits.highest < out_.vertexCount);
            return limits;
        };
        for (SubMeshRange &range : out_.ranges) {
            if (range.triangleCount == 0) continue;
            // Indices from 10 to 17 give a span of 8. Ok is tested again after this check, because
            // HasForeignNormals uses the indices without checking them.
            const auto [lowest, highest] = check(out_.GetIndices(range));
            range.lowestIndex = lowest;
            range.indexSpan = highest - lowest + 1u;
            range.hasForeignNormals = in_.Ok() && HasForeignNormals(out_, range);
        }
        // Triangles after the last range belong to no sub-mesh but stay in the array, so their
        // indices are checked too.
        check(std::span(out_.indices).subspan(3 * usedTriangles_));
    }

    void ReadUVs() {
        // There is at least one channel, even if the file has none. Channels lie one after
        // another: with 150 vertices, channel 1 of a range that starts at vertex 100 begins at
        // 250. Vertices whose sub-mesh lacks a channel keep the fill value.
        FillArray(out_.uvs, size_t(std::max(out_.uvChannelCount, 1u)) * out_.vertexCount, {});
        for (const SubMeshRange &range : out_.ranges)
            for (size_t channel = 0; channel < range.uvChannelCount; ++channel)
                ReadPacked(
                    std::span(out_.uvs).subspan(channel * out_.vertexCount + range.firstVertex, range.vertexCount));
    }

    void ReadColors() {
        if (std::ranges::none_of(out_.ranges, &SubMeshRange::hasColors)) return;
        // Stays in place for sub-meshes without colors. All its bytes are equal, so swapping
        // channels does not change it.
        out_.colors.assign(out_.vertexCount, 0xFFFFFFFF);
        for (const SubMeshRange &range : out_.ranges)
            if (range.hasColors)
                CopyArray(in_.ReadBytes(4 * uint64_t(range.vertexCount)), out_.colors.data() + range.firstVertex);
        if (context_.swapRedAndBlue) std::ranges::transform(out_.colors, out_.colors.begin(), math3d::SwapRedAndBlue);
    }

    void ReadFurtherFrames() {
        // The frames are appended to the first one, so vertex v of frame f is at f * vertexCount +
        // v. They bypass ReadPacked; the half-float encoding affects only the positions of the
        // first frame and the UVs.
        for (auto *frames : {&out_.positions, &out_.normals})
            frames->reserve(size_t(out_.frameCount) * out_.vertexCount);
        for (uint32_t frame = 1; frame < out_.frameCount; ++frame)
            for (auto *frames : {&out_.positions, &out_.normals}) AppendArray(in_, out_.vertexCount, *frames);
    }

    ByteReader &in_;
    const MeshFile::Context &context_;
    // Gives the header, key times and skeleton; out_ refers to the vertices of this same object.
    const MeshFile &file_;
    MeshVertexData &out_;
    uint64_t usedVertices_ = 0, usedTriangles_ = 0; // by the sub-meshes
    uint32_t triangleCount_ = 0;
};

} // namespace

void ReadVertexBlock(ByteReader &in, const MeshFile::Context &context, MeshFile &file) {
    VertexBlockReader(in, context, file).Read();
}

} // namespace kivo::world
