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

// Keeps one effect for each file and macro set. Effects may be asked for and released on any thread. Nothing is
// compiled under the lock: who wants an effect that another thread is compiling waits for that one alone.
class EffectMgr {
public:
    static EffectMgr &Instance();

    // ".fx" in the path stands for ".kfx", and a path that begins with '<' for the built-in effect. The macros may be
    // null. Null, with the reason in the log, when the file is missing or has errors.
    common::Held<Effect> CreateEffect(std::string_view path, const IShaderMacro *macros);

    // With the cache on, effects that nobody holds stay until ReleaseAll.
    void SetCacheEnabled(bool enabled) { cacheEnabled_ = enabled; }
    bool IsCacheEnabled() const { return cacheEnabled_; }
    // Whether the word stands in the effect's source, in whichever variant.
    bool HasWord(std::string_view path, std::string_view word);
    // Key and file of every effect that there is.
    std::map<EffectKey, std::string> ListEffects();

    // --- Main thread

    // In the order in which they were made.
    std::vector<common::Held<Effect>> HoldAll();
    // Its file and its shaders are read again for the next who asks. A holder keeps what he has.
    void Forget(std::string_view file);
    // When the device is lost: no effect holds a texture of it any more.
    void ResetTextureParams();
    // After TechniqueMgr::ReleaseAll. What is still held is reported, is empty from now on, and goes with its last
    // holder.
    void ReleaseAll();

    // --- The prepared cache (cache/EffectCacheBuilder.cpp). Main thread; all paths lie under the resource root

    void SetCacheFolder(std::string folder) { cacheFolder_ = std::move(folder); }
    void SetPreloadListFile(std::string file) { preloadListFile_ = std::move(file); }
    // At start-up, with the cache on: tells in the log whether the cache still fits its sources.
    void LoadEffectCache();
    // Builds all variants of the effects that the list names, or with a `number` from 1 on those of that effect alone,
    // and writes "cache_identity" into the folder. The list is read for the numbers 0 and 1.
    bool RefreshEffectCache(const std::string &folder, const std::string &listFile, int32_t number);
    // Every combination of the values that the macro definitions allow for the effect's listed macros.
    void CreateAllEffect(const std::string &path, std::vector<EffectKey> &keys);
    // Writes the preload list, if the cache is on and has been built in this run.
    void Prerelease();

    // For Effect: drops what may be the last reference.
    void ReleaseEffect(Effect &effect);

private:
    using Name = std::pair<std::string, std::string>; // file, text of the macro set

    EffectMgr() = default;
    ~EffectMgr() = delete; // lives as long as the process

    static Effect *LoadEffect(std::string_view givenPath, const Name &name, const IShaderMacro *macros);

    std::mutex lock_;                          // for the four tables
    std::map<std::string, EffectWords> words_; // by file
    std::map<Name, Effect *> effects_;
    std::vector<Effect *> forgotten_; // that somebody still holds
    std::set<Name> compiling_;
    std::condition_variable compiled_;
    std::atomic<bool> cacheEnabled_ = false;
    bool identityWritten_ = false;
    std::string cacheFolder_, preloadListFile_;
};

// The form under which resources are found. A path that begins with '<' names no file and stays as it is.
std::string NormalizeEffectPath(std::string_view path);
// The file that a normalised path means.
std::string ToEffectFile(std::string path);

} // namespace kivo::render
