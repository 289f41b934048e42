#include "engine/world/sfx/ribbons/PolyTubeExFx.h"

#include "engine/world/sfx/SfxGroup.h"
#include "engine/world/sfx/data/RibbonFxData.h"
#include "engine/world/sfx/ribbons/TrailEdge.h"

namespace kivo::world {

using math3d::kTolerance;
using math3d::Vector3;
using Record = PolytubeExFxData;

namespace {

constexpr SfxBatchRule kRule = {
    .name = "SamePolyTubeEies", .maxShapes = 1332, .isDivisible = true, .tooLarge = "poly num"};
constexpr float kMinSectionLength = 2;
constexpr float kJump = 100'000;    // longer segments are neither split nor smoothed
constexpr float kUnturned = 0.999f; // cosine; smaller turns are ignored
constexpr float kMaxDivisions = 500;

} // namespace

bool PolyTubeExFx::InitFromData(const SfxBaseData &base, int level) {
    if (!TrailFxBase::InitFromData(base, level)) return false;
    const Record &record = GetRecord<Record>();
    if (record.sectionMaxLen < kMinSectionLength)
        common::LogError("polytube ex max len error: %s : %s", root_->GetFileName().c_str(), record.name.c_str());
    splitLength_ = float(6 - std::clamp(level, 0, 4)) * std::max(record.sectionMaxLen, kMinSectionLength) / 2;
    if (record.colorStyle == kByAge) InitColors(record.colorFrame, record.sectionLifespan * 60);
    if (record.colorStyle == kAlongTrail) InitColors(record.colorFrame, 100);
    return InitTrail(kRule, record.parentLevel != 0, record.texStyle == kStretched);
}

// --- Life cycle

void PolyTubeExFx::Restart() {
    TrailFxBase::Restart();
    nodes_.Clear();
}

void PolyTubeExFx::OnEnterScene(IScene &scene) {
    TrailFxBase::OnEnterScene(scene);
    if (state_ == SfxState::ShuttingDown) Shutdown();
}

void PolyTubeExFx::OnStateChanged(SfxState) {
    if (state_ == SfxState::Shutdown) nodes_.Clear();
    if (state_ == SfxState::Active) lastPlacement_ = GetPlacement();
}

void PolyTubeExFx::AdvanceTime() {
    TrailFxBase::AdvanceTime();
    if (state_ == SfxState::Shutdown) return;
    const Record &record = GetRecord<Record>();
    const Transform placement = GetPlacement();
    const float step = root_->GetTimeStep();
    while (!nodes_.IsEmpty() && record.sectionLifespan < nodes_[0].age + step) nodes_.RemoveOldest();
    if (nodes_.GetCount() < 2) nodes_.Clear();
    MoveNodes(step);
    if (state_ == SfxState::Active) Follow(placement, step);
    lastPlacement_ = placement;
    const float shake = std::max(record.distFrame.GetMaxValue(), -record.distFrame.GetMinValue());
    SetReachOf(nodes_, std::abs(record.width * placement.scale.x) + shake);
}

// --- Nodes

void PolyTubeExFx::MoveNodes(float step) {
    const Record &record = GetRecord<Record>();
    const bool flies = record.inertiaInit > kTolerance || record.centrifuge > kTolerance;
    for (uint32_t i = 0; i < nodes_.GetCount(); ++i) {
        Node &node = nodes_[i];
        node.age += step;
        node.position -= record.windStrength * step;
        if (flies) node.position += node.velocity * (std::pow(std::max(record.speedFalloff, 0.f), node.age) * step);
    }
}

Vector3 PolyTubeExFx::GetAxis(const Transform &placement) const {
    const int32_t alignment = GetRecord<Record>().alignment;
    return placement.rotation.GetRow(alignment == 1 ? 2 : alignment != 2).Normalized();
}

// Roughly how far the outer side swings from one node to the other.
float PolyTubeExFx::GetBend(const Node &newer, const Node &older) const {
    if (GetRecord<Record>().alignment == kFacesCamera) return 0;
    return (1 - newer.direction.Dot(older.direction)) * (newer.width + older.width) / 4;
}

void PolyTubeExFx::Follow(const Transform &placement, float step) {
    const Record &record = GetRecord<Record>();
    const Vector3 displacement = placement.position - lastPlacement_.position,
                  throughAir = displacement + record.windStrength * step;
    const Vector3 axis = GetAxis(placement);
    if (throughAir.IsZero() && axis.Dot(GetAxis(lastPlacement_)) >= kUnturned) return;

    Node node = {.position = placement.position,
                 .velocity = step != 0 ? throughAir * (record.inertiaInit / step) : Vector3{},
                 .direction = axis,
                 .width = record.width * placement.scale.x,
                 .age = 0};
    if (record.alignment != kFacesCamera) node.velocity += axis * ((1 - axis.Dot(displacement)) * record.centrifuge);
    while (nodes_.GetCount() < 2) nodes_.Add(node);
    nodes_.GetNewest() = node;

    const float length = (node.position - nodes_.GetNewest(1).position).Length();
    if (!(length > splitLength_ && length < kJump) && !(GetBend(node, nodes_.GetNewest(1)) / 2 > splitLength_)) return;
    if (nodes_.GetCount() == kMaxNodes) {
        if (!std::exchange(hasLoggedNodes_, true)) ClampCount(kMaxNodes + 1, kMaxNodes, "nodes");
        nodes_.RemoveOldest();
    }
    nodes_.Add(node);
}

// --- Geometry

// A segment seen end-on takes the direction of the one before it. The oldest node takes that of the first segment.
void PolyTubeExFx::FaceCamera(const Viewpoint &viewpoint) {
    for (uint32_t i = 1; i < nodes_.GetCount(); ++i) {
        const Vector3 side = viewpoint.GetSide(nodes_[i].position, nodes_[i].position - nodes_[i - 1].position);
        nodes_[i].direction = side.IsZero() ? nodes_[i - 1].direction : side.Normalized();
        if (i == 1) nodes_[0].direction = nodes_[1].direction;
    }
}

// Offset from a node to the control point on its newer side. Zero at both ends of the trail.
Vector3 PolyTubeExFx::GetTangent(uint32_t node) {
    const bool isInner = node > 0 && node + 1 < nodes_.GetCount();
    return isInner ? (nodes_[node + 1].position - nodes_[node - 1].position) / 4 : Vector3{};
}

uint32_t PolyTubeExFx::CountDivisions(const Node &newer, const Node &older) {
    const float length = (newer.position - older.position).Length();
    const float divisions = std::trunc(std::max(length < kJump ? length : 0, GetBend(newer, older)) / splitLength_);
    if (divisions > kMaxDivisions && !std::exchange(hasLoggedDivisions_, true))
        common::LogError("smooth_num too large, maybe something error occurred, %s", root_->GetFileName().c_str());
    return sections_.size() < kMaxSections ? uint32_t(std::min(divisions, kMaxDivisions)) : 0;
}

void PolyTubeExFx::UpdateGeometry(const math3d::Matrix &, const math3d::Matrix &) {
    sections_.clear();
    if (GetRecord<Record>().alignment == kFacesCamera) FaceCamera(GetViewpoint());
    float total = 0;
    for (uint32_t i = nodes_.GetCount(); i-- > 0;) {
        const Node &node = nodes_[i];
        sections_.push_back({node.position, node.direction, node.width, node.age, total});
        if (i == 0) break;

        const Node &older = nodes_[i - 1];
        const float length = (node.position - older.position).Length();
        const Vector3 leaving = node.position - GetTangent(i), arriving = older.position + GetTangent(i - 1);
        const uint32_t divisions = CountDivisions(node, older);
        for (uint32_t inner = 1; inner + 2 <= divisions; ++inner) {
            const float share = float(inner) / float(divisions);
            const auto mix = [&](auto field) { return node.*field + (older.*field - node.*field) * share; };
            sections_.push_back({math3d::BezierPoint(node.position, leaving, arriving, older.position, share),
                                 mix(&Node::direction).Normalized(), mix(&Node::width), mix(&Node::age),
                                 total + length * share});
        }
        total += length;
    }
    quadCount_ = total >= kTolerance ? uint32_t(sections_.size() - 1) : 0;
}

// --- Drawing

uint32_t PolyTubeExFx::FillVertices(std::span<std::byte> bytes, uint32_t first) {
    const Record &record = GetRecord<Record>();
    const double now = curTime_;
    const float shake = record.shakeFreq != 0 ? record.distFrame.Sample(LifeFraction()) : 0;
    const float perLength = 1 / sections_.back().length, perAge = 1 / record.sectionLifespan;
    const float uPerLength = record.texStyle >= 1 && record.texStyle <= 3 ? record.lenUvScale : perLength;
    // The nodes are in the middle of the width if the trail faces the camera, otherwise at one edge.
    const float behind = record.alignment == kFacesCamera ? 0.5f : 0;
    const Colors colors = GetColors(record, alphaPercent_);
    // This effect counts quarter turns in the other direction.
    RibbonUv uv(GetSheetFrame(now * record.sprSpeedRate), 4 - uint32_t(record.textureClockRotate));
    if (record.textureFlip) uv.FlipAcross();
    TrailEdge edge(uv);

    const uint32_t count = std::min(uint32_t(AsVertices(bytes).size() / 6), quadCount_ - first);
    SfxVertex *out = AsVertices(bytes).data();
    const Section *const begin = &sections_[first];
    for (const Section *section = begin; section <= begin + count; ++section) {
        const uint32_t color = colors.Get(section->age * perAge, section->length * perLength);
        float aside = -behind * section->width;
        if (shake != 0) aside += shake * std::cos((section->age - 2 * now) * record.shakeFreq);
        const Float4 across = Load4(&section->direction.x), side = Load4(&section->position.x) + across * aside;
        edge.Set(side, side + across * section->width, color, section->length * uPerLength);
        if (section != begin) edge.EndQuad(out), out += 6;
        if (section != begin + count) edge.BeginQuad(out);
    }
    return count;
}

} // namespace kivo::world
