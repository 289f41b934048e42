#pragma once

#include "engine/script/WeakWrapper.h"
#include "engine/world2d/script/ScriptTypes.h"
#include "engine/world2d/tree/SpaceObject2D.h"

// References between scripts and 2D objects:
//
//     a script object     its 2D object      until it is deleted, world2d.release is called, or the 2D world ends
//     a canvas            the 2D object      while the object is in the canvas
//     a world2d.canvas    the script object  from add_object until remove_object removes it or an object above it, or
//                                            until the canvas is deleted
//
// A 2D object has no reference to its script object. If it is needed and there is none, a new one is created.
namespace kivo::world2d {

// The content of a world2d.spaceobject, and of every type that derives from it.
class PySpaceObject2D : public python::WeakWrapper<SpaceObject2D> {
public:
    ~PySpaceObject2D() override { Detach(); }

    template <class Concrete>
    void Attach(Concrete &object, python::ScriptLink *link) {
        WeakWrapper::Attach(object, link);
        reference_ = common::Hold<SpaceObject2D>(&object);
        wasInitialised_ = true;
    }
    // The first call in each __init__.
    World2D &BeginInit() const { return world2d::BeginInit(GetObject(), wasInitialised_); }

    void RaiseDestroyed(python::Use) const;
    static python::Ref Wrap(SpaceObject2D &object);

private:
    void OnDetach() override { reference_.reset(); }

    common::Held<SpaceObject2D> reference_;
    bool wasInitialised_ = false;
};

// The content of the script type for this class of objects.
template <class Object>
using PyObject2D = python::WeakWrapper<Object, PySpaceObject2D>;

// The last call in each __init__. The wrapper takes over the first reference to the new object.
template <class Wrapper, class Object>
void Adopt(Wrapper &wrapper, Object *object) {
    wrapper.Attach(*object, &object->GetScriptLink());
    object->Release();
}

// Returns null if the object has been released, or is not a 2D object.
SpaceObject2D *FindObject2D(PyObject *value);

// Scripts get colors and masks as signed numbers.
constexpr int32_t ToSigned(uint32_t bits) { return int32_t(bits); }

} // namespace kivo::world2d

template <>
struct kivo::python::Value<kivo::world2d::SpaceObject2D> : NativeValue<world2d::PySpaceObject2D> {};
