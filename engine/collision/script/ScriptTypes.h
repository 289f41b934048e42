#pragma once

#include "engine/collision/IColObject.h"
#include "engine/collision/ISceneCol.h"
#include "engine/collision/script/Numbers.h"
#include "engine/common/memory/Held.h"
#include "engine/script/As.h"
#include "engine/script/Module.h"
#include "engine/script/WeakWrapper.h"

// Shared by the files that define the script types.
namespace kivo::collision {

// A wrapper owns a reference to its native object if a script created that object, but not if it stands for an existing
// one.
template <class Native, python::Literal deadError>
struct OwningWrapper : python::WeakWrapper<Native> {
    ~OwningWrapper() override { End(); }
    // May run script code.
    void End() override {
        this->Detach(); // first: the native object must not find the wrapper while it ends
        own_.reset();
    }
    void RaiseDestroyed(python::Use) const { python::Raise(PyExc_RuntimeError, "%s", deadError.text); }

    // Each __init__ begins with RequireFresh and ends with Own.
    void RequireFresh() const {
        if (isInitialised_ || this->IsAlive()) python::Raise(PyExc_RuntimeError, "__init__ has run before");
    }
    void Own(Native &made) {
        isInitialised_ = true;
        own_.reset(&made);
        this->Attach(made, &made.GetScriptLink());
    }

private:
    common::Held<Native> own_;
    bool isInitialised_ = false;
};

struct PyColObject : OwningWrapper<IColObject, "Invalid collision object which has been destroyed!"> {
    static python::Ref Wrap(IColObject &object) {
        return python::FindOrWrap<PyColObject>(object, object.GetScriptLink());
    }
};

struct PySceneCol : OwningWrapper<ISceneCol, "Invalid collision scene which has been destroyed!"> {
    void VisitScripts(python::Visitor &visit) override {
        if (const ISceneCol *scene = Get()) scene->VisitScripts(visit);
    }
};

bool AddColObjectType(PyObject *module);
bool AddSceneColType(PyObject *module);
bool AddVehicleType(PyObject *module);

} // namespace kivo::collision

template <>
struct kivo::python::Value<kivo::collision::PyColObject> : InstanceValue<collision::PyColObject> {};
