#pragma once

#include "engine/render/effect/ITechnique.h"

#include <array>
#include <map>

namespace kivo::render {
class IMaterial;
class IRenderContext;
} // namespace kivo::render

namespace kivo::world {

// What drawn effects show, by SfxFactory::passKind. Any other number is Normal.
enum class SfxPassKind : int { Normal = 0, Wireframe = 1, Overdraw = 2 };

// The techniques that all effects draw with. Each is loaded when it is first asked for, so that a game without effects
// compiles none, and is borrowed until the next Release. Main thread only.
class SfxSharedRes {
public:
    static SfxSharedRes &Instance();

    void Init();
    void Release();
    // And has the files read again.
    void Forget();

    // With `wantsHsv`, the vertex colour shifts the texture's hue, saturation and value.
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
    std::map<std::array<uint32_t, 3>, render::TechniquePtr> gpuTechniques_; // by what they were asked for with
};

constexpr bool IsHsvBlendMode(uint32_t mode) { return mode >= 100; }
// The item's blend state, and the material's "blend_mode" and "color_mul".
void ApplySfxBlendMode(uint32_t mode, render::IRenderContext &item, render::IMaterial &material);

} // namespace kivo::world
