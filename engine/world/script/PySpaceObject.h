#pragma once

#include "engine/script/Module.h"
#include "engine/script/WeakWrapper.h"
#include "engine/world/space/IVisibleObject.h"
#include "engine/world/space/SpaceObject.h"

// The data of the script objects for all space objects (docs/world-scripts.md). While an object's node has a parent,
// the object keeps its wrapper alive. Otherwise, the wrapper owns the object. A new type needs three statements:
//
//     struct PyCamera : PyKind<PyCamera, ICamera, PySpaceObject, "Invalid camera!"> {};
//     template <> struct python::Value<world::ICamera> : python::NativeValue<world::PyCamera> {};
//     AddKindType<PyCamera>(module, TypeId::kCamera, {.name = "world.camera", ...});
namespace kivo::world {

// world.space_object. The tables of all derived types can contain member functions of ISpaceObject and ISpaceNode.
struct PySpaceObject : python::WeakWrapper<ISpaceObject> {
    ~PySpaceObject() override { End(); }

    // Returns the object's wrapper, or creates one of the matching type. Empty if scripts have no type for the object.
    static python::Ref Wrap(ISpaceObject &object);

    // Destroys the native object, if there is one, and everything below it. May run script code. A class that overrides
    // OnDetach must call this in its own destructor.
    void End() final {
        if (ISpaceObject *object = Detach()) SafeReleaseWithChildren(*object);
    }
    void VisitScripts(python::Visitor &visit) override {
        if (const ISpaceNode *node = Get() ? Get()->GetSpaceNode() : nullptr) node->VisitScripts(visit);
    }
    // Called when the wrapper has got a native object. Must not run script code.
    virtual void OnAttach() {}

    void RaiseDestroyed(python::Use use) const {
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
struct PyVisibleObject : python::WeakWrapper<IVisibleObject, PySpaceObject> {
    void RaiseDestroyed(python::Use) const { python::Raise(PyExc_RuntimeError, "Invalid visible object!"); }
};

// Base class of `Own`, the wrapper of objects with the interface `I`. `Base` is one of the two types above.
template <class Own, class I, class Base, python::Literal deadError>
struct PyKind : python::WeakWrapper<I, Base> {
    using Native = I;
    using ScriptBase = Base;

    static python::Ref Wrap(I &object) {
        if (PyObject *known = object.GetScriptObject()) return python::Ref::Share(known);
        python::Ref wrapper = python::Instance<Own>::New();
        python::Instance<Own>::Of(wrapper.Get()).Bind(object);
        return wrapper;
    }
    // The last step of an initializer. If it has run before, the previous object is destroyed, which may run script
    // code.
    void Bind(I &object) {
        ISpaceObject *earlier = this->Detach();
        this->Attach(object, &object.GetScriptLink());
        static_cast<PySpaceObject *>(this)->OnAttach();
        if (earlier) SafeReleaseWithChildren(*earlier);
    }
    void RaiseDestroyed(python::Use) const { python::Raise(PyExc_RuntimeError, "%s", deadError.text); }
};

// For Repr<>.
template <class Kind, python::Literal deadError>
const char *GetNameOrRaise(const Kind &self) {
    if (!self.IsAlive()) python::Raise(PyExc_RuntimeError, "%s", deadError.text);
    return self.Get()->GetName().c_str();
}

// Sets how PySpaceObject::Wrap creates wrappers of this type.
void SetKindWrapper(uint32_t typeId, python::Ref (*wrap)(ISpaceObject &object));

// Adds the script type to the module.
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
// An argument with or without a native object, for functions that have their own error for the latter.
template <>
struct Value<world::PySpaceObject> : InstanceValue<world::PySpaceObject> {};

} // namespace kivo::python
