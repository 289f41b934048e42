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
Value Read(const std::vector<Value> &cache, const BasicKeyCurve<Value> &curve, float time) {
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

LifeCurves::Value LifeCurves::Sample(float time) const {
    return {UnpackBytes(ToVertexColor(Read(colorCache_, record_->colorFramePar, time))),
            Float4{Read(widthCache_, record_->spriteScaleFrame, time), Read(heightCache_, record_->sizeRatio, time)}};
}

} // namespace kivo::world
