#pragma once

#include "engine/kvdyntex/IDataProvider.h"
#include "engine/loading/AsyncData.h"
#include "engine/loading/SharedObject.h"
#include "engine/script/Counted.h"
#include "engine/script/WeakWrapper.h"

#include <memory>

// The script types of resources and loading tasks. Only the engine creates such objects. With this header, functions
// that return one of the C++ types below can be bound.
namespace kivo::python {

// game3d.shared_object
using Resource = Counted<SharedObject>;
template <>
struct Value<Resource> : InstanceValue<Resource> {};

// game3d.async_task
struct AsyncTask : WeakWrapper<common::AsyncData> {
    // `link` belongs to the code that destroys the task, and must be destroyed before the task.
    static Ref Wrap(common::AsyncData &task, ScriptLink &link) {
        Ref object = FindOrWrap<AsyncTask>(task, link);
        Instance<AsyncTask>::Of(object.Get()).name = task.GetName();
        return object;
    }
    void RaiseDestroyed(Use) const { Raise(PyExc_RuntimeError, "Invalid async_task, which has been destroyed!"); }

    // Holds the task and the link, if they belong to the script object.
    struct Owner {
        virtual ~Owner() = default;
    };

    common::SharedString name; // still valid when the task is gone
    std::unique_ptr<Owner> owner;
    int32_t lastQueryFrame = -1; // frame in which a script last asked for the state
};

void AddResourceTypes(PyObject *game3d);

// dyntex.data_provider: the frames of a video or a live stream, for a texture.
using DataProvider = std::shared_ptr<dyntex::IDataProvider>;
template <>
struct Value<DataProvider> : InstanceValue<DataProvider> {};

// Creates the module dyntex, unless it exists. Called by every module that uses providers.
void RequireDyntexModule();

} // namespace kivo::python
