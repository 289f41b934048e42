/*
 * Maps a file and the text of a macro set to one shared effect, and compiles it on the first
 * request. The tables change under one lock, while compiling and destroying effects happen outside
 * it. If a file is invalidated, its effects leave `effects_`; those still in use wait in
 * `invalidated_` for their last reference. With the cache on, `effects_` also keeps effects that
 * nobody references, so being in the table does not mean being in use. ReleaseAll empties the
 * tables first and then each effect.
 */
#include "engine/render/effect/EffectMgr.h"

#include "engine/common/log/LogPrint.h"
#include "engine/device/KivoDevice.h"
#include "engine/fx/DefineMap.h"
#include "engine/fx/Effect.h"
#include "engine/fx/EffectFactory.h"
#include "engine/game/IResFileSystem.h"
#include "engine/render/cache/EffectCacheIndex.h"
#include "engine/render/effect/EffectDiagnostics.h"
#include "engine/render/effect/ShaderMacro.h"

namespace kivo::render {
namespace {

// The effect for models whose material names no effect file: textured and unlit.
constexpr std::string_view kBuiltInEffect = R"(
#ifndef ALPHA_TEST_ENABLE
#define ALPHA_TEST_ENABLE FALSE
#endif
#ifndef SEPARATE_ALPHA_TEX
#define SEPARATE_ALPHA_TEX FALSE
#endif

int GlobalParameter : SasGlobal
<
    string SasSuportedMacros = "UnSupported ALPHA_TEST_ENABLE UnSupported FALSE;UnSupported SEPARATE_ALPHA_TEX UnSupported FALSE;";
>;

float AlphaMtl : AlphaMtl = 1.0;
float alphaRef = 0.0;
#if SEPARATE_ALPHA_TEX
float4 sepAlphaChannel = (1, 0, 0, 0);
#endif
texture Tex0 : DiffuseMap < string SasUiLabel = "Color Texture"; string SasUiControl = "FilePicker"; string TextureFile = ""; >;
matrix4 world : World;
matrix4 view : View;
matrix4 wvp : WorldViewProjection;
float3 viewOrigin : ViewOrigin;
matrix4 originViewProjection : OriginViewProjection;
int fogMode : FogMode;
float4 fogColor : FogColor;
float4 fogInfo : FogInfo;
float isAdded = 0.0;
float isSolid = 0.0;
matrix4 texTrans0 : TexTransform0 = ((1, 0, 0, 0), (0, 1, 0, 0), (0, 0, 1, 0), (0, 0, 0, 1));

#if SEPARATE_ALPHA_TEX
texture sepAlphaTex;
SamplerTexture[7] = sepAlphaTex;
#endif

technique TNoShader < bool IsTransparent = true; >
{
    pass P0
    {
        SamplerTexture[0] = Tex0;
        VertexShader = "common\\shader\\common.vs" vs_2_0 main;
        PixelShader = "common\\shader\\common.ps" ps_2_0 main;
    }
}
)";

bool IsBuiltIn(std::string_view path) { return path.starts_with('<'); }

} // namespace

std::string NormalizeEffectPath(std::string_view path) {
    std::string normalized(path);
    // Without a file system the path is returned as it was given.
    if (!IsBuiltIn(path) && common::g_interfaces.resFileSystem)
        common::g_interfaces.resFileSystem->NormalizePath(normalized, path);
    return normalized;
}

std::string ToEffectFile(std::string path) {
    if (IsBuiltIn(path)) return path;
    // Turns "a.fx" into "a.kfx", at each place where ".fx" occurs. Since ".kfx" does not contain
    // ".fx", a converted path passes through unchanged, and the search cannot find the same place
    // twice.
    for (size_t found = path.find(".fx"); found != path.npos; found = path.find(".fx", found + 1))
        path.insert(found + 1, "k");
    return path;
}

static std::string FindEffectFile(std::string_view path) { return ToEffectFile(NormalizeEffectPath(path)); }

EffectMgr &EffectMgr::Instance() {
    static EffectMgr &manager = *new EffectMgr;
    return manager;
}

common::Held<Effect> EffectMgr::CreateEffect(std::string_view path, const IShaderMacro *macros) {
    // The key uses the converted path, so spellings that normalize to the same file share one
    // effect.
    const Name name{FindEffectFile(path), macros ? macros->GetText() : std::string()};
    std::unique_lock lock(lock_);
    // After a failed compilation the name is in neither table. One waiting thread then enters it
    // again and tries for itself, while the others go on waiting.
    compiled_.wait(lock, [&] { return !compiling_.contains(name); });
    if (const auto found = effects_.find(name); found != effects_.end()) return common::Hold(found->second);

    // Must happen under the same lock as the two checks above. Otherwise two threads could both
    // start to compile this effect.
    compiling_.insert(name);
    lock.unlock();
    Effect *effect = LoadEffect(path, name, macros);
    lock.lock();
    compiling_.erase(name);
    // Threads that wait for different names share this condition, so all must wake up and check
    // their own name.
    compiled_.notify_all();
    if (effect) effects_[name] = effect;
    // The reference is taken while the lock is still held, so no other thread can release and
    // destroy the effect in between.
    return common::Hold(effect);
}

