#include "engine/world/sfx/models/ModelFx.h"

#include "engine/common/log/LogOnce.h"
#include "engine/framework/Format.h"
#include "engine/math3d/Angles.h"
#include "engine/render/effect/IParamTable.h"
#include "engine/render/pipeline/ICameraBase.h"
#include "engine/world/anim/Animator.h"
#include "engine/world/model/ModelFactory.h"
#include "engine/world/model/ModelSkeletal.h"
#include "engine/world/objects/ICamera.h"
#include "engine/world/sfx/SfxFactory.h"
#include "engine/world/sfx/SfxGroup.h"
#include "engine/world/sfx/data/ModelFxData.h"
#include "engine/world/sfx/draw/GeometrySfxBase.h"
#include "engine/world/sfx/draw/SfxQuads.h"
#include "engine/world/sfx/models/SfxModels.h"

namespace kivo::world {

using math3d::Vector3;
using Record = ModelFxData;

namespace {

enum DirType : int32_t { kFacesCamera, kUpright, kFixed, kTurnedAtRandom }; // stored in files
constexpr const char *kPortalPoints[] = {"PortalPoint0", "PortalPoint1"};
constexpr const char *kPortalNormals[] = {"PortalNormal0", "PortalNormal1"};

// Visits the clocks of the model's morph and track animations.
template <class Visit>
void ForEachClock(const Model &model, Visit visit) {
    for (const AnimType type : {AnimType::Morph, AnimType::Track})
        if (utils::PlayClock *clock = model.GetAnimClock(type)) visit(*clock);
}

AnimIndex FindAnim(const ModelSkeletal &character, const Record &record) {
    const AnimIndex anim = character.GetAnimPlayer().GetRig().FindAnim(record.animName.c_str());
    if (anim == kNoAnim && !record.animName.empty())
        common::WarnOnce(sys::Format("Model-fx: %s has no animation \"%s\": its first plays", record.modelName.c_str(),
                                     record.animName.c_str()));
    return anim == kNoAnim ? 0 : anim;
}

} // namespace

// --- Creation and release

bool ModelFx::InitFromData(const SfxBaseData &base, int level) {
    if (!SfxBase::InitFromData(base, level)) return false;
    const Record &record = GetRecord<Record>();
    Model *model = ModelFactory::Instance().CreateModel(record.mesh.get(), {.effectLevel = level});
    if (!model) common::LogError("Model-fx's model create error!");
    if (!AddHidden(*this, model)) return false;
    model_.Watch(model);

    ISpaceNode &node = *model->GetSpaceNode();
    if (record.dirType == kFacesCamera) node.SetBillboardType(BillboardType::Standard);
    if (record.dirType == kUpright) node.SetBillboardType(BillboardType::Up);
    if (record.dirType == kTurnedAtRandom) node.RotateY(root_->GetRandom().NextFloat(0, 2) * math3d::kPi);
    start_ = node.GetLocalTransform();
    if (record.roundRadius != 0) model->DisableInstancing();
    InitMaterials(level);
    UpdateBounds();
    return true;
}

void ModelFx::InitMaterials(int level) {
    const Record &record = GetRecord<Record>();
    Model &model = *model_.Get();
    params_.Init(record.shaderComponent);
    params_.ApplyToLayer(0, GetEffectMaterials(model), alphaPercent_);
    SetEffectMode(model, record.transparentMode);
    extParams_.Init(record.modelPostProcessComponent);
    extKind_ = CheckExtTechnique(record.postProcessKind, *this);
    if (extKind_ != 0 && level >= SfxLevel::kHigh) model.ShowExtTechnique(extKind_, true);

    for (int32_t i = 0; render::IMaterial *material = model.GetMaterialGroup().GetMaterial(i); ++i) {
        if (!material->GetParamTable() || material->GetParamTable()->Find(kPortalPoints[0]) < 0) continue;
        ApplyPortal(0, {record.portalNormal0, record.portalDisp0});
        return ApplyPortal(1, {record.portalNormal1, record.portalDisp1});
    }
}

void ModelFx::ReleaseResources() {
    params_.Clear();
    extParams_.Clear();
}

// --- Forwarded calls

void ModelFx::SetPostProcessEnable(bool enable) {
    hasPostProcess_ = enable;
    if (model_) model_->SetPostProcessEnable(enable && !is2D_);
}

void ModelFx::SetVolume(float volume) {
    if (model_) model_->volume = volume;
}

void ModelFx::Set2D(bool is2D) {
    if (std::exchange(is2D_, is2D) == is2D || !model_) return;
    model_->DisableInstancing();
    for (const MeshBatch &batch : model_->GetMeshRenderer().GetBatches()) batch.item->SetCamera(nullptr);
    SetPostProcessEnable(hasPostProcess_);
    ShowModel();
    UpdateBounds();
}

// --- Animations

void ModelFx::SetPlayRate(float rate) {
    SfxBase::SetPlayRate(rate);
    if (!model_) return;
    if (ModelSkeletal *character = ModelSkeletal::Of(model_.Get())) character->SetPlayRate(rate);
    ForEachClock(*model_.Get(), [&](utils::PlayClock &clock) { clock.SetSpeed(rate); });
}

void ModelFx::SetCurTime(float time) {
    const bool isNextRound = state_ == SfxState::Active && time < curTime_;
    SfxBase::SetCurTime(time);
    if (!model_) return;
    if (isNextRound && IsPlaying()) StartAnimations(true);
    const float milliseconds = time * 1000;
    ForEachClock(*model_.Get(), [&](utils::PlayClock &clock) {
        if (clock.GetLength() > 0) clock.SetPosition(std::fmod(milliseconds, clock.GetLength()));
    });
    SeekCharacter(time);
}

void ModelFx::SeekCharacter(float time) {
    ModelSkeletal *character = ModelSkeletal::Of(model_.Get());
    const SkelAnimation *anim = character ? character->GetAnimPlayer().GetAnim(kNoAnim) : nullptr;
    // A loop starts slightly after 0. Round down, so that events at 0 still fire.
    if (anim && anim->length > 0) character->ShowAnimTime(std::fmod(std::floor(time * 1000), anim->length));
}

// In the next round of a loop, texture animations that still run simply continue, to avoid a jump.
void ModelFx::StartAnimations(bool isNextRound) {
    ForEachTexTrans(*model_.Get(), [&](render::IMaterialTexTrans &motion) {
        if (!isNextRound || !motion.IsUPlaying()) motion.PlayU();
        if (!isNextRound || !motion.IsVPlaying()) motion.PlayV();
    });
    if (GetRecord<Record>().animSeqName.empty())
        ForEachClock(*model_.Get(), [](utils::PlayClock &clock) { clock.SetPosition(0), clock.Play(); });
    StartCharacter();
}

// Skeletal animations only play in a scene. Without one, AdvanceTime tries again later.
void ModelFx::StartCharacter() {
    const Record &record = GetRecord<Record>();
    ModelSkeletal *character = ModelSkeletal::Of(model_.Get());
    characterWaits_ = character && !GetScene();
    if (!character || characterWaits_) return;
    character->GetSpaceNode()->SetLocalTransform(start_); // the last animation may have moved it
    if (!record.animSeqName.empty())
        character->PlayAnimSeq(record.animSeqName.c_str());
    else
        character->PlayAnimation(FindAnim(*character, record), {{0, TransitType::None}});
}

void ModelFx::StopAnimations() {
    ForEachClock(*model_.Get(), [](utils::PlayClock &clock) { clock.Stop(); });
    if (ModelSkeletal *character = ModelSkeletal::Of(model_.Get())) character->StopAnimation();
}

void ModelFx::OnStateChanged(SfxState old) {
    ShowModel();
    if (!model_) return;
    if (!IsPlaying())
        StopAnimations();
    else if (state_ == SfxState::Active || old != SfxState::Active) // do not restart for the last frame
        StartAnimations(false);
}

// --- Every frame

void ModelFx::ShowModel() {
    Show(model_.Get(), IsPlaying() && IsVisible());
    if (model_) model_->GetSpaceNode()->EnableVisibilityEntry(model_->IsVisible() && !is2D_);
}

void ModelFx::AdvanceTime() {
    SfxBase::AdvanceTime();
    ShowModel();
    if (!IsPlaying() || !model_) return;
    if (characterWaits_) {
        StartCharacter();
        SeekCharacter(curTime_);
    }
    const double time = LifeFraction();
    const float scale = GetRecord<Record>().scaleFrame.Sample(time);
    params_.ApplyToLayer(time, GetEffectMaterials(*model_.Get()), alphaPercent_);
    ShowSheetFrame();
    ApplyToExtTechnique(*model_.Get(), extKind_, extParams_, time);
    model_->GetSpaceNode()->SetScale({scale, scale, scale});
    UpdateBounds();
}

void ModelFx::UpdateBounds() {
    if (!model_ || !GetSpaceNode()) return;
    GetSpaceNode()->SetBounding(is2D_ ? AABB{.valid = 0} : model_->GetBoundingBox(BoundsSpace::World),
                                BoundsSpace::World);
}

// Gives the model's shader the current frame of its sheet, instead of that of the texture's own clock. A sheet that
// consists of several textures keeps using that clock.
void ModelFx::ShowSheetFrame() {
    render::IMaterialGroup &materials = model_->GetMaterialGroup();
    render::ITexture *sheet = params_.FindTexture("Tex0");
    if (!sheet && materials.GetMaterial(0)) sheet = materials.GetMaterial(0)->GetTexture("Tex0");
    if (!sheet || sheet->GetType() != render::TextureKind::Sprite || !sheet->IsSingleTexture()) return;
    if (!(sheet->GetFrameTimeLength() > 0)) return;

    const Record &record = GetRecord<Record>();
    const float length = sheet->GetFrameTimeLength();
    const double played = record.sprWorkMode != 0 ? curTime_ * 1000 * record.sprSpeedRate : length * LifeFraction();
    const math3d::Rect uv = SheetFrame::At(*sheet, std::fmod(played, length), false).uv;
    const float transform[] = {uv.right - uv.left, uv.bottom - uv.top, uv.left, uv.top};
    materials.EnableCopy();
    if (render::IParamTable *table = materials.GetMaterial(0) ? materials.GetMaterial(0)->GetParamTable() : nullptr)
        table->SetVector4("SprTrans", transform);
}

// --- Portals

void ModelFx::SetPortal(int index, const Vector3 &normal, const Vector3 &point, bool followsModel) {
    if (size_t(index) >= std::size(portals_) || !model_) return;
    portals_[index].reset();
    if (followsModel)
        portals_[index] = {normal, point};
    else
        ApplyPortal(size_t(index), {normal, point});
}

void ModelFx::ApplyPortal(size_t index, const Portal &portal) {
    render::IMaterialController &layer = GetEffectLayer(*model_.Get());
    layer.SetVector3(kPortalPoints[index], portal.point);
    layer.SetVector3(kPortalNormals[index], portal.normal);
}

// --- Drawing

bool ModelFx::PrepareRender() {
    if (!model_ || !model_->IsVisible()) return false;
    const Transform &placement = model_->GetSpaceNode()->GetWorldTransform();
    for (size_t i = 0; i < std::size(portals_); ++i)
        if (const std::optional<Portal> &portal = portals_[i])
            ApplyPortal(i, {Rotated(portal->normal, placement.rotation), placement.TransformPoint(portal->point)});

    const float radius = GetRecord<Record>().roundRadius;
    const ICamera *camera = GetSceneCamera();
    if ((radius == 0 && !is2D_) || !camera) return true;
    const render::ICameraBase &viewer = is2D_ ? SfxFactory::Instance().Get2DCamera() : camera->GetRenderCamera();
    model_->PrepareRender();
    for (const MeshBatch &batch : model_->GetMeshRenderer().GetBatches()) {
        batch.item->SetDepthBias(GetRoundDepthBias(viewer, GetSpaceNode()->GetWorldPosition(), radius));
        if (is2D_) batch.item->SetCamera(&viewer);
    }
    return true;
}

void ModelFx::UpdateLights(render::ILightUsage *lights) {
    if (Model *model = Get2DModel()) model->UpdateLights(lights);
}

void ModelFx::Render(render::ISceneContext &context, RenderPass pass) {
    if (Model *model = Get2DModel()) model->Render(context, pass);
}

} // namespace kivo::world
