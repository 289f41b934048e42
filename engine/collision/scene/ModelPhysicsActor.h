#pragma once

#include "engine/collision/ColSystem.h"
#include "engine/collision/scene/SceneCol.h"
#include "engine/common/log/LogPrint.h"
#include "engine/math3d/BoxMaking.h"
#include "engine/world/model/IModel.h"
#include "engine/world/scene/IScene.h"
#include "engine/world/space/ISpaceNode.h"

namespace kivo::collision {

// Base class of ragdolls and vehicles; `I` is their interface. An actor is bound to the collision scene of its model's
// scene, and is simulated there while it is active. Model, scene, and actor may be destroyed in any order.
template <class I>
class ModelPhysicsActor : public I, private IPhysicsActor {
public:
    void Release() final {
        Bind(nullptr);
        delete this;
    }
    void OnEnterScene(world::IScene &scene) final { BindTo(scene, isActive_); }
    void OnLeaveScene(world::IScene &) final { Simulate(false); }
    void SetPhysicsActive(bool active) final {
        isActive_ = active;
        if (world::IScene *scene = FindScene())
            OnEnterScene(*scene);
        else
            Simulate(false);
    }
    bool IsPhysicsActive() const final { return isActive_; }
    const world::IModel &GetModel() const { return model_; }
    const AABB &GetBounds() const final {
        GetColSystem().WaitForStep();
        return bounds_;
    }

protected:
    explicit ModelPhysicsActor(world::IModel &model) : model_(model) { bounds_.SetEmpty(); }
    virtual ~ModelPhysicsActor() = default;

    // No physics step is running when these four are called.
    virtual void OnBind() {}
    virtual void OnUnbind() {}
    virtual void Activate() = 0;
    virtual void Deactivate() = 0;
    void MoveWithScene(const Vector3 &offset) override { bounds_ = Moved(bounds_, offset); }

    // Binds it to the collision scene, which is created if necessary. For features that also work while the actor is
    // not active.
    void NeedColScene() {
        if (world::IScene *scene = FindScene()) BindTo(*scene, true);
    }
    bool IsSimulated() const { return isSimulated_; }
    PhysicsWorld &GetWorld() const { return scene_->GetDynamicsWorld(); }

    world::IModel &model_;
    SceneCol *scene_ = nullptr;
    AABB bounds_;

private:
    world::IScene *FindScene() const {
        const world::ISpaceNode *node = model_.GetSpaceNode();
        return node ? node->GetScene() : nullptr;
    }
    void BindTo(world::IScene &scene, bool create) { Bind(static_cast<SceneCol *>(scene.GetColScene(create))); }

    void LeaveSceneCol() final { Bind(nullptr); }

    void Bind(SceneCol *scene) {
        GetColSystem().WaitForStep();
        if (scene_ && scene != scene_) {
            Simulate(false);
            OnUnbind();
            std::exchange(scene_, nullptr)->GetActors().Remove(*this);
        }
        if (scene && !scene_) {
            (scene_ = scene)->GetActors().Add(*this);
            OnBind();
        }
        Simulate(scene_ && isActive_);
    }

    void Simulate(bool isWanted) {
        GetColSystem().WaitForStep();
        if (std::exchange(isSimulated_, isWanted) != isWanted) isWanted ? Activate() : Deactivate();
    }

    bool isActive_ = false;
    bool isSimulated_ = false;
};

} // namespace kivo::collision
