#pragma once

#include "engine/loading/Replacement.h"
#include "engine/loading/ResourceTable.h"

namespace kivo::utils {
class XmlDoc;
}

namespace kivo::world {

class MeshData;

// The async loader's factory for ResType::Mesh. Any thread may create and release mesh data.
class MeshDataMgr final : public game::IResFactory {
public:
    static MeshDataMgr &Instance();

    // Returns the replacement if there is no such model.
    SharedObject *Create(const char *name, bool loadNow) override;
    void SetReplacement(std::string path) { replacement_.Set(std::move(path)); }
    std::string GetReplacement() const { return replacement_.Get(); }

    // Called when the last reference is released.
    void OnReleased(MeshData &data);

    // --- Main thread

    // Deletes released mesh data. Returns false if there was none.
    bool PurgePending();
    size_t PendingCount() const;
    // Call when the world ends. Logs mesh data that is still referenced, and frees its contents.
    void ReportLeaks();
    void DumpStats(const utils::XmlDoc &parent);

private:
    using Pointer = common::Held<MeshData>;

    MeshDataMgr() = default;
    Pointer Get(const char *path, bool loadNow);

    game::ResourceTable<MeshData> table_;
    game::Replacement replacement_{"common/invalidres/model.gim"};
    mutable std::mutex pendingLock_;
    std::vector<MeshData *> pending_;
};

} // namespace kivo::world
