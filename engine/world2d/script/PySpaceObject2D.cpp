/*
 * Finds or creates the script object that belongs to a 2D object, turns script values back into 2D
 * objects, and ends the script objects at shutdown.
 */
#include "engine/world2d/script/PySpaceObject2D.h"

#include "engine/common/log/LogPrint.h"
#include "engine/world2d/objects/Image2D.h"
#include "engine/world2d/objects/Rectangle2D.h"
#include "engine/world2d/objects/SpaceLines2D.h"
#include "engine/world2d/objects/Sprite2D.h"
#include "engine/world2d/particle/Emitter2D.h"
#include "engine/world2d/script/ScriptModule.h"

namespace kivo::world2d {

using namespace python;

namespace {

// The cast is not checked at run time, so the caller must have matched Object against GetType()
// before.
template <class Object>
Ref WrapAs(SpaceObject2D &object) {
    return FindOrWrap<PyObject2D<Object>>(static_cast<Object &>(object), object.GetScriptLink());
}

} // namespace

void ReleaseScriptObjects() { Wrapper::EndAll(g_type<PySpaceObject2D>); }

// A script object has no 2D object either before __init__ or after its release. wasInitialised_
// tells the two apart: Attach sets it, and OnDetach leaves it set.
void PySpaceObject2D::RaiseDestroyed(Use) const {
    if (!wasInitialised_) RaiseUninitialised(GetObject());
    Raise(PyExc_AttributeError, "%s c++ obj has been release, maybe world2d.release(obj) has been called!!",
          Py_TYPE(GetObject())->tp_name);
}

Ref PySpaceObject2D::Wrap(SpaceObject2D &object) {
    // Stands before the switch, so an object whose kind has no case below can still be returned
    // while its script object exists.
    if (PyObject *known = object.GetScriptLink().Get()) return Ref::Share(known);
    switch (object.GetType()) {
    case ObjectKind::Plain:
        return FindOrWrap<PySpaceObject2D>(object, object.GetScriptLink());
    case ObjectKind::Image:
        return WrapAs<Image2D>(object);
    case ObjectKind::Sprite:
        return WrapAs<Sprite2D>(object);
    case ObjectKind::Emitter:
        return WrapAs<Emitter2D>(object);
    case ObjectKind::Lines:
        return WrapAs<SpaceLines2D>(object);
    case ObjectKind::Rectangle:
        return WrapAs<Rectangle2D>(object);
    default:
        // The empty Ref comes without a script error raised here.
        common::LogError("Object type was not supported in canvas!");
        return {};
    }
}

SpaceObject2D *FindObject2D(PyObject *value) {
    return Instance<PySpaceObject2D>::Check(value) ? Instance<PySpaceObject2D>::Of(value).Get() : nullptr;
}

} // namespace kivo::world2d
