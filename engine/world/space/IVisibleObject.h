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

// Who can hide a visible object. It is seen while none of them does, and each takes only his own word back.
struct HiddenBy {
    static constexpr uint8_t kOrder = 1;   // the last SetVisible: a script's, its file's, a group's or a trigger's
    static constexpr uint8_t kBearer = 2;  // what it hangs under, as far as it inherits that
    static constexpr uint8_t kLod = 4;     // it is too far away
    static constexpr uint8_t kFading = 8;  // nothing is left of it
    static constexpr uint8_t kCoarse = 16; // its coarse form stands in for it; what it carries is seen
    // By these it is in the way all the same.
    static constexpr uint8_t kLook = kLod | kFading | kCoarse;
};

// A space object that can be shown and hidden. Kinds derive from VisibleObject<I>.
class IVisibleObject : public ISpaceObject {
public:
    static constexpr int kLowestRenderLevel = -8, kHighestRenderLevel = 7;

    // The last order counts, whoever gives it.
    virtual void SetVisible(bool visible) = 0;
    virtual void SetHidden(uint8_t by, bool hidden) = 0;
    virtual uint8_t GetHiddenBy() const = 0; // bits of HiddenBy
    bool IsVisible() const { return GetHiddenBy() == 0; }
    // It is seen in one form or another.
    bool IsPresent() const { return !(GetHiddenBy() & ~HiddenBy::kCoarse); }
    bool IsSetVisible() const { return !(GetHiddenBy() & HiddenBy::kOrder); }
    // As Opacity::Set. Leaving the scene ends it, too.
    virtual void SetOpacity(const void *by, float share) = 0;
    virtual const Opacity &GetFading() const = 0;
    float GetOpacity() const { return GetFading().GetProduct(); }
    // What it inherits, which its node tells it after each change.
    virtual void FollowBearer(uint8_t hiddenBy, const Opacity &fading) = 0;

    // These two reach the objects of the children, the first as far as those inherit it. A node without an object
    // stops them.
    virtual void SetRenderLevel(int level) = 0; // one out of range is ignored
    virtual void SetAffectByCamera(bool affected) = 0;
    virtual int GetRenderLevel() const = 0;
    virtual bool IsAffectByCamera() const = 0;

    // Squared distances plus the bias; transparent objects are drawn from the largest down.
    virtual float GetSortDistance(const math3d::Vector3 &eye) const = 0;
    virtual float GetSortDistanceAlong(const math3d::Vector3 &eye, const math3d::Vector3 &direction) const = 0;
    virtual void SetSortBias(float bias) = 0;
    virtual float GetSortBias() const = 0;

    // What a scene calls on the objects in view, each on all of them before the next. Hot.
    virtual bool IsTransparent() = 0;
    // False: there is nothing to draw. The other calls follow all the same.
    virtual bool PrepareRender() = 0;
    // The set is good for this frame.
    virtual void UpdateLights(render::ILightUsage *lights) = 0;
    // The opaque pass comes for every object, the other one for those that are transparent.
    virtual void Render(render::ISceneContext &context, RenderPass pass) = 0;
    // Between the two passes, for models.
    virtual void RenderExtra(render::ISceneContext &context) = 0;

    virtual void SetPostProcessEnable(bool enable) = 0;
};

} // namespace kivo::world
