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
    const auto state = LoadState(common::AnswerAsRecorded(int32_t(self.GetLoadState())));
    if (state >= LoadState::Loaded) self.EnsureLoaded();
    return state;
}
int32_t GetResourceProgress(SharedObject &self) {
    const int32_t code = common::AnswerAsRecorded(self.GetLoadCode());
    if (code <= 0) self.EnsureLoaded();
    return code;
}

constexpr Methods<Resource> kResourceMethods = {Method<CancelResource>("cancel", "cancel()")};
constexpr Attributes<Resource> kResourceAttributes = {ReadOnly<GetResourceState>("state"),
                                                      ReadOnly<GetResourceProgress>("progress")};

const char *PrintTask(const AsyncTask &self) { return self.name.c_str(); }
bool IsValid(const AsyncTask &self) { return self.IsAlive() && !self.Get()->cancelled; }

// A script that asks twice in a frame may be waiting for the task in a loop. Then the task must not leave any work to a
// later frame, which would never begin.
LoadState GetTaskState(Self<AsyncTask> self) {
    constexpr int32_t notStarted = 0xFFFF;
    const int32_t frame = common::g_interfaces.game ? common::g_interfaces.game->GetFrameCount() : 0;
    if (std::exchange(self.Held().askedFrame, frame) == frame) self->isWaitedFor = true;
    const int32_t progress = self->GetProgress();
    if (progress == 0) return LoadState::Loaded;
    if (progress < 0) return LoadState::Failed;
    return progress == notStarted ? LoadState::New : LoadState::Loading;
}

void CancelTask(AsyncData &self) { self.cancelled = true; }

constexpr Methods<AsyncTask> kTaskMethods = {Method<CancelTask>("cancel", "cancel()")};
constexpr Attributes<AsyncTask> kTaskAttributes = {ReadOnly<IsValid>("valid"), ReadOnly<GetTaskState>("state")};

std::array<float, 16> GetTransform(const dyntex::IDataProvider &self) {
    std::array<float, 16> matrix;
    self.GetTransform(matrix.data());
    return matrix;
}
Ref GetSize(const dyntex::IDataProvider &self) { return MakeTuple(self.GetWidth(), self.GetHeight()); }

constexpr Attributes<DataProvider> kProviderAttributes = {ReadOnly<GetTransform>("transform"),
                                                          ReadOnly<GetSize>("size")};

} // namespace

void AddResourceTypes(PyObject *game3d) {
    AddType<Resource>(game3d, {.name = "game3d.shared_object",
                               .methods = kResourceMethods,
                               .attributes = kResourceAttributes,
                               .refusal = {&PyExc_TypeError, "game3d.shared_object can't be instancing alone!"},
                               .text = Repr<PrintResource>});
    AddType<AsyncTask>(game3d, {.name = "game3d.async_task",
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
