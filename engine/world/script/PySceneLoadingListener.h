#pragma once

#include "engine/common/IEvent.h"
#include "engine/world/script/PyScene.h"

namespace kivo::world {

// A scene's loading_callback. Called with the scene in the next tick of the game, once for all layers and chunks that
// were added or removed. Owned by the game's event queue. The wrapper has a pointer to it as long as it exists.
class PySceneLoadingListener final : public PyScene::ILoadingListener,
                                     public IScene::IListener,
                                     public common::EventBase {
public:
    // Null when the scene has none.
    static PySceneLoadingListener *Of(const PyScene &owner) {
        return static_cast<PySceneLoadingListener *>(owner.loadingListener);
    }
    static void Install(PyScene &owner);
    void Drop() override;
    void VisitScripts(python::Visitor &visit) override { visit(callable_); }

    const python::Ref &GetCallable() const { return callable_; }
    void SetCallable(python::Ref callable) { std::swap(callable_, callable); }

private:
    explicit PySceneLoadingListener(PyScene &owner) : owner_(&owner) {}
    ~PySceneLoadingListener() override { LeaveOwner(); }
    void LeaveOwner();

    void OnNodeAdded(ISpaceNode &) override { isPending_ = true; }
    void OnNodeRemoved(ISpaceNode &) override { isPending_ = true; }

    const char *GetTypeName() const override { return "SceneLoadingCallback"; }
    bool IsReady() override { return isPending_; }
    void Fire() override;
    bool IsOnce() const override { return false; }
    bool IsScriptCall() const override { return true; }
    bool Find(const void *) const override { return false; }

    PyScene *owner_;
    python::Ref callable_;
    bool isPending_ = false;
};

} // namespace kivo::world
