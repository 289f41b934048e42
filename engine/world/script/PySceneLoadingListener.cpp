/*
 * Connects a scene, its wrapper and the game's event queue through one listener. Added or removed
 * nodes only set a flag, and the queue later runs Fire, which passes the wrapper to the script's
 * callable. Drop first cuts the links to wrapper and scene.
 */
#include "engine/world/script/PySceneLoadingListener.h"

#include "engine/game/IGame.h"
#include "engine/script/Errors.h"
#include "engine/script/ScriptCall.h"
#include "engine/script/Services.h"

namespace kivo::world {

using namespace python;

void PySceneLoadingListener::Install(PyScene &owner) {
    game::IGame &game = Service<game::IGame>::Get();
    auto *listener = new PySceneLoadingListener(owner);
    owner.Get()->SetListener(listener);
    game.RegisterEvent(listener);
    owner.loadingListener = listener;
}

void PySceneLoadingListener::LeaveOwner() {
    PyScene *owner = std::exchange(owner_, nullptr);
    if (!owner) return;
    owner->loadingListener = nullptr;
    if (IScene *scene = owner->Get()) scene->SetListener(nullptr);
}

void PySceneLoadingListener::Drop() {
    LeaveOwner();
    GraphOperation operation;
    GraphOperation::ReleaseLater(callable_.Release());
    // Comes last, because the queue owns the listener and may delete it here.
    if (game::IGame *game = common::g_interfaces.game) game->RemoveEvent(this);
}

// Does not use its members after the call, which may delete it.
void PySceneLoadingListener::Fire() {
    // Cleared before the call, so nodes that the callback adds or removes cause another one.
    isPending_ = false;
    IScene *scene = owner_ ? owner_->Get() : nullptr;
    const Ref wrapper = Ref::Share(scene ? scene->GetScriptObject() : nullptr);
    if (!callable_ || !wrapper) return;
    if (!CallScript(callable_, Ref::Take(PyTuple_Pack(1, wrapper.Get())).Get())) CheckScriptError();
}

} // namespace kivo::world
