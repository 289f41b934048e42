#pragma once

#include "engine/world/space/ISpaceNode.h"

#include <functional>
#include <utility>

namespace kivo::world {

// A pointer to an object that a script may destroy at any time; it becomes null then. It listens to the object's node,
// so it can be neither copied nor moved. Main thread only.
template <class Object>
class ObjectWatch final : ISpaceNode::IListener {
public:
    // Watches an object for as long as it is attached to its node.
    ObjectWatch() = default;
    // Also stops watching when the object leaves its scene. Calls `onEnd` once for each object that it stops watching,
    // unless this ObjectWatch itself is destroyed. The object is still intact in that call.
    explicit ObjectWatch(std::function<void(Object &)> onEnd) : onEnd_(std::move(onEnd)) {}
    ObjectWatch(const ObjectWatch &) = delete;
    ObjectWatch &operator=(const ObjectWatch &) = delete;
    ~ObjectWatch() {
        if (object_) object_->GetSpaceNode()->RemoveListener(this);
    }

    Object *Get() const { return object_; }
    Object *operator->() const { return object_; }
    explicit operator bool() const { return object_ != nullptr; }

    // Replaces the watched object. An object without a node counts as null.
    void Watch(Object *object) {
        if (object == object_) return;
        Drop();
        if (object && object->GetSpaceNode() && object->GetSpaceNode()->AddListener(this)) object_ = object;
    }
    void Drop() {
        Object *object = std::exchange(object_, nullptr);
        if (!object) return;
        object->GetSpaceNode()->RemoveListener(this);
        if (onEnd_) onEnd_(*object);
    }

private:
    void OnDetachObject(ISpaceNode &, ISpaceObject &) override { Drop(); }
    void OnNodeRelease(ISpaceNode &) override { Drop(); }
    void OnLeaveScene(IScene &) override {
        if (onEnd_) Drop();
    }

    Object *object_ = nullptr;
    std::function<void(Object &)> onEnd_;
};

} // namespace kivo::world
