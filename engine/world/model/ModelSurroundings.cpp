#include "engine/world/model/ModelSurroundings.h"

#include "engine/math3d/AABB.h"
#include "engine/world/mirror/IMirror.h"
#include "engine/world/model/ModelExtras.h"
#include "engine/world/scene/IScene.h"

namespace kivo::world {

void ModelSurroundings::EnterScene(IScene &scene) {
    if (IMirror *mirror = scene.FindMirror(GetMirror())) mirror->AddMaterialGroup(&model_.GetMaterialGroup());
    if (!hitter_) return;
    PlaceHitter();
    hitter_->Enter(scene);
}

void ModelSurroundings::LeaveScene(IScene &scene) {
    if (IMirror *mirror = scene.FindMirror(GetMirror())) mirror->RemoveMaterialGroup(&model_.GetMaterialGroup());
    if (hitter_) hitter_->Leave();
}

void ModelSurroundings::SetMirror(const char *uuid) {
    IScene *scene = model_.GetScene();
    if (scene) LeaveScene(*scene);
    mirror_ = uuid ? uuid : "";
    if (scene) EnterScene(*scene);
}

void ModelSurroundings::EnableHitter(bool enable) {
    if (!enable) return hitter_.reset();
    if (hitter_ || !(hitter_ = AllocHitter())) return;
    PlaceHitter();
    if (IScene *scene = model_.GetScene()) hitter_->Enter(*scene);
}

void ModelSurroundings::SetHitterRadius(float radius) {
    hitterRadius_ = radius;
    PlaceHitter();
}

void ModelSurroundings::PlaceHitter() {
    const ISpaceNode *node = model_.GetSpaceNode();
    if (!hitter_ || !node) return;
    const math3d::Vector3 &half = node->GetBounding(BoundsSpace::World).half;
    hitter_->SetPosition(node->GetWorldPosition());
    hitter_->SetRadius(hitterRadius_ > 0 ? hitterRadius_ : std::max(half.x, half.z));
}

// --- Methods of Model

void Model::SetEnvName(const char *uuid) { GetExtras().surroundings.SetMirror(uuid); }

const char *Model::GetEnvName() const { return extras_ ? extras_->surroundings.GetMirror() : ""; }

void Model::SetVegHitterEnable(bool enable) { GetExtras().surroundings.EnableHitter(enable); }

void Model::SetVegHitterRadius(float radius) { GetExtras().surroundings.SetHitterRadius(radius); }

} // namespace kivo::world
