#pragma once

#include "engine/render/effect/ITechnique.h"

#include <array>
#include <map>

namespace kivo::render {
class IMaterial;
class IRenderContext;
} // namespace kivo::render

namespace kivo::world {

// Debug view of drawn effects, as in SfxFactory::passKind. Any other value means Normal.
enum class SfxPassKind : int { Normal = 0, Wireframe = 1, Overdraw = 2 };

// The shader techniques that all effects share. Each is loaded on first use, so that a game without effects compiles
// none. The pointers are valid until the next Release. Main thread only.
class SfxSharedRes {
public:
    static SfxSharedRes &Instance();

    void Init();
    void Release();
    // Like Release, but the shader files are read again.
    void ReleaseShaders();

    // With `wantsHsv`, the vertex color shifts the texture's hue, saturation and value.
    render::ITechnique *GetOneTexTechnique(bool wantsHsv) { return Get(wantsHsv && hasHsv ? kOneTexHsv : kOneTex); }
    render::ITechnique *GetTwoTexTechnique(bool wantsHsv) { return Get(wantsHsv && hasHsv ? kTwoTexHsv : kTwoTex); }
    // For a GpuParticlePoly, by its record's "ColorType" and "SprWorkMode".
    render::ITechnique *GetGpuTechnique(uint32_t colorType, uint32_t sheetMode, bool wantsHsv);
    // Null for SfxPassKind::Normal.
    render::ITechnique *GetDebugTechnique(SfxPassKind kind, bool isForGpuParticles);

    bool hasHsv = true;

private:
    enum Entry { kOneTex, kTwoTex, kOneTexHsv, kTwoTexHsv, kWireframe, kOverdraw, kGpuWireframe, kGpuOverdraw, kCount };

    render::ITechnique *Get(Entry entry);

    std::array<render::TechniquePtr, kCount> techniques_;
    std::map<std::array<uint32_t, 3>, render::TechniquePtr> gpuTechniques_; // by the arguments of GetGpuTechnique
};

constexpr bool IsHsvBlendMode(uint32_t mode) { return mode >= 100; }
// Sets the blend state of the item, and "blend_mode" and "color_mul" of the material.
void ApplySfxBlendMode(uint32_t mode, render::IRenderContext &item, render::IMaterial &material);

} // namespace kivo::world
