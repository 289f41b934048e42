#pragma once

#include "engine/world/space/GroupMask.h"

#include <array>
#include <span>

namespace kivo::world {

class IObjectGroup;
class ISpaceObject;
class ObjectGroup;
class Scene;

// A scene's object groups. Each has a place, which is its bit in the masks of its members.
class ObjectGroups {
public:
    explicit ObjectGroups(Scene &scene) : scene_(scene) {}

    Scene &GetScene() { return scene_; }
    IObjectGroup *Get(const char *name, bool create);
    IObjectGroup *GetAt(uint32_t index) const;
    // With gaps.
    std::span<ObjectGroup *const> GetAll() const { return groups_; }

    // For a group that ends.
    void Drop(uint32_t index) { groups_[index] = nullptr; }
    void ReleaseAll();
    // From all of them, when the object leaves the scene.
    void RemoveObject(ISpaceObject &object);

private:
    Scene &scene_;
    std::array<ObjectGroup *, GroupMask::kGroupCount> groups_ = {};
};

} // namespace kivo::world
