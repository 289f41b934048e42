#include "engine/world/sfx/ribbons/LeadingFxBase.h"

#include "engine/world/model/ModelSkeletal.h"
#include "engine/world/sfx/SfxFactory.h"
#include "engine/world/sfx/SfxGroup.h"
#include "engine/world/sfx/data/RibbonFxData.h"
#include "engine/world/space/Transform.h"

namespace kivo::world {

using math3d::Vector3;

namespace {

enum EndPosType : int32_t { kInWorld, kFromNode, kFromGroup }; // stored in files

} // namespace

bool LeadingFxBase::InitFromData(const SfxBaseData &base, int level) {
    if (!RibbonFxBase::InitFromData(base, level)) return false;
    const auto &record = GetRecord<LeadingFxBaseData>();
    if (record.endPosSfx.empty()) return true;
    if (ISfxBase *effect = SfxFactory::Instance().CreateFromFile(record.endPosSfx.c_str(), root_->GetOptions())) {
        GetSpaceNode()->AddChild(effect, false);
        endEffect_.Watch(effect);
    }
    return true;
}

void LeadingFxBase::TakeDefaults() {
    RibbonFxBase::TakeDefaults();
    endOffset_ = GetRecord<LeadingFxBaseData>().endPos;
}

void LeadingFxBase::ReleaseResources() {
    DetachEndPos();
    RibbonFxBase::ReleaseResources();
}

// --- Life cycle

void LeadingFxBase::Restart() {
    RibbonFxBase::Restart();
    if (endEffect_ && endEffect_->GetSpaceNode()->GetScene()) endEffect_->Restart();
}

void LeadingFxBase::OnStateChanged(SfxState old) {
    if (state_ == SfxState::Shutdown) DetachEndPos();
    // The end effect has a clock of its own. But if it never ends, it stops and restarts together with this one.
    if (!endEffect_ || !(endEffect_->IsEndless() || endEffect_->IsLoop())) return;
    if (state_ == SfxState::Shutdown)
        endEffect_->SetState(SfxState::ShuttingDown);
    else if (old == SfxState::Shutdown && endEffect_->GetSpaceNode()->GetScene())
        endEffect_->Restart();
}

void LeadingFxBase::SetSoundPriority(int priority) {
    if (endEffect_) endEffect_->SetSoundPriority(priority);
}

void LeadingFxBase::SetVolume(float volume) {
    if (endEffect_) endEffect_->SetVolume(volume);
}

// --- Ends

void LeadingFxBase::AttachEndPos(IModel *model, int socket, bool resetsEndPos) {
    if (resetsEndPos) endOffset_ = {};
    target_.Watch(Model::Of(model ? model : GetParentModel()));
    endSocket_ = socket;
    endBone_ = kNoEnd;
}

void LeadingFxBase::AttachToBone(IModel *model, int startBone, int endBone) {
    if (!model && !(model = GetParentModel()))
        return common::LogError("sfx.attach_to_bone() failed!, call sfx.set_parent(model) first");
    target_.Watch(Model::Of(model));
    startBone_ = uint16_t(startBone);
    endBone_ = uint16_t(endBone);
    endOffset_ = {};
}

std::optional<Vector3> LeadingFxBase::FindBone(uint16_t bone) const {
    ModelSkeletal *character = bone != kNoEnd ? ModelSkeletal::Of(target_.Get()) : nullptr;
    math3d::Matrix transform;
    if (!character || !character->GetBoneMatrix(bone, transform, BoundsSpace::World)) return std::nullopt;
    return transform.GetRow(3);
}

Vector3 LeadingFxBase::FindEnd() const {
    if (target_) {
        // If the model lacks the socket or bone, use the model's own position.
        math3d::Matrix socket = target_->GetSpaceNode()->GetWorldMatrix();
        if (endBone_ == kNoEnd) target_->GetSocketMatrix(uint32_t(endSocket_), socket, BoundsSpace::World);
        return FindBone(endBone_).value_or(socket.GetRow(3)) + endOffset_;
    }
    const ISpaceNode *group = root_->GetSpaceNode();
    switch (GetRecord<LeadingFxBaseData>().endPosType) {
    case kInWorld:
        return endOffset_.IsZero() ? GetSpaceNode()->GetWorldPosition() : endOffset_;
    case kFromNode:
        return GetSpaceNode()->GetWorldTransform().TransformPoint(endOffset_);
    case kFromGroup:
        return group ? group->GetWorldTransform().TransformPoint(endOffset_) : end_;
    default:
        return end_;
    }
}

void LeadingFxBase::OnSceneMoved(const Vector3 &offset) {
    end_ += offset;
    const bool isFixedInWorld = !target_ && GetRecord<LeadingFxBaseData>().endPosType == kInWorld;
    if (isFixedInWorld && !endOffset_.IsZero()) endOffset_ += offset;
}

void LeadingFxBase::FindEnds() {
    start_ = FindBone(startBone_).value_or(GetSpaceNode()->GetWorldPosition());
    end_ = FindEnd();
}

void LeadingFxBase::AdvanceTime() {
    RibbonFxBase::AdvanceTime();
    if (state_ == SfxState::Shutdown) return;
    FindEnds();
    if (endEffect_) endEffect_->GetSpaceNode()->SetWorldPosition(end_);
    SetReach(Min(start_, end_), Max(start_, end_), margin_);
}

} // namespace kivo::world
