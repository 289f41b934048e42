/*
 * Gives space objects their shared state: the node, the script wrapper, the name, the group mask
 * and the physics listener. The node drives much of it through callbacks: OnAttach stores the
 * node, and the wrapper is retained depending on whether that node has a parent. Release tears the
 * state down with PrepareRelease before it deletes the object, and the destructor runs that step
 * too.
 */
#pragma once

#include "engine/common/log/LogPrint.h"
#include "engine/world/space/GroupMask.h"
#include "engine/world/space/ISpaceNode.h"
#include "engine/world/space/ISpaceObject.h"
#include "engine/world/space/ObjectName.h"

#include <utility>

namespace kivo::world {

// Destroys the object. If it has a node, destroys that and its whole subtree as well.
inline void SafeReleaseWithChildren(ISpaceObject &object) {
    if (ISpaceNode *node = object.GetSpaceNode())
        node->Release();
    else
        object.Release();
}

// Base class of all space objects. `I` is the interface that the object implements. It calls only interfaces, so that
// any module can derive from it.
template <class I>
class SpaceObject : public I {
public:
    using IPhysicsListener = ISpaceObject::IPhysicsListener;

    SpaceObject() = default;
    SpaceObject(const SpaceObject &) = delete;
    SpaceObject &operator=(const SpaceObject &) = delete;

    void Release() override {
        PrepareRelease();
        delete this;
    }
    const char *GetTypeName() const override { return "spaceobj base"; }
    uint32_t GetTypeId() const override { return TypeId::kNone; }
    ISpaceNode *GetSpaceNode() const final { return node_; }
    IVisibleObject *GetVisibleObject() override { return nullptr; }

    bool SetName(const common::SharedString &name) override;
    const common::SharedString &GetName() const final { return name_.Get(); }
    uint32_t GetNameHash() const final { return name_.GetHash(); }
    void TakeName(const ObjectName &name) final { name_ = name; }
    int32_t &GetFactorySlot() final { return factorySlot_; }
    common::SharedString GetResName() const override { return {}; }
    void SetGroupMask(const GroupMask &mask) final { groups_ = mask; }
    const GroupMask &GetGroupMask() const final { return groups_; }
    void SetPhysicsListener(IPhysicsListener *listener) final;
    IPhysicsListener *GetPhysicsListener() const final { return physics_; }
    python::ScriptLink &GetScriptLink() final { return link_; }

    bool NeedsUpdate() const override { return false; }
    void Update() override {}

    void OnAttach(ISpaceNode &node) override {
        node_ = &node;
        // A node without a parent does not retain the wrapper. OnLinked does it later, when the
        // node gets one.
        RetainWrapper(node.GetParent());
    }
    void OnDetach(ISpaceNode &) override {
        // Must precede the clearing of node_, which RetainWrapper(false) uses.
        RetainWrapper(false);
        node_ = nullptr;
    }
    void OnLinked(ISpaceNode &) override { RetainWrapper(true); }
    void OnUnlinked(ISpaceNode &) override { RetainWrapper(false); }
    void OnEnterScene(IScene &scene) override {
        if (physics_) physics_->OnEnterScene(scene);
    }
    void OnLeaveScene(IScene &scene) override {
        if (physics_) physics_->OnLeaveScene(scene);
    }
    void OnMoved() override {}

protected:
    // The derived parts are gone by now, so a virtual call that comes back to the object runs this
    // class's version. Release calls PrepareRelease earlier to avoid that.
    ~SpaceObject() override { PrepareRelease(); }

    // The first step of every Release, while the object is still intact: invalidates its wrapper, and removes its node
    // and physics.
    void PrepareRelease();

private:
    static const common::SharedString &Untitled() {
        // Allocated once and never freed, so the name remains valid even while static objects are
        // destroyed at exit.
        static const auto &name = *new common::SharedString("untitled_obj");
        return name;
    }
    // Letting go needs a node: the reference goes to its ReleaseLater, because dropping a last
    // Python reference at once could run script code in the middle of a tree change.
    void RetainWrapper(bool hold) {
        if (hold)
            link_.SetRetained(true);
        else
            node_->ReleaseLater(link_.Unretain());
    }

    ISpaceNode *node_ = nullptr;
    python::ScriptLink link_;
    IPhysicsListener *physics_ = nullptr;
    ObjectName name_{Untitled()};
    GroupMask groups_;
    int32_t factorySlot_ = -1;
};

template <class I>
bool SpaceObject<I>::SetName(const common::SharedString &name) {
    // The test is for a scene, not for a parent: a node that has a parent but is in no scene can
    // still be renamed.
    if (node_ && node_->GetScene()) {
        common::LogError(
            "Do not change object name after it has parent! \n\tparent name: %s \n\told name: %s \n\tnew name: %s",
            node_->GetParent()->GetName().c_str(), GetName().c_str(), name.c_str());
        return false;
    }
    name_ = ObjectName(name);
    return true;
}

template <class I>
void SpaceObject<I>::SetPhysicsListener(IPhysicsListener *listener) {
    // Replacing a listener is refused; clear it with null first. Clearing does not release the old
    // listener.
    if (physics_ && listener) return common::LogError("SetPhysicsListener() failed!");
    physics_ = listener;
}

template <class I>
void SpaceObject<I>::PrepareRelease() {
    // Taken out now but dropped last, after the link, the node and the physics are gone.
    _object *retained = link_.Unretain();
    link_.Detach();
    if (node_) {
        common::LogError("you should call SafeReleaseWithChildren(space_object)");
        node_->DetachObject();
    }
    // The member is cleared before the call, so code that Release runs finds no listener here.
    if (physics_) std::exchange(physics_, nullptr)->Release();
    // No script can reach the object anymore.
    python::ScriptLink::Drop(retained);
}

} // namespace kivo::world
