#pragma once

#include "engine/render/material/IMaterial.h"

#include <array>

namespace kivo::render {

// Identifies a material of a mesh, whatever its position in the list.
using MaterialId = std::array<uint32_t, 4>;
inline constexpr MaterialId kNoMaterialId{~0u, ~0u, ~0u, ~0u};

// The materials of a mesh, as listed in its group file. Reference-counted. It keeps references to its materials;
// getters return them without a new one. Used by the thread that loads it, and then by the main thread. Any thread may
// call AddRef and Release.
class IMaterialGroupData {
public:
    virtual void AddRef() = 0;
    virtual void Release() = 0;

    virtual const char *GetGroupName() const = 0;
    virtual void SetGroupName(const char *name) = 0; // cut to IMaterial::kMaxNameLength
    virtual const char *GetPath() const = 0;         // empty without a file

    virtual int32_t GetMaterialCount() const = 0;
    // Return -1 or null if there is no such material. Names are display names.
    virtual int32_t IndexOf(const IMaterial *material) const = 0;
    virtual int32_t FindMaterial(const char *name) const = 0;
    virtual IMaterial *GetMaterial(int32_t index) const = 0;
    IMaterial *GetMaterialByName(const char *name) const { return GetMaterial(FindMaterial(name)); }

    // Do nothing for null, and if there is no such material. Groups that already use the data keep the old material.
    virtual void SetMaterial(int32_t index, IMaterial *material) = 0;
    void SetMaterialByName(const char *name, IMaterial *material) { SetMaterial(FindMaterial(name), material); }
    virtual int32_t AddMaterial(IMaterial *material) = 0; // returns its index, or -1 for null
    virtual void RemoveMaterial(int32_t index) = 0;
    virtual void ClearMaterials() = 0;

    // Returns the index of the material for a slot of an old file. If there is no such slot, returns `slot`.
    virtual int32_t GetSlotMaterial(int32_t slot) const = 0;
    // Sets the number of ids. All of them become kNoMaterialId.
    virtual void ResetIds(int32_t count) = 0;
    virtual void SetId(int32_t index, const MaterialId &id) = 0;
    // If the index is out of range, logs an error and returns the first id.
    virtual MaterialId GetId(int32_t index) const = 0;

    // The element "MaterialGroup". If loading fails, the data does not change.
    virtual bool Save(ISerializer &out) const = 0;
    virtual bool Load(ISerializer &in) = 0;

protected:
    virtual ~IMaterialGroupData() = default;
};

using MaterialGroupDataPtr = common::Held<IMaterialGroupData>;

inline MaterialGroupDataPtr Hold(IMaterialGroupData *data) { return common::Hold(data); }

} // namespace kivo::render
