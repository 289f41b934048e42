#pragma once

#include "engine/math3d/Forward.h"

#include <cstdint>
#include <span>

namespace kivo {
class SharedObject;
}

namespace kivo::world {

class IMeshData;
enum class BoundsSpace : int;
struct SubMeshRange;

// The meshes of a model: the base mesh, and clothes that have been added. The indices of sub-meshes and sockets count
// through all meshes. If an index is out of range, functions do nothing, and return null, false, or zeros.
class IModelMeshes {
public:
    // Both log an error if they fail. The new mesh needs the vertex format of the base mesh, and sub-mesh names that
    // are not in use yet.
    virtual bool AddMesh(SharedObject *meshData) = 0;
    virtual bool AddMeshFile(const char *path) = 0;
    // Any mesh can be removed, except the last one. Objects on its sockets are destroyed.
    virtual bool RemoveMesh(const char *path) = 0;
    virtual uint32_t GetMeshCount() const = 0;
    // -1 when there is none.
    virtual int GetMeshByName(const char *path) const = 0;
    virtual IMeshData *GetMeshData(uint32_t mesh) const = 0;
    virtual bool IsSkeletal() const = 0;
    virtual uint32_t GetSocketCount() const = 0;

    virtual uint32_t GetSubmeshCount() const = 0;
    virtual const char *GetSubmeshName(uint32_t submesh) const = 0;
    // -1 when there is none.
    virtual int GetSubmeshIndex(const char *name) const = 0;
    virtual void SetSubmeshVisible(uint32_t submesh, bool visible) = 0;
    virtual bool GetSubmeshVisible(uint32_t submesh) const = 0;
    // The range refers to the arrays of the sub-mesh's own mesh.
    virtual const SubMeshRange *GetSubmeshRange(uint32_t submesh) const = 0;

    // The bounds from the files. The first function returns those of the base mesh. Without a node, all spaces are the
    // local one.
    virtual AABB GetBoundingBox(BoundsSpace space) const = 0;
    virtual AABB GetSubmeshBoundingRadius(uint32_t submesh, BoundsSpace space) const = 0;
    // The bounds of all visible vertices, which is slow. The first is in local space. The second is in world space,
    // transformed by `extra` unless that is null, and includes the models and effects on child nodes.
    virtual AABB GetVertexBounding() = 0;
    virtual bool GetVertexBoundingBox(math3d::Vector3 &min, math3d::Vector3 &max, const math3d::Matrix *extra) = 0;

    // These refer to the mesh that was added last.
    virtual uint32_t GetVertexCount() const = 0;
    virtual uint32_t GetUVChannelCount() const = 0;
    virtual std::span<const uint16_t> GetIndexData() const = 0;
    uint32_t GetIndexCount() const { return uint32_t(GetIndexData().size()); }

protected:
    ~IModelMeshes() = default;
};

} // namespace kivo::world
