#pragma once

#include "engine/math3d/Plane.h"

#include <array>
#include <cstdint>

namespace kivo::render {

class ISceneContext;
class ITexture;

// Draws the objects of its scene context as they are reflected by a plane, into a texture that covers the viewer's
// picture. The owner registers and enables the mirror, and in each frame sets the plane and adds the objects. The
// mirror may outlive the renderer, but then has no texture. Main thread only.
class IPlanarMirror {
public:
    using Four = std::array<float, 4>;

    virtual ~IPlanarMirror() = default;

    // 0, 1 or 2, for a quarter, half or all of the window's size. Other values are ignored. Creates a new texture.
    virtual void SetQuality(int32_t level) = 0;
    virtual int32_t GetQuality() const = 0;
    // Creates or releases the texture. A new mirror has one.
    virtual bool EnableTarget(bool on) = 0;
    virtual ITexture *GetReflectionTexture() const = 0;

    // --- Each frame

    // Add the objects to reflect here. It is emptied after each frame. If it has an environment, the picture has that
    // background, otherwise a black one.
    virtual ISceneContext &GetSceneContext() = 0;
    // The plane's normal must be a unit vector. The matrices are the viewer's. Objects behind the plane, as seen by the
    // viewer, are cut off.
    virtual void SetPlane(const math3d::Plane &plane, const math3d::Matrix &view, const math3d::Matrix &projection) = 0;
    virtual const math3d::Matrix &GetReflectionMatrix() const = 0;
    // Transforms world space to texture coordinates, after a division by w.
    virtual const math3d::Matrix &GetTextureMatrix() const = 0;
    // The mirror is drawn before the main view while it is both registered and enabled.
    virtual void SetRegistered(bool on) = 0;
    virtual void SetEnabled(bool on) = 0;
    virtual bool IsEnabled() const = 0;

    // --- Only stored for the owner: no code draws a background

    // A null or empty name removes the texture. The getter then returns null.
    virtual void SetBackgroundTexture(const char *name) = 0;
    virtual const char *GetBackgroundTextureName() const = 0;
    virtual void SetBackgroundProp(const Four &values) = 0;
    virtual const Four &GetBackgroundProp() const = 0;
    virtual void SetBackgroundMovement(const Four &values) = 0;
    virtual const Four &GetBackgroundMovement() const = 0;
};

} // namespace kivo::render
