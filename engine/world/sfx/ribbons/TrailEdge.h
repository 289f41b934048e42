#pragma once

#include "engine/world/sfx/Float4.h"
#include "engine/world/sfx/draw/RibbonUv.h"
#include "engine/world/sfx/draw/SfxVertex.h"

namespace kivo::world {

// The two vertices across a trail, which end one quad of six vertices and begin the next. They are kept in registers:
// building them field by field and copying them takes three times as long. Hot path.
class TrailEdge {
public:
    explicit TrailEdge(const RibbonUv &uv) {
        const math3d::Vector2 first = uv.At(0), second = first + uv.GetAcross(), along = uv.At(1) - first;
        uvOrigins_ = Float4{first.x, first.y, second.x, second.y};
        uvAlong_ = Float4{along.x, along.y, along.x, along.y};
    }

    // The fourth lanes are ignored.
    void Set(Float4 first, Float4 second, uint32_t color, float along) {
        const __m128 keep = _mm_castsi128_ps(_mm_set_epi32(0, -1, -1, -1));
        const __m128 tint = _mm_castsi128_ps(_mm_slli_si128(_mm_cvtsi32_si128(int32_t(color)), 12));
        first_ = _mm_or_ps(_mm_and_ps(first, keep), tint);
        second_ = _mm_or_ps(_mm_and_ps(second, keep), tint);
        uvs_ = uvOrigins_ + uvAlong_ * along;
    }

    void BeginQuad(SfxVertex *quad) const {
        WriteFirst(quad[0], first_), WriteSecond(quad[1], second_), WriteSecond(quad[5], second_);
    }
    // If crossed, the two vertices swap their positions, but keep their texture coordinates.
    void EndQuad(SfxVertex *quad, bool isCrossed = false) const {
        const __m128 first = isCrossed ? second_ : first_;
        WriteFirst(quad[2], first), WriteFirst(quad[3], first), WriteSecond(quad[4], isCrossed ? first_ : second_);
    }

private:
    void WriteFirst(SfxVertex &out, __m128 place) const {
        Store4(&out, place), _mm_storel_pi(reinterpret_cast<__m64 *>(&out.uv), uvs_);
    }
    void WriteSecond(SfxVertex &out, __m128 place) const {
        Store4(&out, place), _mm_storeh_pi(reinterpret_cast<__m64 *>(&out.uv), uvs_);
    }

    Float4 uvOrigins_, uvAlong_;
    __m128 first_ = {}, second_ = {}, uvs_ = {};
};

} // namespace kivo::world
