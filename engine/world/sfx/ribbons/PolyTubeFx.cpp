#include "engine/world/sfx/ribbons/PolyTubeFx.h"

#include "engine/math3d/Angles.h"
#include "engine/world/sfx/SfxGroup.h"
#include "engine/world/sfx/data/RibbonFxData.h"
#include "engine/world/sfx/particles/ParticleForces.h"
#include "engine/world/sfx/ribbons/TrailEdge.h"

namespace kivo::world {

using math3d::kTolerance;
using math3d::kTurn;
using math3d::Vector3;
using Record = PolytubeFxData;

namespace {

constexpr SfxBatchRule kRule = {.name = "SamePolyTubes", .maxShapes = 1332, .isDivisible = true};
constexpr uint32_t kMaxSamples = 2048; // of a full trail

enum TexStyle : int32_t { kOncePerNode = 1, kStaysInPlace = 2, kByLength = 3 }; // stored in files
constexpr float kUvUnit = 0.1f;                                                 // for kByLength

} // namespace

// --- Creation

bool PolyTubeFx::InitFromData(const SfxBaseData &base, int level) {
    if (!TrailFxBase::InitFromData(base, level)) return false;
    const Record &record = GetRecord<Record>();
    nodeLength_ = record.nodeLen != 0 ? record.nodeLen / GetLevelShare(level) : record.trailWidth * 0.1f;
    samples_ = uint32_t(float(record.midIntrpSum) * GetLevelShare(level) + 0.5f);
    fade_.SetLength(record.earlierTime);
    if (!InitTrail(kRule, record.parentLevel != 0, record.texStyle == kStretched) || !ChooseLimit()) return false;
    shakePhase_ = root_->GetRandom().NextFloat(0, kTurn);
    if (record.colorStyle == kByAge) InitColors(record.colorFrame, record.sectionLifespan * 30);
    if (record.colorStyle == kAlongTrail) InitColors(record.colorFrame, nodeLength_ * 10);
    return true;
}

bool PolyTubeFx::ChooseLimit() {
    constexpr float kMin = 64, kMax = 2111;
    const Record &record = GetRecord<Record>();
    const float wanted = std::max(1.f, std::trunc(record.trailLength / nodeLength_ * 2));
    const float doublings = std::max(1.f, std::ceil(std::log2(wanted / kMin)));
    // Not kMin * 2^doublings, which would refuse other files.
    const float limit = kMin * doublings * doublings;
    if (limit > kMax) {
        common::LogError("%s too many node, max_length: %f, node_length: %f！", record.name.c_str(), record.trailLength,
                         nodeLength_);
        return false;
    }
    maxNodes_ = uint32_t(limit);
    if (maxNodes_ * samples_ > kMaxSamples) samples_ = 1;
    return true;
}

// --- Life cycle

void PolyTubeFx::Restart() {
    TrailFxBase::Restart();
    nodes_.Clear();
    fade_.Reset();
}

void PolyTubeFx::SetCurTime(float time) {
    nodes_.Clear();
    TrailFxBase::SetCurTime(time);
}

void PolyTubeFx::OnStateChanged(SfxState) {
    fade_.OnStateChanged(*this);
    if (!IsPlaying()) nodes_.Clear();
}

float PolyTubeFx::GetLength() { return nodes_.IsEmpty() ? 0 : nodes_.GetNewest().length - nodes_[0].length; }

void PolyTubeFx::AdvanceTime() {
    TrailFxBase::AdvanceTime();
    if (state_ == SfxState::Shutdown) return;
    const Record &record = GetRecord<Record>();
    fade_.Step(*this);
    while (!nodes_.IsEmpty() && nodes_[0].birth + record.sectionLifespan <= curTime_) nodes_.RemoveOldest();

    const Transform placement = GetPlacement();
    const float scale = placement.GetLargestScale(), step = root_->GetTimeStep();
    if (state_ == SfxState::Active && step >= kTolerance && GetLength() < record.trailLength * scale)
        AddNode(placement, step);
    const float shake = std::max(record.distFrame.GetMaxValue(), -record.distFrame.GetMinValue());
    SetReachOf(nodes_, std::abs(record.trailWidth) * scale / 2 + shake);
}

void PolyTubeFx::AddNode(const Transform &placement, float step) {
    const Record &record = GetRecord<Record>();
    const uint32_t count = nodes_.GetCount();
    if (!record.windStrength.IsZero())
        for (uint32_t i = 0; i < count; ++i) nodes_[i].position -= record.windStrength * step;

    const float scale = placement.GetLargestScale();
    const bool facesCamera = record.alignment == kFacesCamera;
    Node node = {.position = placement.position,
                 .direction = placement.rotation.GetRow(record.alignment == 1 ? 2 : record.alignment == 2),
                 .length = 0,
                 .birth = curTime_,
                 .u = record.texStyle == kOncePerNode ? 1.f : 0,
                 .halfWidth = record.trailWidth * scale / 2};
    if (count == 0) return nodes_.Add(node);
    if (node.position.IsEqual(nodes_.GetNewest().position, kTolerance)) return;

    const auto isNear = [&](const Node &other) { return (node.position - other.position).Length() <= nodeLength_; };
    const bool slides = count >= 2 && isNear(nodes_.GetNewest()) && isNear(nodes_.GetNewest(1));
    if (!slides && count == maxNodes_) return;
    const Node &before = nodes_.GetNewest(slides);
    const Vector3 segment = node.position - before.position;
    node.length = before.length + segment.Length();
    node.u = before.u + (record.texStyle == kOncePerNode ? 1 : segment.Length() / (record.trailLength * scale));
    if (facesCamera) node.direction = segment;
    if (slides)
        nodes_.GetNewest() = node;
    else
        nodes_.Add(node);
    if (facesCamera) nodes_[0].direction = nodes_[1].direction;
}

// --- Geometry

void PolyTubeFx::UpdateGeometry(const math3d::Matrix &, const math3d::Matrix &) {
    points_.clear();
    if (samples_ > 0 && nodes_.GetCount() > 2)
        Smooth();
    else
        for (uint32_t i = 0; i < nodes_.GetCount(); ++i) points_.push_back(nodes_[i]);
    quadCount_ = points_.empty() ? 0 : uint32_t(points_.size() - 1);
    viewpoint_ = GetViewpoint();
}

// At each inner node, the curve is parallel to the line between the midpoints of the two adjacent segments.
void PolyTubeFx::Smooth() {
    Vector3 leaving = nodes_[0].position;
    for (uint32_t i = 1; i + 1 < nodes_.GetCount(); ++i) {
        const Vector3 &at = nodes_[i].position;
        const Vector3 back = (nodes_[i - 1].position - at) / 2, ahead = (nodes_[i + 1].position - at) / 2;
        const float length = EstimateLength(ahead - back);
        const Vector3 tangent = length > 0 ? (ahead - back) / length : Vector3{};
        AddCurve(nodes_[i - 1], leaving, at + tangent * back.Dot(tangent), nodes_[i]);
        leaving = at + tangent * ahead.Dot(tangent);
    }
    AddCurve(nodes_.GetNewest(1), leaving, nodes_.GetNewest().position, nodes_.GetNewest());
    points_.push_back(nodes_.GetNewest());

    if (GetRecord<Record>().alignment != kFacesCamera) return;
    for (size_t i = 1; i < points_.size(); ++i) points_[i].direction = points_[i].position - points_[i - 1].position;
    points_[0].direction = points_[1].direction;
}

// Adds the points of a curve, except the last.
void PolyTubeFx::AddCurve(const Node &from, const Vector3 &leaving, const Vector3 &arriving, const Node &to) {
    for (uint32_t i = 0; i <= samples_; ++i) {
        const float share = float(i) / float(samples_ + 1);
        const auto mix = [&](auto field) { return from.*field + (to.*field - from.*field) * share; };
        points_.push_back({math3d::BezierPoint(from.position, leaving, arriving, to.position, share),
                           mix(&Node::direction), mix(&Node::length), mix(&Node::birth), mix(&Node::u),
                           mix(&Node::halfWidth)});
    }
}

// --- Drawing

uint32_t PolyTubeFx::FillVertices(std::span<std::byte> bytes, uint32_t first) {
    const Record &record = GetRecord<Record>();
    const double now = curTime_;
    const float shake = record.distFrame.Sample(LifeFraction());
    const float shakeRate = (record.shakeLife != 0 ? kTurn / record.shakeLife * record.shakeFreq : 0) + shakePhase_;
    const float oldest = points_[0].length, perLength = GetLength() > 0 ? 1 / GetLength() : 1;
    const float perAge = 1 / record.sectionLifespan;
    const float uPerLength = record.texStyle == kByLength ? record.lenUvScale.Sample(now) * kUvUnit : perLength;
    const bool hasOwnU = record.texStyle == kOncePerNode || record.texStyle == kStaysInPlace;
    const bool facesCamera = record.alignment == kFacesCamera;
    const Colors colors = GetColors(record, alphaPercent_ * (1 - fade_.GetShare()));
    const Viewpoint viewpoint = viewpoint_;
    RibbonUv uv(GetSheetFrame(now * record.sprSpeedRate), uint32_t(record.textureClockRotate));
    if (record.textureFlip) uv.FlipAlong();
    TrailEdge edge(uv);

    const uint32_t count = std::min(uint32_t(AsVertices(bytes).size() / 6), quadCount_ - first);
    SfxVertex *out = AsVertices(bytes).data();
    const Node *const begin = &points_[first];
    for (const Node *point = begin; point <= begin + count; ++point) {
        const float length = point->length - oldest;
        const uint32_t color = colors.Get((now - point->birth) * perAge, length * perLength);
        const Float4 side =
            ToFloat4(facesCamera ? viewpoint.GetSide(point->position, point->direction) : point->direction);
        const Float4 squares = side * side;
        const float square = squares[0] + squares[1] + squares[2];
        const float unit = facesCamera && square > 0 ? 1 / _mm_sqrt_ss(_mm_set_ss(square))[0] : 1;
        Float4 middle = Load4(&point->position.x);
        if (shake != 0) middle += side * (unit * shake * float(std::cos((point->birth + now) * shakeRate)));
        const Float4 half = side * (unit * point->halfWidth);
        edge.Set(middle + half, middle - half, color, hasOwnU ? point->u : length * uPerLength);

        // Where the trail turns back, its sides would cross.
        if (point != begin) edge.EndQuad(out, point->direction.Dot(point[-1].direction) < 0), out += 6;
        if (point != begin + count) edge.BeginQuad(out);
    }
    return count;
}

} // namespace kivo::world
