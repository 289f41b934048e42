#include "engine/world/anim/BonePalette.h"

#include "engine/world/mesh/MeshArrays.h"

#include <cfloat>
#include <xmmintrin.h>

namespace kivo::world {

using math3d::Matrix;
using math3d::detail::LoadRow;

namespace {

typedef float Float4 __attribute__((vector_size(16)));

constexpr size_t kLanes = 4;

// Inverse square root, accurate to one part in ten million. The result for 0 is finite.
Float4 InverseRoot(Float4 square) {
    const Float4 guess = _mm_rsqrt_ps(_mm_max_ps(square, _mm_set1_ps(FLT_MIN)));
    return guess * (1.5f - 0.5f * square * guess * guess);
}

Float4 Choose(__m128 chosen, Float4 a, Float4 b) { return _mm_or_ps(_mm_and_ps(chosen, a), _mm_andnot_ps(chosen, b)); }

// The rotations of four bones, one in each SIMD lane.
struct Turns {
    Float4 x, y, z, w;
};

Turns Choose(__m128 chosen, const Turns &a, const Turns &b) {
    return {Choose(chosen, a.x, b.x), Choose(chosen, a.y, b.y), Choose(chosen, a.z, b.z), Choose(chosen, a.w, b.w)};
}

// Like QuaternionFromMatrix3, but computes all of its cases and then selects one. The axes may have any length, as long
// as it is the same for all. The quaternion has another length in each case, so it is normalized at the end.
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

template <int x, int y, int z, int w>
Float4 Shuffled(Float4 v) {
    return _mm_shuffle_ps(v, v, _MM_SHUFFLE(w, z, y, x));
}

// The transform of a bone in two registers.
struct Place {
    static Place Of(const PaletteBone &bone) { return {_mm_loadu_ps(bone.data()), _mm_loadu_ps(bone.data() + 4)}; }
    void Store(PaletteBone &bone) const {
        _mm_storeu_ps(bone.data(), turn);
        _mm_storeu_ps(bone.data() + 4, origin);
    }
    // Returns the transform of a child of this bone.
    [[gnu::always_inline]] Place operator*(const Place &child) const {
        const Float4 x = Shuffled<0, 0, 0, 0>(turn), y = Shuffled<1, 1, 1, 1>(turn), z = Shuffled<2, 2, 2, 2>(turn),
                     w = Shuffled<3, 3, 3, 3>(turn);
        const Float4 q = child.turn, v = child.origin;
        constexpr Float4 forX = {1, -1, 1, -1}, forY = {1, 1, -1, -1}, forZ = {-1, 1, 1, -1};
        const Float4 turned = (w * q + x * (Shuffled<3, 2, 1, 0>(q) * forX)) +
                              (y * (Shuffled<2, 3, 0, 1>(q) * forY) + z * (Shuffled<1, 0, 3, 2>(q) * forZ));
        // The rotated point is v + 2 t x (t x v + w v). The last lane of a cross product is 0; that of v is the scale.
        const Float4 next = Shuffled<1, 2, 0, 3>(turn);
        const auto cross = [&](Float4 to) { return Shuffled<1, 2, 0, 3>(turn * Shuffled<1, 2, 0, 3>(to) - next * to); };
        const Float4 half = cross(cross(v) + w * v);
        const Float4 scale = Shuffled<3, 3, 3, 3>(origin);
        constexpr Float4 onlyPlace = {1, 1, 1, 0};
        return {turned, origin * onlyPlace + scale * (v + 2 * half)};
    }

