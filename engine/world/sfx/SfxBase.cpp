#include "engine/world/sfx/SfxBase.h"

#include "engine/common/Hash.h"
#include "engine/game/IGame.h"
#include "engine/math3d/BoxMaking.h"
#include "engine/utils/profiling/PerfScope.h"
#include "engine/utils/xml/XmlDoc.h"
#include "engine/world/WorldClock.h"
#include "engine/world/model/IModel.h"
#include "engine/world/scene/IScene.h"
#include "engine/world/sfx/SfxFileChain.h"
#include "engine/world/sfx/SfxFrame.h"
#include "engine/world/sfx/SfxGroup.h"
#include "engine/world/sfx/SfxKinds.h"
#include "engine/world/sfx/data/SfxBaseData.h"
#include "engine/world/sfx/particles/ParticleRes.h"
#include "engine/world/space/SpaceNode.h"
#include "engine/world/track/TrackBase.h"
#include "engine/world/track/TrackFactory.h"

namespace kivo::world {

using math3d::Vector3;
using enum SfxState;

namespace {

int g_liveEffects = 0;

bool IsStationary(const TrackBase &track) {
    for (const TrackBase *link = &track; link; link = TrackBase::Of(link->GetParent(false)))
        if (!link->IsStatic()) return false;
    return true;
}

bool IsTurned(const Transform &placement) {
    for (int row = 0; row < 3; ++row)
        if (!placement.rotation.GetRow(row).IsEqual(Transform::kNoRotation.GetRow(row), math3d::kTolerance))
            return true;
    return false;
}

// Adds the boxes of the node and of everything below it. A node without a box of its own counts as infinite and is
// skipped.
void AddBounds(const SpaceNode &node, const math3d::Matrix *transform, std::optional<AABB> &sum) {
    if (node.HasBounding()) {
        AABB box = node.GetBounding(BoundsSpace::World);
        if (transform) box.Transform(*transform);
        sum = sum ? Joined(box, *sum) : box;
    }
    for (uint32_t i = 0; const SpaceNode *child = node.GetChild(i); ++i) AddBounds(*child, transform, sum);
}

} // namespace

SfxBase::SfxBase(SfxType type) : type_(type) { ++g_liveEffects; }
SfxBase::~SfxBase() { --g_liveEffects; }
int SfxBase::GetLiveCount() { return g_liveEffects; }

// --- Creation and release

bool SfxBase::InitFromData(const SfxBaseData &record, int level) {
    record_ = &record;
    if (!IsGroup()) isEndless_ = root_->IsEndless() && record.inheritEndLessPlay;
    startTime_ = record.startTime;
    lifeSpan_ = record.lifeSpan;
    SetName(record.name);
    for (const auto &child : record.children) {
        if (child->ignore || child->renderLevel > level) continue;
        if (child->GetKind() == SfxType::ParticleRes && ParticleRes::IsLimitHit()) continue;
        if (!CreateChild(*child, level)) return false;
    }
    return IsGroup() || record.IsControl() || !record.track || CreateTrack();
}

void SfxBase::TakeDefaults() { SetRenderLevel(record_->renderBias); }

bool SfxBase::CreateChild(const SfxBaseData &record, int level) {
    SfxBase *child = SfxFileChain::Affords(1) ? CreateSfxByType(record.GetKind()) : nullptr;
    if (!child) return false;
    child->root_ = root_;
    child->parent_ = this;
    child->record_ = &record;
    if (record.IsControl())
        root_->AddControlEffect(*child);
    else
        root_->AddAttachedChild(*child, *GetNearestNode());
    if (!child->InitFromData(record, level)) return false;
    // Start times refer to the top group's clock, not to the parent.
    lifeSpan_ = std::max(lifeSpan_, record.startTime + child->lifeSpan_ - startTime_);
    return true;
}

bool SfxBase::CreateTrack() {
    const common::Held<TrackBase> track = TrackFactory::Instance().CreateFromEffectData(*record_->track);
    if (!track) return false;
    Transform offset = track->GetOffset();
    offset.position = record_->posOffset;
    track->SetOffset(offset);
    track->SetTime(0);
    // A track that never moves becomes a fixed transform. Not if it turns a sprite, which reads its rotation from the
    // track.
    if (IsStationary(*track) && !(type_ == SfxType::Sprite && IsTurned(track->GetTransform()))) {
        GetSpaceNode()->SetLocalTransform(track->GetTransform());
    } else {
        GetSpaceNode()->AttachToTrack(track.get(), {});
        SeekNodeTrack(0, false);
    }
    return true;
}

uint32_t SfxBase::ClampCount(float wanted, uint32_t maxCount, const char *what) const {
    if (!(wanted > float(maxCount))) return wanted > 0 ? uint32_t(wanted) : 0;
    common::LogWarning("An effect is cut to %u %s, sfx:%s : %s", maxCount, what, root_->GetFileName().c_str(),
                       record_->name.c_str());
    return maxCount;
}

void SfxBase::OnDetach(ISpaceNode &node) {
    if (!root_->isReleased_ && root_ != this) Shutdown();
    VisibleObject::OnDetach(node);
}

// Does not free the memory. The top group does that later.
void SfxBase::Release() {
    isReleased_ = true;
    state_ = SfxState::Shutdown;
    PrepareRelease();
    DropEvents();
}

void SfxBase::DropEvents() {
    game::IGame *game = common::g_interfaces.game;
    if (std::exchange(hasEvents_, false) && game) game->RemoveEvents(static_cast<ISfxBase *>(this));
}

// --- Every frame

void SfxBase::Update() {
    if (g_sfxFrame.isProfiled) [[unlikely]] {
        const utils::PerfScope<"SfxUpdate"> scope;
        return Advance();
    }
    Advance();
}

void SfxBase::Advance() {
    if (!ShouldAdvance()) return;
    ++g_sfxFrame.updated;
    AdvanceTime();
    AfterUpdate();
}

void SfxBase::AdvanceTime() {
    curTime_ = std::max(0., root_->GetClock() - startTime_);
    if (state_ != Active || IsLifeOver()) StepState();
}

void SfxBase::StepState() {
    if (state_ == ShuttingDown) {
        if (CanFinish()) ChangeState(SfxState::Shutdown);
    } else if (state_ != SfxState::Shutdown && IsLifeOver()) {
        ChangeState(CanFinish() ? SfxState::Shutdown : ShuttingDown);
    } else if (state_ == Inactive && curTime_ > 0) {
        SeekNodeTrack(curTime_, true);
        ChangeState(Active);
    }
}

void SfxBase::AfterUpdate() {
    if (state_ == SfxState::Shutdown) StopNodeTrack();
}

// --- The states

void SfxBase::ChangeState(SfxState state) {
    if (state == ShuttingDown) stopTime_ = GetRealMs() / 1000;
    if (const SfxState old = std::exchange(state_, state); old != state) OnStateChanged(old);
}

void SfxBase::SetState(SfxState state) {
    if (state_ == SfxState::Shutdown) return;
    if (state == SfxState::Shutdown) {
        StopNodeTrack();
        return ChangeState(state);
    }
    if (state != ShuttingDown) common::LogError("sfx SetState not support FX_STATE_INACTIVE or FX_STATE_ACTIVE");
    ChangeState(ShuttingDown);
}

void SfxBase::Restart() {
    isDisabled_ = false;
    curTime_ = 0;
    SeekNodeTrack(0, false);
    ChangeState(Inactive);
}

void SfxBase::SetCurTime(float time) {
    curTime_ = time;
    if (isDisabled_) return;
    const SfxState state = time == 0 ? Inactive : time < lifeSpan_ || isEndless_ ? Active : state_;
    SeekNodeTrack(time, state == Active);
    if (state != state_) ChangeState(state);
}

float SfxBase::GetStopElapsed() const { return stopTime_ < 0 ? 0 : float(GetRealMs() / 1000 - stopTime_); }

// --- Track

// The track on a group's own node belongs to the script.
ITrack *SfxBase::GetNodeTrack() const { return GetSpaceNode() && !IsGroup() ? GetSpaceNode()->GetTrack() : nullptr; }

void SfxBase::SeekNodeTrack(float time, bool plays) {
    ITrack *track = GetNodeTrack();
    if (!track) return;
    track->Pause();
    track->SetTime(time * 1000);
    SpaceNode::Of(GetSpaceNode())->UpdateTrack();
    // Moving the node calls listeners, which may have removed the track.
    if (plays && (track = GetNodeTrack())) track->Play();
}

void SfxBase::StopNodeTrack() {
    if (ITrack *track = GetNodeTrack()) track->Pause();
}

void SfxBase::SetPlayRate(float) {
    if (ITrack *track = GetNodeTrack()) track->SetSpeed(root_->GetPlayRate());
}

float SfxBase::GetPlayRate() const { return root_->GetPlayRate(); }

// --- Position

ISpaceNode *SfxBase::GetNearestNode() const {
    return GetSpaceNode() || !parent_ ? GetSpaceNode() : parent_->GetNearestNode();
}

IScene *SfxBase::GetScene() const {
    const ISpaceNode *node = GetSpaceNode() ? GetSpaceNode() : root_->GetSpaceNode();
    return node ? node->GetScene() : nullptr;
}

ICamera *SfxBase::GetSceneCamera() const {
    const IScene *scene = GetScene();
    return scene ? scene->GetActiveCamera() : nullptr;
}

IModel *SfxBase::GetParentModel() const {
    for (const ISpaceNode *node = root_->GetSpaceNode(); node; node = node->GetParent())
        if (IModel *model = AsModel(node->GetObject())) return model;
    return nullptr;
}

bool SfxBase::GetWorldBounds(Vector3 &min, Vector3 &max, const math3d::Matrix *transform) const {
    const SpaceNode *node = SpaceNode::Of(GetSpaceNode());
    if (!node) return false;
    std::optional<AABB> box;
    AddBounds(*node, transform, box);
    Vector3 position = node->GetWorldPosition();
    if (transform) math3d::TransformPointAffine(position, *transform);
    min = box ? box->min : position;
    max = box ? box->max : position;
    return true;
}

void SfxBase::FreezeTransform(bool on) {
    ISpaceNode *node = GetSpaceNode();
    if (!node || !record_->inheritPrsOnce) return;
    const uint32_t flags = node->GetInheritFlags();
    node->SetInheritFlags(on ? flags & ~(Inherit::kPlacement | Inherit::kAnimation) : flags | Inherit::kPlacement);
    if (on)
        node->SetWorldTransform(Transform(node->GetWorldTransform()));
    else
        node->SetLocalTransform({});
}

float SfxBase::GetSortDistance(const Vector3 &eye) const {
    const ISpaceNode *node = GetSpaceNode();
    if (!node) return 0;
    const Vector3 offset = node->GetWorldPosition() - eye;
    return offset.Dot(offset) - float(record_->renderOrder);
}

// --- Names and debug info

common::SharedString SfxBase::GetResName() const { return root_->GetFileName(); }
int SfxBase::GetRecordLevel() const { return record_->renderLevel; }

utils::XmlDoc SfxBase::WriteDebugInfo(const utils::XmlDoc &parent) const {
    utils::XmlDoc element = parent.AddChild("Fx");
    element->SetAttributeString({}, "name", record_->name.View());
    element->SetAttributeBool({}, "visible", IsVisible());
    element->SetAttributeInt({}, "state", int(state_));
    element->SetAttributeFloat({}, "lifespan", lifeSpan_);
    element->SetAttributeFloat({}, "cur_time", curTime_);
    return element;
}

} // namespace kivo::world
