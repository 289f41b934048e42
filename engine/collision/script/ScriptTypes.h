#pragma once

#include "engine/collision/IColObject.h"
#include "engine/collision/ISceneCol.h"
#include "engine/collision/script/Numbers.h"
#include "engine/script/As.h"
#include "engine/script/Module.h"
#include "engine/script/Mortal.h"

#include <list>

// What the files of the script types share.
namespace kivo::collision {

// The reference that a wrapper has on what its script has made. One that only stands for a found object has none.
class Ownership {
public:
    Ownership() = default;
    Ownership(const Ownership &) = delete;
    ~Ownership() { Release(); }

    template <class T>
    void Take(T &owned) {
        release_ = [&owned] { owned.Release(); };
        place_ = s_all.insert(s_all.end(), this);
    }
    // May run script code.
    void Release() {
        if (!release_) return;
        s_all.erase(place_);
        std::exchange(release_, nullptr)();
    }
    static void ReleaseAll() {
        while (!s_all.empty()) s_all.front()->Release();
    }

private:
    static inline std::list<Ownership *> s_all;

    std::function<void()> release_;
    std::list<Ownership *>::iterator place_;
};

template <class Native, python::Literal deadError>
struct OwningWrapper : python::Mortal<Native> {
    // Its end may end the native object, which must not find it any more.
    ~OwningWrapper() override { this->Detach(); }
    void RaiseDead(python::Use) const { python::Raise(PyExc_RuntimeError, "%s", deadError.text); }

    // The first step of an initialiser, and its last.
    void RequireFresh() const {
        if (isInitialised_ || this->IsAlive()) python::Raise(PyExc_RuntimeError, "__init__ has run before");
    }
    void Own(Native &made) {
        isInitialised_ = true;
        ownership_.Take(made);
        this->Attach(made, &made.GetScriptLink());
    }

private:
    Ownership ownership_;
    bool isInitialised_ = false;
};

struct PyColObject : OwningWrapper<IColObject, "Invalid collision object which has been destroyed!"> {
    static python::Ref Wrap(IColObject &object) {
        return python::FindOrWrap<PyColObject>(object, object.GetScriptLink());
    }
};

struct PySceneCol : OwningWrapper<ISceneCol, "Invalid collision scene which has been destroyed!"> {};

bool AddColObjectType(PyObject *module);
bool AddSceneColType(PyObject *module);
bool AddVehicleType(PyObject *module);

} // namespace kivo::collision

template <>
struct kivo::python::Value<kivo::collision::PyColObject> : InstanceValue<collision::PyColObject> {};
