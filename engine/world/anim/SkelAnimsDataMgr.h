#pragma once

#include "engine/common/memory/Held.h"
#include "engine/loading/IAsyncLoader.h"

#include <map>
#include <mutex>
#include <string>

namespace kivo::utils {
class XmlDoc;
}

namespace kivo::world {

class SkelAnimsData;

// The loader's factory for ResType::SkeletalAnim. It knows each animation file by its name for as long as somebody
// holds it. Any thread; no file is read while it holds its lock.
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
    template <class Test>
    Pointer FindLocked(const std::string &name, Test isWanted);

    std::mutex mutex_;
    std::multimap<std::string, SkelAnimsData *> table_; // a name has several while the loader's object cache is off
};

} // namespace kivo::world
