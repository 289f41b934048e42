/*
 * Creates group data and lists it by plain pointer, under a lock, until its last release calls
 * Remove. Loading and cloning both fill an object that is already listed; if loading fails,
 * dropping the local reference also takes it off the list. The report and the shutdown walk the
 * list under the same lock.
 */
#include "engine/render/material/MaterialGroupDataMgr.h"

#include "engine/common/log/LogPrint.h"
#include "engine/utils/xml/XmlDoc.h"

namespace kivo::render {

using common::ScopedLock;

MaterialGroupDataMgr &MaterialGroupDataMgr::Instance() {
    // Never deleted, so data released during static destruction can still call Remove.
    static MaterialGroupDataMgr &manager = *new MaterialGroupDataMgr;
    return manager;
}

MaterialGroupDataMgr::Ptr MaterialGroupDataMgr::Add(const char *file) {
    Ptr data = common::Hold(new MaterialGroupData);
    data->SetName(file);
    ScopedLock lock(lock_);
    groups_.insert(data.get());
    return data;
}

MaterialGroupDataMgr::Ptr MaterialGroupDataMgr::GetMaterialGroupData(const char *file, bool load) {
    if (!file) return nullptr;
    Ptr data = Add(file);
    return !load || data->EnsureLoaded() ? std::move(data) : nullptr;
}

MaterialGroupDataMgr::Ptr MaterialGroupDataMgr::LoadFromMemory(std::string_view bytes, const char *path) {
    Ptr data = CreateEmpty();
    return data->LoadFromMemory(bytes, path) ? std::move(data) : nullptr;
}

MaterialGroupDataMgr::Ptr MaterialGroupDataMgr::CloneMaterialGroupData(const IMaterialGroupData &other) {
    Ptr data = CreateEmpty();
    data->CopyFrom(static_cast<const MaterialGroupData &>(other));
    return data;
}

void MaterialGroupDataMgr::Remove(MaterialGroupData &data) {
    ScopedLock lock(lock_);
    groups_.erase(&data);
}

void MaterialGroupDataMgr::DumpInfo(const utils::XmlDoc &parent) {
    const utils::XmlDoc report = parent.AddChild("MaterialGroupDataMgr");
    ScopedLock lock(lock_);
    for (const MaterialGroupData *data : groups_) {
        const utils::XmlDoc element = report.AddChild("MaterialGroupData");
        element->SetAttributeString("", "name", data->GetPath());
        element->SetAttributeInt("", "ref_count", data->GetRefCount());
        // Another thread may be changing the materials, so this reads the atomic count instead of
        // the vector.
        element->SetAttributeInt("", "mtl_count", data->GetReportedCount());
    }
}

void MaterialGroupDataMgr::Clear() {
    // Outlives the lock below: dropping one of these references may be the last release, which
    // enters Remove and takes the lock itself.
    std::vector<Ptr> held;
    {
        ScopedLock lock(lock_);
        for (MaterialGroupData *data : std::exchange(groups_, {}))
            if (data->AddRefIfUsed()) held.emplace_back(data);
    }
    for (const Ptr &data : held) {
        // Leaves out the reference in `held`, so data with two other owners is logged with 2.
        common::LogWarning("MaterialGroup %s ref count is %d!", data->GetPath(), data->GetRefCount() - 1);
        if (data->GetLoadState() != LoadState::Loading) data->ClearMaterials();
    }
}

} // namespace kivo::render
