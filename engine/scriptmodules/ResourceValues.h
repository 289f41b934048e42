#pragma once

#include "engine/kvdyntex/IDataProvider.h"
#include "engine/loading/AsyncData.h"
#include "engine/loading/SharedObject.h"
#include "engine/script/Counted.h"
#include "engine/script/Type.h"

#include <memory>

// Resources and loading tasks in scripts. The engine makes these objects: functions that return one of the C++ types
// below can be bound.
namespace kivo::python {

// game3d.shared_object
using Resource = Counted<SharedObject>;
template <>
struct Value<Resource> : InstanceValue<Resource> {};

// game3d.async_task. Whoever destroys the task clears the pointer in the script object first.
struct AsyncTask {
    common::AsyncData *task = nullptr;
    common::SharedString name;
};
template <>
struct Value<AsyncTask> : InstanceValue<AsyncTask> {};

void AddResourceTypes(PyObject *game3d);

// dyntex.data_provider: the frames of a film or a live stream, which a texture shows.
using DataProvider = std::shared_ptr<dyntex::IDataProvider>;
template <>
struct Value<DataProvider> : InstanceValue<DataProvider> {};

// Every module that deals in providers asks for it; made once.
void RequireDyntexModule();

} // namespace kivo::python
