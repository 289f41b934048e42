#pragma once

#include "engine/math3d/Forward.h"

#include <cstdint>

namespace kivo::world2d {

// An object in a canvas. It is reference-counted. Main thread only.
class ISpaceObject2D {
public:
    virtual void Release() = 0;

    // --- Only while it is in a canvas. Positions are relative to the parent; angles are in radians, from x towards y

    virtual void SetPosition(const math3d::Vector3 &position) = 0;
    virtual math3d::Vector3 GetPosition() const = 0;
    virtual void SetRotation(const math3d::Matrix &rotation) = 0;
    virtual math3d::Matrix GetRotation() const = 0;
    virtual void Rotate(float angle) = 0;
    virtual void RotateTo(float angle) = 0;
    virtual void SetScale(const math3d::Vector3 &scale) = 0;
    virtual math3d::Vector3 GetScale() const = 0;
    virtual void SetVisible(bool on) = 0;
    virtual bool IsVisible() const = 0;

    // --- At any time

    // The point of an image that is at the object's position, relative to the center of the image.
    virtual void SetKeyPoint(const math3d::Vector2 &point) = 0;
    virtual math3d::Vector2 GetKeyPoint() const = 0;
    // Among siblings, a higher level covers a lower one.
    virtual void SetRenderLevel(int32_t level) = 0;
    virtual int32_t GetRenderLevel() const = 0;

protected:
    ~ISpaceObject2D() = default;
};

} // namespace kivo::world2d
