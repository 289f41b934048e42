#pragma once

#include "engine/render/cache/EffectPreload.h"
#include "engine/render/effect/ITechnique.h"

#include <span>

namespace kivo::utils {
class XmlDoc;
}

namespace kivo::render {

class EffectTechnique;
class ITexture;
class Technique;

// Finds techniques by "file::technique", macro set, and shader level, and loads them on first use. If a technique
// cannot be loaded, the error is logged once, and a null technique, which draws nothing, is returned from then on. Any
// thread may request techniques, and no lock is held while one is loading. Everything else is for the main thread.
class TechniqueMgr {
public:
    static TechniqueMgr &Instance();

    // Reads render/EffectCacheBehavior.
    void Init();
    // Call before EffectMgr::ReleaseAll. Techniques that are still in use are logged, and draw nothing from now on.
    // They are deleted with their last reference.
    void ReleaseAll();

    // `macros` may be null. If `redirect`, the shader configuration selects the technique for the current level.
    // Returns null only if the requested name, or the configured one, has no "::".
    TechniquePtr CreateTechniqueByName(std::string_view fullName, const IShaderMacro *macros, bool redirect);
    TechniquePtr CreateTechniqueByFile(std::string_view path, std::string_view name, const IShaderMacro *macros,
                                       bool redirect);
    // An unlit technique for shapes, images, and texts. It uses the textures of the draw's stages.
    TechniquePtr GetSimpleTechnique(SimplePosition position, SimpleColor color);

    // Loads a technique, or all techniques of the effect if `name` is null, and keeps them until ReleaseAll. Returns
    // false if there is none.
    bool Preload(std::string_view path, const char *name);

    // Compiles effect variants on the loader thread. Returns false without render/EffectCacheBehavior, and if another
    // preload is running.
    bool PreloadEffectCache(std::span<const EffectPreloadEntry> entries);
    EffectPreloadProgress GetPreloadProgress() const;

    // Techniques that are not in use are kept for later requests, unless this is switched off.
    void SetKeepUnreferenced(bool keep);
    void PurgeUnreferenced();
    // See IRenderer::InvalidateEffect.
    void InvalidateEffect(std::string_view path);

    // A texture with a different color in each mipmap level. Owned by the manager.
    ITexture *GetMipmapDebugTexture();
    void AddDebugInfo(const utils::XmlDoc &parent);

    // Called by Technique. Releases a reference, which may be the last one.
    void ReleaseTechnique(Technique &technique);

private:
    struct Family;
    struct State;

    TechniqueMgr();
    ~TechniqueMgr() = delete; // lives as long as the process

    Family *FindFamily(std::string_view fullName);
    Family *Redirect(Family &family);
    EffectTechnique *LoadTechnique(const std::string &keyText, const std::string &requestedName,
                                   const IShaderMacro *macros);
    TechniquePtr AddTechnique(EffectTechnique *technique);

    State &state_;
};

} // namespace kivo::render
