#pragma once

#include <cstdint>

// Scripts know the numbers of all of these.

namespace kivo::world {

// The kinds of effects, and of the records that they are made from.
enum class SfxType : int32_t {
    ParticlePoly = 0,
    ParticleModel = 1,
    ParticleRes = 2, // its particles are effects
    ParticlePolyTube = 3,
    Model = 4,
    VegCollision = 5,
    Sprite = 6,
    Leading = 7,   // a beam
    LeadingEx = 8, // guided ribbons
    Light = 9,
    SoundCommon = 10,
    SoundFmod = 11,
    PolyTube = 12, // a trail
    PolyTubeEx = 13,
    Dummy = 14,
    Group = 15,
    SpeedRate = 16,
    MtlCtrl = 17,
    ShaderCtrl = 18,
    CameraShake = 19,
    LensFlare = 20,
    PostProcess = 21,
    GpuParticle = 22,
    WanderCluster = 23,
    GroupCluster = 24,
    ForceMagnet = 25,
    ForceVortex = 26,
    ForceWave = 27,
    ForceScale = 28,
    PhyExplode = 29,
};
inline constexpr int kSfxTypeCount = 30;

enum class SfxState : int32_t {
    Inactive = 0, // waits for its start time
    Active = 1,
    ShuttingDown = 2, // emits no more, and what it has emitted dies out
    Shutdown = 3,
};

// The quality at which an effect is made: records above it are left out.
struct SfxLevel {
    static constexpr int kLow = 0, kMid = 2, kHigh = 4;
};

// How an effect is made.
struct SfxOptions {
    int level = SfxLevel::kHigh;
    // It comes of a background load. Those end in any order, and so draw their seeds from a stream of their own.
    bool isAsync = false;
};

} // namespace kivo::world
