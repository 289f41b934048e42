#include "engine/world/scene/ObjectGroup.h"

#include "engine/common/log/LogPrint.h"
#include "engine/world/objects/IObjectMgr.h"
#include "engine/world/scene/Scene.h"
#include "engine/world/space/GraphOperation.h"
#include "engine/world/space/SpaceNode.h"

namespace kivo::world {

void ObjectGroup::Release() {
    Clear();
    scene_.DropObjectGroup(index_);
    // A walk over it may have led here.
    GraphOperation::Later([](void *group) { delete static_cast<ObjectGroup *>(group); }, this);
}

bool ObjectGroup::AddObject(ISpaceObject *object) {
    const ISpaceNode *node = object ? object->GetSpaceNode() : nullptr;
    if (!node || node->GetScene() != &scene_ || !objects_.Add(object)) return false;
    object->SetGroupMask(object->GetGroupMask().With(GetMask()));
    IVisibleObject *visible = object->GetVisibleObject();
    if (visible && visibility_) visible->SetVisible(*visibility_);
    return true;
}

bool ObjectGroup::RemoveObject(ISpaceObject *object) {
    if (!objects_.Remove(object)) return false;
    object->SetGroupMask(object->GetGroupMask().Without(GetMask()));
    return true;
}

void ObjectGroup::Clear() {
    objects_.ForEach([&](ISpaceObject &object) { RemoveObject(&object); });
}

void ObjectGroup::ForEach(IObjectQuery &query) {
    GraphOperation operation;
    objects_.FindIf([&](ISpaceObject &object) { return !query.Visit(object, -1); });
}

void ObjectGroup::SetProperty(int index, uint8_t value) {
    if (index != kVisibility) return;
    visibility_ = value;
    ObjectQuery impose([&](ISpaceObject &object, int) {
        if (IVisibleObject *visible = object.GetVisibleObject()) visible->SetVisible(value);
    });
    ForEach(impose);
}

IModel *ObjectGroup::GetFirstModel() {
    return AsModel(objects_.FindIf([](ISpaceObject &object) { return AsModel(&object); }));
}

AABB ObjectGroup::GetModelsBounds() {
    std::optional<AABB> bounds;
    ForEachModel([&](IModel &model) {
        const AABB &box = model.GetSpaceNode()->GetBounding(BoundsSpace::World);
        if (bounds)
            bounds->SetMinMax(Min(bounds->min, box.min), Max(bounds->max, box.max));
        else
            bounds = box;
    });
    return bounds.value_or(AABB{.valid = 0});
}

void ObjectGroup::SetModelsAlpha(int alpha) {
    ForEachModel([&](IModel &model) { model.SetAlpha(alpha); });
}

void ObjectGroup::HideModels() {
    ForEachModel([](IModel &model) { model.SetVisible(false); });
}

void ObjectGroup::BeginFadeIn() {
    ForEachModel([](IModel &model) {
        model.SetAlpha(0);
        model.SetVisible(true);
    });
}

void ObjectGroup::EndFade() {
    ForEachModel([](IModel &model) {
        model.SetBlendMode(kBlendedMode);
        model.SetAlpha(kFullAlpha);
        model.SetInstancingEnable(false);
    });
}

void ObjectGroup::BeginFade() {
    ForEachModel([](IModel &model) {
        model.SetBlendMode(kOpaqueMode);
        model.SetInstancingEnable(true);
    });
}

void ObjectGroup::ShowFading() {
    ForEachModel([](IModel &model) { model.SetVisible(true); });
    BeginFade();
}

void RemoveFromObjectGroups(ISpaceObject &object, Scene &scene) {
    GroupMask(object.GetGroupMask()).ForEachGroup([&](uint32_t index) {
        if (IObjectGroup *group = scene.GetObjectGroupAt(index))
            group->RemoveObject(&object);
        else
            common::LogError("Object group not found!");
    });
    object.SetGroupMask({});
}

} // namespace kivo::world
