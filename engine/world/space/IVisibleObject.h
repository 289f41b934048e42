#pragma once

#include "engine/math3d/Forward.h"
#include "engine/world/space/ISpaceObject.h"
#include "engine/world/space/Opacity.h"

namespace kivo::render {
class ILightUsage;
class ISceneContext;
} // namespace kivo::render

namespace kivo::world {

enum class RenderPass : int { Opaque = 0, Transparent = 1 };

// Reasons for which an object is hidden. It is visible if there is none. Each system sets and clears only its own bit.
struct HiddenBy {
    static constexpr uint8_t kExplicit = 1; // the last SetVisible, by a script, the object's file, a group or a trigger
    static constexpr uint8_t kParent = 2;   // the object that it is attached to is hidden, and its node inherits that
    static constexpr uint8_t kLod = 4;      // too far away
    static constexpr uint8_t kFading = 8;   // completely faded out
    static constexpr uint8_t kCoarse = 16;  // replaced by its coarse model; attached objects stay visible
    // An object that is hidden only by these still collides.
    static constexpr uint8_t kLook = kLod | kFading | kCoarse;
};

// A space object that can be shown and hidden. Implementations derive from VisibleObject<I>.
class IVisibleObject : public ISpaceObject {
public:
    static constexpr int kMinRenderLevel = -8, kMaxRenderLevel = 7;

    // The last call wins, whoever makes it.
    virtual void SetVisible(bool visible) = 0;
    virtual void SetHidden(uint8_t by, bool hidden) = 0;
    virtual uint8_t GetHiddenBy() const = 0; // bits of HiddenBy
    bool IsVisible() const { return GetHiddenBy() == 0; }
    // True if the object or its coarse model is visible.
    bool IsPresent() const { return !(GetHiddenBy() & ~HiddenBy::kCoarse); }
    bool IsSetVisible() const { return !(GetHiddenBy() & HiddenBy::kExplicit); }
    // See Opacity::Set. When the object leaves the scene, it loses all factors but the inherited ones.
    virtual void SetOpacity(const void *by, float share) = 0;
    virtual const Opacity &GetFading() const = 0;
    float GetOpacity() const { return GetFading().GetProduct(); }
    // Sets the inherited state. Called by the node after each change.
    virtual void InheritVisibility(uint8_t hiddenBy, const Opacity &fading) = 0;

    // These two also apply to the objects of the children; the render level only to those that inherit it. A node
    // without an object stops them.
    virtual void SetRenderLevel(int level) = 0; // ignored if out of range
    virtual void SetAffectByCamera(bool affected) = 0;
    virtual int GetRenderLevel() const = 0;
    virtual bool IsAffectByCamera() const = 0;

    // Squared distance plus the sort bias. Transparent objects are drawn in descending order.
    virtual float GetSortDistance(const math3d::Vector3 &eye) const = 0;
    virtual float GetSortDistanceAlong(const math3d::Vector3 &eye, const math3d::Vector3 &direction) const = 0;
    virtual void SetSortBias(float bias) = 0;
    virtual float GetSortBias() const = 0;

    // Called by the scene for the objects in view: each function for all of them before the next function. Hot path.
    virtual bool IsTransparent() = 0;
    // False if there is nothing to draw. The other functions are called anyway.
    virtual bool PrepareRender() = 0;
    // `lights` is only valid in this frame.
    virtual void UpdateLights(render::ILightUsage *lights) = 0;
    // Called with the opaque pass for every object, and with the other one for transparent objects.
    virtual void Render(render::ISceneContext &context, RenderPass pass) = 0;
    // Called between the two passes. Only for models.
    virtual void RenderExtra(render::ISceneContext &context) = 0;

    virtual void SetPostProcessEnable(bool enable) = 0;
};

} // namespace kivo::world
