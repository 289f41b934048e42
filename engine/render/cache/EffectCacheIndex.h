#pragma once

#include "engine/render/effect/Effect.h"

#include <map>
#include <mutex>
#include <set>
#include <span>
#include <string>
#include <vector>

namespace kivo::render {

// What a prepared effect cache was built from, so that a stale one is recognised, and which variants the game has used.
// Its files lie where IResFileSystem::GetWritePath says. Main thread only, but for RemoveCacheRecord.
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
    // With the hashes of the last CheckDepends.
    bool SaveIdentity(const std::string &file, std::span<const EffectKey> variants) const;
    // Hashes all listed files anew and logs those that have changed.
    void CheckDepends();
    bool IsValid() const { return isValid_; }

    const std::vector<std::string> &GetEffectList() const { return effects_; }
    std::string GetMacroList(const std::string &effect) const; // "A,B"; empty without one
    static std::vector<std::string> SplitMacroList(std::string_view text);

    // Both add to what has been listed before, so that the list grows from run to run. Of `loaded`, the variants that
    // the game has in memory, those of listed effects count.
    bool LoadPreloadList(const std::string &file);
    bool SavePreloadList(const std::string &file, const std::map<EffectKey, std::string> &loaded);

    // The record files of a prepared cache. Nothing uses their contents: only their keys are kept.
    void LoadCacheRecords(const std::string &folder, const std::set<std::string> &names);
    bool AddCacheRecord(EffectKey key); // false when it is there already
    void RemoveCacheRecord(EffectKey key);

    void Clear();

private:
    std::vector<std::string> effects_, depends_; // in the order of the file
    std::map<std::string, uint32_t> recordedHashes_, currentHashes_;
    std::map<std::string, std::string> macroLists_;
    std::map<EffectKey, std::string> preloads_; // the effect's name
    bool isValid_ = false;

    std::mutex recordsLock_; // the last holder of an effect may be the loader thread
    std::set<EffectKey> records_;
};

} // namespace kivo::render
