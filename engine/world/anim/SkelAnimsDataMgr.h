#pragma once

#include "engine/loading/ResourceTable.h"

namespace kivo::utils {
class XmlDoc;
}

namespace kivo::world {

class SkelAnimsData;

// The loader's factory for ResType::SkeletalAnim. Any thread may ask and release.
class SkelAnimsDataMgr final : public game::IResFactory {
public:
    using Pointer = common::Held<SkelAnimsData>;

    static SkelAnimsDataMgr &Instance();

    SharedObject *Create(const char *name, bool loadNow) override;
    // Loaded, or null.
    Pointer Load(const char *path);
    // The very one, if it is still there. The name is normalised.
    Pointer Find(const std::string &name, uint32_t serial);
    // Its last reference has gone.
    void Destroy(SkelAnimsData &data);

    // When the world ends: what is still held is forgotten.
    void ReportLeaksAndClear();
    void DumpStats(const utils::XmlDoc &parent);

private:
    SkelAnimsDataMgr() = default;

    game::ResourceTable<SkelAnimsData> table_;
};

} // namespace kivo::world
