#include "engine/world/sfx/SfxKinds.h"

#include "engine/world/WorldState.h"
#include "engine/world/sfx/CameraShakeSfx.h"
#include "engine/world/sfx/FxSound.h"
#include "engine/world/sfx/LensFlareSfx.h"
#include "engine/world/sfx/LightingFx.h"
#include "engine/world/sfx/PushingSfx.h"
#include "engine/world/sfx/SfxGroup.h"
#include "engine/world/sfx/SpriteFx.h"
#include "engine/world/sfx/control/MtlCtrlSfx.h"
#include "engine/world/sfx/control/PostProcessSfx.h"
#include "engine/world/sfx/control/ShaderCtrlSfx.h"
#include "engine/world/sfx/control/SpeedRateFx.h"
#include "engine/world/sfx/models/Clusters.h"
#include "engine/world/sfx/models/ModelFx.h"
#include "engine/world/sfx/particles/GpuParticlePoly.h"
#include "engine/world/sfx/particles/ParticleForces.h"
#include "engine/world/sfx/particles/ParticleModel.h"
#include "engine/world/sfx/particles/ParticlePolyTube.h"
#include "engine/world/sfx/particles/ParticleRes.h"
#include "engine/world/sfx/ribbons/LeadingExFx.h"
#include "engine/world/sfx/ribbons/LeadingFx.h"
#include "engine/world/sfx/ribbons/PolyTubeExFx.h"
#include "engine/world/sfx/ribbons/PolyTubeFx.h"

#include <array>

namespace kivo::world {

namespace {

SfxBase *NewParticleSystem() { return g_worldSettings.gpuParticles ? new GpuParticlePoly : new ParticlePoly; }

// Not supported: an invisible stand-in, so that the rest of the file still plays.
SfxBase *NewVoxelParticles() {
    static bool isLogged = false;
    if (!std::exchange(isLogged, true)) common::LogWarning("Effects of the kind GpuParticle are not drawn");
    return new SfxBase(SfxType::GpuParticle);
}

constexpr struct {
    SfxType type;
    SfxCreator create;
} kKinds[] = {
    {SfxType::ParticlePoly, NewParticleSystem},
    {SfxType::ParticleModel, NewSfx<ParticleModel>},
    {SfxType::ParticleRes, NewSfx<ParticleRes>},
    {SfxType::ParticlePolyTube, NewSfx<ParticlePolyTube>},
    {SfxType::Model, NewSfx<ModelFx>},
    {SfxType::VegCollision, NewSfx<VegCollisionSfx>},
    {SfxType::Sprite, NewSfx<SpriteFx>},
    {SfxType::Leading, NewSfx<LeadingFx>},
    {SfxType::LeadingEx, NewSfx<LeadingExFx>},
    {SfxType::Light, NewSfx<LightingFx>},
    {SfxType::SoundCommon, NewSfx<FxSoundWav>},
    {SfxType::SoundFmod, NewSfx<FxSoundFmod>},
    {SfxType::PolyTube, NewSfx<PolyTubeFx>},
    {SfxType::PolyTubeEx, NewSfx<PolyTubeExFx>},
    {SfxType::Dummy, NewSfx<SfxBase>},
    {SfxType::Group, NewSfx<SfxGroup>},
    {SfxType::SpeedRate, NewSfx<SpeedRateFx>},
    {SfxType::MtlCtrl, NewSfx<MtlCtrlSfx>},
    {SfxType::ShaderCtrl, NewSfx<ShaderCtrlSfx>},
    {SfxType::CameraShake, NewSfx<CameraShakeSfx>},
    {SfxType::LensFlare, NewSfx<LensFlareSfx>},
    {SfxType::PostProcess, NewSfx<PostProcessSfx>},
    {SfxType::GpuParticle, NewVoxelParticles},
    {SfxType::WanderCluster, NewSfx<WanderCluster>},
    {SfxType::GroupCluster, NewSfx<GroupCluster>},
    {SfxType::ForceMagnet, NewSfx<ParticleForceMagnet>},
    {SfxType::ForceVortex, NewSfx<ParticleForceVortex>},
    {SfxType::ForceWave, NewSfx<ParticleForceWave>},
    {SfxType::ForceScale, NewSfx<ParticleForceScale>},
    {SfxType::PhyExplode, NewSfx<PhyExplodeSfx>},
};
static_assert(std::size(kKinds) == kSfxTypeCount);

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
