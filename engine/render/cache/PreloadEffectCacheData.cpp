#include "engine/render/cache/PreloadEffectCacheData.h"

#include "engine/common/module/GlobalInterfaces.h"
#include "engine/device/KivoDevice.h"
#include "engine/fx/DefineMap.h"
#include "engine/fx/DefineTemplate.h"
#include "engine/fx/EffectFactory.h"
#include "engine/loading/IAsyncLoader.h"
#include "engine/render/material/IncludeReader.h"
#include "engine/render/resource/TextureMgr.h"

#include <charconv>

namespace kivo::render {
namespace {

void BuildVariant(const std::string &effect, uint64_t key) {
    fx::EffectFactory &factory = fx::EffectFactory::Instance();
    const auto defineTemplate = factory.GetDefineTemplate(effect, GetIncludeReader());
    device::KivoDevice *device = device::KivoDevice::Current();
    if (!defineTemplate || !device) return;
    const auto defines = defineTemplate->Decode(key);
    defines->Merge(*device->GetDefineMap(), true);
    factory.CreateEffect(effect, GetIncludeReader(), TextureMgr::IsDeviceHere() ? device : nullptr,
                         GetVertexSemanticNames(), *defines);
}

} // namespace

uint64_t ParseHexKey(std::string_view text) {
    uint64_t key = 0;
    for (const char &character : text) {
        uint8_t digit = 0;
        std::from_chars(&character, &character + 1, digit, 16);
        key = key << 4 | digit;
    }
    return key;
}

PreloadEffectCacheData &PreloadEffectCacheData::GetPreloadData() {
    static PreloadEffectCacheData &task = *new PreloadEffectCacheData;
    return task;
}

PreloadEffectCacheData::PreloadEffectCacheData() { priority = common::AsyncPriority::Low; }

bool PreloadEffectCacheData::Init(std::span<const EffectPreloadEntry> entries) {
    std::lock_guard lock(lock_);
    if (isRunning_) return false;
    for (const EffectPreloadEntry &entry : entries)
        for (const std::string &key : entry.keys) variants_.push_back({entry.effect, ParseHexKey(key)});
    cancelled = false;
    return isRunning_ = true;
}

EffectPreloadProgress PreloadEffectCacheData::GetPreloadProgress() const {
    std::lock_guard lock(lock_);
    return {int32_t(done_), int32_t(variants_.size())};
}

int32_t PreloadEffectCacheData::GetProgress() {
    std::lock_guard lock(lock_);
    return isRunning_;
}

void PreloadEffectCacheData::StartLoad() { common::g_interfaces.asyncLoader->Submit(this); }

void PreloadEffectCacheData::Execute() {
    std::unique_lock lock(lock_);
    if (done_ < variants_.size()) {
        const Variant variant = variants_[done_];
        lock.unlock();
        BuildVariant(variant.effect, variant.key);
        lock.lock();
        ++done_;
    }
    const bool goesOn = done_ < variants_.size() && !cancelled;
    lock.unlock();
    goesOn ? StartLoad() : Destroy();
}

void PreloadEffectCacheData::Stop() {
    cancelled = true;
    // A run that did not see the flag yet has submitted the task once more.
    game::IAsyncLoader *loader = common::g_interfaces.asyncLoader;
    while (loader && loader->RemoveTask(this)) continue;
    Destroy();
}

void PreloadEffectCacheData::Destroy() {
    std::lock_guard lock(lock_);
    variants_.clear();
    done_ = 0;
    isRunning_ = false;
}

} // namespace kivo::render
