#pragma once

// Forward declarations of the math types, for headers that only need references.

namespace kivo::math3d {

template <class T>
struct _Vector3;
template <class T>
struct _Point2;
template <class T>
struct _Matrix3;
template <class T>
struct _Matrix;
template <class T>
struct _Rect;
template <class T>
struct _Line3;
template <class T>
class _Box;

using Vector3 = _Vector3<float>;
using Vector2 = _Point2<float>;
using Matrix3 = _Matrix3<float>;
using Matrix = _Matrix<float>;
using Rect = _Rect<float>;
using IntRect = _Rect<int>;
using Line3 = _Line3<float>;
using Box = _Box<float>;
using IntBox = _Box<int>;

struct Quaternion;
struct Color;
struct Color32;

} // namespace kivo::math3d

namespace kivo {
struct AABB;
}
