#pragma once

#include "engine/fx/CheckCode.h"
#include "engine/fx/ShaderSource.h"

#include <atomic>
#include <cstdint>
#include <memory>
#include <mutex>
#include <string>
#include <unordered_map>

namespace kivo::fx {

class DefineMap;
class DefineTemplate;
class Effect;
class EffectCacheSL;
class IApplied;
class IncludeOpener;
class IPipeline;
struct PipelineContext;

// Bits that allow reading from and writing to the cache.
enum EffectCacheBehavior : uint32_t {
    CacheReadEffect = 0x01,
    CacheWriteEffect = 0x02,
    CacheReadPipeline = 0x04,
    CacheWritePipeline = 0x08,
    CacheReadShader = 0x10
};

// Creates the variants of effects, and keeps them in memory and in the cache on disk. Only for effects that have a
// define template (<effect path>.json). Effects can be created on any thread, and no lock is held while one is read or
// compiled. Techniques and passes are numbered from 1.
class EffectFactory {
public:
    static EffectFactory &Instance();

    // Returns the variant for these defines. Null if the effect has no define template, or cannot be read or compiled.
    // The opener and context may be null. Without a device, the pipelines of the passes are created later.
    std::shared_ptr<Effect> CreateEffect(const std::string &path, std::shared_ptr<IncludeOpener> opener,
                                         IApplied *device, std::shared_ptr<PipelineContext> context,
                                         const DefineMap &defines);

    // Loads the template at the first call. If there is none, this is remembered until Clear.
    std::shared_ptr<DefineTemplate> GetDefineTemplate(const std::string &path, std::shared_ptr<IncludeOpener> opener);
    // Only returns templates that are loaded already.
    std::shared_ptr<DefineTemplate> FindDefineTemplate(const std::string &path);

    // Removes all templates and variants. Existing references stay valid.
    void Clear();
    // Also deletes the cache on disk.
    void ClearAll();

    // Call at startup, before effects are created. Null installs the default cache.
    void SetCache(std::shared_ptr<EffectCacheSL> cache);

    // Access the parts of effects that are in the cache. If `defines` is null, the template's defaults are used. The
    // caller must compare the check codes of the pipeline and the effect.
    std::shared_ptr<IPipeline> FetchPipeline(const std::string &path, const DefineTemplate &defineTemplate,
                                             const DefineMap *defines, uint32_t technique, uint32_t pass,
                                             IApplied *device, PipelineContext *context);
    std::shared_ptr<IPipeline> FetchPipelineByKey(const std::string &path, uint64_t key, uint32_t technique,
                                                  uint32_t pass, IApplied *device, PipelineContext *context);
    bool StorePipeline(IPipeline *pipeline, const std::string &path, uint64_t key, uint32_t technique, uint32_t pass);
    // Returns false if there is no text, or if it has another check code. Always sets `locatedPath`.
    bool FetchShaderSource(const std::string &path, const DefineTemplate &defineTemplate, const DefineMap *defines,
                           uint32_t technique, uint32_t pass, ShaderStage stage, const CheckCode &checkCode,
                           std::string *locatedPath, std::string *text);
    bool FetchShaderSourceByKey(const std::string &path, uint64_t key, uint32_t technique, uint32_t pass,
                                ShaderStage stage, const CheckCode &checkCode, std::string *locatedPath,
                                std::string *text);

    bool IsCacheLoadEnabled() const { return behavior & CacheReadEffect; }
    bool IsCacheSaveEnabled() const { return behavior & CacheWriteEffect; }

    // EffectCacheBehavior bits. Set at startup.
    uint32_t behavior = 0;

private:
    struct PathEntry;

    EffectFactory();
    ~EffectFactory();

    std::shared_ptr<PathEntry> LoadEntry(const std::string &path, IncludeOpener &opener);

    std::shared_ptr<EffectCacheSL> cache_;
    std::mutex lock_;                                                     // protects entries_
    std::unordered_map<std::string, std::shared_ptr<PathEntry>> entries_; // by effect path
    std::atomic<uint32_t> templateCount_ = 0;
};

} // namespace kivo::fx
