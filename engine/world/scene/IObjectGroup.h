#pragma once

#include "engine/world/space/GroupMask.h"

namespace kivo::world {

class IObjectQuery;
class ISpaceObject;

// A named set of objects of one scene, in the order in which they were added. If an object leaves the scene, it also
// leaves its groups.
class IObjectGroup {
public:
    // The only property. It applies to all members, including those that are added later.
    static constexpr int kVisibility = 0;

    // Removes all members, and frees the group's place in the scene.
    virtual void Release() = 0;
    virtual const char *GetName() const = 0;
    // Contains only the bit of this group.
    virtual GroupMask GetMask() const = 0;

    // Returns false if the object is already a member, or not in the group's scene.
    virtual bool AddObject(ISpaceObject *object) = 0;
    virtual bool RemoveObject(ISpaceObject *object) = 0;
    virtual void Clear() = 0;
    virtual int GetCount() const = 0;
    virtual void ForEach(IObjectQuery &query) = 0;

    virtual void SetProperty(int index, uint8_t value) = 0;
    virtual uint8_t GetProperty(int index) const = 0;
    virtual bool HasProperty(int index) const = 0;

protected:
    ~IObjectGroup() = default;
};

} // namespace kivo::world
