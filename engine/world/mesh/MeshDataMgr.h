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

class MeshData;

// The loader's factory for ResType::Mesh. It knows each mesh data by its name for as long as somebody holds it. Any
// thread may ask and release; no file is read and nobody is called while it holds its lock.
class MeshDataMgr final : public game::IResFactory {
public:
    static MeshDataMgr &Instance();

    // Where there is no such model, the replacement.
    SharedObject *Create(const char *name, bool loadNow) override;
    void SetReplacement(std::string path);
    std::string GetReplacement() const;

    // Its last reference has gone.
    void OnReleased(MeshData &data);

    // --- Main thread

    // Deletes what has been released; false when there was nothing.
    bool PurgePending();
    size_t PendingCount() const;
    // When the world ends: what is still held loses its contents and is forgotten.
    void ReportLeaks();
    void DumpStats(const utils::XmlDoc &parent);

    struct Totals {
        size_t count = 0;
        size_t bytes = 0; // 0 unless memory is profiled
    };
    Totals GetTotals() const;

private:
    using Pointer = common::Held<MeshData>;

    MeshDataMgr() = default;
    Pointer Get(const char *path, bool loadNow);
    Pointer FindLocked(const std::string &name);
    void Forget(const MeshData &data);
    std::vector<Pointer> HoldAll();

    mutable std::mutex mutex_;
    std::map<std::string, MeshData *, std::less<>> table_;
    std::vector<MeshData *> pending_;
    std::string replacement_ = "common/invalidres/model.gim";
};

} // namespace kivo::world
