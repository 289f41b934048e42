/*
 * Keeps a group's materials in a vector, beside separate lists of ids and slot mappings, and finds
 * them by index, name or pointer. Changes to the number of materials are mirrored in an atomic
 * count, which other threads can read without touching the vector. An index out of range is
 * ignored or gets a fallback result. The last release takes the object off the manager's list
 * before destroying it.
 */
#include "engine/render/material/MaterialGroupData.h"

#include "engine/common/log/LogPrint.h"
#include "engine/render/material/MaterialGroupDataMgr.h"
#include "engine/render/material/MaterialMgr.h"

namespace kivo::render {
namespace {

// A negative index becomes a huge unsigned number, so one comparison checks both ends: with 3
// entries, 2 passes, while -1 and 3 fail.
bool Has(const auto &list, int32_t index) { return size_t(index) < list.size(); }

int32_t FindIndex(const std::vector<MaterialPtr> &materials, auto isWanted) {
    const auto found = std::ranges::find_if(materials, isWanted);
    return found == materials.end() ? -1 : int32_t(found - materials.begin());
}

} // namespace

void MaterialGroupData::Release() {
    if (DecRef() != 0) return;
    // Must come before Destroy: the manager's DumpInfo and Clear follow the listed pointers and
    // could otherwise reach a destroyed object.
    MaterialGroupDataMgr::Instance().Remove(*this);
    Destroy();
}

void MaterialGroupData::SetGroupName(const char *name) {
    content_.name = std::string_view(name ? name : "").substr(0, IMaterial::kMaxNameLength);
}

int32_t MaterialGroupData::IndexOf(const IMaterial *material) const {
    return FindIndex(content_.materials, [&](const MaterialPtr &own) { return own.get() == material; });
}

int32_t MaterialGroupData::FindMaterial(const char *name) const {
    return FindIndex(content_.materials,
                     [&](const MaterialPtr &own) { return name && std::strcmp(own->GetDisplayName(), name) == 0; });
}

IMaterial *MaterialGroupData::GetMaterial(int32_t index) const {
    return Has(content_.materials, index) ? content_.materials[size_t(index)].get() : nullptr;
}

void MaterialGroupData::SetMaterial(int32_t index, IMaterial *material) {
    if (material && Has(content_.materials, index)) content_.materials[size_t(index)] = Hold(material);
}

int32_t MaterialGroupData::AddMaterial(IMaterial *material) {
    if (!material) return -1;
    content_.materials.push_back(Hold(material));
    // The count before the increment is the index of the new material: the third one added gets 2.
    return reportedCount_++;
}

void MaterialGroupData::RemoveMaterial(int32_t index) {
    if (!Has(content_.materials, index)) return;
    content_.materials.erase(content_.materials.begin() + index);
    --reportedCount_;
}

void MaterialGroupData::ClearMaterials() {
    content_.materials.clear();
    reportedCount_ = 0;
}

// A slot without an entry maps to the material of the same number. With two entries, slot 5 gives
// 5, even if the group has fewer materials.
int32_t MaterialGroupData::GetSlotMaterial(int32_t slot) const {
    return Has(content_.slots, slot) ? content_.slots[size_t(slot)] : slot;
}

void MaterialGroupData::ResetIds(int32_t count) { content_.ids.assign(size_t(std::max(count, 0)), kNoMaterialId); }

void MaterialGroupData::SetId(int32_t index, const MaterialId &id) {
    if (Has(content_.ids, index)) content_.ids[size_t(index)] = id;
}

MaterialId MaterialGroupData::GetId(int32_t index) const {
    if (Has(content_.ids, index)) return content_.ids[size_t(index)];
    common::LogError("mtl_id out of range!");
    return content_.ids.empty() ? kNoMaterialId : content_.ids.front();
}

void MaterialGroupData::CopyFrom(const MaterialGroupData &other) {
    ClearMaterials();
    for (const MaterialPtr &material : other.content_.materials)
        AddMaterial(MaterialMgr::Instance().CloneMaterial(*material).get());
    content_.ids = other.content_.ids;
}

} // namespace kivo::render
