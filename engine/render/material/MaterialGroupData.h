#pragma once

#include "engine/loading/SharedObject.h"
#include "engine/render/material/IMaterialGroupData.h"

#include <string>
#include <vector>

namespace kivo::render {

// The only implementation of IMaterialGroupData, created by MaterialGroupDataMgr. The file format is described in
// MaterialGroupFile.cpp.
class MaterialGroupData final : public IMaterialGroupData, public SharedObject {
public:
    void AddRef() override { SharedObject::AddRef(); }
    void Release() override;

    const char *GetGroupName() const override { return content_.name.c_str(); }
    void SetGroupName(const char *name) override;
    const char *GetPath() const override { return GetName().c_str(); }

    int32_t GetMaterialCount() const override { return int32_t(content_.materials.size()); }
    int32_t IndexOf(const IMaterial *material) const override;
    int32_t FindMaterial(const char *name) const override;
    IMaterial *GetMaterial(int32_t index) const override;
    void SetMaterial(int32_t index, IMaterial *material) override;
    int32_t AddMaterial(IMaterial *material) override;
    void RemoveMaterial(int32_t index) override;
    void ClearMaterials() override;

    int32_t GetSlotMaterial(int32_t slot) const override;
    void ResetIds(int32_t count) override;
    void SetId(int32_t index, const MaterialId &id) override;
    MaterialId GetId(int32_t index) const override;

    bool Save(ISerializer &out) const override;
    bool Load(ISerializer &in) override;
    // Returns false and logs the reason if this is not a valid group file. `path` is only for the log.
    bool LoadFromMemory(std::string_view bytes, const char *path);

    // Clones the materials, and copies the ids.
    void CopyFrom(const MaterialGroupData &other);
    // Like GetMaterialCount, for threads that do not own the data.
    int32_t GetReportedCount() const { return reportedCount_; }

private:
    friend class MaterialGroupDataMgr;

    struct Content {
        bool ReadMaterials(ISerializer &in, int32_t count, bool withIds);
        void ReadSlots(ISerializer &in, uint32_t version, int32_t first);

        std::string name;
        std::vector<MaterialPtr> materials;
        std::vector<MaterialId> ids;
        std::vector<int32_t> slots; // the material of each slot's first level; the other levels are not used
    };

    MaterialGroupData() : SharedObject(ResType::MaterialGroup) {}
    ~MaterialGroupData() override = default;

    int32_t Load() override;

    Content content_;
    std::atomic<int32_t> reportedCount_ = 0;
};

} // namespace kivo::render
