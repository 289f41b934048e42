#pragma once

#include "engine/common/CriticalSection.h"
#include "engine/loading/IAsyncLoader.h"
#include "engine/render/material/MaterialGroupData.h"

#include <unordered_set>

namespace kivo::utils {
class XmlDoc;
}

namespace kivo::render {

// Makes the data of material groups, a new one for every request, and knows it for reports. Any thread may make and
// release one. What is loaded gives null, with the reason in the log, when that fails.
class MaterialGroupDataMgr final : public game::IResFactory {
public:
    using Ptr = common::Held<MaterialGroupData>;

    static MaterialGroupDataMgr &Instance();

    Ptr GetMaterialGroupData(const char *file, bool load);
    Ptr LoadMaterialGroupData(const char *file) { return GetMaterialGroupData(file, true); }
    SharedObject *Create(const char *name, bool loadNow) override {
        return GetMaterialGroupData(name, loadNow).release();
    }
    Ptr LoadFromMemory(std::string_view bytes, const char *path = "");
    Ptr CloneMaterialGroupData(const IMaterialGroupData &other);
    Ptr CreateEmpty() { return Add(""); }

    void DumpInfo(const utils::XmlDoc &parent);
    // At shutdown, before the materials. What is still held is reported, is empty from now on, and goes with its last
    // holder.
    void Clear();

    // For the last release.
    void Remove(MaterialGroupData &data);

private:
    MaterialGroupDataMgr() = default;
    ~MaterialGroupDataMgr() = delete; // lives as long as the process

    Ptr Add(const char *file);

    common::CriticalSection lock_;
    std::unordered_set<MaterialGroupData *> groups_; // without references
};

} // namespace kivo::render
