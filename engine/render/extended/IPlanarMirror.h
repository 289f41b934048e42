#pragma once

#include "engine/math3d/Plane.h"

#include <array>

namespace kivo::render {

class ISceneContext;
class ITexture;

// Draws what is offered to its scene context as a plane reflects it, into a texture that lies over the viewer's
// picture. Its owner registers and enables it, and in each frame sets the plane and offers the objects. It may outlive
// the renderer, and has no texture then. Main thread.
class IPlanarMirror {
public:
    using Four = std::array<float, 4>;

    virtual ~IPlanarMirror() = default;

    // 0, 1 or 2, for a quarter, half or all of the window's size; others are ignored. The texture is another
    // afterwards.
    virtual void SetQuality(int32_t level) = 0;
    virtual int32_t GetQuality() const = 0;
    // Makes the texture, which a new mirror has, or gives it up.
    virtual bool EnableTarget(bool on) = 0;
    virtual ITexture *GetReflectionTexture() const = 0;

    // --- A frame

    // It is emptied after each. With an environment the picture has that background, else a black one.
    virtual ISceneContext &GetSceneContext() = 0;
    // The plane's normal has the length 1, and the matrices are the viewer's. What lies behind the plane, as he sees
    // it, is cut off.
    virtual void SetPlane(const math3d::Plane &plane, const math3d::Matrix &view, const math3d::Matrix &projection) = 0;
    virtual const math3d::Matrix &GetReflectionMatrix() const = 0;
    // From the world to the texture, once it is divided by w.
    virtual const math3d::Matrix &GetTextureMatrix() const = 0;
    // It is drawn before the main view while it is both.
    virtual void SetRegistered(bool on) = 0;
    virtual void SetEnabled(bool on) = 0;
    virtual bool IsEnabled() const = 0;

    // --- Kept for its owner; nothing draws a background

    // The empty name, or none, is no texture; the getter answers null for that.
    virtual void SetBackgroundTexture(const char *name) = 0;
    virtual const char *GetBackgroundTextureName() const = 0;
    virtual void SetBackgroundProp(const Four &values) = 0;
    virtual const Four &GetBackgroundProp() const = 0;
    virtual void SetBackgroundMovement(const Four &values) = 0;
    virtual const Four &GetBackgroundMovement() const = 0;
};

} // namespace kivo::render
