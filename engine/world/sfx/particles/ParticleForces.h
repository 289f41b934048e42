#pragma once

#include "engine/world/sfx/SfxBase.h"
#include "engine/world/space/Transform.h"

// Effects that draw nothing, and act on the particles of the emitters that their records name.

namespace kivo::world {

struct Particles;

// The largest component and a quarter of the others. Forces and tubes measure by it.
float EstimateLength(const math3d::Vector3 &v);

class ParticleForceBase : public SfxBase {
public:
    void UpdateForces() final;

    // It changes where and how large particles are drawn, and not how they move on.
    bool IsPositionForce() const { return GetSfxType() == SfxType::ForceScale || GetSfxType() == SfxType::ForceWave; }
    // In each step of an emitter, and only while it is active. Hot.
    // `reference` leads from the particles' space into the world. In each frame it acts once, however long that is.
    void Apply(Particles &particles, const Transform &reference, int frames) const;

protected:
    using SfxBase::SfxBase;

    // With its own placement in the particles' space and its LifeFraction.
    virtual void ApplyAt(Particles &particles, const Transform &placement, double life, float frames) const = 0;
};

// Draws them towards itself.
class ParticleForceMagnet final : public ParticleForceBase {
public:
    ParticleForceMagnet() : ParticleForceBase(SfxType::ForceMagnet) {}

private:
    void ApplyAt(Particles &particles, const Transform &placement, double life, float frames) const override;
};

// Swirls them about its upright axis, and draws them towards that.
class ParticleForceVortex final : public ParticleForceBase {
public:
    ParticleForceVortex() : ParticleForceBase(SfxType::ForceVortex) {}

private:
    void ApplyAt(Particles &particles, const Transform &placement, double life, float frames) const override;
};

// Enlarges their picture about itself.
class ParticleForceScale final : public ParticleForceBase {
public:
    ParticleForceScale() : ParticleForceBase(SfxType::ForceScale) {}

private:
    void ApplyAt(Particles &particles, const Transform &placement, double life, float frames) const override;
};

// Ripples their picture in spheres, in rings or along its forward axis.
class ParticleForceWave final : public ParticleForceBase {
public:
    ParticleForceWave() : ParticleForceBase(SfxType::ForceWave) {}

private:
    void ApplyAt(Particles &particles, const Transform &placement, double life, float frames) const override;
};

} // namespace kivo::world
