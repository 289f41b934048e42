#include "engine/world2d/script/CountEvents.h"

#include "engine/common/IEvent.h"
#include "engine/game/IGame.h"
#include "engine/script/PyCallback.h"
#include "engine/script/Raise.h"

namespace kivo::world2d {

using common::g_interfaces;
using namespace python;

namespace {

class CountEvent final : public common::EventBase {
public:
    CountEvent(CountEventSource source, const PyCallback &callback, bool multiple)
        : source_(std::move(source)), callback_(callback), served_(source_.getCount()), multiple_(multiple) {}

    uint32_t GetTopic() const { return source_.topic; }

    const char *GetTypeName() const override { return source_.typeName; }
    bool IsReady() override { return source_.getCount() != served_; }
    void Fire() override {
        served_ = source_.getCount();
        callback_.Invoke();
    }
    bool IsOnce() const override { return !multiple_; }
    bool IsScriptCall() const override { return true; }
    bool Matches(const void *object) const override { return object == source_.owner; }
    bool Find(const void *callable) const override { return callback_.IsSame(callable); }

private:
    const CountEventSource source_;
    const PyCallback callback_;
    uint32_t served_;
    const bool multiple_;
};

CountEvent *FindEvent(const void *owner, uint32_t topic, PyObject *callback) {
    struct Query final : game::IGame::IQuery {
        bool Visit(common::IEvent *event) override {
            auto *own = dynamic_cast<CountEvent *>(event);
            if (own && own->GetTopic() == topic && (!callback || own->Find(callback))) found = own;
            return !found;
        }
        uint32_t topic = 0;
        PyObject *callback = nullptr;
        CountEvent *found = nullptr;
    } query;
    query.topic = topic;
    query.callback = callback;
    if (g_interfaces.game) g_interfaces.game->QueryEvents(owner, query);
    return query.found;
}

} // namespace

void RegisterCountEvent(CountEventSource source, PyObject *callback, PyObject *self, PyObject *data, bool multiple) {
    const Ref arguments = Checked(PyTuple_Pack(2, self, data ? data : Py_None));
    if (game::IGame *game = g_interfaces.game)
        game->RegisterEvent(new CountEvent(std::move(source), PyCallback(callback, arguments.Get()), multiple));
}

bool UnregisterCountEvents(const void *owner, uint32_t topic, PyObject *callback) {
    bool hadAny = false;
    for (; CountEvent *event = FindEvent(owner, topic, callback); hadAny = true) g_interfaces.game->RemoveEvent(event);
    return hadAny;
}

void RequireCallback(PyObject *callback) {
    if (callback && !PyCallable_Check(callback)) Raise(PyExc_TypeError, "Invalid callback");
}

} // namespace kivo::world2d
