// The script module `_timer`.

#include "engine/common/log/LogPrint.h"
#include "engine/qel/TimerQueue.h"
#include "engine/qel/script/ScriptModules.h"
#include "engine/script/Errors.h"
#include "engine/script/Module.h"
#include "engine/script/ScriptCall.h"

namespace kivo::qel {

using namespace python;

namespace {

TimerQueue &Queue() { return TimerQueue::Instance(); }

// Errors end here: a failed script call is printed instead of being passed on to the queue that
// made it. An empty reference is skipped.
void Call(const Ref &function) {
    if (function && !CallScript(function)) PrintScriptError(LastError::Leave);
}

// The script object of a timer. Destroying it deletes the timer.
struct Handle {
    // This also runs for a timer that has already ended, and with id still 0 when Add raises after
    // the handle was made. In both cases the queue is simply asked to delete that id.
    ~Handle() { Queue().DeleteTimer(id); }
    // Reports the callable although the timer owns it. An object that keeps the handle of a timer
    // on its own method forms a cycle through the queue, which could not be seen from the handle
    // otherwise. Once the timer has dropped the callable, lock() gives null and there is nothing
    // to report.
    void VisitScripts(Visitor &visit) {
        if (const std::shared_ptr<Ref> held = callable.lock()) visit(*held);
    }

    uint32_t id = 0;
    std::weak_ptr<Ref> callable; // owned by the timer
};

uint32_t Add(float seconds, std::function<void()> call, bool isPersistent) {
    // Written as a negated comparison so that NaN is refused too; seconds < 0 would let it
    // through.
    if (!(seconds >= 0)) Raise(PyExc_TypeError, "Timer timeout invalid, negative");
    // Zero is a valid delay for a timer that fires once, but a repeating one gets an interval of
    // 0.001 seconds instead.
    if (seconds == 0 && isPersistent) {
        common::LogWarning("Persist timer with 0 timeout");
        seconds = 0.001f;
    }
    return Queue().AddTimer(seconds, std::move(call), isPersistent);
}

template <bool isPersistent>
long AddPlain(float seconds, PyObject *function) {
    // PyFunction_Check accepts functions and lambdas written in Python, but neither bound methods
    // nor built-in functions. The weak variants below take any callable.
    if (!PyFunction_Check(function)) Raise(PyExc_TypeError, "callback must be function");
    return Add(
        seconds, [function = Ref::Share(function)] { Call(function); }, isPersistent);
}

template <bool isPersistent>
Ref AddWeak(float seconds, PyObject *callable) {
    if (!PyCallable_Check(callable)) Raise(PyExc_TypeError, "callback must be callable");
    // The handle is made before the timer, so a failure here leaves no timer behind without an
    // owner. If Add raises, the handle is released on the way out.
    Ref handle = Instance<Handle>::New();
    // The timer's closure shares this pointer and the handle gets only a weak one. After the
    // return the closure alone keeps the callable alive, so it is released together with the
    // timer.
    const auto held = std::make_shared<Ref>(Ref::Share(callable));
    Instance<Handle>::Of(handle.Get()).id = Add(
        seconds, [held] { Call(*held); }, isPersistent);
    Instance<Handle>::Of(handle.Get()).callable = held;
    return handle;
}

constexpr PyMethodDef kFunctions[] = {
    Function<AddPlain<false>>("TimerOnce", "TimerOnce(seconds, function) -> id\n"
                                           "Calls a plain function once, in the first TimerUpdate after this time."),
    Function<AddPlain<true>>("TimerPersist", "TimerPersist(seconds, function) -> id\n"
                                             "Calls a plain function each time that this time has passed, until "
                                             "TimerDel. One TimerUpdate calls it only once."),
    Function<AddWeak<false>>(
        "WeakTimerOnce",
        "WeakTimerOnce(seconds, callable) -> handle\n"
        "Like TimerOnce, but also takes methods. The timer ends when nothing refers to the handle anymore."),
    Function<AddWeak<true>>(
        "WeakTimerPersist",
        "WeakTimerPersist(seconds, callable) -> handle\n"
        "Like TimerPersist, but also takes methods. The timer ends when nothing refers to the handle anymore."),
    Function<[](uint32_t id) { return Queue().DeleteTimer(id); }>(
        "TimerDel", "TimerDel(id) -> bool\n"
                    "Ends a timer. Returns False if there is no such timer."),
    Function<[] { Queue().ClearTimers(); }>("TimerInit", "TimerInit()\n"
                                                         "Ends all timers."),
    Function<[] { Queue().UpdateTimers(); }>("TimerUpdate",
                                             "TimerUpdate()\n"
                                             "Calls the functions that are due. Call it in every frame."),
    Function<[] { return long(Queue().TimerCount()); }>("TimerStat", "TimerStat() -> int\n"
                                                                     "Returns the number of timers."),
};

// Lets a script read the id behind a handle, for example to end a weak timer early with TimerDel.
constexpr Attributes<Handle> kAttributes = {
    ReadOnly<[](const Handle &self) { return long(self.id); }>("handle", "int handle"),
};

} // namespace

void RegisterTimerModule() {
    // The type comes first because the module's weak functions create instances of it. If it
    // cannot be registered, no module is made.
    if (RegisterType<Handle>({.name = "_timer.handle", .doc = "TimerHandle object", .attributes = kAttributes}))
        CreateModule({.name = "_timer", .functions = kFunctions});
}

} // namespace kivo::qel
