#pragma once

#include "engine/common/module/GlobalInterfaces.h"
#include "engine/device/KivoDevice.h"
#include "engine/render/IRenderer.h"
#include "engine/script/Containers.h"
#include "engine/script/Module.h"
#include "engine/script/PyCallback.h"
#include "engine/scriptmodules/ResourceValues.h"

#include <map>

// Shared code of the script types for video players. Main thread only, under the interpreter's lock.
namespace kivo::python {

// The value of such a script object: the player, which it owns, and a callback for each kind of event. Events identify
// the player by its GetId(), because they may arrive after it has been destroyed.
template <class Player, size_t kindCount>
struct PlayerObject {
    ~PlayerObject() { Adopt(nullptr); }

    Player *Get() const { return player.get(); }
    void RaiseDestroyed(Use) const { Raise(PyExc_RuntimeError, "The video player has not been initialized!"); }

    void VisitScripts(Visitor &visit) { visit(callbacks), visit(provider); }

    // Replaces the player.
    void Adopt(std::shared_ptr<Player> next) {
        if (player) s_objects.erase(player->GetId());
        player = std::move(next);
        if (player) s_objects[player->GetId()] = this;
        DropScriptObjects();
    }

    // Returns the player's dyntex.data_provider for the current graphics device, always the same object. None as long
    // as `find` returns none.
    Ref FetchProvider(const std::function<DataProvider(dyntex::DeviceType)> &find) {
        if (provider) return provider;
        const render::IRenderer *renderer = common::g_interfaces.renderer;
        const bool isOpenGL = renderer && renderer->GetDeviceType() == device::DeviceKind::OpenGL;
        if (const DataProvider found = find(isOpenGL ? dyntex::DeviceType::PixelBuffer : dyntex::DeviceType::Direct3D9))
            provider = Instance<DataProvider>::Make(found);
        return provider;
    }

    // Calls the callback for an event. Its first argument is the script object.
    template <class... Values>
    static void Call(uint64_t id, size_t kind, const Values &...values) {
        const auto found = s_objects.find(id);
        const Ref object = found == s_objects.end() ? Ref() : Instance<PlayerObject>::ShareOf(*found->second);
        if (!object) return;
        const Ref callback = found->second->callbacks[kind];
        PyCallback(callback.Get(), MakeTuple(object, values...).Get()).Invoke();
    }

    // After this call, no object receives events any more.
    static void DropAllCallbacks() {
        while (!s_objects.empty()) {
            PlayerObject &held = *s_objects.extract(s_objects.begin()).mapped();
            const Ref object = Instance<PlayerObject>::ShareOf(held); // a callback may hold its last reference
            held.DropScriptObjects();
        }
    }

    void DropScriptObjects() {
        provider = {};
        std::exchange(callbacks, {}); // releasing them may run a script, which must not find any
    }

    static inline std::map<uint64_t, PlayerObject *> s_objects; // objects that receive events, by player id

    std::shared_ptr<Player> player;
    std::array<Ref, kindCount> callbacks;
    Ref provider;
};

// The error that a player's methods raise for invalid arguments.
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
// An attribute for a callback. Deleting it, or setting it to something that is not callable, removes the callback.
template <class Object, size_t kind>
consteval auto PlayerCallback(const char *name, const char *doc) {
    return Property<GetPlayerCallback<Object, kind>, SetPlayerCallback<Object, kind>>(name, nullptr, doc);
}

} // namespace kivo::python
