#pragma once

#include "engine/script/Receiver.h"
#include "engine/script/ScriptLink.h"
#include "engine/script/Visitor.h"

// The value of a script type whose native object can be destroyed before the script object (docs/bindings.md):
//
//     struct Model : WeakWrapper<IModel> { // Owner<IModel> where the wrapper owns it
//         void RaiseDestroyed(Use) const { Raise(PyExc_RuntimeError, "Invalid model!"); }
//         static Ref Wrap(IModel &model) { return FindOrWrap<Model>(model, model.GetScriptLink()); }
//     };
//     template <> struct Value<IModel> : NativeValue<Model> {};
namespace kivo::python {

// Base class of all such values. It only exists inside a script object. Main thread only, except for VisitScripts.
class Wrapper {
public:
    Wrapper() = default;
    Wrapper(const Wrapper &) = delete;
    Wrapper &operator=(const Wrapper &) = delete;
    virtual ~Wrapper() { Detach(); }

    bool IsAlive() const { return isAlive_; }
    PyObject *GetObject() const { return Instance<Wrapper>::ObjectOf(*this); }

    // Detaches the native object, and releases it if the wrapper owns it. A destructor must call the End of its own
    // class, because derived classes have already been destroyed.
    virtual void End() { Detach(); }
    // Visits the script objects that the wrapper and its native object hold (Visitor.h). Overrides call their base
    // class.
    virtual void VisitScripts(Visitor &) {}

    // Ends all remaining wrappers of this type and of derived types. For a module that shuts down, because the
    // interpreter may free them later or never. Does nothing if `type` is null or the interpreter has ended.
    static void EndAll(PyTypeObject *type);

protected:
    void Attach(ScriptLink *link);
    void Detach();
    // Called right after the wrapper has lost its native object, to clear other pointers to it. Must not run script
    // code.
    virtual void OnDetach() {}

private:
    friend class ScriptLink;

    ScriptLink *link_ = nullptr;
    bool isAlive_ = false;
};

// `Base` is the value of the script type from which this one derives. Each of them keeps a pointer to the native object
// as its own class.
template <class Native, class Base = Wrapper>
class WeakWrapper : public Base {
public:
    // Null if the native object is gone.
    Native *Get() const { return this->IsAlive() ? native_ : nullptr; }

    // Without a link the native object does not know its wrapper. Then the code that destroys the object must call
    // Detach.
    template <class Concrete>
    void Attach(Concrete &native, ScriptLink *link = nullptr) {
        if constexpr (std::is_same_v<Base, Wrapper>)
            Wrapper::Attach(link);
        else
            Base::Attach(native, link);
        native_ = &native;
    }
    // Returns the native object that has been detached, or null.
    Native *Detach() {
        Native *native = Get();
        Base::Detach();
        return native;
    }

private:
    Native *native_ = nullptr;
};

// A value that owns its native object and releases it, unless the native object has been destroyed before.
template <class Native, class Base = Wrapper>
class Owner : public WeakWrapper<Native, Base> {
public:
    ~Owner() override { Owner::End(); }
    void End() override {
        if (Native *native = this->Detach()) native->Release();
    }
};

// Returns the wrapper of a native object, or creates one of the type that holds T. An object never has two.
template <class T, class Native>
Ref FindOrWrap(Native &native, ScriptLink &link) {
    if (PyObject *known = link.Get()) return Ref::Share(known);
    Ref object = Instance<T>::New();
    Instance<T>::Of(object.Get()).Attach(native, &link);
    return object;
}

} // namespace kivo::python
