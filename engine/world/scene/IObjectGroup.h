#pragma once

#include "engine/world/space/GroupMask.h"

namespace kivo::world {

class IObjectQuery;
class ISpaceObject;

// A named set of one scene's objects, in the order of their joining. An object leaves its groups with the scene.
class IObjectGroup {
public:
    // The only property: imposed on the members, and on those who join later.
    static constexpr int kVisibility = 0;

    // Empties the group and frees its place in the scene.
    virtual void Release() = 0;
    virtual const char *GetName() const = 0;
    // Its own bit.
    virtual GroupMask GetMask() const = 0;

    // False for an object that is a member already, or not in the group's scene.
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
