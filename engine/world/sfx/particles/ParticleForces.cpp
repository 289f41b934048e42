#include "engine/world/sfx/particles/ParticleForces.h"

#include "engine/math3d/Angles.h"
#include "engine/world/sfx/SfxGroup.h"
#include "engine/world/sfx/data/ForceFxData.h"
#include "engine/world/sfx/particles/Emitter.h"

#include <sstream>

namespace kivo::world {

using math3d::kTolerance;
using math3d::Vector3;

namespace {

Vector3 Flat(const Vector3 &v) { return {v.x, 0, v.z}; }

// Strength of a magnet or a vortex at a distance, from 0 to 1.
float GetReach(const auto &record, float distance) {
    enum { kLinear = 1, kSquared = 2 };
    if (record.affectRangeType != kLinear && record.affectRangeType != kSquared) return 1;
    const float left = std::max(0.f, 1 - distance / record.affectRange);
    return record.affectRangeType == kSquared ? left * left : left;
}

float GetWaveHeight(const ParticleForceWaveData &record, float distance) {
    enum { kLinear = 1, kCosine = 2 };
    const float gone = std::min(distance, record.affectRange) / record.affectRange;
    if (record.attenuationMode == kLinear) return 1 - gone;
    return record.attenuationMode == kCosine ? (std::cos(gone * math3d::kPi) + 1) / 2 : 1;
}

} // namespace

float EstimateLength(const Vector3 &v) {
    const float x = std::abs(v.x), y = std::abs(v.y), z = std::abs(v.z);
    return 0.75f * std::max({x, y, z}) + 0.25f * (x + y + z);
}

void ParticleForceBase::UpdateForces() {
    std::istringstream names(GetRecord<ParticleForceBaseData>().affectEmitters);
    for (std::string name; std::getline(names, name, ',');)
        if (auto *emitter = dynamic_cast<Emitter *>(root_->GetSubSfxByName(name.c_str()))) emitter->AddForce(*this);
}

void ParticleForceBase::Apply(Particles &particles, const Transform &reference, int frames) const {
    if (!GetSpaceNode() || state_ != SfxState::Active) return;
    Transform placement = GetSpaceNode()->GetWorldTransform();
    placement.CombineInverse(reference);
    ApplyAt(particles, placement, LifeFraction(), float(frames));
}

void ParticleForceMagnet::ApplyAt(Particles &particles, const Transform &placement, double life, float frames) const {
    const auto &record = GetRecord<ParticleForceMagnetData>();
    const float strength = record.strengthFrame.Sample(life) * frames;
    for (uint32_t i = 0; i < particles.count; ++i) {
        const Vector3 inwards = placement.position - particles.position[i];
        if (const float distance = EstimateLength(inwards); distance > kTolerance)
            particles.velocity[i] += inwards * (strength / distance * GetReach(record, distance));
    }
}

void ParticleForceVortex::ApplyAt(Particles &particles, const Transform &placement, double life, float frames) const {
    const auto &record = GetRecord<ParticleForceVortexData>();
    const float swirl = record.vortexForce.Sample(life) * frames, pull = record.radialForce.Sample(life) * frames;
    for (uint32_t i = 0; i < particles.count; ++i) {
        const Vector3 inwards = Flat(placement.position - particles.position[i]), round = {inwards.z, 0, -inwards.x};
        if (const float distance = EstimateLength(inwards); distance > kTolerance)
            particles.velocity[i] += (inwards * pull + round * swirl) * (GetReach(record, distance) / distance);
    }
}

void ParticleForceScale::ApplyAt(Particles &particles, const Transform &placement, double life, float) const {
    enum { kOnlyPlaces = 1, kOnlySizes = 2 };
    const auto &record = GetRecord<ParticleForceScaleData>();
    const float factor = record.scaleForce.Sample(life);
    for (uint32_t i = 0; i < particles.count; ++i) {
        if (record.affectType != kOnlyPlaces) particles.drawnScale[i] *= factor;
        if (record.affectType != kOnlySizes)
            particles.drawnPosition[i] += (particles.position[i] - placement.position) * (factor - 1);
    }
}

void ParticleForceWave::ApplyAt(Particles &particles, const Transform &placement, double life, float) const {
    enum { kSphere = 0, kRing = 1 };
    const auto &record = GetRecord<ParticleForceWaveData>();
    const float strength = record.strengthFrame.Sample(life);
    const float length = record.waveLengthFrame.Sample(life);
    if (length == 0) return;
    const Vector3 up = placement.rotation.GetRow(1), forward = placement.rotation.GetRow(2);
    for (uint32_t i = 0; i < particles.count; ++i) {
        const Vector3 outwards = particles.position[i] - placement.position;
        const float along = record.waveShape == kSphere ? EstimateLength(outwards)
                            : record.waveShape == kRing ? EstimateLength(Flat(outwards))
                                                        : outwards.Dot(forward);
        if (along == 0) continue;
        const float height = strength * std::sin(along / length) * GetWaveHeight(record, std::abs(along));
        particles.drawnPosition[i] += record.waveShape == kSphere ? outwards * (height / along) : up * height;
    }
}

} // namespace kivo::world
