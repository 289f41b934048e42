#include "engine/world/mesh/IMeshData.h"
#include "engine/world/model/ModelExtras.h"
#include "engine/world/model/ModelFactory.h"
#include "engine/world/scene/IScene.h"
#include "engine/world/space/GraphOperation.h"
#include "engine/world/space/SpaceNode.h"

namespace kivo::world {

namespace {

constexpr const char *kCoarseNode = "LOD1";
constexpr size_t kLongestGroupName = 49;

bool IsAlwaysShown(const LodDistances &distances) { return distances.farAway < 0 && distances.invisible < 0; }

LodLevel ChooseLevel(const LodDistances &distances, float distanceSquared) {
    const auto [invisible, farAway] = distances;
    if (IsAlwaysShown(distances)) return LodLevel::Full;
    if (distanceSquared > invisible * invisible) return LodLevel::Hidden;
    return farAway > 0 && distanceSquared > farAway * farAway ? LodLevel::Coarse : LodLevel::Full;
}

} // namespace

void Model::SetLodConfig(std::optional<float> farAway, std::optional<float> maxVisible) {
    if (farAway) lod_ = {std::max(lod_.invisible, *farAway), *farAway};
    if (maxVisible) {
        lod_ = {*maxVisible, std::min(lod_.farAway, *maxVisible)};
        if (lod_.farAway < 0) lod_.farAway = *maxVisible / 2;
    }
    IScene *scene = GetScene();
    if (!IsAlwaysShown(lod_)) {
        if (scene) scene->GetLODGroup().AddModel(this);
        return;
    }
    if (scene) scene->GetLODGroup().RemoveModel(this);
    EndLod();
}

void Model::EndLod() {
    lodLevel_ = LodLevel::Full;
    ShowLodLevel(true, false);
}

void Model::JoinLodGroup() {
    ILODGroup &group = GetScene()->GetLODGroup();
    if (*GetLodGroup() && group.AddModel(this, GetLodGroup())) return;
    if (lod_.invisible > 0 || lod_.farAway > 0) group.AddModel(this);
}

void Model::SetLodGroup(const char *name) {
    const std::string_view text = name ? name : "";
    if (IScene *scene = GetScene()) {
        if (text.empty()) {
            SetLodConfig(-1, -1);
            lod_ = {};
        } else if (!scene->GetLODGroup().AddModel(this, name)) {
            return;
        }
    }
    if (extras_ || !text.empty()) GetExtras().lodGroup = text.substr(0, kLongestGroupName);
}

const char *Model::GetLodGroup() const { return extras_ ? extras_->lodGroup.c_str() : ""; }

void Model::SetLodModel(const char *path) {
    ISpaceNode *node = GetSpaceNode();
    if (!node) return common::LogError("Unable to set lod model!");
    const GraphOperation operation;
    if (ISpaceNode *old = node->FindChild(kCoarseNode)) old->Release();
    if (!path || !*path) {
        if (lod_.invisible >= 0) return;
        if (IScene *scene = GetScene()) scene->GetLODGroup().RemoveModel(this);
        lod_.farAway = -1;
        return EndLod();
    }

    Model *coarse = ModelFactory::Instance().CreateModelFromFile(path, {.naturalChildren = false});
    if (!coarse) return;
    coarse->SetHidden(HiddenBy::kLod, true);
    SpaceNode *child = NewSpaceNode(kCoarseNode);
    child->AttachObject(coarse);
    child->SetInheritFlags(child->GetInheritFlags() & ~Inherit::kVisible);
    if (!node->AddChild(child, false)) return child->Release();
    OnLookChanged();
    if (IScene *scene = GetScene()) scene->GetLODGroup().AddModel(this);
}

IModel *Model::FindLodModel() const {
    const ISpaceNode *child = GetSpaceNode() ? GetSpaceNode()->FindChild(kCoarseNode) : nullptr;
    return child ? AsModel(child->GetObject()) : nullptr;
}

const char *Model::GetLodModel() const {
    const IModel *coarse = FindLodModel();
    return coarse && coarse->GetMeshCount() > 0 ? coarse->GetMeshData(0)->GetName().c_str() : nullptr;
}

void Model::SetLodCallback(std::function<void(LodLevel)> callback) { GetExtras().lodCallback = std::move(callback); }

bool Model::HasLodCallback() const { return extras_ && extras_->lodCallback; }

void Model::UpdateLod(const math3d::Vector3 &camera) {
    const ISpaceNode *node = GetSpaceNode();
    if (!node || (node->GetFlag() & NodeFlag::kFixedLod)) return;
    const math3d::Vector3 offset = node->GetWorldPosition() - camera;
    lodLevel_ = ChooseLevel(lod_, offset.Dot(offset));
    if (HasLodCallback()) {
        ShowLodLevel(true, true);
        return std::function(extras_->lodCallback)(lodLevel_);
    }
    // Without a coarse form it stands in for that itself.
    const bool isCoarse = lodLevel_ == LodLevel::Coarse && FindLodModel();
    ShowLodLevel(lodLevel_ != LodLevel::Hidden && !isCoarse, isCoarse);
}

void Model::ShowLodLevel(bool full, bool coarse) {
    SetHidden(HiddenBy::kLod, !full);
    if (IModel *model = FindLodModel()) model->SetHidden(HiddenBy::kLod, !coarse);
}

} // namespace kivo::world
