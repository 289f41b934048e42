#pragma once

#include "engine/math3d/Vector.h"

#include <array>
#include <cstdint>
#include <span>
#include <vector>

// The plain arrays of a mesh. Every index in them has been checked while the file was read. Colours are in the device's
// byte order. A triangle faces whoever sees its corners clockwise.

namespace kivo::world {

inline constexpr uint8_t kNoBone = 255;

// The bones that move a vertex; behind a kNoBone there are only more of them.
using BoneIndices = std::array<uint8_t, 4>;
using BoneWeights = std::array<float, 4>;

// Growing it leaves the new items as they are, for the reader that is about to fill them.
template <class T>
struct UnfilledAllocator : std::allocator<T> {
    template <class Other>
    struct rebind {
        using other = UnfilledAllocator<Other>;
    };
    void construct(T *) {}
    void construct(T *place, const T &value) { *place = value; }
};
template <class T>
using MeshArray = std::vector<T, UnfilledAllocator<T>>;

// A sub-mesh's share of the vertices and triangles.
struct SubMeshRange {
    uint32_t firstVertex = 0, vertexCount = 0;
    uint32_t firstTriangle = 0, triangleCount = 0;
    // The vertices that its triangles use: in a sound file its own.
    uint32_t lowestIndex = 0, indexSpan = 0;
    uint8_t uvChannelCount = 0;
    bool hasColors = false;
};

// What is drawn. An array for each attribute, as the file has them.
struct MeshVertexData {
    static constexpr uint32_t kMostUVChannels = 8;

    std::vector<SubMeshRange> ranges;
    uint32_t vertexCount = 0;
    uint32_t frameCount = 1;
    uint32_t uvChannelCount = 0;
    bool storesTangents = false; // else they all point up

    MeshArray<math3d::Vector3> positions, normals; // one frame after the other
    MeshArray<math3d::Vector3> tangents;
    MeshArray<math3d::Vector2> uvs; // one channel after the other; without any, one of zeros for the shaders
    std::vector<uint32_t> colors;   // empty unless some sub-mesh has them
    std::vector<BoneIndices> bones; // these two are empty without a skeleton
    std::vector<BoneWeights> weights;
    MeshArray<uint16_t> indices; // from the mesh's first vertex

    uint32_t GetTriangleCount() const { return uint32_t(indices.size() / 3); }
    std::span<const math3d::Vector3> GetPositions(uint32_t frame = 0) const { return GetRow(positions, frame); }
    std::span<const math3d::Vector3> GetNormals(uint32_t frame = 0) const { return GetRow(normals, frame); }
    std::span<const math3d::Vector2> GetUVs(uint32_t channel) const { return GetRow(uvs, channel); }
    std::span<const uint16_t> GetIndices(const SubMeshRange &range) const {
        return std::span(indices).subspan(3 * size_t(range.firstTriangle), 3 * size_t(range.triangleCount));
    }

private:
    template <class T>
    std::span<const T> GetRow(const MeshArray<T> &rows, uint32_t row) const {
        return std::span(rows).subspan(size_t(row) * vertexCount, vertexCount);
    }
};

// A coarse shape beside it, for collisions or for picking.
struct MeshGeometryPart {
    std::vector<math3d::Vector3> positions;
    std::vector<uint16_t> indices;
    std::vector<uint32_t> colors;   // as many as the file says
    std::vector<BoneIndices> bones; // these two are empty unless it is skinned
    std::vector<BoneWeights> weights;
};

// The shape for picking.
struct MeshVertexArrays {
    const MeshGeometryPart *part = nullptr;
    bool isRigid = true;
    uint8_t bone = kNoBone; // that a rigid one follows
};

} // namespace kivo::world
