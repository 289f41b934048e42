#pragma once

#include "engine/collision/objects/MeshHierarchy.h"

#include <BulletCollision/CollisionShapes/btBvhTriangleMeshShape.h>
#include <BulletCollision/CollisionShapes/btTriangleIndexVertexArray.h>

#include <memory>
#include <vector>

namespace kivo::collision {

// The triangles of a collision mesh, and the shape built from them. Once there is a shape, the geometry never changes,
// so several meshes can share it.
class ColMeshData {
public:
    // Vertices in physics space, whose coordinates pass AreWithinLimits (PhysicsSpace.h). Each triangle has three
    // indices and one color, by which queries can filter.
    std::vector<btVector3> vertices;
    std::vector<int32_t> indices;
    std::vector<uint32_t> colors;

    int GetTriangleCount() const { return int(indices.size() / 3); }

    // Returns false if there are no triangles, or if the shape exists already. Uses the hierarchy from the file if it
    // fits.
    bool BuildShape();
    btBvhTriangleMeshShape *GetShape() const { return shape_.get(); }
    bool UsesStoredHierarchy() const { return usesStoredHierarchy_; }

    // File format: number of vertices, then three floats for each; number of colors, then the colors; number of
    // indices, then the indices. With "Bvh", the hierarchy follows. Both return false if the record is damaged.
    bool ReadMeshRecord(common::ByteReader &reader);
    bool ReadMeshRecordWithBvh(common::ByteReader &reader);
    // Writes a record with the hierarchy. Requires the shape.
    void Write(common::ByteWriter &writer) const;

private:
    btTriangleIndexVertexArray interface_; // through which Bullet reads the vectors above
    std::unique_ptr<MeshHierarchy> hierarchy_;
    std::unique_ptr<btBvhTriangleMeshShape> shape_;
    bool usesStoredHierarchy_ = false;
};

} // namespace kivo::collision