    Float4 turn;   // a quaternion of length 1
    Float4 origin; // and the scale
};

} // namespace

bool ToPaletteBone(const Matrix &matrix, PaletteBone &out) {
    constexpr float kMaxFault = 1e-5f;
    TransInfo parts;
    parts.SetFromMatrix(matrix);
    const float scale = parts.scale.x;
    parts.scale = {scale, scale, scale};
    Matrix even;
    parts.ToMatrix(even);
    for (int row = 0; row < 3; ++row)
        if (!((even.GetRow(row) - matrix.GetRow(row)).Length() <= kMaxFault * scale)) return false;
    const auto &[x, y, z, w] = parts.rotation;
    out = {x, y, z, w, parts.position.x, parts.position.y, parts.position.z, scale};
    return true;
}

bool PlaceBones(std::span<const TransInfo> pose, std::span<const uint8_t> order, std::span<const uint8_t> parents,
                std::span<PaletteBone> out) {
    constexpr Float4 kRoot = {0, 0, 0, 1};
    constexpr int kAxes = 7;
    constexpr float kMaxStretch = 1e-5f;
    // For all bones together; checked at the end.
    Float4 squares = {}, minScale = {1, 1, 1, 1};
    __m128 unevenness = {};
    uint32_t eulerOrders = 0;

    uint8_t last = kNoBone; // usually the parent of the next bone, and then still in registers
    Place place = {kRoot, kRoot};
    for (const uint8_t bone : order) {
        const TransInfo &local = pose[bone];
        const Float4 turn = _mm_loadu_ps(&local.rotation.x), scale = _mm_loadu_ps(&local.scale.x);
        squares += turn * turn;
        minScale = _mm_min_ps(scale, minScale);
        unevenness = _mm_or_ps(unevenness, _mm_xor_ps(scale, Shuffled<1, 2, 0, 3>(scale)));
        eulerOrders |= local.eulerOrder;

        const Float4 zAndScale = _mm_unpacklo_ps(_mm_load_ss(&local.position.z), scale);
        const Place own = {turn, _mm_movelh_ps(_mm_loadu_ps(&local.position.x), zAndScale)};
        const uint8_t parent = parents[bone];
        if (parent == kNoBone)
            place = own;
        else if (parent == last)
            place = place * own;
        else
            place = Place::Of(out[parent]) * own;
        place.Store(out[bone]);
        last = bone;
    }
    const auto count = float(order.size());
    const float stretch = squares[0] + squares[1] + squares[2] + squares[3] - count;
    const __m128i isEven = _mm_cmpeq_epi32(_mm_castps_si128(unevenness), __m128i());
    return !eulerOrders && std::abs(stretch) <= kMaxStretch * count &&
           (_mm_movemask_ps(_mm_castsi128_ps(isEven)) & kAxes) == kAxes &&
           (_mm_movemask_ps(_mm_cmpgt_ps(minScale, Float4{})) & kAxes) == kAxes;
}

// Computes four bones at a time, one in each SIMD lane. The last ones may be computed twice.
void FillPalette(std::span<PaletteBone> palette, std::span<const PaletteSlot> slots,
                 std::span<const PaletteBone> inverseBinds, std::span<const PaletteBone> pose) {
    struct Places {
        explicit Places(const float *const (&from)[kLanes])
            : x(_mm_loadu_ps(from[0])), y(_mm_loadu_ps(from[1])), z(_mm_loadu_ps(from[2])), w(_mm_loadu_ps(from[3])) {
            _MM_TRANSPOSE4_PS(x, y, z, w);
        }
        Float4 x, y, z, w;
    };
    for (size_t first = 0; first < slots.size(); first += kLanes) {
        const float *bones[kLanes], *bonePlaces[kLanes], *binds[kLanes], *bindPlaces[kLanes];
        float *out[kLanes];
#pragma GCC unroll 4
        for (size_t lane = 0; lane < kLanes; ++lane) {
            const auto [slot, bone] = slots[std::min(first + lane, slots.size() - 1)];
            bones[lane] = pose[bone].data(), bonePlaces[lane] = bones[lane] + 4;
            binds[lane] = inverseBinds[bone].data(), bindPlaces[lane] = binds[lane] + 4;
            out[lane] = palette[slot].data();
        }
        // The same formulas as in Place.
        const Places p(bones), q(binds);
        Float4 x = p.w * q.x + p.x * q.w + p.y * q.z - p.z * q.y;
        Float4 y = p.w * q.y - p.x * q.z + p.y * q.w + p.z * q.x;
        Float4 z = p.w * q.z + p.x * q.y - p.y * q.x + p.z * q.w;
        Float4 w = p.w * q.w - p.x * q.x - p.y * q.y - p.z * q.z;
        _MM_TRANSPOSE4_PS(x, y, z, w);
        _mm_storeu_ps(out[0], x), _mm_storeu_ps(out[1], y), _mm_storeu_ps(out[2], z), _mm_storeu_ps(out[3], w);

        const Places v(bindPlaces), origin(bonePlaces);
        const Float4 halfX = p.y * v.z - p.z * v.y + p.w * v.x, halfY = p.z * v.x - p.x * v.z + p.w * v.y,
                     halfZ = p.x * v.y - p.y * v.x + p.w * v.z, twice = origin.w + origin.w;
        x = origin.x + origin.w * v.x + twice * (p.y * halfZ - p.z * halfY);
        y = origin.y + origin.w * v.y + twice * (p.z * halfX - p.x * halfZ);
        z = origin.z + origin.w * v.z + twice * (p.x * halfY - p.y * halfX);
        w = origin.w * v.w;
        _MM_TRANSPOSE4_PS(x, y, z, w);
        _mm_storeu_ps(out[0] + 4, x), _mm_storeu_ps(out[1] + 4, y), _mm_storeu_ps(out[2] + 4, z),
            _mm_storeu_ps(out[3] + 4, w);
    }
}

// Computes four bones at a time; the last ones may be computed twice. The matrices from the bind pose to the current
// pose only exist in registers.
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
