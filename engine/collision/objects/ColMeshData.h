#pragma once

#include "engine/collision/objects/MeshHierarchy.h"

#include <BulletCollision/CollisionShapes/btBvhTriangleMeshShape.h>
#include <BulletCollision/CollisionShapes/btTriangleIndexVertexArray.h>

#include <memory>
#include <vector>

namespace kivo::collision {

// The triangles of collision meshes and their shape. Once that is built they never change, and meshes share them.
class ColMeshData {
public:
    // Sound numbers in the physics' space, three indices into them for each triangle, and a colour for each.
    std::vector<btVector3> vertices;
    std::vector<int32_t> indices;
    std::vector<uint32_t> colors;

    int GetTriangleCount() const { return int(indices.size() / 3); }

    // False without triangles. A hierarchy that has been read is used if it fits them.
    bool BuildShape();
    btBvhTriangleMeshShape *GetShape() const { return shape_.get(); }
    bool UsesStoredHierarchy() const { return usesStoredHierarchy_; }

    // A stored record is the count of vertices and their three floats, the count of colours and those, the count of
    // indices and those; one with a hierarchy goes on with that. False for a damaged one.
    bool ReadMeshRecord(common::ByteReader &reader);
    bool ReadMeshRecordWithBvh(common::ByteReader &reader);
    // With the hierarchy. It has its shape.
    void Write(common::ByteWriter &writer) const;

private:
    btTriangleIndexVertexArray interface_;
    std::unique_ptr<MeshHierarchy> hierarchy_;
    std::unique_ptr<btBvhTriangleMeshShape> shape_;
    bool usesStoredHierarchy_ = false;
};

} // namespace kivo::collision
