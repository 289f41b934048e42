#include "engine/math3d/GeoObject.h"

#include <algorithm>
#include <cmath>

namespace kivo {

using math3d::Vector3;

void GeoObject::SetTransform(const math3d::Matrix &transform) {
    transform_ = transform;
    inverse_ = Inverted(transform);
}

bool GeoObject::Contains(Vector3 point) const {
    TransformPointProjective(point, inverse_);
    return ContainsLocal(point);
}

void GeoSphere::GetExtents(Vector3 &max, Vector3 &min) const {
    max = {boundingRadius_, boundingRadius_, boundingRadius_};
    min = -max;
}

bool GeoSphere::ContainsLocal(const Vector3 &point) const { return point.Length() <= boundingRadius_; }

void GeoCylinder::SetSize(float halfHeight, float radius) {
    halfHeight_ = halfHeight;
    radius_ = radius;
    boundingRadius_ = std::hypot(halfHeight, radius);
}

void GeoCylinder::GetExtents(Vector3 &max, Vector3 &min) const {
    max = {radius_, halfHeight_, radius_};
    min = -max;
}

bool GeoCylinder::ContainsLocal(const Vector3 &point) const {
    return std::abs(point.y) <= halfHeight_ && Vector3{point.x, 0, point.z}.Length() <= radius_;
}

void GeoCuboid::SetHalfExtents(float x, float y, float z) {
    half_ = {x, y, z};
    boundingRadius_ = std::max({x, y, z});
}

void GeoCuboid::GetExtents(Vector3 &max, Vector3 &min) const {
    max = half_;
    min = -half_;
}

bool GeoCuboid::ContainsLocal(const Vector3 &point) const {
    return std::abs(point.x) <= half_.x && std::abs(point.y) <= half_.y && std::abs(point.z) <= half_.z;
}

} // namespace kivo
