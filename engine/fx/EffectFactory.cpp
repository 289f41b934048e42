/*
 * Creates effects and keeps them by path and variant key, so that equal requests share one effect.
 * CreateEffect first needs the define template of the path, which turns the defines into the key.
 * It then looks in memory, in the cache files, and finally compiles the source. The lock of the
 * factory guards the map of paths, and each entry has its own lock for its template and variants.
 * The Fetch and Store functions use the same keys to exchange pipelines and shader texts with the
 * cache.
 */
#include "engine/fx/EffectFactory.h"

#include "engine/fx/DefineTemplate.h"
#include "engine/fx/Effect.h"
#include "engine/fx/EffectCacheSL.h"
#include "engine/fx/EffectCompiler.h"
#include "engine/fx/EffectLog.h"
#include "engine/fx/IApplied.h"
#include "engine/fx/IPipeline.h"
#include "engine/fx/IncludeOpener.h"

namespace kivo::fx {
namespace {

// The first line of a cached shader text is this mark, followed by the check code.
constexpr std::string_view kCheckCodeMark = "// __check_code__: ";

// Without this line, a text is valid for every check code. If the code in the line is incomplete, it is valid for none.
bool IsTextFor(const CheckCode &expected, std::string_view text) {
    if (!text.starts_with(kCheckCodeMark)) return true;
    CheckCode code;
    return ParseCheckCode(text.substr(kCheckCodeMark.size()), &code) && code == expected;
}

std::shared_ptr<DefineTemplate> LoadTemplate(const std::string &path, IncludeOpener &opener) {
    std::string text;
    // A missing template is not logged, but one that cannot be parsed is. The caller gets null in
    // both cases.
    if (!opener.Open(path, text)) return nullptr;
    std::shared_ptr<DefineTemplate> loaded = DefineTemplate::FromText(text.c_str());
    if (!loaded) LogError("Failed to parse define template file %s", path.c_str());
    return loaded;
}

} // namespace

// What the factory knows about one effect path. Loading the template holds the lock, so that other threads wait if they
// need the same path. Otherwise it is only held for short accesses to the map.
struct EffectFactory::PathEntry {
    std::mutex lock;
    // Also set if loading failed, so that a missing or invalid template is not read again until
    // Clear drops the entry.
    bool loaded = false;
    std::shared_ptr<DefineTemplate> defineTemplate;                 // null if the effect has no valid one
    std::unordered_map<uint64_t, std::shared_ptr<Effect>> variants; // by key
};

EffectFactory &EffectFactory::Instance() {
    static EffectFactory instance;
    return instance;
}

EffectFactory::EffectFactory() : cache_(DefaultEffectCacheSL::Instance()) {}
EffectFactory::~EffectFactory() = default;

std::shared_ptr<Effect> EffectFactory::CreateEffect(const std::string &path, std::shared_ptr<IncludeOpener> opener,
                                                    IApplied *device, std::shared_ptr<PipelineContext> context,
                                                    const DefineMap &defines) {
    if (!opener) opener = DefaultIncludeOpener::Instance();
    std::shared_ptr<PathEntry> entry = LoadEntry(path, *opener);
    DefineTemplate *defineTemplate = entry->defineTemplate.get();
    // Without a template there is no key, so the effect cannot be created even if its source
    // exists.
    if (!defineTemplate) return nullptr;
    uint64_t key = defineTemplate->Encode(defines);
    {
        // Held only for the lookup, so that other variants of the path can be created while this
        // one compiles. Two threads may therefore create the same variant at the same time.
        std::lock_guard guard(entry->lock);
        auto known = entry->variants.find(key);
        // A known variant is returned as it is. The device and context of this call are not
        // applied to it.
        if (known != entry->variants.end()) return known->second;
    }

    // Needed even if the cache has the effect: FromBinary receives it as the source of the defines
    // that are not in the template. It gets the full set of defines, not just those in the key.
    auto compiler = std::make_shared<EffectCompiler>(defines);
    compiler->SetPath(path);
    compiler->SetOpener(opener);
    std::string cachePath = cache_->GetEffectPath(path, key);
    std::shared_ptr<Effect> effect;
    uint32_t size = 0;
    std::shared_ptr<char> cached = IsCacheLoadEnabled() ? cache_->Load(cachePath, &size) : nullptr;
    if (cached)
        effect = Effect::FromBinary(cached.get(), size, path, opener, defineTemplate, context, device, compiler);
    // The file belongs to another state of the template. The effect is dropped, and the source is
    // compiled as if nothing had been cached.
    if (effect && effect->GetCheckCode() != defineTemplate->GetCheckCode()) effect.reset();
    if (!effect) {
        std::string text;
        // The length 0 makes Compile read up to the terminating zero. If the source cannot be
        // opened, the effect stays null.
        if (opener->Open(path, text)) effect = compiler->Compile(text.c_str(), 0, device, context);
        if (!effect) return nullptr;
        bool save = IsCacheSaveEnabled() && !effect->IsTruncated();
        std::shared_ptr<char> binary = save ? effect->ToBinary(&size, defineTemplate) : nullptr;
        // The result is ignored, because the effect is usable without its file. If saving fails, a
        // later run has to compile again.
        if (binary) cache_->Save(cachePath, binary.get(), size);
    }

    // If another thread has stored this variant first, keep that effect in the map.
    std::lock_guard guard(entry->lock);
    entry->variants.try_emplace(key, effect);
    // This is the thread's own effect, even if the map kept the one of another thread.
    return effect;
}

std::shared_ptr<EffectFactory::PathEntry> EffectFactory::LoadEntry(const std::string &path, IncludeOpener &opener) {
    std::shared_ptr<PathEntry> entry;
    {
        // Released before the template is read, so that a slow file only delays threads that need
        // the same path. The shared pointer keeps the entry alive if Clear empties the map in
        // between.
        std::lock_guard guard(lock_);
        auto &known = entries_[path];
        if (!known) known = std::make_shared<PathEntry>();
        entry = known;
    }
    std::lock_guard guard(entry->lock);
    if (!entry->loaded) {
        entry->defineTemplate = LoadTemplate(path + ".json", opener);
        entry->loaded = true;
        // Only valid templates use up an index. If three paths are loaded in turn and the second
        // has no template, the others get 0 and 1. Clear starts again at 0.
        if (entry->defineTemplate) entry->defineTemplate->SetIndex(templateCount_++);
    }
    return entry;
}

std::shared_ptr<DefineTemplate> EffectFactory::GetDefineTemplate(const std::string &path,
                                                                 std::shared_ptr<IncludeOpener> opener) {
    if (!opener) opener = DefaultIncludeOpener::Instance();
    return LoadEntry(path, *opener)->defineTemplate;
}

// Unlike GetDefineTemplate, this does not read a file. It returns null for a path that has not
// been requested yet, but waits if another thread is loading its template.
std::shared_ptr<DefineTemplate> EffectFactory::FindDefineTemplate(const std::string &path) {
    std::shared_ptr<PathEntry> entry;
    {
        std::lock_guard guard(lock_);
        auto known = entries_.find(path);
        if (known == entries_.end()) return nullptr;
        entry = known->second;
    }
    std::lock_guard guard(entry->lock);
    return entry->defineTemplate;
}

void EffectFactory::Clear() {
    // An effect that is still being created is stored in its old entry, where it is not found anymore. The old entries
    // must be destroyed after the lock is released, because effects use the device in their destructors.
    decltype(entries_) entries;
    // Must stay below the declaration of the local map. Locals are destroyed in reverse order, so
    // the lock is released first and the old entries go after it.
    std::lock_guard guard(lock_);
    entries.swap(entries_);
    templateCount_ = 0;
}

void EffectFactory::ClearAll() {
    // Clear alone would leave the files, from which CreateEffect could load the effects again.
    Clear();
    cache_->Clear();
}

void EffectFactory::SetCache(std::shared_ptr<EffectCacheSL> cache) {
    // CreateEffect and the Fetch functions use the cache without a null check, so null has to
    // select the default.
    cache_ = cache ? std::move(cache) : DefaultEffectCacheSL::Instance();
}

std::shared_ptr<IPipeline> EffectFactory::FetchPipeline(const std::string &path, const DefineTemplate &defineTemplate,
                                                        const DefineMap *defines, uint32_t technique, uint32_t pass,
                                                        IApplied *device, PipelineContext *context) {
    return FetchPipelineByKey(path, defineTemplate.KeyOf(defines), technique, pass, device, context);
}

std::shared_ptr<IPipeline> EffectFactory::FetchPipelineByKey(const std::string &path, uint64_t key, uint32_t technique,
                                                             uint32_t pass, IApplied *device,
                                                             PipelineContext *context) {
    uint32_t size = 0;
    std::shared_ptr<char> data = cache_->Load(cache_->GetPipelinePath(path, key, technique, pass), &size);
    // A missing file gives null without using the device. If there is one, `device` must not be
    // null.
    return data ? device->LoadPipeline(data.get(), size, context) : nullptr;
}

bool EffectFactory::StorePipeline(IPipeline *pipeline, const std::string &path, uint64_t key, uint32_t technique,
                                  uint32_t pass) {
    uint32_t size = 0;
    std::shared_ptr<char> binary = pipeline ? pipeline->ToBinary(&size) : nullptr;
    // Without a pipeline or its binary form, nothing is written and the result is false.
    return binary && cache_->Save(cache_->GetPipelinePath(path, key, technique, pass), binary.get(), size);
}

bool EffectFactory::FetchShaderSource(const std::string &path, const DefineTemplate &defineTemplate,
                                      const DefineMap *defines, uint32_t technique, uint32_t pass, ShaderStage stage,
                                      const CheckCode &checkCode, std::string *locatedPath, std::string *text) {
    return FetchShaderSourceByKey(path, defineTemplate.KeyOf(defines), technique, pass, stage, checkCode, locatedPath,
                                  text);
}

// Sets `locatedPath` even if it returns false, so the caller knows which file was tried. `text`
// only changes on success.
bool EffectFactory::FetchShaderSourceByKey(const std::string &path, uint64_t key, uint32_t technique, uint32_t pass,
                                           ShaderStage stage, const CheckCode &checkCode, std::string *locatedPath,
                                           std::string *text) {
    *locatedPath = cache_->GetShaderPath(path, key, technique, pass, stage == ShaderStage::Pixel);
    uint32_t size = 0;
    std::shared_ptr<char> data = cache_->Load(*locatedPath, &size);
    if (!data || !IsTextFor(checkCode, {data.get(), size})) return false;
    // The line with the check code stays in the text. It starts with "//", so it is a comment in
    // the shader.
    text->assign(data.get(), size);
    return true;
}

} // namespace kivo::fx
