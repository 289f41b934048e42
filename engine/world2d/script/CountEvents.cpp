/*
 * Turns changes of a counter into script callbacks. RegisterCountEvent hands the game an event
 * that remembers the last count it has served, is ready when the count differs, and then calls the
 * script. UnregisterCountEvents finds such events by owner, topic and callback. Without a game,
 * neither does anything to events.
 */
#include "engine/world2d/script/CountEvents.h"

#include "engine/game/FindEvent.h"
#include "engine/game/loop/CallbackEvents.h"
#include "engine/script/PyCallback.h"
#include "engine/script/Raise.h"

namespace kivo::world2d {

using common::g_interfaces;
using namespace python;

namespace {

class CountEvent final : public game::CallbackEvent<PyCallback> {
public:
    // Starts from the present count, so changes before the registration do not cause a call.
    CountEvent(CountEventSource source, const PyCallback &callback, bool multiple)
        : CallbackEvent(callback), source_(std::move(source)), served_(source_.getCount()), multiple_(multiple) {}

    uint32_t GetTopic() const { return source_.topic; }

    const char *GetTypeName() const override { return source_.typeName; }
    bool IsReady() override { return source_.getCount() != served_; }
    void Fire() override {
        // Updated before the call, so a change made by the callback itself is noticed afterwards.
        // A count that went from 3 to 5 gives one call, not two.
        served_ = source_.getCount();
        CallbackEvent::Fire();
    }
    bool IsOnce() const override { return !multiple_; }
    bool Matches(const void *object) const override { return object == source_.owner; }

private:
    // Declared before `served_`, which is initialised through it.
    const CountEventSource source_;
    uint32_t served_;
    const bool multiple_;
};

} // namespace

void RegisterCountEvent(CountEventSource source, PyObject *callback, PyObject *self, PyObject *data, bool multiple) {
    const Ref arguments = Checked(PyTuple_Pack(2, self, data ? data : Py_None));
    if (game::IGame *game = g_interfaces.game)
        game->RegisterEvent(new CountEvent(std::move(source), PyCallback(callback, arguments.Get()), multiple));
}

bool UnregisterCountEvents(const void *owner, uint32_t topic, PyObject *callback) {
    game::IGame *game = g_interfaces.game;
    const auto isMeant = [&](const CountEvent &event) {
        return event.GetTopic() == topic && (!callback || event.Find(callback));
    };
    bool hadAny = false;
    if (!game) return hadAny;
    // Searches anew after each removal, because that may run script code.
    for (; CountEvent *event = game::FindEvent<CountEvent>(*game, owner, isMeant); hadAny = true)
        game->RemoveEvent(event);
    return hadAny;
}

void RequireCallback(PyObject *callback) {
    if (callback && !PyCallable_Check(callback)) Raise(PyExc_TypeError, "Invalid callback");
}

} // namespace kivo::world2d
