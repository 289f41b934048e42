#pragma once

#include "engine/world/sfx/SfxBase.h"

// Effects that draw nothing, and act on the particles of the emitters that their records name.

namespace kivo::world {

struct Particles;
struct Transform;

// The largest component and a quarter of the others. Forces and tubes measure by it.
float EstimateLength(const math3d::Vector3 &v);

class ParticleForceBase : public SfxBase {
public:
    void UpdateForces() final;

    // It changes where and how large particles are drawn, and not how they move on.
    bool IsPositionForce() const { return GetSfxType() == SfxType::ForceScale || GetSfxType() == SfxType::ForceWave; }
    // Once in each step of an emitter, however long that is, and only while it is active. `reference` leads from the
    // particles' space into the world. Hot.
    void Apply(Particles &particles, const Transform &reference) const;

protected:
    using SfxBase::SfxBase;

    // With its own placement in the particles' space.
    virtual void ApplyAt(Particles &particles, const Transform &placement) const = 0;
};

// Draws them towards itself.
class ParticleForceMagnet final : public ParticleForceBase {
public:
    ParticleForceMagnet() : ParticleForceBase(SfxType::ForceMagnet) {}

private:
    void ApplyAt(Particles &particles, const Transform &placement) const override;
};

// Swirls them about its upright axis, and draws them towards that.
class ParticleForceVortex final : public ParticleForceBase {
public:
    ParticleForceVortex() : ParticleForceBase(SfxType::ForceVortex) {}

private:
    void ApplyAt(Particles &particles, const Transform &placement) const override;
};

// Enlarges their picture about itself.
class ParticleForceScale final : public ParticleForceBase {
public:
    ParticleForceScale() : ParticleForceBase(SfxType::ForceScale) {}

private:
    void ApplyAt(Particles &particles, const Transform &placement) const override;
};

// Ripples their picture in spheres, in rings or along its forward axis.
class ParticleForceWave final : public ParticleForceBase {
public:
    ParticleForceWave() : ParticleForceBase(SfxType::ForceWave) {}

private:
    void ApplyAt(Particles &particles, const Transform &placement) const override;
};

} // namespace kivo::world
