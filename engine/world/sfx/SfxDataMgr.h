#pragma once

#include "engine/common/memory/Held.h"
#include "engine/loading/IAsyncLoader.h"
#include "engine/loading/Replacement.h"
#include "engine/world/sfx/SfxFileData.h"

#include <map>
#include <mutex>
#include <string>

namespace kivo::world {

// The loader's factory for ResType::Sfx. It owns the data of all effect files and finds them by their path, whatever
// its letter case. Any thread may ask; no file is read and nobody is waited for while it holds its lock.
class SfxDataMgr final : public game::IResFactory {
public:
    using Pointer = common::Held<SfxFileData>;

    static SfxDataMgr &Instance();

    // The file, or else the replacement; loaded, if `loadNow` says so. Null for a file that this thread is loading.
    Pointer Load(const char *path, bool loadNow = true);
    SharedObject *Create(const char *name, bool loadNow) override { return Load(name, loadNow).release(); }
    // What stands in for an effect that cannot be loaded or made.
    void SetReplacement(std::string path) { replacement_.Set(std::move(path)); }
    std::string GetReplacement() const { return replacement_.Get(); }

    // --- Main thread

    // Deletes those that nobody holds; false when there were none.
    bool Purge();
    int CountUnreferenced() const;
    // When the world ends: all lose their records, also those that somebody still holds.
    void ReleaseAllData();

private:
    SfxDataMgr() = default;
    Pointer LoadFile(const std::string &name, bool loadNow);
    Pointer FindOrInsert(const std::string &name);

    mutable std::mutex mutex_;
    std::multimap<std::string, SfxFileData *> entries_; // several of a name while the loader's cache is off
    game::Replacement replacement_{"common/invalidres/sfx.sfx"};
};

} // namespace kivo::world
