/*
 * Moves a node's object and subtree into and out of a scene, and keeps its bounding spheres in the
 * scene's hierarchy. Entering tells the object, then the listeners, then the scene; leaving tells
 * the listeners first. Callbacks may change the tree meanwhile, so presence_ records the step
 * reached and is checked again after them.
 */
#include "engine/common/log/LogPrint.h"
#include "engine/world/model/IModel.h"
#include "engine/world/scene/DrawCache.h"
#include "engine/world/scene/Scene.h"
#include "engine/world/space/SpaceNodeExtras.h"

#include <utility>

namespace kivo::world {

IScene *SpaceNode::GetScene() const { return scene_; }

void SpaceNode::SetSceneRecursive(Scene *scene) {
    // Relies on a subtree sharing its root's scene.
    if (scene_ == scene) return;
    if (scene_) {
        RemoveSceneObject();
        // A callback has already put the node and its subtree into a scene.
        if (presence_ != Presence::Out) return;
    }
    // Tracks are unlisted while scene_ is still the old scene, and listed again once scene_ and
    // depth_ are new. Children read this depth, so they come last.
    ListTracks(false);
    scene_ = scene;
    if (scene) {
        depth_ = parent_->depth_ + 1;
        ListTracks(true);
        AddSceneObject();
    }
    // If a callback has removed a child, start again. Children that are done cost only a comparison.
    for (size_t i = 0; i < children_.size();) {
        const uint8_t removals = removals_;
        // Passes scene_, not the argument, because a callback may have changed it.
        children_[i].node->SetSceneRecursive(scene_);
        i = removals == removals_ ? i + 1 : 0;
    }
}

void SpaceNode::AddSceneObject() {
    if (!scene_ || !object_ || presence_ != Presence::Out) return;
    presence_ = Presence::Entering;
    object_->OnEnterScene(*scene_);
    NotifyListeners([&](IListener &listener) {
        if (presence_ == Presence::Entering) listener.OnEnterScene(*scene_);
    });
    if (presence_ != Presence::Entering) return;
    presence_ = Presence::In;
    // Set before the call, so that a removal from within OnObjectEnter counts as one of a
    // registered object.
    hasEntered_ = true;
    scene_->OnObjectEnter(*object_);
}

// Every object that leaves a scene does so in this function.
void SpaceNode::RemoveSceneObject() {
    RemoveSpheres();
    StopMoving();
    Scene *scene = scene_;
    if (presence_ == Presence::Entering || presence_ == Presence::In) {
        // Each step is recorded before its callback. If a listener removes the object again, the
        // nested call does the remaining steps and sets Out, and this one then skips them.
        presence_ = Presence::ListenersNotified;
        NotifyListeners([&](IListener &listener) { listener.OnLeaveScene(*scene); });
    }
    if (presence_ == Presence::ListenersNotified) {
        presence_ = Presence::ObjectNotified;
        object_->OnLeaveScene(*scene);
    }
    if (presence_ == Presence::ObjectNotified) {
        presence_ = Presence::Out;
        // The callbacks may have started a new move.
        StopMoving();
        const bool hadEntered = std::exchange(hasEntered_, false);
        // An object removed while still entering was never registered, so a failure is expected
        // then.
        if (!scene->OnObjectLeave(*object_) && hadEntered)
            common::LogError("SpaceNode::RemoveSceneObject failed: internal fatal error!");
    }
}

void SpaceNode::SetFlag(uint32_t flags) {
    if (std::exchange(flags_, flags) == flags) return;
    if (IModel *model = AsModel(object_)) model->OnNodeFlagsChanged();
}

void SpaceNode::EnableVisibilityEntry(bool enable) {
    if (!enable) return RemoveSpheres();
    const bool isEntered = sphere_ != SphereHandle::None || (extras_ && !extras_->instanceSpheres.empty());
    if (isEntered || presence_ != Presence::In) return;
    const IVisibleObject *visible = object_->GetVisibleObject();
    if (visible && visible->IsVisible()) AddSpheres();
}

void SpaceNode::InvalidateDraw() {
    if (sphere_ != SphereHandle::None) scene_->GetHierarchy().GetDrawCache().Drop(sphere_);
}

void SpaceNode::AddSpheres() {
    BSHierarchy &hierarchy = scene_->GetHierarchy();
    const IModel *model = AsModel(object_);
    const int count = model ? model->GetInstanceCount() : 0;
    // The node must have no spheres yet, or their handles would be lost. Index -1 stands for the
    // whole object.
    if (count == 0) sphere_ = hierarchy.AddSphere(object_, -1, GetWorldCenter(), GetWorldRadius());
    for (int i = 0; i < count; ++i) {
        const math3d::Matrix &matrix = model->GetInstanceMatrix(i);
        math3d::Vector3 center = localCenter_;
        math3d::TransformPointProjective(center, matrix);
        Transform size;
        matrix.GetScale(size.scale);
        // A radius of 2 with an instance scale of (1, 3, 2) becomes 6. The node's own world
        // transform is not used.
        GetExtras().instanceSpheres.push_back(
            hierarchy.AddSphere(object_, i, center, localRadius_ * size.GetLargestScale()));
    }
}

void SpaceNode::RemoveSpheres() {
    // Needs the scene that issued the handles, so it must run before scene_ changes. Repeated
    // calls do nothing.
    if (sphere_ != SphereHandle::None) scene_->GetHierarchy().RemoveSphere(std::exchange(sphere_, SphereHandle::None));
    if (!extras_) return;
    for (SphereHandle sphere : extras_->instanceSpheres) scene_->GetHierarchy().RemoveSphere(sphere);
    extras_->instanceSpheres.clear();
}

} // namespace kivo::world
