#pragma once

#include "engine/math3d/Color.h"
#include "engine/world/space/IVisibleObject.h"

namespace kivo::render {
class ICameraBase;
class IMaterial;
class ITechnique;
class ITexture;
} // namespace kivo::render

namespace kivo::world {

// A texture that is projected down its node's y axis, inside the cube from -0.5 to 0.5. The top of the texture points
// in the direction of z. Every object of the type TypeId::kDecal implements this interface. A vertex decal shows the
// texture on the cube's center plane, a pixel decal on all surfaces inside the cube. SetRenderLevel sets the order
// among transparent objects, from -3 on, but GetRenderLevel does not return it.
class IDecalObject : public IVisibleObject {
public:
    // Only stored.
    virtual void SetQuad(bool quad) = 0;
    virtual bool IsQuad() const = 0;

    virtual void SetTexture(render::ITexture *texture) = 0;
    virtual render::ITexture *GetTexture() const = 0;
    // Only vertex decals use it. For them, null is the default technique.
    virtual void SetTechnique(render::ITechnique *technique) = 0;
    // The format is "file::technique". An empty name is the same as null.
    virtual void SetTechniqueByName(const char *name) = 0;
    virtual render::IMaterial *GetDrawMaterial() const = 0;
    // Tints and fades the texture.
    virtual void SetColor(math3d::Color32 color) = 0;
    virtual math3d::Color32 GetColor() const = 0;
    // Texture coordinates of the corners of the visible part.
    virtual void SetUV(const math3d::Vector2 &uv1, const math3d::Vector2 &uv2) = 0;
    virtual void GetUV(math3d::Vector2 &uv1, math3d::Vector2 &uv2) const = 0;
    // The blend modes of effects. Only for pixel decals.
    virtual void SetBlendMode(uint32_t mode) = 0;

    // Follows every move of the node. Null for a pixel decal.
    virtual render::ICameraBase *GetProjector() const = 0;
    // Draws the bounding box.
    virtual void EnableDebugDraw(bool on) = 0;
    virtual bool IsDebugDrawEnabled() const = 0;
};

} // namespace kivo::world
