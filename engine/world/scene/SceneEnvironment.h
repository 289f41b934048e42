#pragma once

#include "engine/math3d/Matrix.h"
#include "engine/render/resource/ITexture.h"
#include "engine/world/objects/Transitions.h"

#include <array>
#include <optional>
#include <string>

namespace kivo::render {
struct SceneEnvironment;
}

namespace kivo::world {

// A reference to a texture that can be copied. It may be null.
class TextureRef {
public:
    TextureRef(render::TexturePtr texture = {}) : texture_(std::move(texture)) {}
    TextureRef(const TextureRef &other) : texture_(render::Hold(other.Get())) {}
    TextureRef &operator=(TextureRef other) {
        texture_ = std::move(other.texture_);
        return *this;
    }
    render::ITexture *Get() const { return texture_.get(); }

private:
    render::TexturePtr texture_;
};

struct FogDesc {
    // Scripts and files use these values.
    enum Mode : int32_t { kNone = 1, kExponential = 2, kExponentialSquared = 3, kLinear = 4, kHeight = 5 };
    static constexpr int32_t kNoType = 1;

    int32_t mode = kNone;
    int32_t type = kNoType;
    ColorTransition color;
    math3d::Color32 distantColor = 0xFFFFFFFF;
    float density = 1;
    float shaderDensity = 1;
    FloatTransition start;
    float end = 1;
    float distant = 0;
    FloatTransition custom0; // lower end of height fog
    float custom1 = 0;       // upper end of height fog
    float power = 0;
    float custom2 = 1;
    TextureRef texture;
    std::array<float, 4> heightInfo = {};
    float share = 1; // below 1 while the fog fades in or out

    // Density and end, adjusted by `share`.
    float GetEffectiveDensity() const { return density * share; }
    float GetEffectiveEnd() const;
    // Moves height fog along with the ground.
    void Raise(float height);
};

// Lighting, fog, and weather of a scene, as set by files and scripts.
struct SceneEnvironment {
    using Four = std::array<float, 4>;

    bool giEnabled = true;
    math3d::Color skyLightColor, globalAmbientColor; // what the light maps were baked with
    math3d::Color32 backgroundColor = 0xFFAAAA4A;
    bool isBackgroundSet = false;  // by a script or a file
    math3d::Color32 ownBackground; // only valid while there are overrides
    OverrideStack<math3d::Color32> backgroundOverrides;
    ColorTransition ambientColor{0u};
    TextureRef illuminationTexture;
    Four illuminationParams = {};
    Four lightmapWeight = {1, 1, 0, 0};
    math3d::Color shadowColor;
    TextureRef reflectionTexture;
    float exposure = 1;
    math3d::Color32 lightmapTintColor = 0xFFFFFFFF;
    float lightmapTintFactor = 0;
    float characterLightFactor = 1;
    bool mainLightInLightmap = false;
    bool characterLightCustom = false;
    Four characterLightFactors = {};
    std::string postProcessConfig;
    Four weather = {};  // rain, ripples, snow, 0
    Four timeInfo = {}; // these two are only stored
    math3d::Color timeColor;
    FogDesc fog = {.type = 2,
                   .color = ColorTransition(0x00FFFFFF),
                   .distantColor = 0xFF888888,
                   .density = 0,
                   .end = 0,
                   .distant = 6000};
    bool fogCulling = false;
    bool defaultLightsEnabled = false;
    math3d::Matrix3 reflectionRotation = {{{1, 0, 0}, {0, 1, 0}, {0, 0, 1}}};
    std::array<float, 16> shRed = {}, shGreen = {}, shBlue = {}; // spherical harmonics

    // Without `color`, removes the override of `by`.
    void OverrideBackground(const void *by, std::optional<math3d::Color32> color);
    // True if a script, a file, or an override has set the current background color.
    bool HasChosenBackground() const { return isBackgroundSet || !backgroundOverrides.IsEmpty(); }
    // The depth beyond which fog hides everything. Returns nothing if models should not be culled by fog.
    std::optional<float> GetFogCullingDepth() const;
    // Writes the current values. The textures in `out` belong to this object.
    void Describe(render::SceneEnvironment &out) const;
};

} // namespace kivo::world
