// What a model does to its scene, and takes from it: it pushes plants aside, and shows a mirror's picture.

#include "engine/math3d/AABB.h"
#include "engine/world/mirror/IMirror.h"
#include "engine/world/model/ModelExtras.h"
#include "engine/world/scene/IScene.h"

namespace kivo::world {

void Model::EnterSurroundings(IScene &scene) {
    if (!extras_) return;
    if (IMirror *mirror = scene.FindMirror(GetEnvName())) mirror->AddMaterialGroup(&GetMaterialGroup());
    if (!extras_->hitter) return;
    PlaceHitter();
    extras_->hitter->Enter(scene);
}

void Model::LeaveSurroundings(IScene &scene) {
    if (!extras_) return;
    if (IMirror *mirror = scene.FindMirror(GetEnvName())) mirror->RemoveMaterialGroup(&GetMaterialGroup());
    if (extras_->hitter) extras_->hitter->Leave();
}

void Model::SetEnvName(const char *uuid) {
    IScene *scene = GetScene();
    if (scene) LeaveSurroundings(*scene);
    GetExtras().mirror = uuid ? uuid : "";
    if (scene) EnterSurroundings(*scene);
}

const char *Model::GetEnvName() const { return extras_ ? extras_->mirror.c_str() : ""; }

void Model::SetVegHitterEnable(bool enable) {
    VegHitterPtr &hitter = GetExtras().hitter;
    if (!enable) return hitter.reset();
    if (hitter || !(hitter = AllocHitter())) return;
    PlaceHitter();
    if (IScene *scene = GetScene()) hitter->Enter(*scene);
}

void Model::SetVegHitterRadius(float radius) {
    GetExtras().hitterRadius = radius;
    PlaceHitter();
}

void Model::PlaceHitter() {
    const ISpaceNode *node = GetSpaceNode();
    if (!extras_->hitter || !node) return;
    const math3d::Vector3 &half = node->GetBounding(BoundsSpace::World).half;
    extras_->hitter->SetPosition(node->GetWorldPosition());
    extras_->hitter->SetRadius(extras_->hitterRadius > 0 ? extras_->hitterRadius : std::max(half.x, half.z));
}

} // namespace kivo::world
