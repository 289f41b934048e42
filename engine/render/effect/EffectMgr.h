#pragma once

#include "engine/render/effect/Effect.h"
#include "engine/render/effect/EffectWords.h"

#include <atomic>
#include <condition_variable>
#include <map>
#include <mutex>
#include <set>

namespace kivo::render {

class IShaderMacro;

// Keeps one effect for each file and macro set. Any thread may request and release effects. No lock is held while an
// effect is compiled: a thread that needs it waits for this effect only.
class EffectMgr {
public:
    static EffectMgr &Instance();

    // In the path, ".fx" means ".kfx", and a path that begins with '<' means the built-in effect. `macros` may be null.
    // Returns null and logs the reason if the file is missing or has errors.
    common::Held<Effect> CreateEffect(std::string_view path, const IShaderMacro *macros);

    // If the cache is on, unused effects are kept until ReleaseAll.
    void SetCacheEnabled(bool enabled) { cacheEnabled_ = enabled; }
    bool IsCacheEnabled() const { return cacheEnabled_; }
    // Whether the word occurs in the effect's source, in any variant.
    bool HasWord(std::string_view path, std::string_view word);
    // Key and file of all existing effects.
    std::map<EffectKey, std::string> ListEffects();

    // --- Main thread

    // All effects, in the order in which they were created.
    std::vector<common::Held<Effect>> HoldAll();
    // The next request reads the file and its shaders again. Effects that are in use stay as they are.
    void InvalidateFile(std::string_view file);
    // Call when the device is lost. Removes its textures from all effects.
    void ResetTextureParams();
    // Call after TechniqueMgr::ReleaseAll. Effects that are still in use are logged and emptied. They are deleted with
    // their last reference.
    void ReleaseAll();

    // --- The prebuilt cache (cache/EffectCacheBuilder.cpp). Main thread. All paths are relative to the resource root

    void SetCacheFolder(std::string folder) { cacheFolder_ = std::move(folder); }
    void SetPreloadListFile(std::string file) { preloadListFile_ = std::move(file); }
    // Call at startup if the cache is on. Logs an error if the cache does not match its sources anymore.
    void LoadEffectCache();
    // Builds all variants of the effects in the list, and writes "cache_identity" to the folder. If `number` is 1 or
    // more, builds only the effect with this number. The list file is only read if `number` is 0 or 1.
    bool RefreshEffectCache(const std::string &folder, const std::string &listFile, int32_t number);
    // Builds the effect with every combination of values that the macro definitions allow for its listed macros.
    void CreateAllEffect(const std::string &path, std::vector<EffectKey> &keys);
    // Writes the preload list, if the cache is on and has been built in this run.
    void Prerelease();

    // Called by Effect. Releases a reference, which may be the last one.
    void ReleaseEffect(Effect &effect);

private:
    using Name = std::pair<std::string, std::string>; // file, text of the macro set

    EffectMgr() = default;
    ~EffectMgr() = delete; // lives as long as the process

    static Effect *LoadEffect(std::string_view givenPath, const Name &name, const IShaderMacro *macros);

    std::mutex lock_;                          // for the four tables
    std::map<std::string, EffectWords> words_; // by file
    std::map<Name, Effect *> effects_;
    std::vector<Effect *> invalidated_; // still in use
    std::set<Name> compiling_;
    std::condition_variable compiled_;
    std::atomic<bool> cacheEnabled_ = false;
    bool identityWritten_ = false;
    std::string cacheFolder_, preloadListFile_;
};

// The form of a path by which resources are found. A path that begins with '<' is not a file, and does not change.
std::string NormalizeEffectPath(std::string_view path);
// The file for a normalized path.
std::string ToEffectFile(std::string path);

} // namespace kivo::render
