#pragma once

struct _typeobject; // the interpreter's PyTypeObject

namespace kivo::world {

// The script types of the world, for modules that test arguments against them or derive from them. Published as
// "IWorldPython_1_0". Each is null until scripts have loaded "world.dll". What their objects hold is told by
// script/PySpaceObject.h and script/PyScene.h, which any module may include.
class IPyWorld {
public:
    virtual _typeobject *GetSpaceObjectType() const = 0;
    virtual _typeobject *GetVisibleObjectType() const = 0;
    virtual _typeobject *GetSceneType() const = 0;
    virtual _typeobject *GetModelType() const = 0;

    bool IsValid() const { return GetVisibleObjectType(); }

protected:
    ~IPyWorld() = default;
};

} // namespace kivo::world
