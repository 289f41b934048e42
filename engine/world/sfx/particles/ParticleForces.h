#pragma once

#include "engine/world/sfx/SfxBase.h"
#include "engine/world/space/Transform.h"

// Effects that draw nothing, and act on the particles of the emitters that their records name.

namespace kivo::world {

struct Particles;

// Fast approximation of a vector's length: the largest component plus a quarter of the others.
float EstimateLength(const math3d::Vector3 &v);

class ParticleForceBase : public SfxBase {
public:
    void UpdateForces() final;

    // Whether the force only changes how particles are drawn, not how they move.
    bool IsPositionForce() const { return GetSfxType() == SfxType::ForceScale || GetSfxType() == SfxType::ForceWave; }
    // Called in each step of an emitter. Does nothing unless the force is active. `reference` is the transform from the
    // particles' space to the world. The force acts once per frame, however long the frame is. Hot path.
    void Apply(Particles &particles, const Transform &reference, int frames) const;

protected:
    using SfxBase::SfxBase;

    // `placement` is the force's own transform in the particles' space, and `life` its LifeFraction().
    virtual void ApplyAt(Particles &particles, const Transform &placement, double life, float frames) const = 0;
};

// Pulls particles towards itself.
class ParticleForceMagnet final : public ParticleForceBase {
public:
    ParticleForceMagnet() : ParticleForceBase(SfxType::ForceMagnet) {}

private:
    void ApplyAt(Particles &particles, const Transform &placement, double life, float frames) const override;
};

// Swirls particles around its vertical axis, and pulls them towards it.
class ParticleForceVortex final : public ParticleForceBase {
public:
    ParticleForceVortex() : ParticleForceBase(SfxType::ForceVortex) {}

private:
    void ApplyAt(Particles &particles, const Transform &placement, double life, float frames) const override;
};

// Scales the drawn size of particles, and their drawn distance from itself.
class ParticleForceScale final : public ParticleForceBase {
public:
    ParticleForceScale() : ParticleForceBase(SfxType::ForceScale) {}

private:
    void ApplyAt(Particles &particles, const Transform &placement, double life, float frames) const override;
};

// Moves the drawn particles in waves: spherical, circular, or along its forward axis.
class ParticleForceWave final : public ParticleForceBase {
public:
    ParticleForceWave() : ParticleForceBase(SfxType::ForceWave) {}

private:
    void ApplyAt(Particles &particles, const Transform &placement, double life, float frames) const override;
};

} // namespace kivo::world
