/*
 * Turns lists of variant keys into pieces of work that create the effects through the effect
 * factory. Init makes one piece for each key, and StartLoad must follow to run them.
 */
#include "engine/render/cache/PreloadEffectCacheData.h"

#include "engine/common/ByteText.h"
#include "engine/device/KivoDevice.h"
#include "engine/fx/DefineMap.h"
#include "engine/fx/DefineTemplate.h"
#include "engine/fx/EffectFactory.h"
#include "engine/render/effect/IncludeReader.h"
#include "engine/render/resource/TextureMgr.h"

#include <algorithm>

namespace kivo::render {
namespace {

void BuildVariant(const std::string &effect, uint64_t key) {
    fx::EffectFactory &factory = fx::EffectFactory::Instance();
    const auto defineTemplate = factory.GetDefineTemplate(effect, GetIncludeReader());
    device::KivoDevice *device = device::KivoDevice::Current();
    if (!defineTemplate || !device) return;
    // A key has a meaning only together with the define template of its effect, which turns it
    // back into defines. The device's defines are merged in before the effect is created.
    const auto defines = defineTemplate->Decode(key);
    defines->Merge(*device->GetDefineMap(), true);
    factory.CreateEffect(effect, GetIncludeReader(), TextureMgr::CanUseDevice() ? device : nullptr,
                         GetVertexSemanticNames(), *defines);
}

} // namespace

uint64_t ParseHexKey(std::string_view text) {
    uint64_t key = 0;
    // Each digit shifts the earlier ones up by four bits: "1f" gives 1, then 1 * 16 + 15 = 31.
    // Empty text gives 0, and of more than 16 digits only the last 16 count.
    for (const char digit : text) key = key << 4 | uint64_t(std::max(common::HexDigitValue(digit), 0));
    return key;
}

PreloadEffectCacheData &PreloadEffectCacheData::GetPreloadData() {
    static PreloadEffectCacheData &task = *new PreloadEffectCacheData;
    return task;
}

bool PreloadEffectCacheData::Init(std::span<const EffectPreloadEntry> entries) {
    std::vector<Piece> variants;
    // Each piece copies the name and the parsed key, so `entries` need not outlive this call.
    for (const auto &[effect, keys] : entries)
        for (const std::string &key : keys)
            variants.push_back([effect, key = ParseHexKey(key)] { BuildVariant(effect, key); });
    return SetPieces(std::move(variants));
}

EffectPreloadProgress PreloadEffectCacheData::GetPreloadProgress() const {
    const auto [done, total] = CountPieces();
    return {int32_t(done), int32_t(total)};
}

} // namespace kivo::render
