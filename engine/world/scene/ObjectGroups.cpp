/*
 * Gives each named group of a scene a place in a fixed array, and hands the place of an unused
 * group to a new one when the array is full.
 */
#include "engine/world/scene/ObjectGroups.h"

#include "engine/common/log/LogPrint.h"
#include "engine/world/scene/ObjectGroup.h"

#include <cstring>

namespace kivo::world {

IObjectGroup *ObjectGroups::Get(const char *name, bool create) {
    if (!name) return nullptr;
    for (ObjectGroup *group : groups_)
        if (group && std::strcmp(group->GetName(), name) == 0) return group;
    if (!create) return nullptr;
    auto found = std::ranges::find(groups_, nullptr);
    // Reached only when no place is null, so IsUnused is not called on a null pointer.
    if (found == groups_.end()) found = std::ranges::find_if(groups_, &ObjectGroup::IsUnused);
    if (found == groups_.end()) {
        common::LogError("No place for the object group %s: the scene has %d already!", name, int(groups_.size()));
        return nullptr;
    }
    // Release clears this place through Drop, so it must come before the new group is stored.
    if (*found) (*found)->Release();
    return *found = new ObjectGroup(*this, name, uint32_t(found - groups_.begin()));
}

IObjectGroup *ObjectGroups::GetAt(uint32_t index) const { return index < groups_.size() ? groups_[index] : nullptr; }

void ObjectGroups::ReleaseAll() {
    for (ObjectGroup *group : groups_)
        if (group) group->Release();
}

void ObjectGroups::RemoveObject(ISpaceObject &object) {
    // Walks a copy, because each RemoveObject takes a bit out of the object's mask.
    GroupMask(object.GetGroupMask()).ForEachGroup([&](uint32_t index) {
        if (ObjectGroup *group = groups_[index])
            group->RemoveObject(&object);
        else
            common::LogError("Object group not found!");
    });
    object.SetGroupMask({});
}

} // namespace kivo::world
