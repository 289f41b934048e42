#pragma once

#include "engine/render/effect/Effect.h"

#include <map>
#include <mutex>
#include <set>
#include <span>
#include <string>
#include <vector>

namespace kivo::render {

// Records what a prepared effect cache was built from, to detect an outdated one, and which variants the game has used.
// Its files are in the folder of IResFileSystem::GetWritePath. Main thread only, except RemoveCacheRecord.
//
//     cache_identity, and the list from which it is built          the preload list
//     <Kivo>                                                       <Kivo>
//       <Effects><file Name="a.kfx" ShaderMacro="A,B" Id="hash"/>    <Caches>
//       <Depends><file Name="a.vs" Id="hash"/>                         <file EffectName="a.kfx" FileId="" MacroId=""/>
//       <Caches><file Name="fileId_macroId.fxo"/>
class EffectCacheIndex {
public:
    static EffectCacheIndex &Instance();

    // Appends to the lists. The names under "Caches" are added to `cacheNames`.
    bool LoadIdentity(const std::string &file, std::set<std::string> &cacheNames);
    // Writes the hashes of the last CheckDepends.
    bool SaveIdentity(const std::string &file, std::span<const EffectKey> variants) const;
    // Hashes all listed files again, and logs those that have changed.
    void CheckDepends();
    bool IsValid() const { return isValid_; }

    const std::vector<std::string> &GetEffectList() const { return effects_; }
    std::string GetMacroList(const std::string &effect) const; // like "A,B"; empty if it has none
    static std::vector<std::string> SplitMacroList(std::string_view text);

    // Both add to the list in memory, so the preload list grows from run to run. `loaded` are the variants that the
    // game has in memory. SavePreloadList skips those of effects that are not in the effect list.
    bool LoadPreloadList(const std::string &file);
    bool SavePreloadList(const std::string &file, const std::map<EffectKey, std::string> &loaded);

    // Reads the record files of a prepared cache. Keeps only their keys, because nothing uses the contents.
    void LoadCacheRecords(const std::string &folder, const std::set<std::string> &names);
    bool AddCacheRecord(EffectKey key); // false if it exists already
    void RemoveCacheRecord(EffectKey key);

    void Clear();

private:
    std::vector<std::string> effects_, depends_; // in the order of the file
    std::map<std::string, uint32_t> recordedHashes_, currentHashes_;
    std::map<std::string, std::string> macroLists_;
    std::map<EffectKey, std::string> preloads_; // the effect's name
    bool isValid_ = false;

    std::mutex recordsLock_; // the loader thread may release the last reference to an effect
    std::set<EffectKey> records_;
};

} // namespace kivo::render
