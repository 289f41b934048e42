#pragma once

#include "engine/world/script/PySpaceObject.h"

namespace kivo::world {
class IPyWorld;
}

namespace kivo::zidaruz {

// The value of a zidaruz.cc_space_object. Its type derives from that of a visible object, but the object is not one, so
// the attributes of visible objects raise an error.
struct PyCocosSpaceObject : world::PyVisibleObject {
    world::ISpaceObject *Get() const { return PySpaceObject::Get(); }
    void RaiseDestroyed(python::Use) const {
        python::Raise(PyExc_RuntimeError, "Invalid cocos space object which has been destroyed!");
    }
    void VisitScripts(python::Visitor &visit) override { PyVisibleObject::VisitScripts(visit), visit(bound); }

    python::Ref bound; // the wrapper of the node that follows, or empty
};

// If `worldTypes` is not available, logs that and does not add the type. Raises if adding the type fails.
void AddCocosSpaceObjectType(PyObject *module, const world::IPyWorld *worldTypes);

} // namespace kivo::zidaruz