bool EffectMgr::HasWord(std::string_view path, std::string_view word) {
    const std::string file = FindEffectFile(path);
    std::unique_lock lock(lock_);
    auto found = words_.find(file);
    if (found == words_.end()) {
        lock.unlock();
        EffectWords words(file, IsBuiltIn(file) ? kBuiltInEffect : std::string_view());
        lock.lock();
        // Another thread may have added the file while the lock was open. Then emplace keeps that
        // entry, and the words read here are dropped.
        found = words_.emplace(file, std::move(words)).first;
    }
    return found->second.Has(word);
}

Effect *EffectMgr::LoadEffect(std::string_view givenPath, const Name &name, const IShaderMacro *macros) {
    const std::string &path = name.first;
    std::string_view source = kBuiltInEffect;
    // The source text points into the data of this file, so it must stay open until Compile
    // returns.
    game::FilePtr file;
    if (!IsBuiltIn(path)) {
        if (common::g_interfaces.resFileSystem) file = common::g_interfaces.resFileSystem->Open(path);
        if (!file) {
            common::LogError("super shader file %s is not found!", std::string(givenPath).c_str());
            return nullptr;
        }
        source = {file->GetData(), file->GetSize()};
    }

    device::KivoDevice *device = device::KivoDevice::Current();
    // A copy, so that the macros of one effect do not get into the device's own map. They are
    // applied after the device's definitions.
    fx::DefineMap defines = device ? *device->GetDefineMap() : fx::DefineMap();
    if (macros) static_cast<const ShaderMacro *>(macros)->ApplyToDefines(defines);

    auto *effect = new Effect(path, macros);
    if (effect->Compile(source, defines)) return effect;
    effect->Destroy();
    return nullptr;
}

// The last reference is released under the lock, so that no thread can find the effect before it is destroyed.
void EffectMgr::ReleaseEffect(Effect &effect) {
    {
        std::lock_guard lock(lock_);
        if (effect.DecRef() > 0) return;
        const auto found = effects_.find({effect.GetName().c_str(), effect.macroText_});
        // After InvalidateFile, a newer effect can have the same name. Comparing the pointers
        // keeps the end of the old effect from removing the new one and its cache record.
        if (found != effects_.end() && found->second == &effect) {
            // The effect stays in the table with a count of 0, and CreateEffect can hand it out
            // again.
            if (cacheEnabled_) return;
            effects_.erase(found);
            EffectCacheIndex::Instance().RemoveCacheRecord(effect.GetKey());
        }
        std::erase(invalidated_, &effect);
    }
    effect.Destroy();
}

std::map<EffectKey, std::string> EffectMgr::ListEffects() {
    std::map<EffectKey, std::string> files;
    std::lock_guard lock(lock_);
    // If two variants have the same key, the later one overwrites the entry.
    for (const auto &[name, effect] : effects_) files[effect->GetKey()] = name.first;
    return files;
}

std::vector<common::Held<Effect>> EffectMgr::HoldAll() {
    std::vector<common::Held<Effect>> effects;
    {
        std::lock_guard lock(lock_);
        for (const auto &[name, effect] : effects_) effects.push_back(common::Hold(effect));
    }
    // The table is sorted by file and macro text, so the order of creation has to be restored by
    // number.
    std::ranges::sort(effects, {}, [](const auto &effect) { return effect->GetNumber(); });
    return effects;
}

void EffectMgr::InvalidateFile(std::string_view file) {
    std::vector<Effect *> unused;
    {
        std::lock_guard lock(lock_);
        // The names are compared as they are, so `file` must have the form that ToEffectFile
        // returns.
        std::erase_if(words_, [&](const auto &entry) { return entry.first == file; });
        std::erase_if(effects_, [&](const auto &entry) {
            const auto &[name, effect] = entry;
            if (name.first != file) return false;
            EffectCacheIndex::Instance().RemoveCacheRecord(effect->GetKey());
            (effect->GetRefCount() ? invalidated_ : unused).push_back(effect);
            return true;
        });
    }
    // These had no references and left the table under the lock, so no request can find them
    // anymore.
    for (Effect *effect : unused) effect->Destroy();
}

void EffectMgr::ResetTextureParams() {
    std::lock_guard lock(lock_);
    for (const auto &[name, effect] : effects_) effect->GetFxEffect()->ResetTextureParams();
    // Invalidated effects are still in use, so they must let go of the lost textures too.
    for (const Effect *effect : invalidated_) effect->GetFxEffect()->ResetTextureParams();
}

void EffectMgr::ReleaseAll() {
    // Declared outside the locked block, because dropping these references at the end leads to
    // ReleaseEffect, which takes the same lock. By then the tables are empty, so even with the
    // cache on each effect is destroyed with its last reference.
    std::vector<common::Held<Effect>> effects;
    {
        std::lock_guard lock(lock_);
        for (const auto &[name, effect] : effects_) effects.push_back(common::Hold(effect));
        for (Effect *effect : std::exchange(invalidated_, {})) effects.push_back(common::Hold(effect));
        effects_.clear();
        words_.clear();
    }
    for (const common::Held<Effect> &effect : effects) {
        // Subtracts the reference held by the list above: a count of 3 is logged as 2.
        if (const int32_t holders = effect->GetRefCount() - 1)
            common::LogWarning("Effect %s ref count is %d!", effect->GetName().c_str(), holders);
        effect->Unload();
    }
    EffectDiagnostics::Instance().Clear();
    EffectCacheIndex::Instance().Clear();
    identityWritten_ = false;
    fx::EffectFactory::Instance().Clear(); // its effects hold shaders and textures of this device
}

} // namespace kivo::render
