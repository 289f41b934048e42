/*
 * Shares parsed track data between its users through a table keyed by the hash of the normalized
 * path. Load looks in the table first, and on a miss parses the file and passes it to Enter, which
 * settles a race between loaders. The table's pointers count as no reference, so Release takes an
 * entry out before it deletes the data. Lookups and changes of the table hold lock_, while parsing
 * and deleting happen outside it.
 */
#include "engine/world/track/TrackDataMgr.h"

#include "engine/common/Hash.h"
#include "engine/common/log/LogPrint.h"
#include "engine/game/ResourceFiles.h"
#include "engine/utils/xml/XmlDoc.h"
#include "engine/world/script/ScriptThreads.h"
#include "engine/world/track/TrackData.h"

#include <cstdio>

namespace kivo::world {

using common::ScopedLock;

TrackDataMgr &TrackDataMgr::Instance() {
    // Never deleted, so the manager can still be used while static objects are destroyed at exit.
    static auto &manager = *new TrackDataMgr;
    return manager;
}

TrackDataPtr TrackDataMgr::Load(const char *path) {
    if (!path) return nullptr;
    const std::string name = game::NormalizeResourcePath(path);
    if (TrackDataPtr known = Find(name.c_str())) return known;
    // Load without the lock. If two threads load the same file, one of them discards its data. That is cheap, because
    // the files are small.
    auto data = std::make_unique<TrackData>();
    return data->Load(name.c_str()) ? Enter(std::move(data)) : nullptr;
}

TrackDataPtr TrackDataMgr::CreateEmpty() {
    char name[32];
    // The atomic counter gives each call its own name, starting with <empty_track_000000>, so that
    // Enter does not mistake new data for an existing entry.
    std::snprintf(name, sizeof name, "<empty_track_%06d>", emptyCount_++);
    auto data = std::make_unique<TrackData>();
    data->SetName(common::SharedString(name));
    return Enter(std::move(data));
}

TrackDataPtr TrackDataMgr::Enter(std::unique_ptr<TrackData> data) {
    data->SetNameKey(common::HashString(data->GetName().c_str()));
    ScopedLock lock(lock_);
    // A new key starts with a null pointer. If the entry is already filled, `data` keeps its
    // ownership and is deleted on return, after the lock is gone.
    TrackData *&entry = entries_[data->GetNameKey()];
    if (!entry) entry = data.release();
    return common::Hold(entry);
}

TrackDataPtr TrackDataMgr::Find(const char *path) {
    ScopedLock lock(lock_);
    const auto found = entries_.find(common::HashString(path));
    return found == entries_.end() ? nullptr : common::Hold(found->second);
}

void TrackDataMgr::OnFileSaved(const char *path, const TrackData &source) {
    const uint32_t key = common::HashString(game::NormalizeResourcePath(path).c_str());
    ScopedLock lock(lock_);
    // Users of the replaced data keep it; it is only no longer found. `source` may stay, since it
    // is what was just written.
    if (const auto found = entries_.find(key); found != entries_.end() && found->second != &source)
        entries_.erase(found);
}

void TrackDataMgr::Release(TrackData *data) {
    if (!data || data->DecRefUnlessLast()) return;
    {
        // Drop the last reference under the lock, because another thread may be in Find.
        ScopedLock lock(lock_);
        // Find may have handed out a new reference before the lock was taken. The data then lives
        // on.
        if (data->DecRef() > 0) return;
        // After OnFileSaved, the key can be gone or belong to newer data, which must stay in the
        // table.
        if (const auto found = entries_.find(data->GetNameKey()); found != entries_.end() && found->second == data)
            entries_.erase(found);
    }
    delete data;
}

void TrackDataMgr::ReleaseAll() {
    std::map<uint32_t, TrackData *> left;
    {
        ScopedLock lock(lock_);
        left.swap(entries_);
    }
    // Deletes the data whatever its reference count is.
    for (auto [key, data] : left) {
        if (!AreScriptThreadsLeft()) common::LogError("TrackData leak: %s", data->GetName().c_str());
        delete data;
    }
}

void TrackDataMgr::DumpStatistics(const utils::XmlDoc &element) {
    const utils::XmlDoc list = element.AddChild("TrackDataMgr");
    ScopedLock lock(lock_);
    for (auto [key, data] : entries_) {
        const utils::XmlDoc entry = list.AddChild("TrackData");
        entry->SetAttributeString("", "name", data->GetName().c_str());
        entry->SetAttributeInt("", "mem_size", int32_t(data->GetFileSize()));
        entry->SetAttributeString("", "ref_count", std::to_string(data->GetRefCount()));
        entry->SetAttributeInt("", "version", int32_t(data->version));
    }
}

} // namespace kivo::world
