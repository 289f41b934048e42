#pragma once

#include "engine/kvdyntex/IDataProvider.h"
#include "engine/loading/AsyncData.h"
#include "engine/loading/SharedObject.h"
#include "engine/script/Counted.h"
#include "engine/script/Mortal.h"

#include <memory>

// Resources and loading tasks in scripts. The engine makes these objects: functions that return one of the C++ types
// below can be bound.
namespace kivo::python {

// game3d.shared_object
using Resource = Counted<SharedObject>;
template <>
struct Value<Resource> : InstanceValue<Resource> {};

// game3d.async_task
struct AsyncTask : Mortal<common::AsyncData> {
    // The link belongs to whoever destroys the task, and goes before it.
    static Ref Wrap(common::AsyncData &task, ScriptLink &link) {
        Ref object = FindOrWrap<AsyncTask>(task, link);
        Instance<AsyncTask>::Of(object.Get()).name = task.GetName();
        return object;
    }
    void RaiseDead(Use) const { Raise(PyExc_RuntimeError, "Invalid async_task, which has been destroyed!"); }

    // What holds the task and the link, where that is the script object itself.
    struct Owner {
        virtual ~Owner() = default;
    };

    common::SharedString name; // outlasts the task
    std::unique_ptr<Owner> owner;
    int32_t askedFrame = -1; // in which a script asked for the state last
};

void AddResourceTypes(PyObject *game3d);

// dyntex.data_provider: the frames of a film or a live stream, which a texture shows.
using DataProvider = std::shared_ptr<dyntex::IDataProvider>;
template <>
struct Value<DataProvider> : InstanceValue<DataProvider> {};

// Every module that deals in providers asks for it; made once.
void RequireDyntexModule();

} // namespace kivo::python
