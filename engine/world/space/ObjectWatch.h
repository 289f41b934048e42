#pragma once

#include "engine/world/space/ISpaceNode.h"

#include <functional>
#include <utility>

namespace kivo::world {

// Remembers an object that a script may destroy at any time, and is null from then on. It listens to the object's node,
// and so can be neither copied nor moved. Main thread only.
template <class Object>
class ObjectWatch final : ISpaceNode::IListener {
public:
    // As long as the object is on its node.
    ObjectWatch() = default;
    // The same, but no longer than it stays in its scene. `onEnd` hears once of each object that it ceases to watch,
    // for whatever reason but its own end; the object is still whole then.
    explicit ObjectWatch(std::function<void(Object &)> onEnd) : onEnd_(std::move(onEnd)) {}
    ObjectWatch(const ObjectWatch &) = delete;
    ObjectWatch &operator=(const ObjectWatch &) = delete;
    ~ObjectWatch() {
        if (object_) object_->GetSpaceNode()->RemoveListener(this);
    }

    Object *Get() const { return object_; }
    Object *operator->() const { return object_; }
    explicit operator bool() const { return object_ != nullptr; }

    // In place of the last one. One without a node counts as none.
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
