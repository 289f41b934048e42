#pragma once

#include "engine/common/CriticalSection.h"
#include "engine/loading/IAsyncLoader.h"
#include "engine/render/material/MaterialGroupData.h"

#include <unordered_set>

namespace kivo::utils {
class XmlDoc;
}

namespace kivo::render {

// Creates the data of material groups. Each request gets a new object; the manager lists them only for reports. Any
// thread may create and release them. If loading fails, the functions log the reason and return null.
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
    // Call at shutdown, before MaterialMgr::Clear. Data that is still in use is logged and emptied. It is deleted with
    // its last reference.
    void Clear();

    // Called for the last reference.
    void Remove(MaterialGroupData &data);

private:
    MaterialGroupDataMgr() = default;
    ~MaterialGroupDataMgr() = delete; // lives as long as the process

    Ptr Add(const char *file);

    common::CriticalSection lock_;
    std::unordered_set<MaterialGroupData *> groups_; // without references
};

} // namespace kivo::render
