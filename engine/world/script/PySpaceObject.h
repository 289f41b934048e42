#pragma once

#include "engine/script/Module.h"
#include "engine/script/Mortal.h"
#include "engine/world/space/IVisibleObject.h"
#include "engine/world/space/SpaceObject.h"

// What the script objects of all space objects hold (docs/world-scripts.md). While an object's node has a parent, the
// object keeps its wrapper alive; otherwise the wrapper owns the object. A kind is three statements:
//
//     struct PyCamera : PyKind<PyCamera, ICamera, PySpaceObject, "Invalid camera!"> {};
//     template <> struct python::Value<world::ICamera> : python::NativeValue<world::PyCamera> {};
//     AddKindType<PyCamera>(module, TypeId::kCamera, {.name = "world.camera", ...});
namespace kivo::world {

// world.space_object. Operations of ISpaceObject and of ISpaceNode stand as they are in the tables of all kinds.
struct PySpaceObject : python::Mortal<ISpaceObject> {
    ~PySpaceObject() override { End(); }

    // The wrapper that the object has, or a new one of its kind's type. Empty for a kind that scripts do not know.
    static python::Ref Wrap(ISpaceObject &object);

    // Takes the object, if there is one, and all below it out of the world. May run script code. A kind that
    // overrides OnDetach calls it in its own destructor.
    void End() final {
        if (ISpaceObject *object = Detach()) SafeReleaseWithChildren(*object);
    }
    void VisitScripts(python::Visitor &visit) override {
        if (const ISpaceNode *node = Get() ? Get()->GetSpaceNode() : nullptr) node->VisitScripts(visit);
    }
    // It has just got a native object. Runs no script code.
    virtual void OnAttach() {}

    void RaiseDead(python::Use use) const {
        python::Raise(PyExc_RuntimeError, use == python::Use::Method ? "invalid space object which has been deleted!"
                                                                     : "Invalid space object!");
    }
    static ISpaceNode &RequireNode(const ISpaceObject &object, python::Use use = python::Use::Method) {
        if (ISpaceNode *node = object.GetSpaceNode()) return *node;
        python::Raise(PyExc_RuntimeError, use == python::Use::Getter ? "Object doesn't have space node!"
                                                                     : "Object doesn't has space node!");
    }
    ISpaceNode &Reach(python::View<ISpaceNode>, python::Use use) const { return RequireNode(*Get(), use); }
};

// world.visibleobject
struct PyVisibleObject : python::Mortal<IVisibleObject, PySpaceObject> {
    void RaiseDead(python::Use) const { python::Raise(PyExc_RuntimeError, "Invalid visible object!"); }
};

// The base of `Own`, the wrapper of the kind whose interface is I. `Base` is one of the two above.
template <class Own, class I, class Base, python::Literal deadError>
struct PyKind : python::Mortal<I, Base> {
    using Native = I;
    using ScriptBase = Base;

    static python::Ref Wrap(I &object) {
        if (PyObject *known = object.GetScriptObject()) return python::Ref::Share(known);
        python::Ref wrapper = python::Instance<Own>::New();
        python::Instance<Own>::Of(wrapper.Get()).Bind(object);
        return wrapper;
    }
    // The last step of an initialiser. What an earlier run of it has made is destroyed, which may run script code.
    void Bind(I &object) {
        ISpaceObject *earlier = this->Detach();
        this->Attach(object, &object.GetScriptLink());
        static_cast<PySpaceObject *>(this)->OnAttach();
        if (earlier) SafeReleaseWithChildren(*earlier);
    }
    void RaiseDead(python::Use) const { python::Raise(PyExc_RuntimeError, "%s", deadError.text); }
};

// For Repr<>.
template <class Kind, python::Literal deadError>
const char *GetNameOrRaise(const Kind &self) {
    if (!self.IsAlive()) python::Raise(PyExc_RuntimeError, "%s", deadError.text);
    return self.Get()->GetName().c_str();
}

// Has PySpaceObject::Wrap make the wrappers of that kind so.
void SetKindWrapper(uint32_t typeId, python::Ref (*wrap)(ISpaceObject &object));

// Puts the type of a kind into the module.
template <class T>
bool AddKindType(PyObject *module, uint32_t typeId, const python::TypeSpec<T> &spec) {
    if (!python::AddType<T, typename T::ScriptBase>(module, spec)) return false;
    SetKindWrapper(typeId, [](ISpaceObject &object) { return T::Wrap(static_cast<typename T::Native &>(object)); });
    return true;
}

} // namespace kivo::world

namespace kivo::python {

template <>
struct Value<world::ISpaceObject> : NativeValue<world::PySpaceObject> {};
// As an argument: dead or alive, for functions that have an error of their own for a dead one.
template <>
struct Value<world::PySpaceObject> : InstanceValue<world::PySpaceObject> {};

} // namespace kivo::python
