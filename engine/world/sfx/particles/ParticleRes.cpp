#include "engine/world/sfx/particles/ParticleRes.h"

#include "engine/framework/Text.h"
#include "engine/world/objects/OrderedSet.h"
#include "engine/world/sfx/SfxFactory.h"
#include "engine/world/sfx/SfxFrame.h"
#include "engine/world/sfx/SfxGroup.h"
#include "engine/world/sfx/data/ParticleFxData.h"

namespace kivo::world {

using common::LogError;

namespace {

OrderedSet<ParticleRes> &GetLiveEmitters() {
    static auto &emitters = *new OrderedSet<ParticleRes>;
    return emitters;
}

} // namespace

bool ParticleRes::IsLimitHit() {
    if (g_sfxFrame.effectParticles < SfxFrame::kMaxEffectParticles) return false;
    if (std::exchange(g_sfxFrame.isLimitLogged, true)) return true;
    LogError("Particle sfx reach limit: current %d, max %d", g_sfxFrame.effectParticles, SfxFrame::kMaxEffectParticles);
    GetLiveEmitters().ForEach([](const ParticleRes &emitter) {
        if (const ISpaceNode *node = emitter.GetSpaceNode())
            common::LogPrint(0, "%s, cost %d sfx", emitter.GetName().c_str(), node->GetChildCount());
    });
    return true;
}

// --- Creation and release

ParticleRes::ParticleRes() : ObjectEmitter(SfxType::ParticleRes) {
    maxParticles_ = SfxFrame::kMaxEffectParticles;
    GetLiveEmitters().Add(this);
}

ParticleRes::~ParticleRes() { GetLiveEmitters().Remove(this); }

bool ParticleRes::InitFromData(const SfxBaseData &base, int level) {
    if (!ObjectEmitter::InitFromData(base, level)) return false;
    const auto &record = GetRecord<ParticleResData>();
    if (!sys::ToLowerCopy(record.sfxName).ends_with(".sfx")) {
        LogError(record.sfxName.empty() ? "Paraticle's res name is empty!" : "a .sfx postfix required!");
        return false;
    }
    InitSlots({record.spinAxis, record.initRotation, record.minScale, record.maxScale}, 1);
    for (uint32_t slot = 0; slot < GetSlotCount(); ++slot) {
        ISfxBase *effect = SfxFactory::Instance().CreateFromData(record.file.get(), root_->GetOptions());
        if (!Fill(slot, effect)) {
            LogError("ParticleRes Created failed");
            return false;
        }
        effect->Shutdown();
        ++created_;
        ++g_sfxFrame.effectParticles;
    }
    return true;
}

void ParticleRes::ReleaseResources() {
    ObjectEmitter::ReleaseResources();
    g_sfxFrame.effectParticles -= std::exchange(created_, 0);
}

// --- Forwarded calls

void ParticleRes::OnAlphaChanged() {
    for (uint32_t slot = 0; slot < GetSlotCount(); ++slot)
        if (ISfxBase *effect = GetEffect(slot)) effect->SetAlphaPercent(alphaPercent_);
}

void ParticleRes::SetControlFlag(bool forbidsShakes) {
    for (uint32_t slot = 0; slot < GetSlotCount(); ++slot)
        if (ISfxBase *effect = GetEffect(slot)) effect->SetControlFlag(forbidsShakes);
}

// --- Particles

void ParticleRes::InitParticle(uint32_t index) {
    Shape(index);
    ISfxBase *effect = GetEffect(particles_.slot[index]);
    if (effect && effect->GetSpaceNode()->GetScene()) effect->Restart();
}

void ParticleRes::Retire(IVisibleObject &object) {
    ObjectEmitter::Retire(object);
    AsSfx(&object)->Shutdown();
}

void ParticleRes::AdvanceTime() {
    ObjectEmitter::AdvanceTime();
    Step();
    for (uint32_t i = 0; i < particles_.count; ++i) Place(i);
}

} // namespace kivo::world
