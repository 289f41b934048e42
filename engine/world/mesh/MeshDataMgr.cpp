/*
 * Creates mesh data of the class that the geometry file calls for and shares it by normalized
 * path. Requests go through Get, which finds an entry in the table or makes one, and loads it if
 * asked to. Released data leaves the table at once but waits in pending_ until PurgePending
 * destroys it, so any thread may release while deletion stays on the main thread.
 */
#include "engine/world/mesh/MeshDataMgr.h"

#include "engine/common/log/LogPrint.h"
#include "engine/game/ResourceFiles.h"
#include "engine/world/mesh/MeshSkeletalData.h"
#include "engine/world/script/ScriptThreads.h"

namespace kivo::world {

using common::g_interfaces;
using common::LogError;

namespace {

// Returns the type of a model's geometry file. Reads only the header of that file.
uint16_t ProbeMeshType(const char *path) {
    const game::FilePtr description = game::OpenOrReport("Gim file", path);
    if (!description) return MeshFileHeader::kNoType;
    // The path may lead to a geometry file itself, which the magic at its start reveals. Otherwise
    // it is a description that tells where the geometry is.
    const std::string meshPath = MeshFileHeader::HasMagic(game::GetBytes(*description))
                                     ? path
                                     : GimFile::GetMeshPath(game::ParseXmlDocument(description.get(), path), path);
    const game::FilePtr mesh = meshPath.empty() ? nullptr : g_interfaces.resFileSystem->Open(meshPath, true);
    if (!mesh) {
        LogError("mesh file %s is not found!", meshPath.c_str());
        return MeshFileHeader::kNoType;
    }
    uint8_t bytes[MeshFileHeader::kSize];
    // Passes on just the bytes that were read, so a file shorter than a header is reported as
    // damaged.
    const auto header = MeshFileHeader::Read({bytes, mesh->Read(bytes, sizeof bytes)});
    if (!header) LogError("mesh file %s is damaged: header", meshPath.c_str());
    return header.value_or(MeshFileHeader()).type;
}

// Returns null if the type cannot be read.
MeshData *MakeFor(const char *path) {
    const uint16_t type = ProbeMeshType(path);
    if (type == MeshFileHeader::kNoType) return nullptr;
    return type == MeshFileHeader::kSkeletal ? new MeshSkeletalData : new MeshData;
}

} // namespace

MeshDataMgr &MeshDataMgr::Instance() {
    // Never deleted, so mesh data released while the program shuts down still finds its manager.
    static auto &manager = *new MeshDataMgr;
    return manager;
}

SharedObject *MeshDataMgr::Create(const char *name, bool loadNow) {
    Pointer data = Get(name, loadNow);
    // The caller takes over the reference. The result is null if the replacement fails as well.
    return (data ? std::move(data) : Get(GetReplacement().c_str(), loadNow)).release();
}

MeshDataMgr::Pointer MeshDataMgr::Get(const char *path, bool loadNow) {
    if (!path || !*path) return nullptr;
    // Different spellings of a path share one entry. HasNotFailed keeps data whose load has failed
    // from being handed out again.
    Pointer data = table_.FindOrAdd(
        game::NormalizeResourcePath(path), [&] { return MakeFor(path); }, game::HasNotFailed);
    return data && (!loadNow || data->EnsureLoaded()) ? std::move(data) : nullptr;
}

void MeshDataMgr::OnReleased(MeshData &data) {
    // Taken out first, so that later requests do not find data that waits for deletion.
    table_.Remove(data);
    std::lock_guard lock(pendingLock_);
    pending_.push_back(&data);
}

bool MeshDataMgr::PurgePending() {
    std::unique_lock lock(pendingLock_);
    const std::vector<MeshData *> released = std::exchange(pending_, {});
    // Destroying mesh data can release other mesh data, and OnReleased would then lock the same
    // mutex again. What is released that way waits for the next call.
    lock.unlock();
    for (MeshData *data : released) data->Destroy();
    return !released.empty();
}

size_t MeshDataMgr::PendingCount() const {
    std::lock_guard lock(pendingLock_);
    return pending_.size();
}

void MeshDataMgr::ReportLeaks() {
    // HoldAll keeps the data referenced during the loop, so removing entries does not disturb it.
    for (const Pointer &data : table_.HoldAll()) {
        table_.Remove(*data);
        if (!AreScriptThreadsLeft()) LogError("meshdata leak: %s", data->GetName().c_str());
        if (data->IsSettled()) data->Unload();
    }
}

void MeshDataMgr::DumpStats(const utils::XmlDoc &parent) {
    const utils::XmlDoc element = parent.AddChild("MeshDataMgr");
    table_.ForEach([&](MeshData &data) { data.DumpStats(element); });
}

} // namespace kivo::world
