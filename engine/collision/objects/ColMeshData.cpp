/*
 * Reads and writes the binary record of a triangle mesh and makes a Bullet shape from it. The read
 * methods fill the vectors, and BuildShape then gives Bullet raw pointers into them, so resizing a
 * vector afterwards would leave the shape with dangling pointers. A hierarchy from the record is
 * only kept at first; BuildShape decides whether it fits the geometry or has to be built anew.
 */
#include "engine/collision/objects/ColMeshData.h"

#include "engine/collision/PhysicsSpace.h"
#include "engine/common/ByteWriter.h"

#include <algorithm>

namespace kivo::collision {

using common::ByteReader;

namespace {

// Bullet extends the bounds of the hierarchy by 1. For larger coordinates than this, rounding would undo that.
constexpr float kMaxPreciseNumber = 1e6f;

// Reads a count, then that many numbers. The reader fails if the file has fewer.
template <class T>
void ReadNumbers(ByteReader &reader, std::vector<T> &out) {
    // A negative count becomes 0. The product is 64 bits wide, because a large count times 4 bytes
    // would overflow 32 bits.
    const std::span bytes = reader.ReadBytes(uint64_t(std::max(reader.Read<int32_t>(), 0)) * sizeof(T));
    out.resize(bytes.size() / sizeof(T));
    for (size_t i = 0; i < out.size(); ++i) out[i] = common::LoadNumber<T>(&bytes[i * sizeof(T)]);
}

template <class T>
void WriteNumbers(common::ByteWriter &writer, const std::vector<T> &numbers) {
    writer.Write<int32_t>(int32_t(numbers.size()));
    for (const T number : numbers) writer.Write<T>(number);
}

} // namespace

bool ColMeshData::BuildShape() {
    if (indices.empty() || shape_) return false;
    // All parts share the whole vertex array, so indices need no rebasing, but triangle numbers
    // restart at 0 in each part.
    for (int first = 0; first < GetTriangleCount(); first += MeshHierarchy::kTrianglesInPart) {
        btIndexedMesh part;
        part.m_numTriangles = std::min(GetTriangleCount() - first, MeshHierarchy::kTrianglesInPart);
        part.m_triangleIndexBase = reinterpret_cast<const unsigned char *>(&indices[3 * size_t(first)]);
        part.m_triangleIndexStride = 3 * sizeof(int32_t);
        part.m_numVertices = int(vertices.size());
        part.m_vertexBase = reinterpret_cast<const unsigned char *>(vertices.data());
        part.m_vertexStride = sizeof(btVector3);
        interface_.addIndexedMesh(part);
    }
    btVector3 min = vertices[0], max = min;
    for (const btVector3 &vertex : vertices) {
        min.setMin(vertex);
        max.setMax(vertex);
    }
    // Otherwise the shape would visit all triangles six times to find its bounds.
    interface_.setPremadeAabb(min, max);

    usesStoredHierarchy_ = hierarchy_ && hierarchy_->Fits(vertices, indices);
    if (!usesStoredHierarchy_) {
        const float reach = std::max(min.length(), max.length());
        // With a reach of 4e6 the box grows by 4 on each side; up to 1e6 it stays as it is.
        const btVector3 slack = btVector3(1, 1, 1) * (reach > kMaxPreciseNumber ? reach / kMaxPreciseNumber : 0);
        hierarchy_ = std::make_unique<MeshHierarchy>();
        hierarchy_->build(&interface_, true, min - slack, max + slack);
    }
    // The last argument stops Bullet from building its own hierarchy. The shape doesn't own the
    // one it gets next, so hierarchy_ must outlive it.
    shape_ = std::make_unique<btBvhTriangleMeshShape>(&interface_, true, false);
    shape_->setOptimizedBvh(hierarchy_.get());
    return true;
}

bool ColMeshData::ReadMeshRecord(ByteReader &reader) {
    const auto vertexCount = reader.Read<int32_t>();
    // Without vertices the record ends here and still counts as intact; nothing is added, so there
    // is nothing to build a shape from.
    if (vertexCount < 1) return reader.Ok();
    // Taking the bytes before the resize makes an inflated count fail without allocating memory
    // for it.
    ByteReader coordinates(reader.ReadBytes(uint64_t(vertexCount) * 3 * sizeof(float)));
    if (!reader.Ok()) return false;
    vertices.resize(size_t(vertexCount));
    for (btVector3 &vertex : vertices) {
        const float x = coordinates.Read<float>(), y = coordinates.Read<float>(), z = coordinates.Read<float>();
        if (!AreWithinLimits(x, y, z)) return false;
        vertex.setValue(x, y, z);
    }
    ReadNumbers(reader, colors);
    ReadNumbers(reader, indices);
    // Leaves one color per triangle: with 12 indices and 3 colors, the fourth triangle gets 0.
    colors.resize(size_t(GetTriangleCount()));
    // Bullet looks up vertices without checking the index.
    const auto isVertex = [&](int32_t index) { return index >= 0 && index < vertexCount; };
    return reader.Ok() && !indices.empty() && indices.size() % 3 == 0 && std::ranges::all_of(indices, isVertex);
}

bool ColMeshData::ReadMeshRecordWithBvh(ByteReader &reader) {
    hierarchy_ = std::make_unique<MeshHierarchy>();
    return ReadMeshRecord(reader) && hierarchy_->Read(reader);
}

void ColMeshData::Write(common::ByteWriter &writer) const {
    writer.Write<int32_t>(int32_t(vertices.size()));
    for (const btVector3 &vertex : vertices)
        for (const float value : {vertex.x(), vertex.y(), vertex.z()}) writer.Write<float>(value);
    WriteNumbers(writer, colors);
    WriteNumbers(writer, indices);
    hierarchy_->Write(writer);
}

} // namespace kivo::collision
