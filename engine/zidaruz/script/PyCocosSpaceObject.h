#pragma once

#include "engine/world/script/PySpaceObject.h"

namespace kivo::world {
class IPyWorld;
}

namespace kivo::zidaruz {

// What a zidaruz.cc_space_object holds. Its type is a visible object's, but it has no such view: those attributes
// raise.
struct PyCocosSpaceObject : world::PyVisibleObject {
    world::ISpaceObject *Get() const { return PySpaceObject::Get(); }
    void RaiseDead(python::Use) const {
        python::Raise(PyExc_RuntimeError, "Invalid cocos space object which has been destroyed!");
    }
    void VisitScripts(python::Visitor &visit) override { PyVisibleObject::VisitScripts(visit), visit(bound); }

    python::Ref bound; // the wrapper of the node that follows, or empty
};

// Without the world's types, a line in the log and no type. Raises.
void AddCocosSpaceObjectType(PyObject *module, const world::IPyWorld *worldTypes);

} // namespace kivo::zidaruz
