#include "engine/world/sfx/SfxGroup.h"

#include "engine/common/log/LogOnce.h"
#include "engine/utils/xml/XmlDoc.h"
#include "engine/world/WorldController.h"
#include "engine/world/scene/IScene.h"
#include "engine/world/sfx/SfxFactory.h"
#include "engine/world/sfx/SfxFileData.h"
#include "engine/world/sfx/SfxFrame.h"
#include "engine/world/sfx/SfxPathRecord.h"
#include "engine/world/sfx/SfxRandom.h"
#include "engine/world/sfx/data/SfxBaseData.h"
#include "engine/world/space/GraphOperation.h"
#include "engine/world/space/SpaceNode.h"

#include <functional>
#include <ranges>

namespace kivo::world {

using math3d::Vector3;

namespace {

constexpr uint32_t kDoesNotStart = 0x8000000; // flag of a node
constexpr float kLoopStart = 0.0001f;         // not 0, where the effects would wait for their start again
constexpr uint16_t kNoScene = 0xFFFF;

bool IsFinished(const SfxBase *effect) { return effect->GetState() == SfxState::Shutdown; }

// Includes records that only show at higher levels.
bool HasLifeSpan(const SfxBaseData &record) {
    return record.lifeSpan > 0 ||
           std::ranges::any_of(record.children, [](const auto &child) { return HasLifeSpan(*child); });
}

} // namespace

template <class Operation, class... Arguments>
void SfxGroup::ForEachEffect(int reach, Operation operation, const Arguments &...arguments) const {
    const auto apply = [&](auto &&effects) {
        for (SfxBase *effect : effects)
            if (!effect->isReleased_) std::invoke(operation, *effect, arguments...);
    };
    if (reach & kAttached) apply(attached_);
    if (reach & kAttachedFromLast) apply(std::views::reverse(attached_));
    if (reach & kControls) apply(controls_);
}

template <class Test>
SfxBase *SfxGroup::FindAttached(Test test) const {
    const auto found = std::ranges::find_if(attached_, [&](const SfxBase *effect) { return test(*effect); });
    return found == attached_.end() ? nullptr : *found;
}

// --- Creation and release

SfxGroup::SfxGroup() : SfxBase(SfxType::Group), fileName_(GetName()) { root_ = this; }
SfxGroup::~SfxGroup() = default;

bool SfxGroup::InitFromFile(SfxFileData &file, const SfxOptions &options) {
    using Stream = WorldController::SeedStream;
    file_ = common::Hold(&file);
    fileName_ = file.GetName();
    options_ = options;
    random_.Seed(WorldController::Instance().NextSfxSeed(options.isAsync ? Stream::Asynchronous : Stream::Synchronous));
    attached_.reserve(file.GetRoot()->children.size());
    if (!InitFromData(*file.GetRoot(), options.level)) return false;
    options_.isAsync = false;
    if (GetSubSfxCount() > 0 && lifeSpan_ <= 0 && !isEndless_ && !HasLifeSpan(*file.GetRoot()))
        common::WarnOnce(std::string("Sfx file ") + fileName_.c_str() +
                         " never plays: none of its elements has an FxLifeSpan");

    ForEachEffect(kAttached, &SfxBase::TakeDefaults);
    ForEachEffect(kAll, &SfxBase::UpdateForces);
    if (!RollDisplayChance()) Shutdown();
    return true;
}

void SfxGroup::ResetForReuse() {
    DropEvents();
    SetPlayRate(1);
    SetAlphaPercent(1);
    SetAffectByCamera(true);
    SetPostProcessEnable(true);
    SetRenderLevel(0);
    ForEachEffect(kAttached, &SfxBase::TakeDefaults);
}

bool SfxGroup::InitFromData(const SfxBaseData &record, int level) {
    const auto &group = static_cast<const FxGroupData &>(record);
    isEndless_ = root_ == this && group.endLessPlay;
    SetLoop(group.loop);
    GetSpaceNode()->SetBillboardType(BillboardType(record.billboardType));
    if (!SfxBase::InitFromData(record, level)) return false;
    Set2D(record.mode2d);
    SetCanMergeRender(record.canMergeRender);
    return true;
}

void SfxGroup::AddAttachedChild(SfxBase &effect, ISpaceNode &parent) {
    attached_.push_back(&effect);
    const std::string name = "ChildSfx_" + std::to_string(GetSpaceNode()->GetChildCount());
    SpaceNode *node = NewSpaceNode(name.c_str());
    node->AttachObject(&effect);
    parent.AddChild(node, false);
}

bool SfxGroup::RollDisplayChance() const {
    static utils::Random chance = SeededRandom(0x12345678);
    return GetRecord<FxGroupData>().displayPercent >= chance.NextFloat(0, 1);
}

void SfxGroup::OnAttach(ISpaceNode &node) {
    if (root_ == this) node.AddListener(&releaseListener_);
    SfxBase::OnAttach(node);
}

// The sub-effects keep their nodes until Destroy, but scripts can no longer reach them.
void SfxGroup::DetachChildNodes() {
    ForEachEffect(kAttachedFromLast, [](SfxBase &effect) {
        if (ISpaceNode *node = effect.GetSpaceNode()) node->RemoveFromParent();
        effect.GetScriptLink().Detach();
        effect.DropEvents();
    });
}

void SfxGroup::OnDetach(ISpaceNode &node) {
    node.RemoveListener(&releaseListener_);
    ForEachEffect(kAll, &SfxBase::DetachTargets);
    SfxBase::OnDetach(node);
}

void SfxGroup::Release() {
    ChangeState(SfxState::Shutdown);
    SfxBase::Release();
    if (root_ == this) SfxFactory::Instance().Unregister(*this);
}

void SfxGroup::Destroy() {
    {
        GraphOperation operation;
        for (SfxBase *effect : std::views::reverse(attached_)) effect->ReleaseResources();
        for (SfxBase *effect : controls_) effect->ReleaseResources();
        ForEachEffect(kAttachedFromLast | kControls, SafeReleaseWithChildren);
    }
    for (const SfxBase *effect : std::views::reverse(attached_)) delete effect;
    for (const SfxBase *effect : controls_) delete effect;
    delete this;
}

// --- Scenes

void SfxGroup::OnUnlinked(ISpaceNode &parent) {
    SfxBase::OnUnlinked(parent);
    ForEachEffect(kAll, &SfxBase::DetachTargetsAtExit);
}

void SfxGroup::OnEnterScene(IScene &scene) {
    SfxBase::OnEnterScene(scene);
    if (GetSpaceNode()->GetFlag() & kDoesNotStart) Shutdown();
    hasLastPosition_ = false;
    if (root_ == this) RecordSfxPath(fileName_.c_str());
}

void SfxGroup::OnLeaveScene(IScene &scene) {
    SfxBase::OnLeaveScene(scene);
    if (state_ == SfxState::ShuttingDown)
        Shutdown();
    else
        ShutdownByType(SfxType::CameraShake, false);
    ForEachEffect(kAll, &SfxBase::DetachTargetsAtExit);
}

// --- Every frame

float SfxGroup::GetTimeStep() const { return playRate_ * SfxFrame::GetTime(); }

void SfxGroup::Update() {
    SfxBase::Update();
    for (SfxBase *effect : controls_)
        if (!IsFinished(effect)) effect->Update();
}

void SfxGroup::AdvanceTime() {
    if (root_ == this) {
        clock_ += GetTimeStep();
        UpdateVelocity();
    }
    SfxBase::AdvanceTime();
}

void SfxGroup::UpdateVelocity() {
    const Vector3 position = GetSpaceNode()->GetWorldPosition();
    const float frameTime = SfxFrame::GetTime();
    if (!std::exchange(hasLastPosition_, true) || clock_ <= 0)
        velocity_ = lastVelocity_ = {};
    else if (frameTime > 0) // keep the last velocity while the game is paused
        lastVelocity_ = std::exchange(velocity_, (position - lastPosition_) / frameTime);
    lastPosition_ = position;
}

const Vector3 &SfxGroup::GetTravelVelocity() const {
    return velocity_.Length() < lastVelocity_.Length() ? velocity_ : lastVelocity_;
}

void SfxGroup::AfterUpdate() {
    const bool loopsNow = isLoop_ && state_ == SfxState::Active && curTime_ >= lifeSpan_;
    if (loopsNow) SetCurTime(kLoopStart);
    SfxBase::AfterUpdate();
}

bool SfxGroup::CanFinish() const {
    return std::ranges::all_of(attached_, IsFinished) && std::ranges::all_of(controls_, IsFinished);
}

// --- Life cycle

void SfxGroup::OnStateChanged(SfxState old) {
    if (file_) file_->shuttingDownEffects += (state_ == SfxState::ShuttingDown) - (old == SfxState::ShuttingDown);
}

void SfxGroup::Restart() {
    if (root_ != this) return SfxBase::Restart();
    if (!GetScene()) return common::LogError("Sfx %s is not in scene, can not restart!", fileName_.c_str());
    if (!RollDisplayChance()) return Shutdown();
    clock_ = 0;
    hasLastPosition_ = false;
    SfxBase::Restart();
    ForEachEffect(kAll, &SfxBase::Restart);
    RecordSfxPath(fileName_.c_str());
}

void SfxGroup::Shutdown() {
    SfxBase::SetState(SfxState::Shutdown);
    ForEachEffect(kAttachedFromLast | kControls, &SfxBase::Shutdown);
    velocity_ = {};
}

void SfxGroup::SetState(SfxState state) {
    SfxBase::SetState(state);
    ForEachEffect(kAttachedFromLast | kControls, &SfxBase::SetState, state);
}

void SfxGroup::SetLoop(bool loop) {
    if (root_ == this && !isEndless_) isLoop_ = loop;
}

void SfxGroup::SetPlayRate(float rate) {
    if (!std::isfinite(rate)) return;
    playRate_ = rate;
    ForEachEffect(kAttachedFromLast | kControls, &SfxBase::SetPlayRate, rate);
}

void SfxGroup::SetCurTime(float time) {
    if (root_ != this) return SfxBase::SetCurTime(time);
    if (!std::isfinite(time)) return;
    clock_ = time;
    SfxBase::SetCurTime(std::max(0.f, time - startTime_));
    ForEachEffect(kAll, [&](SfxBase &effect) { effect.SetCurTime(std::max(0.f, time - effect.startTime_)); });
}

void SfxGroup::SetCurTimeDirectly(float time) {
    if (!std::isfinite(time)) return;
    clock_ = curTime_ = time;
    ForEachEffect(kAll, &SfxBase::SetCurTimeDirectly, time);
}

// --- Sub-effects

ISfxBase *SfxGroup::GetSubSfx(int index) const {
    if (size_t(index) < attached_.size()) return attached_[size_t(index)];
    const size_t control = size_t(index) - attached_.size();
    return control < controls_.size() ? controls_[control] : nullptr;
}

ISfxBase *SfxGroup::GetSubSfxByName(const char *name) const {
    for (int i = 0; SfxBase *effect = Of(GetSubSfx(i)); ++i)
        if (name && effect->GetRecord().name.View() == name) return effect;
    return nullptr;
}

void SfxGroup::DisableSubSfxByType(SfxType type) { ShutdownByType(type, true); }

void SfxGroup::ShutdownByType(SfxType type, bool disables) const {
    ForEachEffect(kAll, [&](SfxBase &effect) {
        if (effect.GetSfxType() != type) return;
        effect.isDisabled_ |= disables;
        effect.Shutdown();
    });
}

utils::XmlDoc SfxGroup::WriteDebugInfo(const utils::XmlDoc &parent) const {
    utils::XmlDoc element = SfxBase::WriteDebugInfo(parent);
    element->SetName("Fxgroup");
    element->SetAttributeString({}, "FileName", root_->fileName_.View());
    const IScene *scene = GetScene();
    element->SetAttributeUInt({}, "scene_id", scene ? uint16_t(scene->GetSerial()) : kNoScene);
    ForEachEffect(kAll, &SfxBase::WriteDebugInfo, element);
    return element;
}

int SfxGroup::GetParticleMaxCount() const {
    int64_t sum = 0;
    ForEachEffect(kAttached, [&](const SfxBase &effect) { sum += effect.GetParticleMaxCount(); });
    return int(std::min<int64_t>(sum, INT32_MAX));
}

float SfxGroup::GetSpritePercent() const {
    const SfxBase *emitter = FindAttached([](const SfxBase &e) { return e.GetSfxType() == SfxType::ParticlePoly; });
    return emitter ? emitter->GetSpritePercent() : 1;
}

void SfxGroup::GetEndPos(Vector3 &out) const {
    const SfxBase *beam = FindAttached(
        [](const SfxBase &e) { return e.GetSfxType() == SfxType::Leading || e.GetSfxType() == SfxType::LeadingEx; });
    if (beam) beam->GetEndPos(out);
}

float SfxGroup::GetVolume() const {
    const SfxBase *audible = FindAttached([](const SfxBase &e) { return e.GetVolume() > 0; });
    return audible ? audible->GetVolume() : 1;
}

void SfxGroup::SetAlphaPercent(float share) {
    SfxBase::SetAlphaPercent(share);
    ForEachEffect(kAll, &SfxBase::SetAlphaPercent, share);
}

void SfxGroup::SetCanMergeRender(bool canMerge) {
    SfxBase::SetCanMergeRender(canMerge);
    ForEachEffect(kAttached, &SfxBase::SetCanMergeRender, canMerge);
}

void SfxGroup::SetPassKind(int kind) { ForEachEffect(kAttached, &SfxBase::SetPassKind, kind); }

void SfxGroup::Set2D(bool is2D) {
    SfxBase::Set2D(is2D);
    ForEachEffect(kAttached, &SfxBase::Set2D, is2D);
}

void SfxGroup::UpdateGeometry(const math3d::Matrix &view, const math3d::Matrix &cameraWorld) {
    if (!IsFinished(this) && GetScene()) ForEachEffect(kAttachedFromLast, &SfxBase::UpdateGeometry, view, cameraWorld);
}

void SfxGroup::SetPostProcessEnable(bool enable) { ForEachEffect(kAttached, &SfxBase::SetPostProcessEnable, enable); }
void SfxGroup::FreezeTransform(bool on) { ForEachEffect(kAttachedFromLast, &SfxBase::FreezeTransform, on); }
void SfxGroup::SetFogEnable(bool enable) { ForEachEffect(kAttachedFromLast, &SfxBase::SetFogEnable, enable); }
void SfxGroup::SetEmitterSpeed(const Vector3 &speed) { ForEachEffect(kAttached, &SfxBase::SetEmitterSpeed, speed); }
void SfxGroup::SetSpritePercent(float share) { ForEachEffect(kAttached, &SfxBase::SetSpritePercent, share); }
void SfxGroup::SetCollisionPlaneY(float y) { ForEachEffect(kAttached, &SfxBase::SetCollisionPlaneY, y); }
void SfxGroup::SetEndPos(const Vector3 &position) { ForEachEffect(kAttached, &SfxBase::SetEndPos, position); }
void SfxGroup::DetachEndPos() { ForEachEffect(kAttached, &SfxBase::DetachEndPos); }
void SfxGroup::SetShakePercent(float share) { ForEachEffect(kAll, &SfxBase::SetShakePercent, share); }
void SfxGroup::SetCustomShakeOffset(const Vector3 &offset) {
    ForEachEffect(kAll, &SfxBase::SetCustomShakeOffset, offset);
}
void SfxGroup::SetControlFlag(bool forbidsShakes) { ForEachEffect(kAll, &SfxBase::SetControlFlag, forbidsShakes); }
void SfxGroup::SetSoundPriority(int priority) { ForEachEffect(kAttached, &SfxBase::SetSoundPriority, priority); }
void SfxGroup::SetVolume(float volume) { ForEachEffect(kAttached, &SfxBase::SetVolume, volume); }

void SfxGroup::AttachEndPos(IModel *model, int socket, bool resetsEndPos) {
    ForEachEffect(kAttached, &SfxBase::AttachEndPos, model, socket, resetsEndPos);
}

void SfxGroup::AttachToBone(IModel *model, int startBone, int endBone) {
    ForEachEffect(kAttached, &SfxBase::AttachToBone, model, startBone, endBone);
}

void SfxGroup::SetClusterTarget(IModel *model, int socket) {
    ForEachEffect(kAttached, &SfxBase::SetClusterTarget, model, socket);
}

void SfxGroup::SetPortal(int index, const Vector3 &normal, const Vector3 &point, bool followsModel) {
    ForEachEffect(kAttached, &SfxBase::SetPortal, index, normal, point, followsModel);
}

} // namespace kivo::world
