#include "engine/world/sfx/particles/ParticlePolyTube.h"

#include "engine/world/sfx/SfxGroup.h"
#include "engine/world/sfx/data/ParticleFxData.h"
#include "engine/world/sfx/draw/RibbonUv.h"
#include "engine/world/sfx/draw/SfxQuads.h"
#include "engine/world/sfx/particles/ParticleForces.h"

namespace kivo::world {

using math3d::Color32;
using math3d::Vector3;
using Record = ParticlePolyTubeFxData;

namespace {

constexpr SfxBatchRule kRule;

// These values are stored in files.
enum ColorType : uint32_t { kOfEffect, kOverLife, kAlongTrail };
enum ScaleStyle : uint32_t { kWidthOverLife, kWidthAlongTrail };
enum DirType : uint32_t { kFacesCamera, kFixedSide };
enum SheetMode : uint32_t { kOnceInALife, kByTime };

} // namespace

// --- Creation

bool ParticlePolyTube::InitFromData(const SfxBaseData &base, int level) {
    const auto &record = static_cast<const Record &>(base);
    // The lowest quality level has half the points, but they cover the same time.
    ringSize_ = std::max(uint32_t(GetLevelShare(level) * float(record.steps) + 0.5f), 1u);
    stepTime_ = float(record.steps) * record.stepFrameCount / float(ringSize_);
    maxParticles_ = std::min(kMaxParticles, kMaxPoints / ringSize_);
    keepsPrevious_ = true;
    if (!Emitter::InitFromData(record, level)) return false;
    if (!(stepTime_ > 0)) {
        common::LogError("'steps' and 'm_step_time' must larger than 0");
        return false;
    }
    if (!record.texture) {
        common::LogError("Particlepolytube's texture load failed!");
        return false;
    }
    DescribeRenderItem({kRule, SfxShape::TwoTriangles()});
    for (uint32_t i = 0; i <= ringSize_; ++i) {
        const float share = float(i) / float(ringSize_);
        if (record.colorType == kAlongTrail) colors_.push_back(record.colorFrame.SampleNormalized(share));
        if (record.scaleStyle == kWidthAlongTrail) widths_.push_back(record.widthScaleFrame.SampleNormalized(share));
    }
    edges_.reserve(ringSize_ + 1);
    EstimateBounds(record.widthScaleFrame.GetMaxValue() * record.maxRadius);
    return true;
}

void ParticlePolyTube::ApplyLook() {
    Emitter::ApplyLook();
    SetEffectColor(0xFFFFFFFF);
}

// --- Recording

void ParticlePolyTube::InitParticle(uint32_t index) {
    const Record &record = GetRecord<Record>();
    const uint32_t slot = particles_.slot[index];
    if (slot >= trails_.size()) {
        trails_.resize(std::min(particles_.slot.size(), size_t(GetParticleMaxCount())));
        points_.resize(trails_.size() * ringSize_);
    }
    particles_.look[index].size = root_->GetRandom().NextFloat(record.minRadius, record.maxRadius);
    trails_[slot] = {.head = 0, .count = 1, .timer = 0};
    points_[slot * ringSize_] = {particles_.position[index], 0};
}

void ParticlePolyTube::AdvanceTime() {
    Emitter::AdvanceTime();
    if (UpdateOffScreen()) Step();
}

void ParticlePolyTube::OnStepped(float step) {
    for (uint32_t i = 0; i < particles_.count; ++i)
        if ((trails_[particles_.slot[i]].timer += step) > stepTime_) RecordPoint(i);
}

void ParticlePolyTube::MoveParticles(const Vector3 &offset) {
    Emitter::MoveParticles(offset);
    if (IsInWorldSpace())
        for (Point &point : points_) point.position += offset;
}

void ParticlePolyTube::RecordPoint(uint32_t index) {
    const uint32_t slot = particles_.slot[index];
    const float length = (particles_.position[index] - GetPoint(slot, 0).position).Length();
    Trail &trail = trails_[slot];
    trail.head = (trail.head + ringSize_ - 1) % ringSize_;
    trail.count = std::min(trail.count + 1, ringSize_);
    trail.timer = std::min(trail.timer - stepTime_, stepTime_); // after a long step, at most one more point is due
    points_[slot * ringSize_ + trail.head] = {particles_.previous[index], length};
}

const ParticlePolyTube::Point &ParticlePolyTube::GetPoint(uint32_t slot, uint32_t fromHead) const {
    return points_[slot * ringSize_ + (trails_[slot].head + fromHead) % ringSize_];
}

// --- Drawing

void ParticlePolyTube::UpdateGeometry(const math3d::Matrix &, const math3d::Matrix &) {
    Step(); // catch up if the emitter was asleep
    viewpoint_ = Viewpoint(*GetViewer()).From(GetReferencePlacement());
}

void ParticlePolyTube::Draw(render::ISceneContext &context) {
    if (GetRecord<Record>().dirType > kFixedSide) return;
    uint32_t pieces = 0;
    for (uint32_t i = 0; i < particles_.count; ++i) pieces += trails_[particles_.slot[i]].count;
    math3d::Matrix toWorld;
    GetReferencePlacement().ToMatrix(toWorld);
    Submit(context, pieces, &toWorld);
}

Color32 ParticlePolyTube::GetHeadColor(float lifeFraction) const {
    const Record &record = GetRecord<Record>();
    switch (record.colorType) {
    case kOfEffect: // the alpha set by scripts is applied twice
        return WithAlphaTimes(record.colorFrame.Sample(LifeFraction()), alphaPercent_);
    case kOverLife:
        return record.colorFrame.Sample(std::clamp(lifeFraction, 0.f, 1.f));
    case kAlongTrail:
        return colors_[0];
    default:
        return 0xFFFFFFFF;
    }
}

math3d::Rect ParticlePolyTube::GetFrame(float age, float lifeFraction) const {
    const Record &record = GetRecord<Record>();
    if (!record.HasSheet()) return render::kWholeTexture;
    const float rate = root_->GetPlayRate() * record.sprSpeedRate;
    const float time = record.sprWorkMode == kByTime        ? rate * age * 1000
                       : record.sprWorkMode == kOnceInALife ? rate * lifeFraction * record.texture->GetFrameTimeLength()
                                                            : WithinSheet(curTime_ * 1000);
    return SheetFrame::At(*record.texture, time, false).uv;
}

// The direction across a piece of the ribbon, about 1 long. Zero if the piece is seen end-on.
Vector3 ParticlePolyTube::GetSide(const Vector3 &from, const Vector3 &to) const {
    if (GetRecord<Record>().dirType == kFixedSide) return GetRecord<Record>().polytubeDir;
    const Vector3 side = viewpoint_.GetSide(from, from - to);
    const float length = EstimateLength(side);
    return length > 0 ? side / length : side;
}

// Finds the cross-sections at the particle and at each point. Where two pieces meet, they use the average of their
// sides.
void ParticlePolyTube::FindEdges(uint32_t index) {
    const Record &record = GetRecord<Record>();
    const uint32_t slot = particles_.slot[index];
    const float lifeFraction = particles_.age[index] / particles_.life[index], radius = particles_.look[index].size;
    const auto fade = [&](Color32 color) { return ToVertexColor(WithAlphaTimes(color, alphaPercent_)); };
    float width =
        radius * record.widthScaleFrame.SampleNormalized(record.scaleStyle == kWidthOverLife ? lifeFraction : 1);

    edges_.assign(1, {GetDrawnPositions()[index], {}, fade(GetHeadColor(lifeFraction)), 0});
    for (uint32_t i = 0; i < trails_[slot].count; ++i) {
        Edge &start = edges_.back();
        const Vector3 &end = GetPoint(slot, i).position, side = GetSide(start.center, end);
        start.side = i == 0 ? side * width : (start.side + side * width) / 2;
        if (!widths_.empty()) width = radius * widths_[ringSize_ - i - 1];
        const float length = i == 0 ? (end - start.center).Length() : GetPoint(slot, i - 1).length;
        edges_.push_back(
            {end, side * width, colors_.empty() ? start.color : fade(colors_[i + 1]), start.along + length});
    }
}

uint32_t ParticlePolyTube::FillVertices(std::span<std::byte> bytes, uint32_t) {
    const std::span<SfxVertex> out = AsVertices(bytes);
    size_t written = 0;
    for (uint32_t i = 0; i < particles_.count; ++i) {
        FindEdges(i);
        const RibbonUv uv(GetFrame(particles_.age[i], particles_.age[i] / particles_.life[i]),
                          GetRecord<Record>().textureClockRotate);
        const float perLength = edges_.back().along > 0 ? 1 / edges_.back().along : 0;
        const auto corner = [&](const Edge &edge, float across) {
            return SfxVertex{edge.center + edge.side * (2 * across - 1), edge.color,
                             uv.At(edge.along * perLength) + uv.GetAcross() * across};
        };
        for (size_t end = 1; end < edges_.size() && written + 6 <= out.size(); ++end) {
            const SfxVertex a = corner(edges_[end - 1], 0), b = corner(edges_[end - 1], 1);
            const SfxVertex c = corner(edges_[end], 0), d = corner(edges_[end], 1);
            for (const SfxVertex &vertex : {a, b, c, c, b, d}) out[written++] = vertex;
        }
    }
    return uint32_t(written / 6);
}

} // namespace kivo::world
