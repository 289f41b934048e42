// Loading for scripts: create_res_object, and the asynchronous creation of models and effects.

#include "engine/world/script/LoadingFunctions.h"

#include "engine/common/IEvent.h"
#include "engine/game/IGame.h"
#include "engine/loading/IAsyncLoader.h"
#include "engine/script/Errors.h"
#include "engine/script/PyCallback.h"
#include "engine/script/Services.h"
#include "engine/scriptmodules/ResourceValues.h"
#include "engine/world/script/PySpaceObject.h"
#include "engine/world/script/ScriptValues.h"
#include "engine/world/script/WorldModule.h"

namespace kivo::world {

using namespace python;
using common::AsyncData;
using common::AsyncPriority;

namespace {

using Task = common::Held<AsyncData>;

AsyncPriority ToPriority(int number) {
    return AsyncPriority(std::clamp(number, int(AsyncPriority::Low), int(AsyncPriority::Unset)));
}

// Null unless it has been loaded.
SharedObject *IfLoaded(SharedObject *resource) {
    return resource && resource->GetLoadState() == LoadState::Loaded ? resource : nullptr;
}

// Only keeps a task alive until it has run.
class TaskEvent : public common::EventBase {
public:
    explicit TaskEvent(Task task) : task_(std::move(task)) {}

    const char *GetTypeName() const override { return " AsyncResourceEvent"; }
    bool IsReady() override { return task_->GetProgress() < 1; }
    void Fire() override {}
    bool IsScriptCall() const override { return true; }
    bool Find(const void *) const override { return false; }

protected:
    Task task_;
};

// Calls a script when its task has ended.
class CallbackEvent : public TaskEvent {
public:
    CallbackEvent(Task task, PyObject *callable, Ref userData)
        : TaskEvent(std::move(task)), callback_(callable, nullptr), userData_(std::move(userData)),
          taskObject_(AsyncTask::Wrap(*task_, link_)) {}
    ~CallbackEvent() override { link_.Detach(); }

    // Registers the event with the game, and passes its task to the loader. Returns the game3d.async_task.
    static Ref Start(std::unique_ptr<CallbackEvent> event) {
        Service<game::IGame>::Get().RegisterEvent(event.get());
        CallbackEvent &queued = *event.release();
        queued.task_->StartLoad();
        return queued.taskObject_;
    }

    void Fire() final {
        if (!task_->cancelled) CheckRaised([this] { Deliver(); });
        link_.Detach();
    }

protected:
    virtual void Deliver() = 0;

    ScriptLink link_;
    PyCallback callback_;
    Ref userData_;
    Ref taskObject_;
};

class CreationEvent final : public CallbackEvent {
public:
    using CallbackEvent::CallbackEvent;

    const char *GetTypeName() const override { return " AsyncEvent"; }
    bool Matches(const void *object) const override { return object == task_.get(); }

private:
    void Deliver() override {
        link_.Detach();
        ISpaceObject *object = static_cast<SpaceObjectCreationTask &>(*task_).MakeObject();
        const Ref wrapper = object ? PySpaceObject::Wrap(*object) : Ref();
        if (object && !wrapper) SafeReleaseWithChildren(*object);
        callback_.Invoke(MakeTuple(wrapper, userData_, taskObject_).Get());
    }
};

class AsyncResourceEvent final : public CallbackEvent {
public:
    using CallbackEvent::CallbackEvent;

    bool IsScriptCall() const override { return true; }
    bool Matches(const void *object) const override { return object == taskObject_.Get(); }
    bool Find(const void *callable) const override { return callback_.IsSame(callable); }

private:
    void Deliver() override {
        SharedObject *loaded = IfLoaded(task_->GetResource());
        const Ref resource = loaded ? MakeValue(Resource::Share(loaded)) : Ref();
        callback_.Invoke((userData_ ? MakeTuple(resource, userData_) : MakeTuple(resource)).Get());
    }
};

// A task without a callback. Its script object keeps the task alive, and so the resource. If the script object is
// deleted before, the resource is still loaded to the end.
class Preload final : public AsyncTask::Owner {
public:
    static Ref Start(Task task) {
        auto preload = std::make_unique<Preload>();
        preload->task_ = std::move(task);
        Ref object = AsyncTask::Wrap(*preload->task_, preload->link_);
        preload->task_->StartLoad();
        Instance<AsyncTask>::Of(object.Get()).owner = std::move(preload);
        return object;
    }
    ~Preload() override {
        link_.Detach();
        const common::GlobalInterfaces &services = common::g_interfaces;
        if (services.game && services.asyncLoader && task_->GetProgress() > 0)
            services.game->RegisterEvent(new TaskEvent(std::move(task_)));
    }

private:
    Task task_;
    ScriptLink link_;
};

Ref CreateResObject(const char *fileName, Opt<Byte> type, Opt<Byte> priority,
                    Opt<Arg<Callable, "invalid callback !">> callable, Opt<Ref> userData) {
    common::TraceLogScope trace("Create resource \"%s\"", fileName);
    game::IAsyncLoader &loader = Service<game::IAsyncLoader>::Get();
    if (priority.value.value == 0) {
        const auto resource =
            Resource::Take(loader.LoadRes(fileName, ResType(type.value.value), AsyncPriority::None, nullptr));
        if (!IfLoaded(resource.Get())) Raise(PyExc_ValueError, "resource [%s] create error!", fileName);
        return MakeValue(resource);
    }
    Task task(loader.CreateResTask(fileName));
    task->priority = ToPriority(priority.value.value);
    PyObject *callback = callable.value.value;
    if (!callback) return Preload::Start(std::move(task));
    return CallbackEvent::Start(std::make_unique<AsyncResourceEvent>(std::move(task), callback, userData));
}

constexpr PyMethodDef kFunctions[] = {
    Function<CreateResObject>(
        "create_res_object",
        "create_res_object(filename, res_type = RES_TYPE_UNKNOWN, async_priority = ASYNC_NONE, async_callback = None, "
        "async_data = None)\n"
        "Loads a file ahead, and returns a game3d.shared_object, from which world.model and world.sfx can be made. "
        "With a priority, for example game3d.ASYNC_MID, it returns a game3d.async_task at once and loads beside the "
        "game; then async_callback(resource[, async_data]) is called. If loading fails, the resource is the "
        "placeholder of set_invalid_resource_replacement, or None if it is neither a model nor an effect."),
};

} // namespace

common::Held<SharedObject> LoadNow(const char *path, ResType type) {
    game::IAsyncLoader &loader = Service<game::IAsyncLoader>::Get();
    return common::Held<SharedObject>(loader.LoadRes(path, type, AsyncPriority::None, nullptr));
}

Ref CreateObjectAsync(CreationRequest request, int priority, PyObject *callback, Ref userData) {
    if (priority == 0) Raise(PyExc_TypeError, "ASYNC_NONE is invalid!");
    if (!PyCallable_Check(callback)) Raise(PyExc_TypeError, "Invalid callback!");
    RequireWorld();
    Task task(new SpaceObjectCreationTask(std::move(request)));
    task->priority = ToPriority(priority);
    return CallbackEvent::Start(std::make_unique<CreationEvent>(std::move(task), callback, std::move(userData)));
}

bool AddLoadingFunctions(PyObject *module) { return AddFunctions(module, kFunctions); }

} // namespace kivo::world
