#include "engine/common/IEvent.h"
#include "engine/game/IGame.h"
#include "engine/python/IScriptFactory.h"
#include "engine/script/Mistakes.h"
#include "engine/script/Services.h"
#include "engine/scriptmodules/game3d/Functions.h"

#include <map>

namespace kivo::python::game3d {

namespace {

game::IGame &Game() { return Service<game::IGame>::Get(); }

// The event of each timer, by the timer's id. The game may have removed an event itself, so FindTimer always asks it.
std::map<int, uint32_t> timers;
constexpr int kLastChosenId = 63; // scripts choose ids up to this one; higher ids are assigned
int nextGivenId = kLastChosenId + 1;

common::IEvent *FindTimer(int id) {
    auto found = timers.find(id);
    return found == timers.end() ? nullptr : Game().GetEvent(found->second);
}

// Warns now, because the script's position is no longer known when the timer fires.
void CheckCallback(PyObject *callback) {
    if (!PyCallable_Check(callback))
        WarnAuthor("a value of type %s cannot be called: pass the function itself, without ()",
                   Py_TYPE(callback)->tp_name);
}

void AddTimer(int id, double interval, PyObject *callback) {
    CheckCallback(callback);
    game::IGame &game = Game();
    timers[id] = game.RegisterEvent(ScriptFactory->NewTimerEvent(interval, callback));
}

Ref RegisterTimer(Arguments arguments) {
    int id = 0;
    double interval = 0;
    PyObject *callback = nullptr;
    if (arguments.Count() == 2) {
        arguments.Parse("dO", &interval, &callback);
        id = nextGivenId++;
        AddTimer(id, interval, callback);
        return MakeValue(id);
    }
    arguments.Parse("idO", &id, &interval, &callback);
    if (id > kLastChosenId)
        WarnAuthor("timer id %d is out of range (at most %d)", id, kLastChosenId);
    else if (const common::IEvent *event = FindTimer(id); !event)
        AddTimer(id, interval, callback);
    else if (!event->Find(callback))
        WarnAuthor("timer %d is already in use: call unregister_timer(%d) first", id, id);
    return Ref::Share(Py_None);
}

void UnregisterTimer(int id) {
    common::IEvent *event = FindTimer(id);
    timers.erase(id); // first, because releasing the callback may run scripts
    if (event) Game().RemoveEvent(event);
}

void ActivateTimer(int id, bool isActive) {
    if (common::IEvent *event = FindTimer(id)) ScriptFactory->SetTimerRunning(event, isActive);
}

uint32_t DelayExec(double time, PyObject *callback, Opt<PyObject *> arguments, Opt<bool> isScaled) {
    CheckCallback(callback);
    game::IGame &game = Game();
    return game.RegisterEvent(ScriptFactory->NewDelayEvent(time, isScaled, callback, arguments));
}

void CancelAllDelayExec() {
    timers.clear();
    Game().CancelAllDelayExec();
}

constexpr PyMethodDef kFunctions[] = {
    Function<RegisterTimer>("register_timer",
                            "register_timer(id, milliseconds, callback)\nregister_timer(milliseconds, callback) -> id\n"
                            "Prepares a timer that calls callback() again and again. activate_timer(id, True) starts "
                            "it. You can choose an id up to 63, or let the engine choose one."),
    Function<UnregisterTimer>("unregister_timer", "unregister_timer(id)\n"
                                                  "Ends a timer and removes it."),
    Function<ActivateTimer>("activate_timer", "activate_timer(id, active)\n"
                                              "Starts or stops a timer. Each start begins a new interval."),
    Function<DelayExec, AnyThread>("delay_exec",
                                   "delay_exec(milliseconds, callback, arguments = (), scaled = False) -> id\n"
                                   "Calls a function once after this time, with a tuple of arguments. If scaled is "
                                   "True, the time passes at the speed of the world, and stands still in a pause."),
    Function<&game::IGame::CancelDelayExec>("cancel_delay_exec", "cancel_delay_exec(id)\n"
                                                                 "Cancels a call of delay_exec."),
    Function<CancelAllDelayExec>("cancel_all_delay_exec",
                                 "cancel_all_delay_exec()\n"
                                 "Cancels all calls of delay_exec, all timers, and all gestures."),
};

} // namespace

FunctionTable TimerFunctions() { return kFunctions; }

} // namespace kivo::python::game3d
