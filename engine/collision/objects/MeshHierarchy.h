#pragma once

#include <BulletCollision/CollisionShapes/btOptimizedBvh.h>

#include <cstdint>
#include <span>

namespace kivo::common {
class ByteReader;
class ByteWriter;
} // namespace kivo::common

namespace kivo::collision {

// The quantized tree of boxes over a mesh's triangles, and its stored form. That is what Bullet's serializer wrote in
// 32-bit programs; today's writes another, so both directions are done by hand.
class MeshHierarchy final : public btOptimizedBvh {
public:
    // A leaf numbers its triangle within a part of the mesh, and the part in the bits above.
    static constexpr int kTrianglesInPart = 1 << (31 - MAX_NUM_PARTS_IN_BITS);

    // False when the chunks are not as they must be. What they hold is not looked at.
    bool Read(common::ByteReader &reader);
    // Whether it is one tree, with a leaf for each of these triangles, and every box holds what lies below it.
    bool Fits(std::span<const btVector3> vertices, std::span<const int32_t> indices) const;
    void Write(common::ByteWriter &writer) const;

private:
    bool Holds(const btQuantizedBvhNode &leaf, const btVector3 &min, const btVector3 &max) const;
};

} // namespace kivo::collision
