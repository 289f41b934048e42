#pragma once

#include "engine/math3d/Matrix.h"

#include <cstdint>

namespace kivo {

// A volume in space. Its position, rotation, and scale are set with a matrix.
class GeoObject {
public:
    enum class Type : int32_t { Sphere = 0, Cylinder = 1, Cuboid = 2 };

    virtual ~GeoObject() = default;

    Type GetType() const { return type_; }
    float GetBoundingRadius() const { return boundingRadius_; } // without the scale of the transform
    // The bounds of the shape in local space.
    virtual void GetExtents(math3d::Vector3 &max, math3d::Vector3 &min) const = 0;

    void SetTransform(const math3d::Matrix &transform);
    const math3d::Matrix &GetTransform() const { return transform_; }
    const math3d::Matrix &GetInverse() const { return inverse_; }

    bool Contains(math3d::Vector3 point) const;

protected:
    GeoObject(Type type, float boundingRadius) : boundingRadius_(boundingRadius), type_(type) {}
    virtual bool ContainsLocal(const math3d::Vector3 &point) const = 0;

    float boundingRadius_;

private:
    Type type_;
    math3d::Matrix transform_ = math3d::kIdentity, inverse_ = transform_;
};

class GeoSphere final : public GeoObject {
public:
    GeoSphere() : GeoObject(Type::Sphere, 1) {}
    void SetRadius(float radius) { boundingRadius_ = radius; }
    void GetExtents(math3d::Vector3 &max, math3d::Vector3 &min) const override;

private:
    bool ContainsLocal(const math3d::Vector3 &point) const override;
};

// The axis of the cylinder is the local Y axis.
class GeoCylinder final : public GeoObject {
public:
    GeoCylinder() : GeoObject(Type::Cylinder, 0) { SetSize(0.5f, 1); }
    void SetSize(float halfHeight, float radius);
    void GetExtents(math3d::Vector3 &max, math3d::Vector3 &min) const override;

private:
    bool ContainsLocal(const math3d::Vector3 &point) const override;

    float halfHeight_, radius_;
};

class GeoCuboid final : public GeoObject {
public:
    GeoCuboid() : GeoObject(Type::Cuboid, 0) { SetHalfExtents(0.5f, 0.5f, 0.5f); }
    void SetHalfExtents(float x, float y, float z);
    void GetExtents(math3d::Vector3 &max, math3d::Vector3 &min) const override;

private:
    bool ContainsLocal(const math3d::Vector3 &point) const override;

    math3d::Vector3 half_;
};

} // namespace kivo
