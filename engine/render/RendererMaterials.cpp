// The renderer's functions for materials, for resources from the loader, and for the effect cache.
#include "engine/common/log/LogPrint.h"
#include "engine/fx/EffectFactory.h"
#include "engine/kvimage/PixelFormats.h"
#include "engine/render/Renderer.h"
#include "engine/render/cache/EffectCacheSL.h"
#include "engine/render/effect/EffectMgr.h"
#include "engine/render/effect/ShaderMacroMgr.h"
#include "engine/render/effect/TechniqueMgr.h"
#include "engine/render/material/MaterialGroup.h"
#include "engine/render/material/MaterialGroupDataMgr.h"
#include "engine/render/material/MaterialMgr.h"
#include "engine/render/resource/PixelRows.h"
#include "engine/render/resource/TextureGroup.h"
#include "engine/render/resource/TextureMgr.h"
#include "engine/utils/NoiseTexture.h"

namespace kivo::render {
namespace {

// Much of this code passes calls on to the managers of materials, effects and textures. The AddRef
// functions share this template, which turns an untyped resource from the loader into a held
// pointer of the right class. The effect cache is refreshed after its macros are in place, and the
// random texture is computed in memory before a texture is created for it.
template <class Resource>
common::Held<Resource> HoldIfLoaded(SharedObject *resource, ResType type, const char *kind) {
    // Null and a resource of another type give null without a message, while the right type in the
    // wrong load state is logged. The type test must stay before the cast below, which checks
    // nothing itself.
    if (!resource || resource->GetResType() != type) return nullptr;
    if (resource->GetLoadState() == LoadState::Loaded) return common::Hold(static_cast<Resource *>(resource));
    common::LogError("%s [%s] is not loaded(%d, %d).", kind, resource->GetName().c_str(), int(resource->GetLoadState()),
                     resource->GetLoadCode());
    return nullptr;
}

} // namespace

// Materials.

MaterialPtr Renderer::LoadMaterial(const char *path) { return MaterialMgr::Instance().CreateMaterial(path); }

MaterialPtr Renderer::CreateMaterialFromTechnique(ITechnique &technique) {
    return MaterialMgr::Instance().CreateMaterialFromTechnique(technique);
}

MaterialPtr Renderer::CloneMaterial(const IMaterial &material) {
    return MaterialMgr::Instance().CloneMaterial(material);
}

MaterialGroupPtr Renderer::CreateMaterialGroup() { return MaterialGroup::Create(); }

MaterialGroupDataPtr Renderer::LoadMaterialGroupData(const char *path) {
    return MaterialGroupDataMgr::Instance().LoadMaterialGroupData(path);
}

MaterialGroupDataPtr Renderer::CreateMaterialGroupData(std::string_view bytes, const char *path) {
    return MaterialGroupDataMgr::Instance().LoadFromMemory(bytes, path);
}

MaterialGroupDataPtr Renderer::CloneMaterialGroupData(const IMaterialGroupData &data) {
    return MaterialGroupDataMgr::Instance().CloneMaterialGroupData(data);
}

MaterialGroupDataPtr Renderer::CreateEmptyMaterialGroupData() { return MaterialGroupDataMgr::Instance().CreateEmpty(); }

MaterialPtr Renderer::AddRefMaterial(SharedObject *resource) {
    // The ResType must belong to the class in the template argument, because it is the sole proof
    // that the cast is valid.
    return HoldIfLoaded<Material>(resource, ResType::Material, "Material");
}

MaterialGroupDataPtr Renderer::AddRefMaterialGroupData(SharedObject *resource) {
    return HoldIfLoaded<MaterialGroupData>(resource, ResType::MaterialGroup, "MaterialGroup");
}

common::Held<ITextureGroup> Renderer::AddRefTextureGroup(SharedObject *resource) {
    return HoldIfLoaded<TextureGroup>(resource, ResType::TextureGroup, "TextureGroup");
}

void Renderer::SetEffectParser(const std::string &key, const std::string &value) {
    MaterialMgr::Instance().SetEffectParser(key, value);
}

// The effect cache.

bool Renderer::CreateEffectCache(const char *macroFile, const char *folder, const char *list, int32_t number) {
    // The macros must be loaded first. If that fails, the refresh does not start and the cache is
    // left alone.
    return ShaderMacroMgr::Instance().LoadMacros(macroFile) &&
           EffectMgr::Instance().RefreshEffectCache(folder, list, number);
}

bool Renderer::CreateEffectCacheWithMacros(const MacroDefinitions &macros, const char *folder, const char *list,
                                           int32_t number) {
    // This works like CreateEffectCache, but the definitions come from the caller instead of a
    // file.
    return ShaderMacroMgr::Instance().SetDefinitions(macros) &&
           EffectMgr::Instance().RefreshEffectCache(folder, list, number);
}

bool Renderer::PreloadEffectCache(std::span<const EffectPreloadEntry> entries) {
    return TechniqueMgr::Instance().PreloadEffectCache(entries);
}

EffectPreloadProgress Renderer::GetPreloadEffectCacheProgress() const {
    return TechniqueMgr::Instance().GetPreloadProgress();
}

void Renderer::DeleteEffectCacheFiles() {
    // Without a behavior set in the effect factory, the cache is not asked for and nothing is
    // deleted.
    if (fx::EffectFactory::Instance().behavior) GetEffectCacheSL()->Clear();
}

// Textures.

void Renderer::SetTextureSkipLevel(uint32_t level) {
    // While the lock is set the level stays as it is, and the caller learns of it just through the
    // log.
    if (textureSkipLock_) return common::LogWarning("mipmap texture not support texture skip level.");
    TextureMgr::Instance().SetSkipLevel(level);
}

TexturePtr Renderer::CreateRandomTexture(const RandomTextureDesc &desc) {
    // The noise is produced as one uint32_t per pixel, which fits this four-byte format.
    if (desc.format != image::PF_A8R8G8B8) {
        common::LogError("random texture only support A8R8G8B8!");
        return nullptr;
    }
    constexpr int64_t maxPixels = 1 << 20; // limit for noise textures
    // The product is computed in 64 bits, because 65536 x 65536 would wrap to 0 in 32 bits and
    // pass the limit. 1024 x 1024 is exactly 1048576 and is allowed, 1024 x 1025 is not. Zero and
    // negative sizes are refused before the casts to unsigned.
    if (desc.width <= 0 || desc.height <= 0 || int64_t(desc.width) * desc.height > maxPixels) return nullptr;
    const auto width = uint32_t(desc.width), height = uint32_t(desc.height);
    utils::NoiseTexture &noise = utils::NoiseTexture::Instance();
    // The generator is shared, so seed and detail are set before each use. Otherwise the settings
    // of an earlier texture would shape this one.
    noise.SetSeed(desc.seed);
    noise.SetDetail(desc.detail);
    // The limit above keeps this unsigned product from wrapping and the buffer at no more than 4
    // MB.
    std::vector<uint32_t> pixels(width * height);
    // A failure here returns before any texture exists.
    if (!noise.GenerateColor(utils::NoiseMode::Blob, pixels, width, height, 1, 0, 0)) return nullptr;

    TexturePtr texture = CreateEmptyTexture("random", {desc.format, desc.width, desc.height, TextureUsage::Plain, 1});
    // If the pixels cannot be written, the new texture is dropped and the caller gets null instead
    // of a blank one. The move is explicit because a conditional expression does not move a local
    // variable by itself.
    return texture && WritePixels(*texture, pixels) ? std::move(texture) : nullptr;
}

} // namespace kivo::render
