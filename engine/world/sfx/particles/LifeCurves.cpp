/*
 * Turns the color, width and height curves of a record into a form that can be read quickly for
 * many particles. Init chooses one of three ways: sampled caches, linear pieces between keys, or
 * the curves themselves. Read serves whole blocks, through the pieces if there are any, and Sample
 * serves single values. Both multiply the height by the width where the record asks for it.
 */
#include "engine/world/sfx/particles/LifeCurves.h"

#include "engine/world/sfx/data/ParticleFxData.h"
#include "engine/world/sfx/draw/SfxVertex.h"

#include <utility>

namespace kivo::world {

namespace {

constexpr float kMaxCacheSize = 8192;

template <class Value>
void Fill(std::vector<Value> &cache, const BasicKeyCurve<Value> &curve, int size) {
    // The samples lie at the start of each step: a size of 4 gives 0, 0.25, 0.5 and 0.75, but not
    // 1.
    for (int i = 0; i < size; ++i) cache.push_back(curve.SampleNormalized(float(i) / float(size)));
}

template <class Value>
Value LookUp(const std::vector<Value> &cache, const BasicKeyCurve<Value> &curve, float time) {
    if (cache.empty()) return curve.Sample(time);
    const float share = curve.NormalizedTime(time);
    // With 60 entries, a share of 0.5 gives 29.52 and thus entry 29, and a share of 1 gives 59.52
    // and thus the last one, so the index stays in range. A negative share or NaN fails the
    // comparison and gets entry 0.
    return cache[share > 0 ? size_t(std::max(std::min(share, 1.f) * float(cache.size()) - 0.48f, 0.f)) : 0];
}

// Multiplies the height by the width's factor.
Float4 WithHeightTimesWidth(Float4 size) { return size * Float4(_mm_unpacklo_ps(Float4{1, 1, 1, 1}, size)); }

} // namespace

void LifeCurves::Init(const ParticlePolyFxData &record) {
    record_ = &record;
    isHeightARatio_ = record.scaleStyle == 0;
    const auto clamps = [](const CurveSpan &curve) { return curve.changeType == ChangeType::Clamp; };
    // If a curve repeats and no cache is wanted, neither is built, and each lookup samples the
    // curves.
    if (record.trackCacheType != 0)
        BuildCaches();
    else if (clamps(record.colorFramePar) && clamps(record.spriteScaleFrame) && clamps(record.sizeRatio))
        BuildPieces();
}

void LifeCurves::BuildCaches() {
    const float perSecond = record_->trackCacheType == 1 ? 30 : record_->trackCacheType == 3 ? 100 : 60;
    // A life of 2 s at 30 per second makes 60 entries.
    const int size = int(std::clamp(record_->maxSpriteLifespan * perSecond, 2.f, kMaxCacheSize));
    Fill(colorCache_, record_->colorFramePar, size);
    Fill(widthCache_, record_->spriteScaleFrame, size);
    Fill(heightCache_, record_->sizeRatio, size);
}

void LifeCurves::BuildPieces() {
    // The end of life is always there, so the last piece reaches 1. Keys at 0.3 in one curve and
    // 0.5 in another give pieces that end at 0.3, 0.5 and 1.
    std::vector<float> ends = {1};
    const auto addKeys = [&](const auto &curve) {
        for (const auto &key : curve.GetKeys())
            if (key.time > 0 && key.time < 1) ends.push_back(key.time);
    };
    addKeys(record_->colorFramePar);
    addKeys(record_->spriteScaleFrame);
    addKeys(record_->sizeRatio);
    std::ranges::sort(ends);
    // Keys shared by several curves would otherwise make pieces of length 0, and their slopes
    // would divide by it.
    ends.erase(std::unique(ends.begin(), ends.end()), ends.end());
    // firstPieces_ holds 16-bit indices. With no pieces, Read falls back to sampling.
    if (ends.size() > UINT16_MAX) return;

    float start = 0;
    for (const float end : ends) {
        const Value first = SampleRaw(start), last = SampleRaw(end);
        // The exchange also moves `start` on to the next piece, so `first` must be sampled before
        // it.
        const float length = end - std::exchange(start, end);
        pieces_.push_back({last, {(last.color - first.color) / length, (last.size - first.size) / length}, end});
    }
    // Finds the first piece that ends at or after the start of the cell. The extra cell, 128, is
    // for a time of exactly 1.
    for (size_t cell = 0; cell < firstPieces_.size(); ++cell)
        firstPieces_[cell] = uint16_t(std::ranges::lower_bound(ends, float(cell) / kCells) - ends.begin());
}

void LifeCurves::Read(const float *ages, const float *lives, uint32_t count, const ParticleTint &tint,
                      Block &out) const {
    if (pieces_.size() == 1) return ReadPieces<true>(ages, lives, count, tint, out);
    if (!pieces_.empty()) return ReadPieces<false>(ages, lives, count, tint, out);
    for (uint32_t i = 0; i < count; ++i) {
        const Value value = Sample(ages[i] / lives[i]);
        out.colors[i] = PackBytes(tint.Apply(value.color));
        out.sizes[i] = value.size;
    }
}

// Optimized for the common cases: curves without keys between birth and death (isStraight), and a constant size.
template <bool isStraight>
void LifeCurves::ReadPieces(const float *ages, const float *lives, uint32_t count, const ParticleTint &tint,
                            Block &out) const {
    const Piece *pieces = pieces_.data();
    const ParticleTint paint = tint; // a local copy, because writes to `out` might alias `tint`
    // Tinting the end value and scaling the slope once gives the same as tinting every result,
    // because the offset cancels out of a slope. Only the straight case uses these two.
    const Value last = {tint.Apply(pieces[0].last.color), pieces[0].last.size},
                slope = {tint.factor * pieces[0].slope.color, pieces[0].slope.size};
    const bool isHeightARatio = isHeightARatio_, grows = !isStraight || IsAny(slope.size != Float4{});
    // A constant size is written here for the whole block, and `read` then leaves the sizes alone.
    if (!grows) {
        const Float4 size = isHeightARatio ? WithHeightTimesWidth(last.size) : last.size;
        for (uint32_t i = 0; i < count; ++i) out.sizes[i] = size;
    }

    const auto read = [&](uint32_t i, float time, int cell) -> Float4 {
        Float4 color, size;
        if constexpr (isStraight) {
            color = last.color - slope.color * (1 - time);
            size = last.size - slope.size * (1 - time);
        } else {
            // The cell's first piece is right unless a key lies inside the cell before `time`;
            // then the loop moves on. It ends because `time` is at most 1, the end of the last
            // piece.
            const Piece *piece = pieces + firstPieces_[size_t(cell)];
            while (time > piece->end) [[unlikely]]++ piece;
            const float left = piece->end - time;
            color = paint.Apply(piece->last.color - piece->slope.color * left);
            size = piece->last.size - piece->slope.size * left;
        }
        if (grows) out.sizes[i] = isHeightARatio ? WithHeightTimesWidth(size) : size;
        return color;
    };
    uint32_t i = 0;
    for (; i + 4 <= count; i += 4) {
        // Clamping keeps the cells within 0 to 128, the range of firstPieces_.
        const Float4 times = Min(Max(Load4(ages + i) / Load4(lives + i), Float4{}), Float4{1, 1, 1, 1});
        const auto cells = __v4si(_mm_cvttps_epi32(times * float(kCells)));
        const Float4 a = read(i, times[0], cells[0]), b = read(i + 1, times[1], cells[1]),
                     c = read(i + 2, times[2], cells[2]), d = read(i + 3, times[3], cells[3]);
        Store4(out.colors + i, PackBytes(a, b, c, d));
    }
    for (; i < count; ++i) {
        // The order of the arguments matters: for 0 / 0, std::max returns its first one, 0.
        const float time = std::min(1.f, std::max(0.f, ages[i] / lives[i]));
        out.colors[i] = PackBytes(read(i, time, int(time * kCells)));
    }
}

LifeCurves::Value LifeCurves::Sample(float time) const {
    Value value = SampleRaw(time);
    // Applied only here and not in SampleRaw, because the product of two linear curves is not
    // linear and would not fit into a piece.
    if (isHeightARatio_) value.size = WithHeightTimesWidth(value.size);
    return value;
}

LifeCurves::Value LifeCurves::SampleRaw(float time) const {
    return {
        UnpackBytes(ToVertexColor(LookUp(colorCache_, record_->colorFramePar, time))),
        Float4{LookUp(widthCache_, record_->spriteScaleFrame, time), LookUp(heightCache_, record_->sizeRatio, time)}};
}

} // namespace kivo::world
