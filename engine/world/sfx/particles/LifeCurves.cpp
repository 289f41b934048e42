#include "engine/world/sfx/particles/LifeCurves.h"

#include "engine/world/sfx/data/ParticleFxData.h"
#include "engine/world/sfx/draw/SfxVertex.h"

namespace kivo::world {

namespace {

constexpr float kLargestCache = 8192;

template <class Value>
void Fill(std::vector<Value> &cache, const BasicKeyCurve<Value> &curve, int size) {
    for (int i = 0; i < size; ++i) cache.push_back(curve.SampleNormalized(float(i) / float(size)));
}

template <class Value>
Value LookUp(const std::vector<Value> &cache, const BasicKeyCurve<Value> &curve, float time) {
    if (cache.empty()) return curve.Sample(time);
    const float share = curve.NormalizedTime(time);
    return cache[share > 0 ? size_t(std::max(std::min(share, 1.f) * float(cache.size()) - 0.48f, 0.f)) : 0];
}

} // namespace

void LifeCurves::Init(const ParticlePolyFxData &record) {
    record_ = &record;
    const auto clamps = [](const CurveSpan &curve) { return curve.changeType == ChangeType::Clamp; };
    if (record.trackCacheType != 0)
        BuildCaches();
    else if (clamps(record.colorFramePar) && clamps(record.spriteScaleFrame) && clamps(record.sizeRatio))
        BuildPieces();
}

void LifeCurves::BuildCaches() {
    const float perSecond = record_->trackCacheType == 1 ? 30 : record_->trackCacheType == 3 ? 100 : 60;
    const int size = int(std::clamp(record_->maxSpriteLifespan * perSecond, 2.f, kLargestCache));
    Fill(colorCache_, record_->colorFramePar, size);
    Fill(widthCache_, record_->spriteScaleFrame, size);
    Fill(heightCache_, record_->sizeRatio, size);
}

void LifeCurves::BuildPieces() {
    std::vector<float> ends = {1};
    const auto addKeys = [&](const auto &curve) {
        for (const auto &key : curve.GetKeys())
            if (key.time > 0 && key.time < 1) ends.push_back(key.time);
    };
    addKeys(record_->colorFramePar);
    addKeys(record_->spriteScaleFrame);
    addKeys(record_->sizeRatio);
    std::ranges::sort(ends);
    ends.erase(std::unique(ends.begin(), ends.end()), ends.end());
    if (ends.size() > UINT16_MAX) return;

    float start = 0;
    for (const float end : ends) {
        const Value first = Sample(start), last = Sample(end);
        const float length = end - std::exchange(start, end);
        pieces_.push_back({last, {(last.color - first.color) / length, (last.size - first.size) / length}, end});
    }
    for (size_t cell = 0; cell < firstPieces_.size(); ++cell)
        firstPieces_[cell] = uint16_t(std::ranges::lower_bound(ends, float(cell) / kCells) - ends.begin());
}

void LifeCurves::Read(const float *ages, const float *lives, std::span<Value> out) const {
    if (pieces_.size() == 1)
        ReadPieces<true>(ages, lives, out);
    else if (!pieces_.empty())
        ReadPieces<false>(ages, lives, out);
    else
        for (size_t i = 0; i < out.size(); ++i) out[i] = Sample(ages[i] / lives[i]);
}

// Most curves go straight from the birth to the death.
template <bool isStraight>
void LifeCurves::ReadPieces(const float *ages, const float *lives, std::span<Value> out) const {
    const Piece *pieces = pieces_.data();
    const Piece only = pieces[0];
    const auto read = [&](size_t i, float time, int cell) {
        if constexpr (isStraight) {
            out[i] = {only.last.color - only.slope.color * (1 - time), only.last.size - only.slope.size * (1 - time)};
        } else {
            const Piece *piece = pieces + firstPieces_[size_t(cell)];
            while (time > piece->end) [[unlikely]]++ piece;
            const float left = piece->end - time;
            out[i] = {piece->last.color - piece->slope.color * left, piece->last.size - piece->slope.size * left};
        }
    };
    size_t i = 0;
    for (; i + 4 <= out.size(); i += 4) {
        const Float4 times = Least(Most(Load4(ages + i) / Load4(lives + i), Float4{}), Float4{1, 1, 1, 1});
        const auto cells = __v4si(_mm_cvttps_epi32(times * float(kCells)));
#pragma GCC unroll 4
        for (size_t lane = 0; lane < 4; ++lane) read(i + lane, times[lane], cells[lane]);
    }
    for (; i < out.size(); ++i) {
        const float time = std::min(1.f, std::max(0.f, ages[i] / lives[i]));
        read(i, time, int(time * kCells));
    }
}

LifeCurves::Value LifeCurves::Sample(float time) const {
    return {
        UnpackBytes(ToVertexColor(LookUp(colorCache_, record_->colorFramePar, time))),
        Float4{LookUp(widthCache_, record_->spriteScaleFrame, time), LookUp(heightCache_, record_->sizeRatio, time)}};
}

} // namespace kivo::world
