#include "engine/world/sfx/ribbons/LeadingExFx.h"

#include "engine/common/Truncate.h"
#include "engine/math3d/Angles.h"
#include "engine/world/sfx/SfxGroup.h"
#include "engine/world/sfx/data/RibbonFxData.h"
#include "engine/world/sfx/draw/RibbonUv.h"
#include "engine/world/sfx/draw/Viewpoint.h"
#include "engine/world/sfx/particles/ParticleForces.h"
#include "engine/world/space/Transform.h"
#include "engine/world/track/TrackFactory.h"

namespace kivo::world {

using math3d::Color32;
using math3d::kTolerance;
using math3d::Vector2;
using math3d::Vector3;
using Record = LeadingExFxData;

namespace {

constexpr SfxBatchRule kRule = {.isDivisible = true};
constexpr uint32_t kGuidesPerPoint = 5;
constexpr uint32_t kSeeds = 1'000'000;
constexpr float kNoiseUnit = 100; // noiseDensity is the number of cells in this length

// These values are stored in files.
enum Movement : int32_t { kFlies, kLaidOut, kAnywhere };
enum ColorType : int32_t { kOfEffect, kByHead, kByPlace };
constexpr int32_t kRepeatsByLength = 1; // a value of textureStyle

// Two pseudo-random numbers from -1 to 1.
Vector2 HashNoise(uint32_t x) {
    const auto next = [&] {
        x ^= x << 13;
        return 1 - float((x * (x * x * 15731 + 789221) - 771171059) & 0x7FFFFFFF) * 0x1p-30f;
    };
    const float first = next();
    return {first, next()};
}

// Turns noise into values that are mostly near 0, with rare spikes.
Vector2 Sharpened(const Vector2 &noise) { return {std::pow(noise.x, 15.f), std::pow(noise.y, 15.f)}; }

// Rises smoothly from 0 to 1, like half a sine wave. Approximated by two parabolas.
float Ease(float share) {
    const float angle = math3d::kPi * (share + (share > 0.5f ? -1.5f : 0.5f));
    return (1 - (1.2732395f - 0.40528473f * std::abs(angle)) * angle) / 2;
}

Vector2 GetNoise(float cells, int32_t seed, bool sharpens) {
    const uint32_t cell = uint32_t(common::Truncate<int32_t>(cells)) + uint32_t(seed);
    Vector2 from = HashNoise(cell), to = HashNoise(cell + 1);
    if (sharpens) from = Sharpened(from), to = Sharpened(to);
    return from + (to - from) * Ease(cells - std::floor(cells));
}

} // namespace

// --- Creation

bool LeadingExFx::InitFromData(const SfxBaseData &base, int level) {
    if (!LeadingFxBase::InitFromData(base, level)) return false;
    const Record &record = GetRecord<Record>();
    if (!record.texture) common::LogError("LeadingExFx's texture load failed");
    density_ = std::max(uint32_t(GetLevelShare(level) * float(record.polyCount) + 0.5f), 1u);
    colors_.Init(record.colorFrame, density_);
    ChooseCapacity();
    SampleTrack();
    ArmEmission(0);
    DescribeRenderItem({kRule, SfxShape::TwoTriangles(), false, record.textureStyle != kRepeatsByLength});
    return true;
}

void LeadingExFx::ChooseCapacity() {
    const Record &record = GetRecord<Record>();
    float longest = record.polyLifeEnd * (record.polyMaxLength + 1);
    if (!isEndless_ && !root_->IsLoop()) longest = std::min(longest, lifeSpan_);
    capacity_ = ClampCount(std::ceil(record.polyPerSecond * longest), kMaxPoints / (density_ + 2), "ribbons");
}

void LeadingExFx::SampleTrack() {
    const Record &record = GetRecord<Record>();
    const TrackPtr track =
        record.leadingTrack.empty() ? nullptr : TrackFactory::Instance().LoadTrack(record.leadingTrack.c_str());
    float widest = 0;
    if (track) guide_.resize(kGuidesPerPoint * density_);
    for (size_t i = 0; i < guide_.size(); ++i) {
        track->SetTime(track->GetDuration() * float(i) / float(guide_.size()));
        guide_[i] = {track->GetTransform().position.x, track->GetTransform().position.y};
        widest = std::max(widest, guide_[i].Length());
    }
    margin_ = record.polyMaxSize + record.noiseScale + record.shakeOffset + widest * record.trackMaxScale;
}

// --- Life cycle

void LeadingExFx::ArmEmission(float time) {
    const Record &record = GetRecord<Record>();
    const bool isDue = record.emitAtBegin && record.polyPerSecond > 0;
    lastEmission_ = isDue ? time - 1 / record.polyPerSecond - kTolerance : time;
}

void LeadingExFx::Restart() {
    ArmEmission(0);
    ribbons_.clear();
    LeadingFxBase::Restart();
}

void LeadingExFx::SetCurTime(float time) {
    if (state_ == SfxState::Active)
        lastEmission_ += time - curTime_;
    else
        ArmEmission(time);
    LeadingFxBase::SetCurTime(time);
}

bool LeadingExFx::CanFinish() const { return !GetRecord<Record>().smoothShutdown || ribbons_.empty(); }

void LeadingExFx::AdvanceTime() {
    LeadingFxBase::AdvanceTime();
    if (state_ == SfxState::Active) Emit();
    const float step = root_->GetTimeStep();
    for (Ribbon &ribbon : ribbons_) {
        ribbon.age += step;
        if (ribbon.shakeSeed >= 0) ribbon.shakeSeed = int32_t(root_->GetRandom().NextInt(0, kSeeds));
        if (GetRecord<Record>().polyMovement == kFlies) ribbon.head += ribbon.speed * step;
    }
    std::erase_if(ribbons_, [](const Ribbon &ribbon) { return ribbon.age > ribbon.lastAge; });
}

// Ribbons for which there is no room stay due.
void LeadingExFx::Emit() {
    const double due = std::trunc((curTime_ - lastEmission_) * GetRecord<Record>().polyPerSecond);
    if (!(due >= 1)) return;
    const auto room = double(capacity_ - ribbons_.size());
    for (auto count = uint32_t(std::min(due, room)); count > 0; --count) ribbons_.push_back(RandomRibbon());
    if (due <= room) lastEmission_ = curTime_;
}

LeadingExFx::Ribbon LeadingExFx::RandomRibbon() const {
    const Record &record = GetRecord<Record>();
    utils::Random &random = root_->GetRandom();
    Ribbon ribbon = {};
    ribbon.angle = random.NextFloat(record.leadingStartAngle, record.leadingEndAngle);
    ribbon.size = random.NextFloat(record.polyMinSize, record.polyMaxSize);
    ribbon.repeats =
        float(int32_t(random.NextInt(uint32_t(record.trackMinRepeat), uint32_t(record.trackMaxRepeat + 1))));
    ribbon.trackScale = random.NextFloat(record.trackMinScale, record.trackMaxScale);
    ribbon.length = std::max(kTolerance, random.NextFloat(record.polyMinLength, record.polyMaxLength));
    const float life = std::max(kTolerance, random.NextFloat(record.polyLifeStart, record.polyLifeEnd));
    ribbon.speed = 1 / life;
    ribbon.lastAge = (ribbon.length + 1) * life;
    ribbon.noiseSeed = record.noiseScale > 0 ? int32_t(random.NextInt(0, kSeeds)) : -1;
    ribbon.shakeSeed = record.shakeOffset > 0 ? int32_t(random.NextInt(0, kSeeds)) : -1;
    if (record.polyMovement == kLaidOut) ribbon.head = ribbon.length;
    if (record.polyMovement == kAnywhere) ribbon.head = random.NextFloat(0, ribbon.length + 1);
    return ribbon;
}

// --- Geometry

// Offset from the straight line, before the ribbon's rotation. `distance` is the length of that line.
Vector2 LeadingExFx::GetDetour(const Ribbon &ribbon, float position, float distance) const {
    const Record &record = GetRecord<Record>();
    const float turns = ribbon.repeats * position, cells = position * distance * record.noiseDensity / kNoiseUnit;
    Vector2 detour = guide_[FindSample(turns - std::floor(turns), guide_.size())] * ribbon.trackScale;
    if (ribbon.noiseSeed >= 0) detour = detour + GetNoise(cells, ribbon.noiseSeed, false) * record.noiseScale;
    if (ribbon.shakeSeed >= 0)
        detour = detour + GetNoise(cells, ribbon.shakeSeed, record.shakeSmooth) * record.shakeOffset;

    const float fadeIn = record.polyStartTime * ribbon.speed, fadeOut = record.polyEndTime * ribbon.speed;
    return detour * (position < fadeIn ? position / fadeIn : 1 - position < fadeOut ? (1 - position) / fadeOut : 1);
}

// Cuts the ribbon off where it extends beyond the start or the end.
void LeadingExFx::FindPoints(const Ribbon &ribbon) {
    const Vector3 displacement = end_ - start_;
    const float distance = displacement.Length(), density = float(density_);
    math3d::Matrix3 frame;
    frame.MakeDirectionRoll(displacement, ribbon.angle);
    const float first = std::ceil(std::max(ribbon.head - 1, 0.f) * density);
    const float count = std::floor(std::min(ribbon.head, ribbon.length) * density) - first + 1;

    points_.clear();
    if (!(count >= 1)) return;
    if (ribbon.head > 1) points_.push_back({end_, 1});
    for (float i = 0; i < std::min(count, density + 1); ++i) {
        const float position = std::clamp(ribbon.head - (first + i) / density, 0.f, 1.f);
        const auto [x, y] = GetDetour(ribbon, position, distance);
        points_.push_back({start_ + displacement * position + frame.GetRow(0) * x + frame.GetRow(1) * y, position});
    }
    if (ribbon.length > ribbon.head) points_.push_back({start_, 0});
}

// Where two quads meet, they use the average of their sides.
void LeadingExFx::AddQuads(const Ribbon &ribbon, const Viewpoint &viewpoint, const RibbonUv &uv) {
    const Record &record = GetRecord<Record>();
    const float repeats = record.textureStyle == kRepeatsByLength ? record.lenUvScale * (end_ - start_).Length() : 1;
    const Color32 whole = record.colorType == kByHead ? colors_.AtFraction(ribbon.head / (ribbon.length + 1))
                                                      : record.colorFrame.Sample(LifeFraction());
    const auto findSide = [&](size_t from) {
        const Vector3 side =
            viewpoint.GetSide(points_[from].position, points_[from + 1].position - points_[from].position);
        const float length = EstimateLength(side);
        return length > 0 ? side * (ribbon.size / length) : side;
    };

    Vector3 before;
    SfxVertex a = {}, b = {};
    for (size_t i = 0; i < points_.size() && points_.size() > 1; ++i) {
        const auto &[position, place] = points_[i];
        const Vector3 after = i + 1 < points_.size() ? findSide(i) : before;
        const Vector3 side = i == 0 ? after : (before + after) / 2;
        const uint32_t color = ToVertexColor(
            WithAlphaTimes(record.colorType == kByPlace ? colors_.AtFraction(place) : whole, alphaPercent_));
        const Vector2 along = uv.At((ribbon.head - place) * repeats / ribbon.length);
        const SfxVertex c = {position - side, color, along}, d = {position + side, color, along + uv.GetAcross()};
        if (i > 0) vertices_.insert(vertices_.end(), {a, b, c, c, b, d});
        a = c, b = d, before = after;
    }
}

void LeadingExFx::UpdateGeometry(const math3d::Matrix &, const math3d::Matrix &) {
    vertices_.clear();
    if (!IsPlaying() || guide_.empty()) return;
    FindEnds();
    if (const float distance = (end_ - start_).Length(); distance <= kTolerance || !std::isfinite(distance)) return;
    const Record &record = GetRecord<Record>();
    const RibbonUv uv(GetSheetFrame(curTime_ * record.sprSpeed), uint32_t(record.textureClockRotate));
    for (const Ribbon &ribbon : ribbons_) {
        FindPoints(ribbon);
        AddQuads(ribbon, Viewpoint(*GetViewer()), uv);
    }
}

uint32_t LeadingExFx::FillVertices(std::span<std::byte> bytes, uint32_t first) {
    const size_t count = std::min(AsVertices(bytes).size(), vertices_.size() - 6 * first);
    std::copy_n(vertices_.data() + 6 * first, count, AsVertices(bytes).data());
    return uint32_t(count / 6);
}

} // namespace kivo::world
