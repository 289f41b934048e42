#pragma once

#include "engine/render/material/IMaterial.h"

#include <array>

namespace kivo::render {

// Names a material of a mesh whatever its place in the list.
using MaterialId = std::array<uint32_t, 4>;
inline constexpr MaterialId kNoMaterialId{~0u, ~0u, ~0u, ~0u};

// The materials of a mesh, as its group file lists them. It counts its holders and holds its materials; what comes back
// is borrowed. Used on the thread that loads it and then on the main thread; any thread may call AddRef and Release.
class IMaterialGroupData {
public:
    virtual void AddRef() = 0;
    virtual void Release() = 0;

    virtual const char *GetGroupName() const = 0;
    virtual void SetGroupName(const char *name) = 0; // cut to IMaterial::kMaxNameLength
    virtual const char *GetPath() const = 0;         // empty without a file

    virtual int32_t GetMaterialCount() const = 0;
    // -1 or null when there is none. Names are display names.
    virtual int32_t IndexOf(const IMaterial *material) const = 0;
    virtual int32_t FindMaterial(const char *name) const = 0;
    virtual IMaterial *GetMaterial(int32_t index) const = 0;
    IMaterial *GetMaterialByName(const char *name) const { return GetMaterial(FindMaterial(name)); }

    // Nothing happens for null and where there is no such material. Groups that have the data already keep the old one.
    virtual void SetMaterial(int32_t index, IMaterial *material) = 0;
    void SetMaterialByName(const char *name, IMaterial *material) { SetMaterial(FindMaterial(name), material); }
    virtual int32_t AddMaterial(IMaterial *material) = 0; // its index; -1 for null
    virtual void RemoveMaterial(int32_t index) = 0;
    virtual void ClearMaterials() = 0;

    // The index of the material that a slot of an old file names; without such a slot the slot's own number.
    virtual int32_t GetSlotMaterial(int32_t slot) const = 0;
    // There are as many ids as this says, all kNoMaterialId.
    virtual void ResetIds(int32_t count) = 0;
    virtual void SetId(int32_t index, const MaterialId &id) = 0;
    // An index out of range is logged and gives the first id.
    virtual MaterialId GetId(int32_t index) const = 0;

    // The element "MaterialGroup". A load that fails leaves the data as it was.
    virtual bool Save(ISerializer &out) const = 0;
    virtual bool Load(ISerializer &in) = 0;

protected:
    virtual ~IMaterialGroupData() = default;
};

using MaterialGroupDataPtr = common::Held<IMaterialGroupData>;

inline MaterialGroupDataPtr Hold(IMaterialGroupData *data) { return common::Hold(data); }

} // namespace kivo::render
