#pragma once

#include "engine/script/Mortal.h"
#include "engine/world2d/script/ScriptTypes.h"
#include "engine/world2d/tree/SpaceObject2D.h"

// Who holds what:
//
//     a script object     its 2D object      until it ends, world2d.release is called, or the 2D world ends
//     a canvas            the 2D object      while that is in it
//     a world2d.canvas    the script object  from add_object until remove_object takes it out, alone or with what it
//                                            hangs below, or its own end
//
// A 2D object knows its script object without holding it, and is given a new one when it is asked for and has none.
namespace kivo::world2d {

// What a world2d.spaceobject holds, and every type that derives from it.
class PySpaceObject2D : public python::Mortal<SpaceObject2D> {
public:
    ~PySpaceObject2D() override { Detach(); }

    template <class Concrete>
    void Attach(Concrete &object, python::ScriptLink *link) {
        Mortal::Attach(object, link);
        reference_ = common::Hold<SpaceObject2D>(&object);
        wasInitialised_ = true;
    }
    // What its initialiser begins with.
    World2D &BeginInit() const { return world2d::BeginInit(GetObject(), wasInitialised_); }

    void RaiseDead(python::Use) const;
    static python::Ref Wrap(SpaceObject2D &object);

private:
    void OnDetach() override { reference_.reset(); }

    common::Held<SpaceObject2D> reference_;
    bool wasInitialised_ = false;
};

// What the type for that class of objects holds.
template <class Object>
using PyObject2D = python::Mortal<Object, PySpaceObject2D>;

// What an initialiser ends with: the wrapper takes over the reference that the new object began with.
template <class Wrapper, class Object>
void Adopt(Wrapper &wrapper, Object *object) {
    wrapper.Attach(*object, &object->GetScriptLink());
    object->Release();
}

// Null for a released one, and for whatever is no 2D object.
SpaceObject2D *FindObject2D(PyObject *value);

// Colours and masks reach scripts with a sign.
constexpr int32_t ToSigned(uint32_t bits) { return int32_t(bits); }

} // namespace kivo::world2d

template <>
struct kivo::python::Value<kivo::world2d::SpaceObject2D> : NativeValue<world2d::PySpaceObject2D> {};
