#include "engine/world/sfx/particles/EmissionShape.h"

#include "engine/common/log/LogPrint.h"
#include "engine/math3d/Angles.h"
#include "engine/world/sfx/SfxRandom.h"
#include "engine/world/sfx/data/EmitterData.h"
#include "engine/world/space/Transform.h"

// Recorded games depend on the order of the random numbers, but compilers may evaluate arguments and operands in any
// order. So each statement draws at most one number.

namespace kivo::world {

using math3d::Vector3;
using utils::Random;

namespace {

constexpr Vector3 kDown = {0, -1, 0};
constexpr float kMinSamples = 128, kMaxSamples = 16384; // for the bounds

// Roughly how far a particle gets in the longest life.
Vector3 EstimateDisplacement(const EmitterData &record, const Vector3 &velocity) {
    const float life = std::max(record.maxSpriteLifespan, 0.f), friction = record.friction;
    const Vector3 gravity = record.accelForward * record.gravity;
    const Vector3 free = velocity * life + gravity * (life * life / 2);
    if (friction * life <= 1) return free * ((2 - friction * life) / 2);
    return free * (0.5f / (friction * life)) + gravity * ((life - 1 / friction) / friction);
}

} // namespace

Vector3 RandomDirection(Random &random) {
    const float x = random.NextFloat(-1, 1);
    const float y = random.NextFloat(-1, 1);
    const float z = random.NextFloat(-1, 1);
    return Vector3{x, y, z}.Normalized();
}

bool EmissionShape::Init(const EmitterData &record) {
    record_ = &record;
    const Vector3 &normal = record.planeDir;
    math3d::Matrix3 turn;
    turn.MakeAxisAngle(normal, record.emissionDirDegreeFrame.Sample(0.5f) * math3d::kRadiansPerDegree);
    u_ = Rotated(normal.Cross(std::abs(normal.y) == 1 ? Vector3{1, 0, 0} : Vector3{0, 1, 0}), turn);
    v_ = normal.Cross(u_);

    const TrackPoints &track = record.trackPoints;
    if (record.emissionType == Outline && record.shapeSamples.points.empty())
        common::LogError("invalid track shape info");
    else if (record.emissionType == Track &&
             (track.positions.empty() || track.positions.size() != track.directions.size()))
        common::LogError("invalid track point info");
    else
        return true;
    return false;
}

bool EmissionShape::Exists() const { return record_->emissionType < kTypeCount; }
math3d::Matrix3 EmissionShape::GetFrame() const {
    math3d::Matrix3 frame;
    frame.SetRows(-v_, record_->planeDir, -u_);
    return frame;
}

float EmissionShape::GetRadius(double lifeFraction) const { return record_->emissionRadiusFrame.Sample(lifeFraction); }

float EmissionShape::SampleShellRadius(float radius, Random &random) const {
    const float thickness = record_->refThickerLen;
    return record_->inside ? random.NextFloat(thickness, radius) : random.NextFloat(radius, radius + thickness);
}

Vector3 EmissionShape::SampleRing(float radius, Random &random) const {
    const Vector3 outwards = record_->planeDir.Cross(RandomDirection(random)).Normalized();
    return outwards * SampleShellRadius(radius, random);
}

// Direction from the tip of the cone.
Vector3 EmissionShape::SampleCone(float radius, Random &random) const {
    const float alongV = random.NextFloat(-1, 1);
    const float alongU = random.NextFloat(-1, 1);
    const float share = record_->inside ? random.NextFloat(0, 1) : 1;
    const float reach = record_->inside ? random.NextFloat(0, radius * share) : radius;
    const Vector3 target =
        (u_ * alongU + v_ * alongV).Normalized() * reach + record_->planeDir * (record_->emissionHeight * share);
    const bool isTip = std::abs(target.x) + std::abs(target.y) + std::abs(target.z) < math3d::kTolerance;
    return isTip ? target : target.Normalized();
}

SpawnPoint EmissionShape::SampleFan(float radius, Random &random) const {
    const float height = record_->emissionHeight;
    const float halfAngle = radius == 0 ? 0 : std::atan(radius / height);
    const float angle = random.NextFloat(-halfAngle, halfAngle);
    const Vector3 direction = record_->planeDir * std::cos(angle) + u_ * std::sin(angle);
    const float reach =
        record_->inside ? random.NextFloat(0, height) : random.NextFloat(height, height + record_->refThickerLen);
    return {direction * reach, direction};
}

Vector3 EmissionShape::SampleBox(float radius, Random &random) const {
    const float thickness = record_->refThickerLen;
    const float x = random.NextFloat(-radius, radius);
    const float y = random.NextFloat(-record_->emissionHeight, record_->emissionHeight);
    const float z = random.NextFloat(-thickness, thickness);
    if (record_->inside) return {x, y, z};
    if (random.NextInt(0, 2) != 0) return {x, y, z > 0 ? thickness : -thickness};
    return {x > 0 ? radius : -radius, y, z};
}

Vector3 EmissionShape::SampleOutline(float radius, Random &random) const {
    const auto &[points, halfCell] = record_->shapeSamples;
    const float y = random.NextFloat(-record_->emissionHeight, record_->emissionHeight);
    const math3d::Vector2 cell = points[random.NextInt(0, uint32_t(points.size()))];
    const float x = random.NextFloat(-halfCell.x, halfCell.x) + cell.x;
    const float z = random.NextFloat(-halfCell.y, halfCell.y) + cell.y;
    return {x * radius, y, z * radius};
}

SpawnPoint EmissionShape::SampleAtUnitSpeed(float radius, Random &random) {
    const Vector3 &normal = record_->planeDir;
    switch (record_->emissionType) {
    case Sphere: {
        const Vector3 direction = RandomDirection(random);
        return {direction * SampleShellRadius(radius, random), direction};
    }
    case Ring:
        return {SampleRing(radius, random), normal};
    case Cone:
        return {{}, SampleCone(radius, random)};
    case Cylinder:
    case Radial: {
        const Vector3 onRing = SampleRing(radius, random);
        const float height = random.NextFloat(0, record_->emissionHeight);
        return {onRing + normal * height, record_->emissionType == Radial ? onRing : normal};
    }
    case Fan:
        return SampleFan(radius, random);
    case Box:
        return {SampleBox(radius, random), kDown};
    case Outline:
        return {SampleOutline(radius, random), kDown};
    case Track: {
        const TrackPoints &track = record_->trackPoints;
        const auto count = uint32_t(track.positions.size());
        const uint32_t index = record_->emitsInTrackOrder ? nextTrackPoint_++ % count : random.NextInt(0, count);
        return {track.positions[index] * radius, track.directions[index]};
    }
    default:
        return {{}, RandomDirection(random)};
    }
}

SpawnPoint EmissionShape::Sample(float radius, Random &random) {
    SpawnPoint point = SampleAtUnitSpeed(radius, random);
    point.velocity *= random.NextFloat(record_->minSpriteVelocity, record_->maxSpriteVelocity);
    return point;
}

// Number of random numbers that one particle takes. The same for all particles of a record.
uint32_t EmissionShape::CountNumbersOfOne() const {
    Random drawn = SeededRandom(1), counted = drawn;
    EmissionShape(*this).Sample(1, drawn);
    uint32_t count = 0;
    for (; counted.GetState() != drawn.GetState(); ++count) counted.Advance();
    return count;
}

EmissionBounds EmissionShape::EstimateEmissionBounds() const {
    const float wanted = record_->particlesPerSecond * record_->maxSpriteLifespan * 2;
    const auto samples = uint32_t(std::clamp(wanted, kMinSamples, kMaxSamples));
    Random random = SeededRandom(1);
    EmissionShape trial = *this;
    AABB box;
    box.SetEmpty();
    for (uint32_t i = 0; i < samples; ++i) {
        const auto [start, velocity] = trial.Sample(GetRadius(float(i) / float(samples)), random);
        const Vector3 end = start + EstimateDisplacement(*record_, velocity);
        box.min = Min(box.min, Min(start, end));
        box.max = Max(box.max, Max(start, end));
    }
    box.SetMinMax(Vector3(box.min), Vector3(box.max));
    return {box, samples * CountNumbersOfOne()};
}

} // namespace kivo::world
