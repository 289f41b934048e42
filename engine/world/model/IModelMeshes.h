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

// A model's meshes: the base mesh, and the clothes that it has been given. Sub-meshes and sockets count through all of
// them. For an index that there is not, nothing happens, and the answer is null, false or zeros.
class IModelMeshes {
public:
    // Refusals are logged. A mesh needs vertices like the base mesh's, and sub-mesh names of its own.
    virtual bool AddMesh(SharedObject *meshData) = 0;
    virtual bool AddMeshFile(const char *path) = 0;
    // Any but the last one. What hangs on its sockets is destroyed.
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
    // In the arrays of its own mesh.
    virtual const SubMeshRange *GetSubmeshRange(uint32_t submesh) const = 0;

    // As the files give them; the first is the base mesh's. Without a node every space is the local one.
    virtual AABB GetBoundingBox(BoundsSpace space) const = 0;
    virtual AABB GetSubmeshBoundingRadius(uint32_t submesh, BoundsSpace space) const = 0;
    // Around the vertices that are shown, which is slow: in local space, and in the world times `extra`, if given.
    virtual AABB GetVertexBounding() = 0;
    virtual bool GetVertexBoundingBox(math3d::Vector3 &min, math3d::Vector3 &max, const math3d::Matrix *extra) = 0;

    // Of the mesh that was added last.
    virtual uint32_t GetVertexCount() const = 0;
    virtual uint32_t GetUVChannelCount() const = 0;
    virtual std::span<const uint16_t> GetIndexData() const = 0;
    uint32_t GetIndexCount() const { return uint32_t(GetIndexData().size()); }

protected:
    ~IModelMeshes() = default;
};

} // namespace kivo::world
