#pragma once

#include "engine/common/module/GlobalInterfaces.h"
#include "engine/device/KivoDevice.h"
#include "engine/render/IRenderer.h"
#include "engine/script/Containers.h"
#include "engine/script/Module.h"
#include "engine/script/PyCallback.h"
#include "engine/scriptmodules/ResourceValues.h"

#include <map>

// What the script types of video players have in common. Main thread, under the interpreter's lock.
namespace kivo::python {

// The value of such an object: the player that it owns, and a callback for each kind of event. Events name the player
// by its GetId(), and may come when it has gone.
template <class Player, size_t kindCount>
struct PlayerObject {
    ~PlayerObject() { Adopt(nullptr); }

    Player *Get() const { return player.get(); }
    void RaiseDead(Use) const { Raise(PyExc_RuntimeError, "The video player has not been initialized!"); }

    void VisitScripts(Visitor &visit) { visit(callbacks), visit(provider); }

    // In place of the one that it had.
    void Adopt(std::shared_ptr<Player> next) {
        if (player) s_objects.erase(player->GetId());
        player = std::move(next);
        if (player) s_objects[player->GetId()] = this;
        DropScriptObjects();
    }

    // Always the same dyntex.data_provider, for the device in use; None for as long as `find` has none.
    Ref FetchProvider(const std::function<DataProvider(dyntex::DeviceType)> &find) {
        if (provider) return provider;
        const render::IRenderer *renderer = common::g_interfaces.renderer;
        const bool isOpenGL = renderer && renderer->GetDeviceType() == device::DeviceKind::OpenGL;
        if (const DataProvider found = find(isOpenGL ? dyntex::DeviceType::PixelBuffer : dyntex::DeviceType::Direct3D9))
            provider = Instance<DataProvider>::Make(found);
        return provider;
    }

    // The callback gets the object first.
    template <class... Values>
    static void Call(uint64_t id, size_t kind, const Values &...values) {
        const auto found = s_objects.find(id);
        const Ref object = found == s_objects.end() ? Ref() : Instance<PlayerObject>::ShareOf(*found->second);
        if (!object) return;
        const Ref callback = found->second->callbacks[kind];
        PyCallback(callback.Get(), MakeTuple(object, values...).Get()).Invoke();
    }

    // No object hears of an event after it.
    static void DropAllCallbacks() {
        while (!s_objects.empty()) {
            PlayerObject &held = *s_objects.extract(s_objects.begin()).mapped();
            const Ref object = Instance<PlayerObject>::ShareOf(held); // a callback may be all that keeps it
            held.DropScriptObjects();
        }
    }

    void DropScriptObjects() {
        provider = {};
        std::exchange(callbacks, {}); // their end may run a script, which finds them all gone
    }

    static inline std::map<uint64_t, PlayerObject *> s_objects; // those that hear their player's events

    std::shared_ptr<Player> player;
    std::array<Ref, kindCount> callbacks;
    Ref provider;
};

// What a player's methods raise for arguments that will not do.
template <Literal text>
using Refused = BadArguments<text, &PyExc_RuntimeError>;

template <class Object, size_t kind>
Ref GetPlayerCallback(const Object &self) {
    return self.callbacks[kind];
}
template <class Object, size_t kind>
int SetPlayerCallback(PyObject *self, PyObject *value, void *) {
    Instance<Object>::Of(self).callbacks[kind] = Ref::Share(value && PyCallable_Check(value) ? value : nullptr);
    return 0;
}
// An attribute. What cannot be called empties it, and so does a deletion.
template <class Object, size_t kind>
consteval auto PlayerCallback(const char *name, const char *doc) {
    return Property<GetPlayerCallback<Object, kind>, SetPlayerCallback<Object, kind>>(name, nullptr, doc);
}

} // namespace kivo::python
