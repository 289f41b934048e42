#pragma once

#include "engine/loading/ResourceTable.h"

namespace kivo::utils {
class XmlDoc;
}

namespace kivo::world {

class SkelAnimsData;

// The async loader's factory for ResType::SkeletalAnim. Any thread may create and release animation data.
class SkelAnimsDataMgr final : public game::IResFactory {
public:
    using Pointer = common::Held<SkelAnimsData>;

    static SkelAnimsDataMgr &Instance();

    SharedObject *Create(const char *name, bool loadNow) override;
    // Loads the file immediately. Returns null if that fails.
    Pointer Load(const char *path);
    // Returns exactly this object, or null if it does not exist any more. `name` must be normalized.
    Pointer Find(const std::string &name, uint32_t serial);
    // Called when the last reference is released.
    void Destroy(SkelAnimsData &data);

    // Call when the world ends. Logs data that is still referenced, and removes it from the table.
    void ReportLeaksAndClear();
    void DumpStats(const utils::XmlDoc &parent);

private:
    SkelAnimsDataMgr() = default;

    game::ResourceTable<SkelAnimsData> table_;
};

} // namespace kivo::world
