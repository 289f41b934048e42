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

// Finds a technique by "file::technique", macro set and shader level, and loads it for the first who asks. One that
// can't be loaded costs its error lines once; a null technique, which draws nothing, answers for it from then on.
// Techniques may be asked for on any thread, and nothing is loaded under the lock; the rest belongs to the main thread.
class TechniqueMgr {
public:
    static TechniqueMgr &Instance();

    // Reads render/EffectCacheBehavior.
    void Init();
    // Before EffectMgr::ReleaseAll. What is still held is reported, draws nothing from now on, and goes with its last
    // holder.
    void ReleaseAll();

    // The macros may be null. With `redirect` the shader configuration chooses the technique for the current level.
    // Null only for a full name, asked for or configured, that has no "::".
    TechniquePtr CreateTechniqueByName(std::string_view fullName, const IShaderMacro *macros, bool redirect);
    TechniquePtr CreateTechniqueByFile(std::string_view path, std::string_view name, const IShaderMacro *macros,
                                       bool redirect);
    // Unlit, for shapes, pictures and texts. Its textures are the draw's own stages.
    TechniquePtr GetSimpleTechnique(SimplePosition position, SimpleColor color);

    // Loads a technique, or with a null name all of the effect, and holds it until ReleaseAll. False when it is
    // missing.
    bool Preload(std::string_view path, const char *name);

    // Builds the variants on the loader thread. False without render/EffectCacheBehavior, and while a preload runs.
    bool PreloadEffectCache(std::span<const EffectPreloadEntry> entries);
    EffectPreloadProgress GetPreloadProgress() const;

    // Techniques that nobody holds are kept for the next who asks, unless this is switched off.
    void SetKeepUnreferenced(bool keep);
    void PurgeUnreferenced();
    // As IRenderer::ForgetEffect.
    void ForgetEffect(std::string_view path);

    // Each of its levels has another colour. The manager's.
    ITexture *GetMipmapDebugTexture();
    void AddDebugInfo(const utils::XmlDoc &parent);

    // For Technique: drops what may be the last reference.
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
