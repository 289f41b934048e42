#pragma once

#include "engine/math3d/Forward.h"

#include <cstdint>
#include <span>

namespace kivo::render {

class ICameraBase;
class IMaterial;
class IRenderGeometry;
class ISceneContext;
class ITechnique;
class ITexture;
class IVertexSource;
enum class BlendPreset : int32_t;

struct DecalVertex {
    float x, y, z;
    uint32_t color; // set by the owner
    float u, v;
};
static_assert(sizeof(DecalVertex) == 24);

// A texture that is projected onto geometry. Its owner finds the triangles that it covers. In each frame the owner
// calls ResetBatch, then AddGeometry for each piece, then Draw. Main thread only.
class IDecal {
public:
    virtual ~IDecal() = default;

    // --- The projector

    virtual ICameraBase &GetCamera() = 0;
    // The part of the texture that fills the projector's view. The whole texture by default.
    virtual void SetUVRect(const math3d::Vector2 &uvMin, const math3d::Vector2 &uvMax) = 0;
    virtual void GetUVRect(math3d::Vector2 &uvMin, math3d::Vector2 &uvMax) const = 0;
    // Sets u and v of each vertex. Does not divide by w, so this is exact only for an orthographic projector.
    virtual void ComputeTexCoords(std::span<DecalVertex> vertices) const = 0;

    // --- Each frame

    virtual void ResetBatch() = 0;
    // Returns the geometry of the new piece: set the ranges or indices to draw there. `source` must stay alive until
    // the frame is drawn.
    virtual IRenderGeometry &AddGeometry(const math3d::Matrix &world, IVertexSource *source) = 0;
    virtual void Draw(ISceneContext &scene) = 0;
    virtual void SetVisible(bool visible) = 0;
    virtual bool IsVisible() const = 0;
    // The color 0xAARRGGBB tints and fades the texture. -1 by default, which is opaque white.
    virtual void SetDrawTag(int32_t tag) = 0;
    virtual int32_t GetDrawTag() const = 0;

    // --- Appearance. Changes of texture, blending and level apply from the next AddGeometry on

    virtual void SetTexture(ITexture *texture) = 0;
    virtual ITexture *GetTexture() const = 0;
    // BlendPreset::Alpha by default.
    virtual void SetBlendPreset(BlendPreset preset) = 0;
    // Relative to layer::Transparent. -3 by default.
    virtual void SetRenderLevel(int8_t level) = 0;
    virtual int8_t GetRenderLevel() const = 0;
    // Null selects the technique that all decals share by default. Creates a new material. Pieces that were already
    // added switch to that material and to additive blending.
    virtual void SetTechnique(ITechnique *technique) = 0;
    virtual ITechnique *GetTechnique() const = 0;
    virtual IMaterial *GetMaterial() const = 0;
};

} // namespace kivo::render
