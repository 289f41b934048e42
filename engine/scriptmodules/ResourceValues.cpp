#include "engine/scriptmodules/ResourceValues.h"

#include "engine/game/IGame.h"
#include "engine/loading/IAsyncLoader.h"
#include "engine/script/Module.h"
#include "engine/script/Services.h"

#include <iterator>

namespace kivo::python {

namespace {

using common::AsyncData;

const char *PrintResource(const Resource &self) { return self->GetName().c_str(); }
LoadState GetState(const Resource &self) { return self->GetLoadState(); }
int32_t GetProgress(const Resource &self) { return self->GetLoadCode(); }

void CancelResource(const Resource &self) {
    if (common::g_interfaces.game) common::g_interfaces.game->RemoveEvents(self.Get());
    if (common::g_interfaces.asyncLoader) common::g_interfaces.asyncLoader->RemoveTasksFor(self.Get());
}

constexpr PyMethodDef kResourceMethods[] = {Method<CancelResource>("cancel", "cancel()")};
constexpr PyGetSetDef kResourceAttributes[] = {ReadOnly<GetState>("state"), ReadOnly<GetProgress>("progress")};

AsyncData &GetTask(const AsyncTask &self) {
    if (!self.task) Raise(PyExc_RuntimeError, "Invalid async_task, which has been destroyed!");
    return *self.task;
}

const char *PrintTask(const AsyncTask &self) { return self.name.c_str(); }
bool IsValid(const AsyncTask &self) { return self.task && !self.task->cancelled; }

LoadState GetTaskState(const AsyncTask &self) {
    constexpr int32_t notStarted = 0xFFFF;
    const int32_t progress = GetTask(self).GetProgress();
    if (progress == 0) return LoadState::Loaded;
    if (progress < 0) return LoadState::Failed;
    return progress == notStarted ? LoadState::New : LoadState::Loading;
}

void CancelTask(const AsyncTask &self) { GetTask(self).cancelled = true; }

constexpr PyMethodDef kTaskMethods[] = {Method<CancelTask>("cancel", "cancel()")};
constexpr PyGetSetDef kTaskAttributes[] = {ReadOnly<IsValid>("valid"), ReadOnly<GetTaskState>("state")};

const char *PrintProvider(PyObject *) { return "dyntex.data_provider"; }

Ref GetTransform(const DataProvider &self) {
    float matrix[16];
    self->GetTransform(matrix);
    Ref tuple = Checked(PyTuple_New(std::ssize(matrix)));
    for (Py_ssize_t i = 0; i < std::ssize(matrix); ++i)
        PyTuple_SET_ITEM(tuple.Get(), i, MakeValue(matrix[i]).Release());
    return tuple;
}
Ref GetSize(const DataProvider &self) { return MakeTuple(self->GetWidth(), self->GetHeight()); }

constexpr PyGetSetDef kProviderAttributes[] = {ReadOnly<GetTransform>("transform"), ReadOnly<GetSize>("size")};

} // namespace

void AddResourceTypes(PyObject *game3d) {
    AddType<Resource>(game3d, {.name = "game3d.shared_object",
                               .methods = kResourceMethods,
                               .attributes = kResourceAttributes,
                               .refusal = {&PyExc_TypeError, "game3d.shared_object can't be instancing alone!"},
                               .text = Slot<PrintResource>});
    AddType<AsyncTask>(game3d, {.name = "game3d.async_task",
                                .methods = kTaskMethods,
                                .attributes = kTaskAttributes,
                                .refusal = {&PyExc_TypeError, "async_task only created by engine"},
                                .text = Slot<PrintTask>});
}

void RequireDyntexModule() {
    if (g_type<DataProvider>) return;
    PyObject *module = CreateModule({.name = "dyntex", .doc = "kivo dyntex module"});
    AddType<DataProvider>(module, {.name = "dyntex.data_provider",
                                   .attributes = kProviderAttributes,
                                   .refusal = {&PyExc_RuntimeError, "Can't init dyntex.data_provider directly!"},
                                   .text = Slot<PrintProvider>});
}

} // namespace kivo::python
