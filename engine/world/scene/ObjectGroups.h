#pragma once

#include "engine/world/space/GroupMask.h"

#include <array>
#include <span>

namespace kivo::world {

class IObjectGroup;
class ISpaceObject;
class ObjectGroup;
class Scene;

// The object groups of a scene. The index of a group is also its bit in the masks of its members.
class ObjectGroups {
public:
    explicit ObjectGroups(Scene &scene) : scene_(scene) {}

    Scene &GetScene() { return scene_; }
    IObjectGroup *Get(const char *name, bool create);
    IObjectGroup *GetAt(uint32_t index) const;
    // Contains null for free places.
    std::span<ObjectGroup *const> GetAll() const { return groups_; }

    // Called by a group that is being released.
    void Drop(uint32_t index) { groups_[index] = nullptr; }
    void ReleaseAll();
    // Removes the object from all groups. Call when the object leaves the scene.
    void RemoveObject(ISpaceObject &object);

private:
    Scene &scene_;
    std::array<ObjectGroup *, GroupMask::kGroupCount> groups_ = {};
};

} // namespace kivo::world
