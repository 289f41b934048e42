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

// What may be read from and written to the cache.
enum EffectCacheBehavior : uint32_t {
    CacheReadEffect = 0x01,
    CacheWriteEffect = 0x02,
    CacheReadPipeline = 0x04,
    CacheWritePipeline = 0x08,
    CacheReadShader = 0x10
};

// The process-wide source of compiled effect variants: from memory, from the cache on disk or from the compiler. Only
// effects with a define template (<effect path>.json) go through it. Any thread may create effects; no lock is held
// while one is read or compiled. Technique and pass numbers count from 1.
class EffectFactory {
public:
    static EffectFactory &Instance();

    // The variant that the defines select. Null when the effect has no define template, or can't be read or compiled.
    // The opener and the context may be null; without a device the passes make their pipelines later.
    std::shared_ptr<Effect> CreateEffect(const std::string &path, std::shared_ptr<IncludeOpener> opener,
                                         IApplied *device, std::shared_ptr<PipelineContext> context,
                                         const DefineMap &defines);

    // Loads the template on first use; that there is none is remembered until Clear.
    std::shared_ptr<DefineTemplate> GetDefineTemplate(const std::string &path, std::shared_ptr<IncludeOpener> opener);
    // Only what is loaded.
    std::shared_ptr<DefineTemplate> FindDefineTemplate(const std::string &path);

    // Forgets templates and variants; what others hold stays valid.
    void Clear();
    // And empties the cache.
    void ClearAll();

    // At start-up, before effects are created. Null installs the default cache.
    void SetCache(std::shared_ptr<EffectCacheSL> cache);

    // Pieces of effects that the cache keeps. Null defines stand for the template's defaults. The caller compares the
    // pipeline's check code with its effect's.
    std::shared_ptr<IPipeline> FetchPipeline(const std::string &path, const DefineTemplate &defineTemplate,
                                             const DefineMap *defines, uint32_t technique, uint32_t pass,
                                             IApplied *device, PipelineContext *context);
    std::shared_ptr<IPipeline> FetchPipelineByKey(const std::string &path, uint64_t key, uint32_t technique,
                                                  uint32_t pass, IApplied *device, PipelineContext *context);
    bool StorePipeline(IPipeline *pipeline, const std::string &path, uint64_t key, uint32_t technique, uint32_t pass);
    // False when there is no text, or one that names another check code. `locatedPath` is written in every case.
    bool FetchShaderSource(const std::string &path, const DefineTemplate &defineTemplate, const DefineMap *defines,
                           uint32_t technique, uint32_t pass, ShaderStage stage, const CheckCode &checkCode,
                           std::string *locatedPath, std::string *text);
    bool FetchShaderSourceByKey(const std::string &path, uint64_t key, uint32_t technique, uint32_t pass,
                                ShaderStage stage, const CheckCode &checkCode, std::string *locatedPath,
                                std::string *text);

    bool IsCacheLoadEnabled() const { return behavior & CacheReadEffect; }
    bool IsCacheSaveEnabled() const { return behavior & CacheWriteEffect; }

    // EffectCacheBehavior bits; set at start-up.
    uint32_t behavior = 0;

private:
    struct PathEntry;

    EffectFactory();
    ~EffectFactory();

    std::shared_ptr<PathEntry> LoadEntry(const std::string &path, IncludeOpener &opener);

    std::shared_ptr<EffectCacheSL> cache_;
    std::mutex lock_;                                                     // for entries_
    std::unordered_map<std::string, std::shared_ptr<PathEntry>> entries_; // by effect path
    std::atomic<uint32_t> templateCount_ = 0;
};

} // namespace kivo::fx
