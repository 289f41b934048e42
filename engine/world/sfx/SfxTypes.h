#pragma once

#include <cstdint>

// Scripts use these numbers: they must not change.

namespace kivo::world {

// The kinds of effects, and of the records that they are made from.
enum class SfxType : int32_t {
    ParticlePoly = 0,
    ParticleModel = 1,
    ParticleRes = 2, // emits whole effects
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
    ShuttingDown = 2, // emits nothing new; what is there dies out
    Shutdown = 3,
};

// Quality level at which an effect is created. Records with a higher level are left out.
struct SfxLevel {
    static constexpr int kLow = 0, kMid = 2, kHigh = 4;
};

// How an effect is made.
struct SfxOptions {
    int level = SfxLevel::kHigh;
    // Set for background loads. They finish in any order, so they take their random seeds from a separate stream;
    // otherwise the synchronous effects would differ from run to run.
    bool isAsync = false;
};

} // namespace kivo::world
