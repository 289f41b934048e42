/*
 * Switches a model between full, coarse and hidden by its distance from the camera. Distances or a
 * group name register it with the scene's LODGroup; Choose picks a level, and Show applies it
 * through the hiding reasons kLod and kCoarse, which leaves other reasons untouched. The coarse
 * model sits on a child node that is looked up by name, and takes visibility, shadow reception
 * and, if both are skeletal, the pose from the full one. The getters of Model also work without a
 * ModelLod, while the setters create it.
 */
#include "engine/world/model/ModelLod.h"

#include "engine/common/log/LogPrint.h"
#include "engine/world/mesh/IMeshData.h"
#include "engine/world/model/Model.h"
#include "engine/world/model/ModelFactory.h"
#include "engine/world/model/ModelSkeletal.h"
#include "engine/world/scene/Scene.h"
#include "engine/world/space/GraphOperation.h"
#include "engine/world/space/SpaceNode.h"

namespace kivo::world {

namespace {

constexpr const char *kCoarseNode = "LOD1";
constexpr size_t kMaxGroupNameLength = 49;
constexpr uint8_t kLevels = HiddenBy::kLod | HiddenBy::kCoarse;

bool IsAlwaysShown(const LodDistances &distances) { return distances.farAway < 0 && distances.invisible < 0; }

// Compares squares to avoid a root. With invisible = 100 and farAway = 50, a distance of 60 gives
// 3600, which is above 2500 but not above 10000, so the level is Coarse. A distance exactly at a
// limit keeps the nearer level, and without a positive farAway there is no coarse level.
LodLevel ChooseLevel(const LodDistances &distances, float distanceSquared) {
    const auto [invisible, farAway] = distances;
    if (IsAlwaysShown(distances)) return LodLevel::Full;
    if (distanceSquared > invisible * invisible) return LodLevel::Hidden;
    return farAway > 0 && distanceSquared > farAway * farAway ? LodLevel::Coarse : LodLevel::Full;
}

} // namespace

void ModelLod::EnterScene(IScene &scene) {
    ILODGroup &group = scene.GetLODGroup();
    // If the scene does not accept the group, the model's own distances are used.
    if (!group_.empty() && group.AddModel(&model_, GetGroup())) return;
    if (distances_.invisible > 0 || distances_.farAway > 0) group.AddModel(&model_);
}

void ModelLod::OnMoved() const {
    Scene *scene = Scene::Of(model_.GetScene());
    if (!scene) return;
    const math3d::Vector3 displacement = model_.GetSpaceNode()->GetWorldPosition() - lastPosition_;
    const float tolerance = LODGroup::GetTolerance(distances_);
    // lastPosition_ dates from the last Choose, so small steps add up until they exceed the
    // tolerance.
    if (displacement.Dot(displacement) > tolerance * tolerance) scene->GetLODGroup().ChooseSoon(model_);
}

void ModelLod::SetDistances(std::optional<float> farAway, std::optional<float> invisible) {
    // farAway must not exceed invisible. Setting farAway to 80 while invisible is 50 raises
    // invisible to 80.
    if (farAway) distances_ = {std::max(distances_.invisible, *farAway), *farAway};
    if (invisible) {
        // Here farAway gives way: it is lowered to invisible if it is larger. If the result is
        // negative, it becomes half of invisible, so 100 gives 50.
        distances_ = {*invisible, std::min(distances_.farAway, *invisible)};
        if (distances_.farAway < 0) distances_.farAway = *invisible / 2;
    }
    IScene *scene = model_.GetScene();
    if (!IsAlwaysShown(distances_)) {
        if (scene) scene->GetLODGroup().AddModel(&model_);
        return;
    }
    if (scene) scene->GetLODGroup().RemoveModel(&model_);
    End();
}

void ModelLod::SetGroup(const char *name) {
    const std::string_view text = name ? name : "";
    if (IScene *scene = model_.GetScene()) {
        if (text.empty()) {
            SetDistances(-1, -1);
            distances_ = {};
        } else if (!scene->GetLODGroup().AddModel(&model_, name)) {
            // A refused name leaves the old group in place. Outside a scene the name is only
            // stored, and EnterScene tries it.
            return;
        }
    }
    group_ = text.substr(0, kMaxGroupNameLength);
}

void ModelLod::SetCoarseModel(const char *path) {
    ISpaceNode *node = model_.GetSpaceNode();
    if (!node) return common::LogError("Unable to set lod model!");
    const GraphOperation operation;
    // The old child has to go first, because GetCoarseModel finds the coarse model by this name.
    if (ISpaceNode *old = node->FindChild(kCoarseNode)) old->Release();
    hasSkeletalCoarseModel_ = false;
    if (!path || !*path) {
        // A model that disappears at a distance still needs the LODGroup, even without a coarse
        // model.
        if (distances_.invisible >= 0) return;
        if (IScene *scene = model_.GetScene()) scene->GetLODGroup().RemoveModel(&model_);
        distances_.farAway = -1;
        return End();
    }

    Model *coarse = ModelFactory::Instance().CreateModelFromFile(path, {.naturalChildren = false});
    if (!coarse) return;
    // It starts hidden, until Show reveals it.
    coarse->SetHidden(HiddenBy::kLod, true);
    SpaceNode *child = NewSpaceNode(kCoarseNode);
    child->AttachObject(coarse);
    // The coarse model gets its visibility from SyncCoarseVisibility instead, which leaves out the
    // level reasons.
    child->SetInheritFlags(child->GetInheritFlags() & ~Inherit::kVisible);
    child->SetFlag(child->GetFlag() | NodeFlag::kNoAutoAnim);
    if (!node->AddChild(child, false)) return child->Release();
    ModelSkeletal *form = ModelSkeletal::Of(coarse);
    // CopyPose needs a skeletal model on both sides. SyncCoarsePose and Show rely on this flag for
    // their unchecked casts.
    hasSkeletalCoarseModel_ = form && ModelSkeletal::Of(&model_);
    if (hasSkeletalCoarseModel_) form->SetAsCoarseModel();
    SyncCoarseVisibility();
    if (IScene *scene = model_.GetScene()) scene->GetLODGroup().AddModel(&model_);
}

IModel *ModelLod::GetCoarseModel() const {
    const ISpaceNode *child = model_.GetSpaceNode() ? model_.GetSpaceNode()->FindChild(kCoarseNode) : nullptr;
    return child ? AsModel(child->GetObject()) : nullptr;
}

// The full model may be hidden because the coarse one replaces it. The coarse model must not take over that.
void ModelLod::SyncCoarseVisibility() const {
    IModel *coarse = GetCoarseModel();
    if (!coarse) return;
    coarse->InheritVisibility(model_.GetHiddenBy() & ~kLevels, model_.GetFading());
    const bool receivesShadow = model_.IsReceiveShadow();
    if (coarse->IsReceiveShadow() != receivesShadow) coarse->SetReceiveShadow(receivesShadow);
}

void ModelLod::SyncCoarsePose() const {
    IModel *coarse = hasSkeletalCoarseModel_ ? GetCoarseModel() : nullptr;
    if (!coarse || !coarse->IsVisible()) return;
    static_cast<ModelSkeletal *>(coarse)->CopyPose(static_cast<const ModelSkeletal &>(model_));
}

bool ModelLod::TakePoseRequest() {
    if (!model_.IsPresent()) return false;
    // Reading the flag clears it, so a coarse model that is not drawn again stops requesting
    // poses.
    return hasSkeletalCoarseModel_ ? std::exchange(wasCoarseModelDrawn_, false)
                                   : SpaceNode::Of(model_.GetSpaceNode())->GetChild(1) != nullptr;
}

void ModelLod::SetCallback(std::function<void(LodLevel)> callback) {
    std::swap(callback_, callback); // the old one is destroyed last, because that may run scripts
    if (Scene *scene = Scene::Of(model_.GetScene())) scene->GetLODGroup().ChooseSoon(model_);
}

void ModelLod::Choose(const math3d::Vector3 &camera) {
    const ISpaceNode *node = model_.GetSpaceNode();
    if (!node || (node->GetFlag() & NodeFlag::kFixedLod)) return;
    lastPosition_ = node->GetWorldPosition();
    const math3d::Vector3 offset = lastPosition_ - camera;
    const LodLevel level = ChooseLevel(distances_, offset.Dot(offset));
    if (callback_) {
        Show(true, true);
        // This calls a copy, because the callback may call SetCallback and so replace the function
        // that is running.
        return std::function(callback_)(level);
    }
    // If there is no coarse model, the full one stays visible.
    const bool isCoarse = level == LodLevel::Coarse && GetCoarseModel();
    Show(level != LodLevel::Hidden && !isCoarse, isCoarse);
}

void ModelLod::Show(bool full, bool coarse) {
    const uint8_t by = full ? 0 : coarse ? HiddenBy::kCoarse : HiddenBy::kLod;
    // The new reason is set before the other is cleared, so that a change from coarse to hidden
    // does not show the full model in between.
    model_.SetHidden(by, true);
    model_.SetHidden(kLevels & ~by, false);
    IModel *form = GetCoarseModel();
    if (!form) return;
    // This has to be read before SetHidden changes it. SyncCoarsePose skips an invisible model, so
    // one that appears has an outdated pose and needs the current one at once.
    const bool appears = coarse && !form->IsVisible();
    form->SetHidden(HiddenBy::kLod, !coarse);
    if (!appears || !hasSkeletalCoarseModel_) return;
    static_cast<ModelSkeletal &>(model_).RefreshPose();
    SyncCoarsePose();
}

// --- Methods of Model

ModelLod &Model::GetLod() {
    if (!lod_) lod_ = std::make_unique<ModelLod>(*this);
    return *lod_;
}

void Model::SyncCoarsePose() const {
    if (lod_) lod_->SyncCoarsePose();
}

bool Model::TakePoseRequest() { return IsVisible() || (lod_ && lod_->TakePoseRequest()); }

void Model::OnCoarseModelDrawn() {
    if (lod_) lod_->OnCoarseModelDrawn();
}

void Model::SetLodConfig(std::optional<float> farAway, std::optional<float> maxVisible) {
    GetLod().SetDistances(farAway, maxVisible);
}

// Two negative distances mean that the model is shown in full at any distance.
LodDistances Model::GetLodConfig() const { return lod_ ? lod_->GetDistances() : LodDistances{-1, -1}; }

void Model::SetLodGroup(const char *name) { GetLod().SetGroup(name); }

const char *Model::GetLodGroup() const { return lod_ ? lod_->GetGroup() : ""; }

void Model::SetLodModel(const char *path) { GetLod().SetCoarseModel(path); }

const char *Model::GetLodModel() const {
    const IModel *coarse = lod_ ? lod_->GetCoarseModel() : nullptr;
    return coarse && coarse->GetMeshCount() > 0 ? coarse->GetMeshData(0)->GetName().c_str() : nullptr;
}

void Model::SetLodCallback(std::function<void(LodLevel)> callback) { GetLod().SetCallback(std::move(callback)); }

bool Model::HasLodCallback() const { return lod_ && lod_->HasCallback(); }

void Model::UpdateLod(const math3d::Vector3 &camera) { GetLod().Choose(camera); }

} // namespace kivo::world
