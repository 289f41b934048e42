#pragma once

#include <BulletCollision/CollisionShapes/btOptimizedBvh.h>

#include <cstdint>
#include <span>

namespace kivo::common {
class ByteReader;
class ByteWriter;
} // namespace kivo::common

namespace kivo::collision {

// The quantized bounding volume hierarchy of a mesh, which can be read from and written to files. The format is that of
// Bullet's serializer in 32-bit programs. The current serializer writes another one, so both directions are done by
// hand.
class MeshHierarchy final : public btOptimizedBvh {
public:
    // A leaf stores the index of its triangle within a part of the mesh, and the index of the part in the bits above.
    static constexpr int kTrianglesInPart = 1 << (31 - MAX_NUM_PARTS_IN_BITS);

    // Returns false if the chunks are malformed. Their content is not checked, see Fits.
    bool Read(common::ByteReader &reader);
    // Whether this is a single tree with one leaf for each of these triangles, and every box contains what is below it.
    bool Fits(std::span<const btVector3> vertices, std::span<const int32_t> indices) const;
    void Write(common::ByteWriter &writer) const;

private:
    bool Holds(const btQuantizedBvhNode &leaf, const btVector3 &min, const btVector3 &max) const;
};

} // namespace kivo::collision
