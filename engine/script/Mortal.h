#pragma once

#include "engine/script/Receiver.h"
#include "engine/script/ScriptLink.h"
#include "engine/script/Visitor.h"

// The value of a script type whose native object can die before it (docs/bindings.md):
//
//     struct Model : Mortal<IModel> { // Owner<IModel> where the wrapper owns it
//         void RaiseDead(Use) const { Raise(PyExc_RuntimeError, "Invalid model!"); }
//         static Ref Wrap(IModel &model) { return FindOrWrap<Model>(model, model.GetScriptLink()); }
//     };
//     template <> struct Value<IModel> : NativeValue<Model> {};
namespace kivo::python {

// What all of them share. It lies in a script object, and nowhere else. Main thread, but for VisitScripts.
class Wrapper {
public:
    Wrapper() = default;
    Wrapper(const Wrapper &) = delete;
    Wrapper &operator=(const Wrapper &) = delete;
    virtual ~Wrapper() { Detach(); }

    bool IsAlive() const { return isAlive_; }
    PyObject *GetObject() const { return Instance<Wrapper>::ObjectOf(*this); }

    // Lets go of the native object, and ends it if it is the wrapper's. A destructor calls its own class's, for then
    // the derived ones are gone.
    virtual void End() { Detach(); }
    // What the wrapper and its native object hold of scripts (Visitor.h). One that overrides it calls its base's.
    virtual void VisitScripts(Visitor &) {}

    // Ends those that are left of this type and the ones below it, for a module that goes: the interpreter may free
    // them later, or never. Nothing without a type, or an interpreter.
    static void EndAll(PyTypeObject *type);

protected:
    void Attach(ScriptLink *link);
    void Detach();
    // It has just lost its native object: the time to tell whatever else points there. Runs no script code.
    virtual void OnDetach() {}

private:
    friend class ScriptLink;

    ScriptLink *link_ = nullptr;
    bool isAlive_ = false;
};

// Base is the value of the script type that this one derives from; each of them sees the object as its own class.
template <class Native, class Base = Wrapper>
class Mortal : public Base {
public:
    // Null when it is dead.
    Native *Get() const { return this->IsAlive() ? native_ : nullptr; }

    // Without a link the native object does not know of the wrapper: whoever destroys it calls Detach.
    template <class Concrete>
    void Attach(Concrete &native, ScriptLink *link = nullptr) {
        if constexpr (std::is_same_v<Base, Wrapper>)
            Wrapper::Attach(link);
        else
            Base::Attach(native, link);
        native_ = &native;
    }
    // The native object, which it no longer has, or null.
    Native *Detach() {
        Native *native = Get();
        Base::Detach();
        return native;
    }

private:
    Native *native_ = nullptr;
};

// One that owns its native object, and ends it unless that has ended before.
template <class Native, class Base = Wrapper>
class Owner : public Mortal<Native, Base> {
public:
    ~Owner() override { Owner::End(); }
    void End() override {
        if (Native *native = this->Detach()) native->Release();
    }
};

// The one wrapper of a native object: that which it has, or a new one of the type that holds T.
template <class T, class Native>
Ref FindOrWrap(Native &native, ScriptLink &link) {
    if (PyObject *known = link.Get()) return Ref::Share(known);
    Ref object = Instance<T>::New();
    Instance<T>::Of(object.Get()).Attach(native, &link);
    return object;
}

} // namespace kivo::python
