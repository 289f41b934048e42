/*
 * Keeps a set of objects and imposes its visibility and opacity on them, on present members when a
 * setting changes and on new ones in AddObject. Membership is stored twice, in objects_ and as the
 * group's bit in the object's mask, so both have to change together. Opacity reaches a model under
 * two keys: `this` for the whole group and &objects_ for a single member.
 */
#include "engine/world/scene/ObjectGroup.h"

#include "engine/world/objects/IObjectMgr.h"
#include "engine/world/scene/ObjectGroups.h"
#include "engine/world/scene/Scene.h"
#include "engine/world/space/GraphOperation.h"
#include "engine/world/space/SpaceNode.h"

namespace kivo::world {

void ObjectGroup::Release() {
    // Members must lose the group's bit before Drop frees the index for another group.
    Clear();
    all_.Drop(index_);
    // This may have been called from a loop over the group.
    GraphOperation::Defer([](void *group) { delete static_cast<ObjectGroup *>(group); }, this);
}

bool ObjectGroup::AddObject(ISpaceObject *object) {
    const ISpaceNode *node = object ? object->GetSpaceNode() : nullptr;
    if (!node || node->GetScene() != &all_.GetScene() || !objects_.Add(object)) return false;
    object->SetGroupMask(object->GetGroupMask().With(GetMask()));
    if (visibility_) ApplyVisibility(*object);
    if (IModel *model = AsModel(object)) model->SetOpacity(this, GetOpacity());
    return true;
}

bool ObjectGroup::RemoveObject(ISpaceObject *object) {
    if (!objects_.Remove(object)) return false;
    object->SetGroupMask(object->GetGroupMask().Without(GetMask()));
    // Both opacity keys go back to 1, whereas a visibility that the group has imposed stays.
    if (IVisibleObject *visible = object->GetVisibleObject()) {
        visible->SetOpacity(this, 1);
        visible->SetOpacity(&objects_, 1);
    }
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
    // Stored first, because ApplyVisibility reads it.
    visibility_ = value;
    ObjectQuery impose([&](ISpaceObject &object, int) { ApplyVisibility(object); });
    ForEach(impose);
}

void ObjectGroup::ApplyVisibility(ISpaceObject &object) const {
    if (IVisibleObject *visible = object.GetVisibleObject()) visible->SetVisible(*visibility_);
}

void ObjectGroup::SetOpacity(const void *by, float share) {
    if (opacity_.Set(by, share)) ForEachModel([&](IModel &model) { model.SetOpacity(this, GetOpacity()); });
}

} // namespace kivo::world
