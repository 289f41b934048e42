#include "engine/scriptmodules/ResourceValues.h"

#include "engine/game/IGame.h"
#include "engine/loading/IAsyncLoader.h"
#include "engine/loading/RecordData.h"
#include "engine/script/Module.h"
#include "engine/script/Services.h"

namespace kivo::python {

namespace {

using common::AsyncData;

const char *PrintResource(const SharedObject &self) { return self.GetName().c_str(); }

void CancelResource(SharedObject &self) {
    if (common::g_interfaces.game) common::g_interfaces.game->RemoveEvents(&self);
    if (common::g_interfaces.asyncLoader) common::g_interfaces.asyncLoader->RemoveTasksFor(&self);
}

// A replay returns the recorded state. If that is Loaded, the loader may still be working here, so wait for it.
LoadState GetResourceState(SharedObject &self) {
    const auto state = LoadState(common::RecordOrReplay(int32_t(self.GetLoadState())));
    if (state >= LoadState::Loaded) self.EnsureLoaded();
    return state;
}
int32_t GetResourceProgress(SharedObject &self) {
    const int32_t code = common::RecordOrReplay(self.GetLoadCode());
    if (code <= 0) self.EnsureLoaded();
    return code;
}

constexpr Methods<Resource> kResourceMethods = {
    Method<CancelResource>("cancel", "cancel()\n"
                                     "Stops loading it, and cancels the callbacks that wait for it.")};
constexpr Attributes<Resource> kResourceAttributes = {
    ReadOnly<GetResourceState>("state", "int, read-only: A STATE_ constant."),
    ReadOnly<GetResourceProgress>(
        "progress", "int, read-only: 0 once it is loaded, above 0 while it loads, and below 0 if it failed.")};

const char *PrintTask(const AsyncTask &self) { return self.name.c_str(); }
bool IsValid(const AsyncTask &self) { return self.IsAlive() && !self.Get()->cancelled; }

// A script that asks twice in a frame may be waiting for the task in a loop. Then the task must not leave any work to a
// later frame, which would never begin.
LoadState GetTaskState(Self<AsyncTask> self) {
    constexpr int32_t notStarted = 0xFFFF;
    const int32_t frame = common::g_interfaces.game ? common::g_interfaces.game->GetFrameCount() : 0;
    if (std::exchange(self.Held().lastQueryFrame, frame) == frame) self->isWaitedFor = true;
    const int32_t progress = self->GetProgress();
    if (progress == 0) return LoadState::Loaded;
    if (progress < 0) return LoadState::Failed;
    return progress == notStarted ? LoadState::New : LoadState::Loading;
}

void CancelTask(AsyncData &self) { self.cancelled = true; }

constexpr Methods<AsyncTask> kTaskMethods = {Method<CancelTask>("cancel",
                                                                "cancel()\n"
                                                                "Cancels the task. Its callback is not called.")};
constexpr Attributes<AsyncTask> kTaskAttributes = {
    ReadOnly<IsValid>("valid", "bool, read-only: Whether the task still waits or runs. Once the task is finished, the "
                               "other members raise RuntimeError."),
    ReadOnly<GetTaskState>("state", "int, read-only: A STATE_ constant.")};

std::array<float, 16> GetTransform(const dyntex::IDataProvider &self) {
    std::array<float, 16> matrix;
    self.GetTransform(matrix.data());
    return matrix;
}
Ref GetSize(const dyntex::IDataProvider &self) { return MakeTuple(self.GetWidth(), self.GetHeight()); }

constexpr Attributes<DataProvider> kProviderAttributes = {
    ReadOnly<GetTransform>("transform", "tuple, read-only: 16 numbers: the matrix for the texture coordinates."),
    ReadOnly<GetSize>("size", "tuple, read-only: (width, height) in pixels.")};

} // namespace

void AddResourceTypes(PyObject *game3d) {
    AddType<Resource>(game3d,
                      {.name = "game3d.shared_object",
                       .doc = "A file that is loaded once for all who use it. world.create_res_object returns one.",
                       .methods = kResourceMethods,
                       .attributes = kResourceAttributes,
                       .refusal = {&PyExc_TypeError, "game3d.shared_object can't be instancing alone!"},
                       .text = Repr<PrintResource>});
    AddType<AsyncTask>(game3d, {.name = "game3d.async_task",
                                .doc = "A task that loads something in the background.",
                                .methods = kTaskMethods,
                                .attributes = kTaskAttributes,
                                .refusal = {&PyExc_TypeError, "async_task only created by engine"},
                                .text = Repr<PrintTask>});
}

void RequireDyntexModule() {
    if (g_type<DataProvider>) return;
    PyObject *module = CreateModule({.name = "dyntex", .doc = "kivo dyntex module"});
    AddType<DataProvider>(module, {.name = "dyntex.data_provider",
                                   .attributes = kProviderAttributes,
                                   .refusal = {&PyExc_RuntimeError, "Can't init dyntex.data_provider directly!"},
                                   .text = "dyntex.data_provider"});
}

} // namespace kivo::python
