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
    uint32_t color; // the owner's
    float u, v;
};
static_assert(sizeof(DecalVertex) == 24);

// A texture thrown onto geometry by a projector. Its owner finds the triangles that it covers, and in each frame calls
// ResetBatch, AddGeometry for each piece, and Draw. Main thread.
class IDecal {
public:
    virtual ~IDecal() = default;

    // --- The projector

    virtual ICameraBase &GetCamera() = 0;
    // The part of the texture that fills the projector's view; all of it in a new decal.
    virtual void SetUVRect(const math3d::Vector2 &uvMin, const math3d::Vector2 &uvMax) = 0;
    virtual void GetUVRect(math3d::Vector2 &uvMin, math3d::Vector2 &uvMax) const = 0;
    // Writes u and v. Nothing is divided by w, so this is exact for an orthographic projector only.
    virtual void ComputeTexCoords(std::span<DecalVertex> vertices) const = 0;

    // --- A frame

    virtual void ResetBatch() = 0;
    // The source is borrowed until the frame is drawn. Its ranges or indices go into what is answered.
    virtual IRenderGeometry &AddGeometry(const math3d::Matrix &world, IVertexSource *source) = 0;
    virtual void Draw(ISceneContext &scene) = 0;
    virtual void SetVisible(bool visible) = 0;
    virtual bool IsVisible() const = 0;
    // The colour of its draws, 0xAARRGGBB, which tints and fades the texture; -1, opaque white, in a new decal.
    virtual void SetDrawTag(int32_t tag) = 0;
    virtual int32_t GetDrawTag() const = 0;

    // --- The look. Texture, blending and level count from the next AddGeometry on

    virtual void SetTexture(ITexture *texture) = 0;
    virtual ITexture *GetTexture() const = 0;
    // Alpha in a new decal.
    virtual void SetBlendPreset(BlendPreset preset) = 0;
    // Counted from layer::Transparent; -3 in a new decal.
    virtual void SetRenderLevel(int8_t level) = 0;
    virtual int8_t GetRenderLevel() const = 0;
    // Null: the one that all decals share. Makes a new material; the pieces added so far take it and turn additive.
    virtual void SetTechnique(ITechnique *technique) = 0;
    virtual ITechnique *GetTechnique() const = 0;
    virtual IMaterial *GetMaterial() const = 0;
};

} // namespace kivo::render
