#pragma once

#include "engine/world/mesh/GimFile.h"
#include "engine/world/mesh/MaterialVariants.h"
#include "engine/world/mesh/MeshFile.h"

namespace kivo::world {

class SharedMeshBuffer;
struct MeshPhysics;
template <class Item, size_t splitCount>
class Octree;
using TriangleOctree = Octree<uint32_t, 32>;

// Mesh data of a model without bones, and base class of MeshSkeletalData. Created by MeshDataMgr. Loading is in
// MeshDataLoad.cpp.
class MeshData : public IMeshData {
public:
    static MeshData *Of(SharedObject *resource) { return static_cast<MeshData *>(AsMeshData(resource)); }
    // Statistics about all mesh data. Any thread.
    static int GetLiveCount();
    static int64_t GetTotalMemory(); // 0 unless memory is profiled

    MeshData();
    void Release() final;

    bool IsSkeletal() const override { return false; }
    const math3d::BoxSphere &GetMeshBounds() const final { return gim_.bounds; }
    const MeshVertexData &GetVertexData() const final { return mesh_.vertices; }
    std::span<const SubMeshInfo> GetSubMeshes() const final { return gim_.subMeshes; }
    render::IMaterialGroupData *GetMaterialGroup() const final { return materials_.get(); }
    void SetMaterialGroup(render::IMaterialGroupData *group) final;
    uint32_t GetSubMeshMtlSlot(uint32_t subMesh) const final;
    void SetSubMeshMtlSlot(uint32_t subMesh, uint32_t slot) final;
    render::IMaterial *GetSubMeshMaterial(uint32_t subMesh) const final;
    void SetSubMeshMaterial(uint32_t subMesh, render::IMaterial *material) final;
    const MeshGeometryPart *GetCollisionArrays() const final { return collision_; }
    const MeshVertexArrays *GetVertexArrays() const final { return picker_.part ? &picker_ : nullptr; }
    int GetBlockUsage(BlockUsage type) const final;
    void SetBlockUsage(BlockUsage type, int16_t part) final;
    const LogicProperty *GetLogicProperty(std::string_view name) const final;
    std::span<const int32_t> GetCutBones() const final { return gim_.cutBones; }

    const GimFile &GetGimFile() const { return gim_; }
    const MeshFile &GetMeshFile() const { return mesh_; }
    // Null if the description has no physics.
    const MeshPhysics *GetPhysics() const { return physics_.get(); }
    // True if vertex frames or tracks move the vertices.
    bool IsAnimated() const;
    virtual math3d::Matrix GetRootBoneMatrix() const;

    // --- Sockets

    std::span<SocketData> GetSockets() { return gim_.sockets; }
    // Returns -1 if there is no such socket.
    int FindSocketIndex(std::string_view name) const;
    // Returns the slot of the object whose path has this hash, or kNoSocket.
    uint16_t FindSocketBoundObject(uint32_t socket, uint32_t pathHash) const;

    // --- For its models

    // Called for each new model; only the first call has an effect. Does the part of loading that depends on the
    // materials. That has to wait, because the main thread may be drawing with the materials during the load.
    void PrepareForModels();
    // The mesh's bones in the order of the vertex shader's bone palette. Empty unless the GPU does the skinning.
    virtual std::span<const uint8_t> GetGpuBones() const { return {}; }
    // True if all models can draw the same vertices. Otherwise each model deforms its own copy.
    virtual bool SharesVertices() const { return !IsAnimated(); }
    MaterialVariants &GetMaterialVariants() { return *variants_; }
    // The buffer exists as long as a model uses it.
    std::shared_ptr<SharedMeshBuffer> GetSharedBuffer();
    // Octree of the sub-mesh's triangles, as they are in the file. Built at the first call. Null if the sub-mesh is
    // small.
    const TriangleOctree *GetOctree(uint32_t subMesh);

    // --- For its manager

    using SharedObject::Destroy;
    // Frees everything that the load has created.
    virtual void Unload();
    void DumpStats(const utils::XmlDoc &parent) const;

protected:
    ~MeshData() override;

    // The last steps of loading, after all three files have been read.
    virtual void OnRead(const utils::XmlDoc & /*document*/) {}
    virtual void PreloadSocketObjects();
    // Called once, on the main thread.
    virtual void SetupSkinning() {}

    GimFile gim_;
    MeshFile mesh_;

private:
    int32_t Load() final;
    void OnLoaded(uint32_t size) final;
    bool ReadFiles();
    bool ReadDescription(const utils::XmlDoc &document);
    bool ReadMesh(const std::string &path, const utils::XmlDoc &document);
    bool LoadMaterialGroup(const std::string &path);
    void MakeDefaultMaterials();
    void BindSubMeshes();
    void SetSkinMacro();
    void CompleteBounds();
    void UsePart(BlockUsage type, int16_t part);

    render::MaterialGroupDataPtr materials_;
    const MeshGeometryPart *collision_ = nullptr;
    MeshVertexArrays picker_;
    std::unique_ptr<MeshPhysics> physics_;

    bool isPrepared_ = false;
    std::optional<MaterialVariants> variants_{std::in_place};
    std::weak_ptr<SharedMeshBuffer> sharedBuffer_;
    std::vector<std::unique_ptr<TriangleOctree>> octrees_; // by sub-mesh
};

using MeshDataPtr = common::Held<MeshData>;

} // namespace kivo::world
