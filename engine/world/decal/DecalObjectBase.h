/*
 * Holds the color, the quad flag and the debug box for both kinds of decals. A change of color or
 * opacity ends in OnLookChanged, which combines the two and hands the result to the derived class
 * through SetDrawnColor.
 */
#pragma once

#include "engine/render/effect/ITechnique.h"
#include "engine/world/decal/DecalObjFactory.h"
#include "engine/world/decal/IDecalObject.h"
#include "engine/world/objects/RegisteredObject.h"
#include "engine/world/sfx/draw/SfxVertex.h"
#include "engine/world/shapes/OwnPrimitives.h"

namespace kivo::world {

// Base class of both kinds of decals.
class DecalObjectBase : public RegisteredObject<IDecalObject, DecalObjFactory> {
public:
    // DecalObjMgr casts to VertexDecalObject when this is false, so no other class may return
    // false.
    virtual bool IsPixelDecal() const = 0;
    // Called when the scene switches its decals on or off.
    virtual void SetEnabled(bool on) = 0;

    void OnAttach(ISpaceNode &node) override;
    bool IsTransparent() final { return true; }

    void SetQuad(bool quad) final { isQuad_ = quad; }
    bool IsQuad() const final { return isQuad_; }
    void SetTechniqueByName(const char *name) final;
    void SetColor(math3d::Color32 color) final {
        color_ = color;
        OnLookChanged();
    }
    math3d::Color32 GetColor() const final { return color_; }
    void EnableDebugDraw(bool on) final;
    bool IsDebugDrawEnabled() const final { return debugBox_ != nullptr; }

protected:
    // `color` includes the opacity.
    virtual void SetDrawnColor(math3d::Color32 color) = 0;
    void RenderDebugBox();

private:
    // color_ keeps its own alpha, so repeated changes of opacity do not add up. Alpha 200 with
    // opacity 0.5 is drawn with about 100.
    void OnLookChanged() final { SetDrawnColor(WithAlphaTimes(color_, GetOpacity())); }

    math3d::Color32 color_ = 0xFFFFFFFF;
    // Also serves as the on/off flag of the debug drawing.
    PrimitivesPtr debugBox_;
    bool isQuad_ = true;
};

} // namespace kivo::world
