#pragma once

#include "engine/loading/SharedObject.h"
#include "engine/world/mesh/MeshArrays.h"
#include "engine/world/mesh/SubMeshInfo.h"

#include <variant>

namespace kivo::render {
class IMaterial;
class IMaterialGroupData;
} // namespace kivo::render

namespace kivo::world {

enum class BlockUsage : uint32_t;

// What the model editor has noted for the game.
using LogicProperty = std::variant<bool, int32_t, std::string>;

// All that the models of one file share: the resource of the type ResType::Mesh. It is loaded on any thread; once it
// is, it is the main thread's, and its geometry never changes.
class IMeshData : public SharedObject {
public:
    virtual bool IsSkeletal() const = 0;
    virtual const math3d::BoxSphere &GetMeshBounds() const = 0;
    virtual const MeshVertexData &GetVertexData() const = 0;
    virtual std::span<const SubMeshInfo> GetSubMeshes() const = 0;
    uint32_t GetSubMeshCount() const { return uint32_t(GetSubMeshes().size()); }

    // --- Materials. Changes show in the models that are made from then on

    virtual render::IMaterialGroupData *GetMaterialGroup() const = 0;
    virtual void SetMaterialGroup(render::IMaterialGroupData *group) = 0;
    virtual uint32_t GetSubMeshMtlSlot(uint32_t subMesh) const = 0;
    virtual void SetSubMeshMtlSlot(uint32_t subMesh, uint32_t slot) = 0;
    virtual render::IMaterial *GetSubMeshMaterial(uint32_t subMesh) const = 0;
    virtual void SetSubMeshMaterial(uint32_t subMesh, render::IMaterial *material) = 0;

    // --- Coarse shapes; null where there is none

    virtual const MeshGeometryPart *GetCollisionArrays() const = 0;
    virtual const MeshVertexArrays *GetVertexArrays() const = 0;
    // Parts count from 1; -1 is none.
    virtual int GetBlockUsage(BlockUsage type) const = 0;
    virtual void SetBlockUsage(BlockUsage type, int16_t part) = 0;

    // The last of that name; null when there is none.
    virtual const LogicProperty *GetLogicProperty(std::string_view name) const = 0;
    // The bones that a character loses while it wears this mesh, as the file numbers them.
    virtual std::span<const int32_t> GetCutBones() const = 0;

protected:
    IMeshData() : SharedObject(ResType::Mesh) {}
};

// Null for null, and for any other kind.
inline IMeshData *AsMeshData(SharedObject *resource) {
    return resource && resource->GetResType() == ResType::Mesh ? static_cast<IMeshData *>(resource) : nullptr;
}

} // namespace kivo::world
