/*
 * Lets tests compare and print vectors, quaternions and matrices as flat lists of floats, which
 * Elements produces for both Near and PrintTo.
 */
#pragma once

#include "engine/math3d/Quaternion.h"

#include <gmock/gmock.h>

#include <ostream>
#include <vector>

namespace kivo::math3d {

inline std::vector<float> Elements(const Vector3 &v) { return {v.x, v.y, v.z}; }
inline std::vector<float> Elements(const Quaternion &q) { return {q.x, q.y, q.z, q.w}; }
// The two pointers form a range, so the rows are copied one after another as nine floats.
inline std::vector<float> Elements(const Matrix3 &m) { return {&m.m[0][0], &m.m[0][0] + 9}; }
inline std::vector<float> Elements(const Matrix &m) { return {&m.m[0][0], &m.m[0][0] + 16}; }

// Compares two math values element by element.
template <class T>
auto Near(const T &expected, float tolerance = 1e-5f) {
    // The expected values are copied here, so the matcher may outlive a temporary argument.
    return testing::ResultOf([](const T &value) { return Elements(value); },
                             testing::Pointwise(testing::FloatNear(tolerance), Elements(expected)));
}

// GoogleTest finds these by argument type, so they must stay in the namespace of the math types.
inline void PrintTo(const Vector3 &v, std::ostream *out) { *out << testing::PrintToString(Elements(v)); }
inline void PrintTo(const Quaternion &q, std::ostream *out) { *out << testing::PrintToString(Elements(q)); }
inline void PrintTo(const Matrix3 &m, std::ostream *out) { *out << testing::PrintToString(Elements(m)); }
inline void PrintTo(const Matrix &m, std::ostream *out) { *out << testing::PrintToString(Elements(m)); }

} // namespace kivo::math3d
