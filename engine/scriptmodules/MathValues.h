#pragma once

#include "engine/math3d/Quaternion.h"
#include "engine/script/Type.h"

// The engine's math values in scripts: the types of the module math3d. With this header, functions that take and return
// math3d::Vector3 and the others can be bound.
namespace kivo::python {

template <>
struct Value<math3d::Vector2> : InstanceValue<math3d::Vector2> {};
template <>
struct Value<math3d::Vector3> : InstanceValue<math3d::Vector3> {};
template <>
struct Value<math3d::Matrix> : InstanceValue<math3d::Matrix> {};
template <>
struct Value<math3d::Quaternion> : InstanceValue<math3d::Quaternion> {};

template <>
inline constexpr bool kAnyThread<math3d::Vector2> = true;
template <>
inline constexpr bool kAnyThread<math3d::Vector3> = true;
template <>
inline constexpr bool kAnyThread<math3d::Matrix> = true;
template <>
inline constexpr bool kAnyThread<math3d::Quaternion> = true;

void CreateMath3dModule();

} // namespace kivo::python
