// The renderer's functions for techniques, their values and the shader level.
#include "engine/render/Renderer.h"
#include "engine/render/effect/EffectMgr.h"
#include "engine/render/effect/ShaderConfig.h"
#include "engine/render/effect/ShaderMacroMgr.h"
#include "engine/render/effect/StatesCache.h"
#include "engine/render/effect/TechniqueMgr.h"
#include "engine/render/effect/XmlSerializer.h"
#include "engine/render/material/MaterialMgr.h"

namespace kivo::render {

// SetDebugMacros gets the set before the technique manager does, so the lookup works with the
// macros as that call leaves them. CreateTechniqueByFile keeps the same order.
TechniquePtr Renderer::CreateTechniqueByName(std::string_view name, IShaderMacro *macros, bool byLevel) {
    SetDebugMacros(macros);
    return TechniqueMgr::Instance().CreateTechniqueByName(name, macros, byLevel);
}

TechniquePtr Renderer::CreateTechniqueByFile(std::string_view path, std::string_view name, IShaderMacro *macros,
                                             bool byLevel) {
    SetDebugMacros(macros);
    return TechniqueMgr::Instance().CreateTechniqueByFile(path, name, macros, byLevel);
}

TechniquePtr Renderer::GetSimpleTechnique(SimplePosition position, SimpleColor color) {
    return TechniqueMgr::Instance().GetSimpleTechnique(position, color);
}

bool Renderer::PreloadTechnique(std::string_view path, const char *name) {
    return TechniqueMgr::Instance().Preload(path, name);
}

// This only passes the switch on. PurgeUnusedTechniques is the separate call that asks for a
// purge.
void Renderer::EnableTechniqueCache(bool on) { TechniqueMgr::Instance().SetKeepUnreferenced(on); }

void Renderer::PurgeUnusedTechniques() { TechniqueMgr::Instance().PurgeUnreferenced(); }
void Renderer::InvalidateEffect(std::string_view path) { TechniqueMgr::Instance().InvalidateEffect(path); }

// Without macros this is the plain variant, the same request with which CreateAllEffect starts.
EffectPtr Renderer::CreateEffect(std::string_view path) { return EffectMgr::Instance().CreateEffect(path, nullptr); }

ShaderMacroPtr Renderer::CreateShaderMacro() { return ShaderMacroMgr::CreateMacroSet(); }

RuntimeParamValuePtr Renderer::CreateRuntimeParamValue(ParamKey key, ParamValueType type, uint32_t count) {
    return std::make_shared<RuntimeParamValue>(key, type, count);
}

// The namespace in front selects the free function. The bare name would find this member first,
// and it would call itself without end.
std::unique_ptr<ISerializer> Renderer::CreateSerializer(SerializerKind kind) { return render::CreateSerializer(kind); }

IStatesCache &Renderer::GetStatesCache() { return StatesCache::Instance(); }

// --- The shader level

void Renderer::SetShaderLevel(int32_t level, bool keepFileTechniques) {
    // The level is stored before the material manager is called, so GetShaderLevel already returns
    // the new value during the second call.
    ShaderConfig::Instance().SetLevel(level);
    MaterialMgr::Instance().SetKeepFileTechniques(keepFileTechniques);
}

int32_t Renderer::GetShaderLevel() const { return ShaderConfig::Instance().GetLevel(); }

void Renderer::InitShaderConfig(const char *path) {
    // A null or empty path opens nothing and leaves the configuration as it is.
    if (path && *path) ShaderConfig::Instance().Open(path);
}

// `out` is written only when the technique has a name for that level. On false it keeps its former
// content, so a caller can put a default there beforehand.
bool Renderer::GetShaderConfigValue(std::string_view technique, int32_t level, std::string &out) const {
    std::optional<std::string> name = ShaderConfig::Instance().GetLevelName(technique, level);
    if (name) out = std::move(*name);
    return name.has_value();
}

} // namespace kivo::render
