#pragma once

#include "engine/loading/Replacement.h"
#include "engine/loading/ResourceTable.h"

namespace kivo::utils {
class XmlDoc;
}

namespace kivo::world {

class MeshData;

// The loader's factory for ResType::Mesh. Any thread may ask and release.
class MeshDataMgr final : public game::IResFactory {
public:
    static MeshDataMgr &Instance();

    // Where there is no such model, the replacement.
    SharedObject *Create(const char *name, bool loadNow) override;
    void SetReplacement(std::string path) { replacement_.Set(std::move(path)); }
    std::string GetReplacement() const { return replacement_.Get(); }

    // Its last reference has gone.
    void OnReleased(MeshData &data);

    // --- Main thread

    // Deletes what has been released; false when there was nothing.
    bool PurgePending();
    size_t PendingCount() const;
    // When the world ends: what is still held loses its contents and is forgotten.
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
