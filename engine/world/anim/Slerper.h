#pragma once

#include "engine/math3d/Quaternion.h"

#include <bit>
#include <cstdint>

namespace kivo::world {

// Interpolates many pairs of quaternions at the same fraction, each along the shortest way, as a pose needs it. Two
// keys are almost always close to each other. For those, the weights sin(t a) / sin(a) are a short series in 1 - cos(a)
// (Eberly, "A Fast and Accurate Algorithm for Computing SLERP"). This needs no trigonometric functions and no division,
// and is accurate to 1e-6. Hot path.
class Slerper {
public:
    explicit Slerper(float t) : t_(t) {
        terms_[0] = Float4{1 - t, t};
        const Float4 squares = terms_[0] * terms_[0];
        terms_[1] = terms_[0] * (squares - 1) * (1.f / 3);
        terms_[2] = terms_[1] * (squares - 4) * (1.f / 10);
        terms_[3] = terms_[2] * (squares - 9) * (1.f / 21);
    }

    math3d::Quaternion operator()(const math3d::Quaternion &from, const math3d::Quaternion &to) const {
        const auto a = std::bit_cast<Float4>(from), b = std::bit_cast<Float4>(to);
        // All lanes contain the same value, so that everything stays in vector registers.
        const Float4 products = a * b, pairs = products + __builtin_shufflevector(products, products, 1, 0, 3, 2),
                     dot = pairs + __builtin_shufflevector(pairs, pairs, 2, 3, 0, 1);
        const Lanes sign = Lanes(dot) & INT32_MIN;
        const Float4 x = Float4(Lanes(dot) ^ sign) - 1;
        if (x[0] < kMinCosine) [[unlikely]] {
            math3d::Quaternion result;
            result.Slerp(from, to, t_, true);
            return result;
        }
        const Float4 weights = terms_[0] + x * terms_[1] + (x * x) * (terms_[2] + x * terms_[3]);
        const auto toWeight = Float4(Lanes(__builtin_shufflevector(weights, weights, 1, 1, 1, 1)) ^ sign);
        return std::bit_cast<math3d::Quaternion>(a * __builtin_shufflevector(weights, weights, 0, 0, 0, 0) +
                                                 b * toWeight);
    }

private:
    typedef float Float4 __attribute__((vector_size(16)));
    typedef int32_t Lanes __attribute__((vector_size(16)));
    static constexpr float kMinCosine = -0.1f; // rotations that differ by 52 degrees

    Float4 terms_[4]; // for the weights of `from` and of `to`
    float t_;
};

} // namespace kivo::world
