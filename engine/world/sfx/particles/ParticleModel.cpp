#include "engine/world/sfx/particles/ParticleModel.h"

#include "engine/world/anim/Animator.h"
#include "engine/world/model/ModelFactory.h"
#include "engine/world/model/ModelSkeletal.h"
#include "engine/world/sfx/SfxFileChain.h"
#include "engine/world/sfx/SfxFrame.h"
#include "engine/world/sfx/SfxGroup.h"
#include "engine/world/sfx/data/ParticleFxData.h"
#include "engine/world/sfx/models/SfxModels.h"

namespace kivo::world {

using Record = ParticleModelFxData;

namespace {

bool HaveSameMeshes(const Model &a, const Model &b) {
    for (uint32_t mesh = 0; mesh < std::max(a.GetMeshCount(), b.GetMeshCount()); ++mesh)
        if (a.GetMeshData(mesh) != b.GetMeshData(mesh)) return false;
    return true;
}

void CopyLayers(Model &from, Model &to) {
    if (!from.GetMeshRenderer().HasOwnMaterials()) return;
    for (int32_t layer = 0; layer < render::IMaterialGroup::kControllerCount; ++layer)
        from.GetMaterialGroup().GetController(layer)->CopyTo(*to.GetMaterialGroup().GetController(layer));
}

} // namespace

// --- Creation and release

bool ParticleModel::InitFromData(const SfxBaseData &base, int level) {
    if (!ObjectEmitter::InitFromData(base, level)) return false;
    const Record &record = GetRecord<Record>();
    if (!SfxFileChain::Affords(uint32_t(GetParticleMaxCount()))) return false;
    extParams_.Init(record.modelPostProcessComponent);
    extKind_ = CheckExtTechnique(record.postProcessKind, *this);
    InitSlots({record.spinAxis, record.initRotation, record.minModelSize, record.maxModelSize}, 1);
    poses_.resize(GetSlotCount());
    if (record.hookAsParticle || poses_.empty()) return true;
    if (!GetSpaceNode()) {
        common::LogError("ParticleModel::CreateModel failed: can not attach model to sfx!");
        return false;
    }
    for (uint32_t slot = 0; slot < GetSlotCount(); ++slot)
        if (!AddModel(slot, ModelFactory::Instance().CreateModel(record.mesh.get(), {.effectLevel = level})))
            return false;
    const AABB box = GetModel(0)->GetBoundingBox(BoundsSpace::Local);
    EstimateBounds(Max(box.max, -box.min).Length() * record.maxModelSize);
    return true;
}

bool ParticleModel::AddModel(uint32_t slot, Model *model) {
    if (!Fill(slot, model)) {
        common::LogError("particle(model)-fx's model create error!");
        return false;
    }
    SetEffectMode(*model, GetRecord<Record>().transparentMode);
    if (extKind_ != 0) model->ShowExtTechnique(extKind_, true);
    return true;
}

void ParticleModel::ReleaseResources() {
    DetachTargets();
    extParams_.Clear();
    ObjectEmitter::ReleaseResources();
}

void ParticleModel::SetPostProcessEnable(bool enable) {
    for (uint32_t slot = 0; slot < GetSlotCount(); ++slot)
        if (Model *model = GetModel(slot)) model->SetPostProcessEnable(enable);
}

// --- Copies of the host

// Puts a copy of the host model into the slot. Keeps the slot's old copy if that still has the same meshes. False if no
// copy may be made now.
bool ParticleModel::CopyHost(uint32_t slot) {
    host_.Watch(Model::Of(GetParentModel()));
    if (!host_ || g_sfxFrame.effectModels >= kMaxCopies || g_sfxFrame.modelsCopied >= kMaxCopiesInFrame) return false;
    Pose &pose = poses_[slot];
    if (const ModelSkeletal *character = ModelSkeletal::Of(host_.Get())) {
        pose.anim = character->GetAnimPlayer().GetCurrentAnim();
        pose.time = character->GetAnimPlayer().GetCurrentState().GetTime();
    }
    if (GetModel(slot) && HaveSameMeshes(*GetModel(slot), *host_.Get())) return true;

    ReleaseCopy(slot);
    ++g_sfxFrame.modelsCopied;
    // Do not copy what is attached to its sockets, which may be this very effect.
    Model *copy = Model::Of(host_->CopyModel(false));
    if (!AddModel(slot, copy)) return false;
    pose.isCopy = true;
    ++g_sfxFrame.effectModels;
    CopyLayers(*host_.Get(), *copy);
    return true;
}

void ParticleModel::ReleaseCopy(uint32_t slot) {
    if (!std::exchange(poses_[slot].isCopy, false)) return;
    --g_sfxFrame.effectModels;
    shaderParams_.InvalidateLayers(); // the next copy's materials may get the address of this one's
    if (Model *copy = GetModel(slot)) SafeReleaseWithChildren(*copy);
}

void ParticleModel::ReleaseCopies() {
    for (uint32_t slot = 0; slot < poses_.size(); ++slot) ReleaseCopy(slot);
}

// --- Particles

void ParticleModel::InitParticle(uint32_t index) {
    const uint32_t slot = particles_.slot[index];
    poses_[slot].time = 0;
    if (GetRecord<Record>().hookAsParticle && !CopyHost(slot)) ReleaseCopy(slot);
    Shape(index, host_ ? &host_->GetSpaceNode()->GetWorldTransform() : nullptr);
    ShowPose(index, true);
}

// The model's own clocks are stopped, and the emitter sets the time.
void ParticleModel::ShowPose(uint32_t index, bool isNew) {
    Model *model = GetModel(particles_.slot[index]);
    if (!model) return;
    const Pose &pose = poses_[particles_.slot[index]];
    const float share = pose.time / (particles_.life[index] * 1000);
    const bool moves = GetRecord<Record>().particleAnimate;
    ForEachTexTrans(*model, [share, moves](render::IMaterialTexTrans &motion) {
        if (share < math3d::kTolerance) motion.PlayU(), motion.PlayV();
        motion.SetUPosition(motion.GetUTime() * share);
        motion.SetVPosition(motion.GetVTime() * share);
        if (!moves) motion.StopU(), motion.StopV();
    });

    ModelSkeletal *character = ModelSkeletal::Of(model);
    if (!character || !model->GetSpaceNode()->GetScene()) return;
    if (isNew && character->PlayAnimation(pose.anim, {{0, TransitType::None}, pose.time})) character->StopAnimation();
    character->SetAnimTime(pose.time);
}

void ParticleModel::Animate(uint32_t index, Model &model) {
    const Record &record = GetRecord<Record>();
    const float time = std::min(1.f, particles_.age[index] / particles_.life[index]);
    if (!record.shaderCtrlEnable)
        return SetEffectAlpha(model, record.alphaFrame.SampleNormalized(time) * alphaPercent_);
    shaderParams_.ApplyToLayer(time, GetEffectMaterials(model), alphaPercent_);
    ApplyToExtTechnique(model, extKind_, extParams_, time);
}

void ParticleModel::AdvanceTime() {
    ObjectEmitter::AdvanceTime();
    Step();
    const Record &record = GetRecord<Record>();
    for (uint32_t i = 0; i < particles_.count; ++i) {
        const uint32_t slot = particles_.slot[i];
        if (!GetModel(slot) && record.hookAsParticle && CopyHost(slot)) ShowPose(i, true);
        if (record.particleAnimate) {
            poses_[slot].time += root_->GetTimeStep() * 1000;
            ShowPose(i, false);
        }
        if (Model *model = GetModel(slot)) Animate(i, *model);
        Place(i);
    }
}

} // namespace kivo::world
