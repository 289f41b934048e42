#include "engine/world/sfx/SfxKinds.h"

#include "engine/world/WorldState.h"
#include "engine/world/sfx/CameraShakeSfx.h"
#include "engine/world/sfx/LensFlareSfx.h"
#include "engine/world/sfx/SfxGroup.h"
#include "engine/world/sfx/SpriteFx.h"
#include "engine/world/sfx/particles/GpuParticlePoly.h"
#include "engine/world/sfx/particles/ParticleForces.h"
#include "engine/world/sfx/particles/ParticlePolyTube.h"

#include <array>

namespace kivo::world {

namespace {

SfxBase *NewParticleSystem() { return g_worldSettings.gpuParticles ? new GpuParticlePoly : new ParticlePoly; }

// The rest of its file plays all the same.
SfxBase *NewVoxelParticles() {
    static bool isTold = false;
    if (!std::exchange(isTold, true)) common::LogWarning("Effects of the kind GpuParticle are not drawn");
    return new SfxBase(SfxType::GpuParticle);
}

constexpr struct {
    SfxType type;
    SfxCreator create;
} kKinds[] = {
    {SfxType::ParticlePoly, NewParticleSystem},
    {SfxType::ParticlePolyTube, NewSfx<ParticlePolyTube>},
    {SfxType::Sprite, NewSfx<SpriteFx>},
    {SfxType::Dummy, NewSfx<SfxBase>},
    {SfxType::Group, NewSfx<SfxGroup>},
    {SfxType::CameraShake, NewSfx<CameraShakeSfx>},
    {SfxType::LensFlare, NewSfx<LensFlareSfx>},
    {SfxType::GpuParticle, NewVoxelParticles},
    {SfxType::ForceMagnet, NewSfx<ParticleForceMagnet>},
    {SfxType::ForceVortex, NewSfx<ParticleForceVortex>},
    {SfxType::ForceWave, NewSfx<ParticleForceWave>},
    {SfxType::ForceScale, NewSfx<ParticleForceScale>},
};

std::array<SfxCreator, kSfxTypeCount> g_creators;

} // namespace

void RegisterSfxKinds() {
    g_creators = {};
    for (const auto &[type, create] : kKinds) SetSfxCreator(type, create);
}

void SetSfxCreator(SfxType type, SfxCreator creator) { g_creators[size_t(type)] = creator; }

SfxBase *CreateSfxByType(SfxType type) {
    const SfxCreator create = g_creators[size_t(type)];
    return create ? create() : nullptr;
}

} // namespace kivo::world
