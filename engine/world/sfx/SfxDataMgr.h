#pragma once

#include "engine/common/memory/Held.h"
#include "engine/loading/IAsyncLoader.h"
#include "engine/loading/Replacement.h"
#include "engine/world/sfx/SfxFileData.h"

#include <map>
#include <mutex>
#include <string>

namespace kivo::world {

// Resource factory for ResType::Sfx. Owns the data of all effect files, found by path in any letter case. Thread-safe;
// never loads or waits while holding its lock.
class SfxDataMgr final : public game::IResFactory {
public:
    using Pointer = common::Held<SfxFileData>;

    static SfxDataMgr &Instance();

    // Returns the file's data, or the replacement's if the file cannot be loaded. With `loadNow` it is loaded on
    // return. Null for a file that this thread is already loading, because it contains itself.
    Pointer Load(const char *path, bool loadNow = true);
    SharedObject *Create(const char *name, bool loadNow) override { return Load(name, loadNow).release(); }
    // The file to use for effects that cannot be loaded or created.
    void SetReplacement(std::string path) { replacement_.Set(std::move(path)); }
    std::string GetReplacement() const { return replacement_.Get(); }

    // --- Main thread

    // Deletes the data that nobody references. False if there was none.
    bool Purge();
    int CountUnreferenced() const;
    // Called when the world ends. Frees the records of all files, even of those that are still referenced.
    void ReleaseAllData();

private:
    SfxDataMgr() = default;
    Pointer LoadFile(const std::string &name, bool loadNow);
    Pointer FindOrInsert(const std::string &name);

    mutable std::mutex mutex_;
    std::multimap<std::string, SfxFileData *> entries_; // one name can have several while the loader's cache is off
    game::Replacement replacement_{"common/invalidres/sfx.sfx"};
};

} // namespace kivo::world
