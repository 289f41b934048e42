#include "engine/world/anim/BonePalette.h"

#include <cfloat>
#include <xmmintrin.h>

namespace kivo::world {

using math3d::Matrix;
using math3d::detail::LoadRow;

namespace {

typedef float Float4 __attribute__((vector_size(16)));

constexpr size_t kLanes = 4;

// To one part in ten million; 0 for 0.
Float4 InverseRoot(Float4 square) {
    const Float4 guess = _mm_rsqrt_ps(_mm_max_ps(square, _mm_set1_ps(FLT_MIN)));
    return guess * (1.5f - 0.5f * square * guess * guess);
}

Float4 Choose(__m128 chosen, Float4 a, Float4 b) { return _mm_or_ps(_mm_and_ps(chosen, a), _mm_andnot_ps(chosen, b)); }

// Of four bones, one in each lane.
struct Turns {
    Float4 x, y, z, w;
};

Turns Choose(__m128 chosen, const Turns &a, const Turns &b) {
    return {Choose(chosen, a.x, b.x), Choose(chosen, a.y, b.y), Choose(chosen, a.z, b.z), Choose(chosen, a.w, b.w)};
}

// As QuaternionFromMatrix3 does it, but with its cases side by side and for axes of any one length: each case gives the
// quaternion at some length.
[[gnu::always_inline]] inline Turns GetTurns(const Float4 (&a)[kLanes], const Float4 (&b)[kLanes],
                                             const Float4 (&c)[kLanes], Float4 length) {
    const Float4 trace = a[0] + b[1] + c[2], rest = length - trace;
    const Float4 x = b[2] - c[1], y = c[0] - a[2], z = a[1] - b[0];
    const Float4 xy = a[1] + b[0], xz = a[2] + c[0], yz = b[2] + c[1];
    const Turns byW = {x, y, z, length + trace};
    const Turns byX = {rest + 2 * a[0], xy, xz, x}, byY = {xy, rest + 2 * b[1], yz, y},
                byZ = {xz, yz, rest + 2 * c[2], z};
    const Turns turned =
        Choose(_mm_cmpgt_ps(c[2], _mm_max_ps(a[0], b[1])), byZ, Choose(_mm_cmpgt_ps(b[1], a[0]), byY, byX));
    const Turns turns = Choose(_mm_cmpge_ps(trace, 1e-4f * length), byW, turned);
    const Float4 shrink = InverseRoot(turns.x * turns.x + turns.y * turns.y + turns.z * turns.z + turns.w * turns.w);
    return {turns.x * shrink, turns.y * shrink, turns.z * shrink, turns.w * shrink};
}

} // namespace

// Four bones at a time; the last ones may be done twice. The matrices from the bind pose into the present one are only
// ever held in registers.
void FillPalette(std::span<PaletteBone> palette, std::span<const PaletteSlot> slots,
                 std::span<const Matrix> inverseBinds, std::span<const Matrix> pose) {
    for (size_t first = 0; first < slots.size(); first += kLanes) {
        Float4 a[kLanes], b[kLanes], c[kLanes], origins[kLanes];
        float *out[kLanes];
#pragma GCC unroll 4
        for (size_t lane = 0; lane < kLanes; ++lane) {
            const auto [slot, bone] = slots[std::min(first + lane, slots.size() - 1)];
            const Matrix &from = inverseBinds[bone], &to = pose[bone];
            const Float4 x = LoadRow(to.m[0]), y = LoadRow(to.m[1]), z = LoadRow(to.m[2]);
            const auto turn = [&](const float(&row)[4]) -> Float4 { return row[0] * x + row[1] * y + row[2] * z; };
            a[lane] = turn(from.m[0]), b[lane] = turn(from.m[1]), c[lane] = turn(from.m[2]);
            origins[lane] = turn(from.m[3]) + LoadRow(to.m[3]);
            out[lane] = palette[slot].data();
        }
        _MM_TRANSPOSE4_PS(a[0], a[1], a[2], a[3]);
        _MM_TRANSPOSE4_PS(b[0], b[1], b[2], b[3]);
        _MM_TRANSPOSE4_PS(c[0], c[1], c[2], c[3]);
        const Float4 scale = _mm_sqrt_ps(a[0] * a[0] + a[1] * a[1] + a[2] * a[2]);
        auto [x, y, z, w] = GetTurns(a, b, c, scale);
        _MM_TRANSPOSE4_PS(x, y, z, w);
        const Float4 turns[kLanes] = {x, y, z, w};
#pragma GCC unroll 4
        for (size_t lane = 0; lane < kLanes; ++lane) {
            _mm_storeu_ps(out[lane], turns[lane]);
            _mm_storeu_ps(out[lane] + 4, origins[lane]);
            out[lane][7] = scale[lane];
        }
    }
}

} // namespace kivo::world
