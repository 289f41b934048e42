#pragma once

#include "uikit/particle/ParticleSystemQuad.h"

// Particle systems that need no file: ParticleFire, ParticleSnow and so on. They are placed at the center of the
// window, but fire and smoke near its bottom, and snow and rain all along its top.

// clang-format off
#define KIVO_PARTICLE_PRESETS(X) \
    X(Fire) X(Fireworks) X(Sun) X(Galaxy) X(Flower) X(Meteor) X(Spiral) X(Explosion) X(Smoke) X(Snow) X(Rain)
// clang-format on

namespace cocos2d {

template <class Self>
class ParticlePreset : public ParticleSystemQuad {
public:
    static Self *create() { return makeAutoreleased<Self>(); }
    // Null if the count is refused.
    static Self *createWithTotalParticles(int count);

protected:
    ParticlePreset() = default;
    Node *createCloneInstance() const override { return create(); }
};

#define KIVO_DECLARE(name)                                                                                             \
    class Particle##name final : public ParticlePreset<Particle##name> {                                               \
    public:                                                                                                            \
        Particle##name();                                                                                              \
    };
KIVO_PARTICLE_PRESETS(KIVO_DECLARE)
#undef KIVO_DECLARE

} // namespace cocos2d
