#pragma once

#include "engine/math3d/Vector.h"

#include <array>
#include <cstdint>
#include <span>
#include <vector>

// The vertex and index arrays of a mesh. Loading has checked all indices. Colors are in the device's byte order. A
// front face has its corners in clockwise order.

namespace kivo::world {

inline constexpr uint8_t kNoBone = 255;

// The bones that move a vertex. After the first kNoBone, all entries are kNoBone.
using BoneIndices = std::array<uint8_t, 4>;
using BoneWeights = std::array<float, 4>;

// Leaves new items uninitialized when the vector grows, because the file reader fills them right away.
template <class T>
struct DefaultInitAllocator : std::allocator<T> {
    template <class Other>
    struct rebind {
        using other = DefaultInitAllocator<Other>;
    };
    void construct(T *) {}
    void construct(T *place, const T &value) { *place = value; }
};
template <class T>
using MeshArray = std::vector<T, DefaultInitAllocator<T>>;

// The vertices and triangles that belong to a sub-mesh.
struct SubMeshRange {
    uint32_t firstVertex = 0, vertexCount = 0;
    uint32_t firstTriangle = 0, triangleCount = 0;
    // The vertices that the triangles use. In a valid file these are the sub-mesh's own.
    uint32_t lowestIndex = 0, indexSpan = 0;
    uint8_t uvChannelCount = 0;
    bool hasColors = false;
    // The normals are not those of the surface. Leaves often have those of the whole crown, and grass those of the
    // ground.
    bool hasForeignNormals = false;
};

// The geometry to draw, with one array per vertex attribute, as in the file.
struct MeshVertexData {
    static constexpr uint32_t kMaxUVChannels = 8;

    std::vector<SubMeshRange> ranges;
    uint32_t vertexCount = 0;
    uint32_t frameCount = 1;
    uint32_t uvChannelCount = 0;
    bool storesTangents = false; // otherwise all tangents point up

    MeshArray<math3d::Vector3> positions, normals; // frame by frame
    MeshArray<math3d::Vector3> tangents;
    MeshArray<math3d::Vector2> uvs; // channel by channel; if there are none, one channel of zeros for the shaders
    std::vector<uint32_t> colors;   // empty unless some sub-mesh has them
    std::vector<BoneIndices> bones; // these two are empty without a skeleton
    std::vector<BoneWeights> weights;
    MeshArray<uint16_t> indices; // relative to the mesh's first vertex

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

// A coarse shape for collisions or picking.
struct MeshGeometryPart {
    std::vector<math3d::Vector3> positions;
    std::vector<uint16_t> indices;
    std::vector<uint32_t> colors;   // the file decides how many
    std::vector<BoneIndices> bones; // these two are empty if the part is not skinned
    std::vector<BoneWeights> weights;
};

// The shape for picking.
struct MeshVertexArrays {
    const MeshGeometryPart *part = nullptr;
    bool isRigid = true;
    uint8_t bone = kNoBone; // the only bone of a rigid shape
};

} // namespace kivo::world
