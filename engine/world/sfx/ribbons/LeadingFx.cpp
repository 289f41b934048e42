#include "engine/world/sfx/ribbons/LeadingFx.h"

#include "engine/math3d/Angles.h"
#include "engine/world/sfx/SfxFileChain.h"
#include "engine/world/sfx/SfxGroup.h"
#include "engine/world/sfx/SfxRandom.h"
#include "engine/world/sfx/data/RibbonFxData.h"
#include "engine/world/sfx/draw/RibbonUv.h"
#include "engine/world/sfx/draw/Viewpoint.h"
#include "engine/world/sfx/particles/ParticleForces.h"
#include "engine/world/space/Transform.h"

namespace kivo::world {

using math3d::kPi;
using math3d::kRadiansPerDegree;
using math3d::kTolerance;
using math3d::Matrix3;
using math3d::Vector2;
using math3d::Vector3;
using Record = LeadingFxData;

namespace {

constexpr SfxBatchRule kRule = {.name = "SameLeadings", .maxShapes = 1999, .isDivisible = true};
constexpr float kEndWidth = 1.f / 3; // relative to the width in between
constexpr uint32_t kSectionsInPart = 64;

enum TexStyle : int32_t { kStretched, kOncePerSegment, kByLength }; // stored in files

// The shortest rotation from the x axis to `direction`.
Matrix3 TurnTo(Vector3 direction) {
    if (direction.y == 0 && direction.z == 0) direction.z = 0.001f; // otherwise there would be no rotation axis
    Matrix3 turn;
    turn.MakeAxisAngle(Vector3{1, 0, 0}.Cross(direction).Normalized(), std::acos(std::clamp(direction.x, -1.f, 1.f)));
    return turn;
}

Matrix3 FaceCamera(const Vector3 &direction, Vector3 side) {
    if (const float length = EstimateLength(side); length > 0) side = side / length;
    Matrix3 frame;
    frame.SetRows(direction, direction.Cross(side), side);
    return frame;
}

} // namespace

bool LeadingFx::InitFromData(const SfxBaseData &base, int level) {
    if (!LeadingFxBase::InitFromData(base, level)) return false;
    const Record &record = GetRecord<Record>();
    if (!record.texture) common::LogError("LeadingFx's texture load failed");
    if (record.pieceCount < 1 || record.segCount < 0) {
        common::LogError("Failed to create Leading-fx");
        return false;
    }
    const auto sections = uint32_t(record.pieceCount * (record.segCount + 2));
    if (!SfxFileChain::Affords(sections / kSectionsInPart)) return false;
    if (record.sprRandom && record.HasSheet())
        sheetStart_ = root_->GetRandom().NextFloat(0, record.texture->GetFrameTimeLength()) / 1000;
    DescribeRenderItem({.rule = kRule, .clampsTexture = record.texStyle == kStretched});

    sections_.resize(sections);
    torques_.resize(size_t(record.segCount));
    uvStarts_.resize(size_t(record.pieceCount));
    if (utils::Random random = SeededRandom(uint32_t(record.uvStartRandom)); record.uvStartRandom >= 1)
        for (float &start : uvStarts_) start = random.NextFloat(0, 1);
    margin_ = std::abs(record.width) + std::abs(record.torquePercent);
    return true;
}

// --- Life cycle

void LeadingFx::SetCurTime(float time) {
    torqueTime_ = time;
    LeadingFxBase::SetCurTime(time);
}

void LeadingFx::OnStateChanged(SfxState old) {
    LeadingFxBase::OnStateChanged(old);
    if (IsPlaying()) torqueTime_ = 0;
    // A beam that is restarted while it plays continues without a jump.
    if (old == SfxState::Shutdown) rotation_ = scroll_ = 0;
}

void LeadingFx::AdvanceTime() {
    LeadingFxBase::AdvanceTime();
    if (root_->GetPlayRate() < kTolerance) return;
    const Record &record = GetRecord<Record>();
    const float step = root_->GetTimeStep();
    rotation_ = std::fmod(rotation_ + step * record.rotSpeed * kRadiansPerDegree, math3d::kTurn);
    scroll_ = std::fmod(scroll_ + step * record.uvSpeed, 1.f);
    if (torqueTime_ != 0 && (curTime_ - torqueTime_) * 1000 <= record.torqueInterval) return;
    torqueTime_ = curTime_;
    for (float &torque : torques_) torque = root_->GetRandom().NextFloat(-1, 1) * record.torquePercent;
}

// --- Geometry

void LeadingFx::UpdateGeometry(const math3d::Matrix &, const math3d::Matrix &) {
    if (!IsPlaying()) return;
    FindEnds();
    if (root_->GetPlayRate() < kTolerance) return;
    length_ = (end_ - start_).Length();
    if (length_ <= kTolerance || !std::isfinite(length_)) {
        length_ = 0;
        return;
    }
    const Vector3 direction = (end_ - start_) / length_;
    PlaceSections(GetRecord<Record>().faceCamera
                      ? FaceCamera(direction, Viewpoint(*GetViewer()).GetSide(start_, direction))
                      : TurnTo(direction));
}

// The first row of `frame` points along the beam.
void LeadingFx::PlaceSections(const Matrix3 &frame) {
    const Record &record = GetRecord<Record>();
    const int last = record.segCount + 1;
    const float between = kPi / float(record.pieceCount);
    const float first = rotation_ + (record.faceCamera ? (between + kPi) / 2 : record.startAngle * kRadiansPerDegree);
    const Vector3 segment = (end_ - start_) / float(last);

    Section *section = sections_.data();
    for (int piece = 0; piece < record.pieceCount; ++piece) {
        for (int i = 0; i <= last; ++i) {
            const float angle = first + float(piece) * between + record.twistAngle * float(i) / float(last);
            const Vector3 side = frame.GetRow(1) * std::sin(angle) + frame.GetRow(2) * std::cos(angle);
            const bool isEnd = i == 0 || i == last;
            const Vector3 middle = segment * float(i) + side * (isEnd ? 0 : torques_[size_t(i - 1)]);
            const Vector3 half = side * (record.width * (isEnd ? kEndWidth : 1));
            *section++ = {middle - half, middle + half};
        }
    }
}

// --- Drawing

uint32_t LeadingFx::GetQuadCount() const { return length_ > 0 ? uint32_t(sections_.size() - uvStarts_.size()) : 0; }

float LeadingFx::GetTextureStep() const {
    const Record &record = GetRecord<Record>();
    if (record.texStyle == kOncePerSegment) return 1;
    const float repeats = record.texStyle == kByLength
                              ? record.lenUvScaleFrame.Sample(LifeFraction()) * length_ * LeadingExFxData::kUvUnit
                              : 1;
    return repeats / float(record.segCount + 1);
}

uint32_t LeadingFx::FillVertices(std::span<std::byte> bytes, uint32_t first) {
    const Record &record = GetRecord<Record>();
    const uint32_t color = ToVertexColor(WithAlphaTimes(record.colorFrame.Sample(LifeFraction()), alphaPercent_));
    const RibbonUv uv(GetSheetFrame(sheetStart_ + curTime_ * record.sprSpeed),
                      std::min(uint32_t(record.textureClockRotate), 3u));
    const Vector2 across = uv.GetAcross();
    const Vector3 start = start_;
    const float step = GetTextureStep();
    const uint32_t segments = uint32_t(record.segCount) + 1;
    const uint32_t end = std::min(first + uint32_t(AsVertices(bytes).size() / 4), GetQuadCount());

    SfxVertex *out = AsVertices(bytes).data();
    for (uint32_t quad = first; quad < end;) {
        const uint32_t piece = quad / segments, pieceEnd = std::min(end, (piece + 1) * segments);
        const float shift = uvStarts_[piece] - scroll_;
        int32_t segment = int32_t(quad % segments);
        Vector2 from = uv.At(float(segment) * step + shift);
        for (const Section *section = &sections_[quad + piece]; quad < pieceEnd; ++quad, ++section) {
            const Vector2 to = uv.At(float(++segment) * step + shift);
            *out++ = {section[0].left + start, color, from + across};
            *out++ = {section[1].left + start, color, to + across};
            *out++ = {section[1].right + start, color, to};
            *out++ = {section[0].right + start, color, from};
            from = to;
        }
    }
    return end - first;
}

} // namespace kivo::world
