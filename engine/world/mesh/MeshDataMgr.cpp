#include "engine/world/mesh/MeshDataMgr.h"

#include "engine/common/Hash.h"
#include "engine/common/log/LogPrint.h"
#include "engine/game/ResourceFiles.h"
#include "engine/world/mesh/MeshSkeletalData.h"

namespace kivo::world {

using common::g_interfaces;
using common::LogError;

namespace {

// The type of a model's geometry file, which is all that is read of that.
uint16_t ProbeMeshType(const char *path) {
    game::IResFileSystem &files = *g_interfaces.resFileSystem;
    const game::FilePtr description = files.Open(path);
    if (!description) {
        common::DumpTraceLog();
        LogError("Gim file %s is not found!", path);
        return MeshFileHeader::kNoType;
    }
    const std::string meshPath = MeshFileHeader::HasMagic(game::GetBytes(*description))
                                     ? path
                                     : GimFile::GetMeshPath(game::ParseXmlDocument(description.get()), path);
    const game::FilePtr mesh = meshPath.empty() ? nullptr : files.Open(meshPath, true);
    if (!mesh) {
        LogError("mesh file %s is not found!", meshPath.c_str());
        return MeshFileHeader::kNoType;
    }
    uint8_t bytes[MeshFileHeader::kSize];
    const auto header = MeshFileHeader::Read({bytes, mesh->Read(bytes, sizeof bytes)});
    if (!header) LogError("mesh file %s is damaged: header", meshPath.c_str());
    return header.value_or(MeshFileHeader()).type;
}

} // namespace

MeshDataMgr &MeshDataMgr::Instance() {
    static auto &manager = *new MeshDataMgr;
    return manager;
}

SharedObject *MeshDataMgr::Create(const char *name, bool loadNow) {
    Pointer data = Get(name, loadNow);
    return (data ? std::move(data) : Get(GetReplacement().c_str(), loadNow)).release();
}

void MeshDataMgr::SetReplacement(std::string path) {
    std::lock_guard lock(mutex_);
    replacement_ = std::move(path);
}

std::string MeshDataMgr::GetReplacement() const {
    std::lock_guard lock(mutex_);
    return replacement_;
}

MeshDataMgr::Pointer MeshDataMgr::Get(const char *path, bool loadNow) {
    if (!path || !*path) return nullptr;
    const std::string name = game::NormalizeResourcePath(path);
    const bool isCached = g_interfaces.asyncLoader->GetResObjectCache();
    std::unique_lock lock(mutex_);
    Pointer data = isCached ? FindLocked(name) : nullptr;
    if (!data) {
        lock.unlock();
        const uint16_t type = ProbeMeshType(path);
        if (type == MeshFileHeader::kNoType) return nullptr;
        lock.lock();
        // Another thread may have been faster.
        if (!isCached || !(data = FindLocked(name))) {
            data = common::Hold(type == MeshFileHeader::kSkeletal ? new MeshSkeletalData : new MeshData);
            data->SetName(name.c_str());
            data->SetNameKey(common::HashString(name.c_str()));
            table_[name] = data.get();
        }
    }
    lock.unlock();
    return !loadNow || data->EnsureLoaded() ? std::move(data) : nullptr;
}

// One that has failed is tried anew: its files may have come meanwhile.
MeshDataMgr::Pointer MeshDataMgr::FindLocked(const std::string &name) {
    const auto found = table_.find(name);
    if (found == table_.end() || found->second->GetLoadState() == LoadState::Failed) return nullptr;
    return Pointer(found->second->AddRefIfUsed() ? found->second : nullptr);
}

// Another one may have taken its place.
void MeshDataMgr::Forget(const MeshData &data) {
    const auto found = table_.find(data.GetName().View());
    if (found != table_.end() && found->second == &data) table_.erase(found);
}

void MeshDataMgr::OnReleased(MeshData &data) {
    std::lock_guard lock(mutex_);
    Forget(data);
    pending_.push_back(&data);
}

bool MeshDataMgr::PurgePending() {
    std::unique_lock lock(mutex_);
    const std::vector<MeshData *> released = std::exchange(pending_, {});
    lock.unlock();
    for (MeshData *data : released) data->Destroy();
    return !released.empty();
}

size_t MeshDataMgr::PendingCount() const {
    std::lock_guard lock(mutex_);
    return pending_.size();
}

std::vector<MeshDataMgr::Pointer> MeshDataMgr::HoldAll() {
    std::vector<Pointer> all;
    std::lock_guard lock(mutex_);
    for (const auto &[name, data] : table_)
        if (data->AddRefIfUsed()) all.emplace_back(data);
    return all;
}

void MeshDataMgr::ReportLeaks() {
    for (const Pointer &data : HoldAll()) {
        LogError("meshdata leak: %s", data->GetName().c_str());
        if (data->IsSettled()) data->Unload();
        std::lock_guard lock(mutex_);
        Forget(*data);
    }
}

MeshDataMgr::Totals MeshDataMgr::GetTotals() const {
    std::lock_guard lock(mutex_);
    Totals totals = {.count = table_.size()};
    for (const auto &[name, data] : table_)
        if (data->GetLoadState() == LoadState::Loaded) totals.bytes += data->GetLoadedSize();
    return totals;
}

void MeshDataMgr::DumpStats(const utils::XmlDoc &parent) {
    const utils::XmlDoc element = parent.AddChild("MeshDataMgr");
    // Under the lock none of them can be deleted, and a reference would show in the counts.
    std::lock_guard lock(mutex_);
    for (const auto &[name, data] : table_) data->DumpStats(element);
}

} // namespace kivo::world
