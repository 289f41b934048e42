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

// A custom property that the model editor stores for the game.
using LogicProperty = std::variant<bool, int32_t, std::string>;

// The data that all models of one file share: the resource of type ResType::Mesh. Any thread can load it. After that it
// belongs to the main thread, and its geometry never changes.
class IMeshData : public SharedObject {
public:
    virtual bool IsSkeletal() const = 0;
    virtual const math3d::BoxSphere &GetMeshBounds() const = 0;
    virtual const MeshVertexData &GetVertexData() const = 0;
    virtual std::span<const SubMeshInfo> GetSubMeshes() const = 0;
    uint32_t GetSubMeshCount() const { return uint32_t(GetSubMeshes().size()); }

    // --- Materials. Changes only affect models that are created afterwards

    virtual render::IMaterialGroupData *GetMaterialGroup() const = 0;
    virtual void SetMaterialGroup(render::IMaterialGroupData *group) = 0;
    virtual uint32_t GetSubMeshMtlSlot(uint32_t subMesh) const = 0;
    virtual void SetSubMeshMtlSlot(uint32_t subMesh, uint32_t slot) = 0;
    virtual render::IMaterial *GetSubMeshMaterial(uint32_t subMesh) const = 0;
    virtual void SetSubMeshMaterial(uint32_t subMesh, render::IMaterial *material) = 0;

    // --- Coarse shapes, null if the file has none

    virtual const MeshGeometryPart *GetCollisionArrays() const = 0;
    virtual const MeshVertexArrays *GetVertexArrays() const = 0;
    // Part numbers start at 1; -1 means none.
    virtual int GetBlockUsage(BlockUsage type) const = 0;
    virtual void SetBlockUsage(BlockUsage type, int16_t part) = 0;

    // Returns the last property of that name, or null.
    virtual const LogicProperty *GetLogicProperty(std::string_view name) const = 0;
    // Bones that the animation no longer moves if this is a character's base mesh. The indices are those of the file.
    virtual std::span<const int32_t> GetCutBones() const = 0;

protected:
    IMeshData() : SharedObject(ResType::Mesh) {}
};

// Returns null if `resource` is null or not a mesh.
inline IMeshData *AsMeshData(SharedObject *resource) {
    return resource && resource->GetResType() == ResType::Mesh ? static_cast<IMeshData *>(resource) : nullptr;
}

} // namespace kivo::world
