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

// A texture that is thrown down its node's y axis, in the cube from -0.5 to 0.5; its top lies towards z. Every object
// of the type TypeId::kDecal is one. A vertex decal shows it on the cube's middle plane, a pixel decal on whatever
// stands in the cube. SetRenderLevel orders it among what is transparent, from -3 on; GetRenderLevel does not tell.
class IDecalObject : public IVisibleObject {
public:
    // Only kept.
    virtual void SetQuad(bool quad) = 0;
    virtual bool IsQuad() const = 0;

    virtual void SetTexture(render::ITexture *texture) = 0;
    virtual render::ITexture *GetTexture() const = 0;
    // A vertex decal draws with it, and with null as all others do. A pixel decal ignores it.
    virtual void SetTechnique(render::ITechnique *technique) = 0;
    // "file::technique"; the empty name is null.
    virtual void SetTechniqueByName(const char *name) = 0;
    virtual render::IMaterial *GetDrawMaterial() const = 0;
    // Tints and fades the texture.
    virtual void SetColor(math3d::Color32 color) = 0;
    virtual math3d::Color32 GetColor() const = 0;
    // The corners of the texture's part that it shows.
    virtual void SetUV(const math3d::Vector2 &uv1, const math3d::Vector2 &uv2) = 0;
    virtual void GetUV(math3d::Vector2 &uv1, math3d::Vector2 &uv2) const = 0;
    // As those of effects. Only for a pixel decal.
    virtual void SetBlendMode(uint32_t mode) = 0;

    // Every move of the node places it anew. Null for a pixel decal.
    virtual render::ICameraBase *GetProjector() const = 0;
    // The box round it.
    virtual void EnableDebugDraw(bool on) = 0;
    virtual bool IsDebugDrawEnabled() const = 0;
};

} // namespace kivo::world
