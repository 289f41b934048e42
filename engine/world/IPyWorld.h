#pragma once

struct _typeobject; // the interpreter's PyTypeObject

namespace kivo::world {

// The script types of the world, for modules that check arguments or derive from them. Published as "IWorldPython_1_0".
// Each type is null until scripts have loaded "world.dll". The data of the objects is described in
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
