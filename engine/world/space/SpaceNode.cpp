/*
 * Maintains the tree of nodes: each node can have a parent, children and one object, and passes
 * scene membership and visibility down to what is below it. Attaching, detaching, adding and
 * removing call listeners and objects midway, and these may change the same nodes again. So these
 * methods open a GraphOperation, mark a running step with a flag such as isDetaching_ or
 * isLeaving_, and check the state again after the calls. Release takes a node apart and defers its
 * deletion. Optional data sits in extras_, which is created on first use.
 */
#include "engine/world/space/SpaceNode.h"

#include "engine/common/Hash.h"
#include "engine/common/log/LogPrint.h"
#include "engine/world/space/GraphOperation.h"
#include "engine/world/space/IReachCallback.h"
#include "engine/world/space/IVisibleObject.h"
#include "engine/world/space/NodeTracks.h"
#include "engine/world/space/SpaceNodeExtras.h"
#include "engine/world/space/UniqueNameGenerator.h"

#include <utility>

namespace kivo::world {

using common::LogError;
using common::SharedString;

namespace {

int g_liveNodes = 0;
int g_billboards = 0;
// Constant initialization makes the generator ready before any static constructor can ask for a
// node.
constinit UniqueNameGenerator g_nodeNames("node");

} // namespace

SpaceNode *NewSpaceNode(const char *name) {
    return new SpaceNode(name ? ObjectName(SharedString(name)) : g_nodeNames.NextName());
}

ISpaceNode *EnsureSpaceNode(ISpaceObject &object) {
    if (object.GetSpaceNode()) return object.GetSpaceNode();
    SpaceNode *node = NewSpaceNode();
    if (node->AttachObject(&object)) return node;
    node->Release();
    return nullptr;
}

int SpaceNode::GetLiveCount() { return g_liveNodes; }
int SpaceNode::GetBillboardCount() { return g_billboards; }

SpaceNode::SpaceNode(const ObjectName &name, Scene *scene)
    : scene_(scene), localRadius_(kEverywhere), localBox_(kUnboundedBox), name_(name) {
    ++g_liveNodes;
}

SpaceNode::~SpaceNode() {
    SetBillboardType(BillboardType::None);
    --g_liveNodes;
}

// Creates the extras on first use, even through a const node. Code that only reads tests extras_
// instead, so that a plain node needs no extra memory.
SpaceNode::Extras &SpaceNode::GetExtras() const {
    if (!extras_) extras_ = std::make_unique<Extras>();
    return *extras_;
}

void SpaceNode::Release() {
    // A callback below may call Release again; that call returns at once.
    if (std::exchange(isReleased_, true)) return;
    GraphOperation operation;
    StopMoving();
    // The listeners hear of it while parent, children and object are still in place. Clearing the
    // list then keeps the removal steps below from calling them.
    NotifyListeners([&](IListener &listener) { listener.OnNodeRelease(*this); });
    if (extras_) extras_->listeners.clear();
    RemoveFromParent();
    // Each pass takes one child off, because its Release removes it from this node. On a released
    // child Release would do nothing, and the loop would not end.
    while (!children_.empty()) {
        SpaceNode *child = children_.back().node;
        // If the child's own release has led here, that call also finishes it.
        if (child->isReleased_)
            RemoveChild(child);
        else
            child->Release();
    }
    // The node owns its object at this point. Code that wants to keep the object must call
    // DetachObject first.
    if (ISpaceObject *object = DetachObject()) object->Release();
    ListTracks(false);
    if (tracks_) tracks_->Clear();
    // Deferred, because callers still read the node after callbacks that may release it, as
    // AddChild does with isReleased_.
    GraphOperation::Defer([](void *node) { delete static_cast<SpaceNode *>(node); }, this);
}

void SpaceNode::VisitScripts(python::Visitor &visit) const {
    if (IReachCallback *callback = extras_ && extras_->motion ? extras_->motion->GetReachCallback() : nullptr)
        callback->VisitScripts(visit);
    for (const ChildEntry &child : children_) {
        ISpaceObject *object = child.node->GetObject();
        if (!object || !object->GetScriptLink().ShowRetained(visit)) child.node->VisitScripts(visit);
    }
}

void SpaceNode::ReleaseLater(_object *reference) { GraphOperation::ReleaseLater(reference); }

bool SpaceNode::AttachObject(ISpaceObject *object) {
    if (!object) {
        LogError("SpaceNode::AttachObject failed: invalid space object!");
        return false;
    }
    GraphOperation operation;
    // Tested before the listeners run, so that they do not hear of an attachment that must fail,
    // and again afterwards, because one of them may have attached something.
    const auto bothAreFree = [&] { return !object_ && !object->GetSpaceNode(); };
    if (bothAreFree()) NotifyListeners([&](IListener &listener) { listener.OnAttachObject(*this, *object); });
    if (!bothAreFree()) {
        LogError("SpaceNode::AttachObject failed: has object attached already!");
        return false;
    }
    if (isReleased_) return false;
    object_ = object;
    object->OnAttach(*this);
    InheritVisibility();
    AddSceneObject();
    // Without a parent, the object is told when the node gets one.
    if (parent_ && object_) object_->OnMoved();
    return true;
}

// Gives the object to the caller, who then has to release it or attach it elsewhere. If a listener
// calls DetachObject too, that inner call gets the object and this one returns null, so the object
// is not released twice.
ISpaceObject *SpaceNode::DetachObject() {
    GraphOperation operation;
    StopMoving();
    if (object_ && !std::exchange(isDetaching_, true))
        NotifyListeners([&](IListener &listener) {
            if (object_) listener.OnDetachObject(*this, *object_);
        });
    // Repeat it if a callback has put the node into another scene.
    do RemoveSceneObject();
    while (presence_ != Presence::Out);
    isDetaching_ = false;
    if (!object_) return nullptr;
    // A child's binding holds a pointer to a model, which must not stay behind when the object
    // leaves.
    for (const ChildEntry &child : children_) child.node->Unbind();
    ISpaceObject *object = std::exchange(object_, nullptr);
    object->OnDetach(*this);
    PropagateVisibility();
    return object;
}

SpaceNode *SpaceNode::AddChild(ISpaceObject *object, bool keepWorld) {
    if (!object) {
        LogError("SpaceNode::AddChild failed: invalid child pointer");
        return nullptr;
    }
    GraphOperation operation;
    SpaceNode *node = Of(object->GetSpaceNode());
    if (node) return AddChild(node, keepWorld) && !node->isReleased_ ? node : nullptr;

    node = NewSpaceNode();
    node->AttachObject(object);
    if (AddChild(node, keepWorld)) return node->isReleased_ ? nullptr : node;
    // Release would also release the object, which still belongs to the caller after a failure.
    node->DetachObject();
    node->Release();
    LogError("SpaceNode::AddChild failed: fatal internal error!");
    return nullptr;
}

bool SpaceNode::CheckNewChild(const SpaceNode *child) const {
    if (!child || child->isReleased_ || isReleased_) return false;
    if (child->parent_) {
        LogError("SpaceNode::AddChild failed: object has parent already! parent name %s, object name %s",
                 child->parent_->GetName().c_str(), child->GetName().c_str());
        return false;
    }
    if (child->scene_) {
        LogError("SpaceNode::AddChild failed: child belong to different scene!");
        return false;
    }
    // If this node is in a scene, so are all its ancestors. The child is not, so it cannot be one of them.
    if (scene_) return true;
    for (const SpaceNode *ancestor = this; ancestor; ancestor = ancestor->parent_)
        if (ancestor == child) return false;
    return true;
}

// True means that the child was linked. A callback may have removed it again before the return.
bool SpaceNode::AddChild(ISpaceNode *node, bool keepWorld) {
    SpaceNode *child = Of(node);
    if (!CheckNewChild(child)) return false;
    GraphOperation operation;
    NotifyListeners([&](IListener &listener) { listener.OnAddChild(*this, *child); });
    // The listeners may have changed anything.
    if (extras_ && !CheckNewChild(child)) return false;

    Link(*child);
    if (keepWorld) {
        child->TakeWorldPlacement();
        // The new local transform did not come from the track, so a relative track has to continue
        // from it.
        if (child->tracks_) child->tracks_->OnNodeMoved();
    }
    if (child->object_) child->object_->OnLinked(*this);
    if (scene_) child->UpdateSubtree(); // ragdolls and vehicles start where they enter the scene
    child->SetSceneRecursive(scene_);
    child->UpdateSubtree();
    if (child->parent_ == this) OnChildAdded(*child);
    return true;
}

void SpaceNode::Link(SpaceNode &child) {
    child.parent_ = this;
    child.childIndex_ = int32_t(children_.size());
    children_.push_back({child.name_.GetHash(), &child});
    child.InheritVisibility();
}

bool SpaceNode::RemoveChild(ISpaceNode *node) {
    SpaceNode *child = Of(node);
    if (!child || child->parent_ != this) {
        LogError("SpaceNode::RemoveChild failed: Not my child!");
        return false;
    }
    // Each of these steps may call code that removes the child itself.
    GraphOperation operation;
    // A nested call finds isLeaving_ set, skips the announcements and removes the child. Unlink
    // then clears the flag, and the outer call stops, even if the child already has a new parent.
    if (!std::exchange(child->isLeaving_, true)) {
        OnChildLeaving(*child);
        NotifyListeners([&](IListener &listener) { listener.OnRemoveChild(*this, *child); });
    }
    if (child->isLeaving_) child->SetSceneRecursive(nullptr);
    if (child->isLeaving_) Unlink(*child);
    return true;
}

void SpaceNode::Unlink(SpaceNode &child) {
    // The last entry fills the gap: without B, the list A B C D becomes A D C. If the child is
    // itself the last one, its index is overwritten with -1 below.
    children_.back().node->childIndex_ = child.childIndex_;
    children_[size_t(child.childIndex_)] = children_.back();
    children_.pop_back();
    ++removals_;
    child.parent_ = nullptr;
    child.childIndex_ = -1;
    child.isLeaving_ = false;
    child.Unbind();
    child.InheritVisibility();
    if (child.object_) child.object_->OnUnlinked(*this);
}

void SpaceNode::RemoveAllChildren() {
    GraphOperation operation;
    while (!children_.empty()) RemoveChild(children_.back().node);
}

// Looks at direct children only. Of several with the same name, the first in the list is found,
// and Unlink can change that order.
SpaceNode *SpaceNode::FindChild(const char *name) const {
    if (!name) return nullptr;
    const auto found = std::ranges::find(children_, common::HashString(name), &ChildEntry::nameHash);
    return found == children_.end() ? nullptr : found->node;
}

void SpaceNode::QueryChildren(IQueryChild &query) {
    GraphOperation operation;
    // An index instead of an iterator, because Visit may change children_. A false result ends the
    // search.
    for (size_t i = 0; i < children_.size() && query.Visit(*children_[i].node);) ++i;
}

bool SpaceNode::AddListener(IListener *listener) {
    std::vector<IListener *> &listeners = GetExtras().listeners;
    if (!listener || isReleased_ || std::ranges::count(listeners, listener)) return false;
    listeners.push_back(listener);
    return true;
}

bool SpaceNode::RemoveListener(IListener *listener) {
    if (!extras_) return false;
    std::vector<IListener *> &listeners = extras_->listeners;
    const auto found = std::ranges::find(listeners, listener);
    if (found == listeners.end()) return false;
    *found = listeners.back();
    listeners.pop_back();
    return true;
}

void SpaceNode::SetAttachment(IAttachmentHost *model, std::optional<uint16_t> index, std::optional<uint16_t> slot,
                              IAttachmentHost::Mode mode) {
    ModelBinding &binding = GetExtras().binding;
    // An omitted index or slot keeps its value: with 3 and 1 stored, no index and slot 2 give 3
    // and 2.
    binding = {model, index.value_or(binding.index), slot.value_or(binding.slot), mode};
    isBound_ = model && binding.index != ModelBinding::kNone;
}

void SpaceNode::Unbind() {
    if (extras_) extras_->binding = {};
    isBound_ = false;
}

ModelBinding SpaceNode::GetAttachment() const { return extras_ ? extras_->binding : ModelBinding{}; }

SpaceNode *SpaceNode::FindChildByBinding(uint16_t index, uint16_t slot) const {
    for (const ChildEntry &child : children_) {
        const ModelBinding binding = child.node->GetAttachment();
        if (binding.index == index && binding.slot == slot) return child.node;
    }
    return nullptr;
}

void SpaceNode::SetInheritFlags(uint32_t flags) {
    // The XOR leaves the bits that differ, so the walk up the tree runs only if kVisible has
    // changed.
    if ((std::exchange(inherit_, flags) ^ flags) & Inherit::kVisible) InheritVisibility();
}

// Follows the nearest object above that can be hidden. Other objects, such as cameras, pass on what is above them.
void SpaceNode::InheritVisibility() {
    if (!object_) return;
    IVisibleObject *visible = object_->GetVisibleObject();
    if (!visible) return PropagateVisibility();
    const IVisibleObject *parent = nullptr;
    // Stops at the root, at a node that does not inherit and at one without an object. For a mesh
    // below a camera below a model, it passes the camera and takes the model.
    for (const SpaceNode *node = this; !parent && node->parent_ && (node->inherit_ & Inherit::kVisible);) {
        node = node->parent_;
        if (!node->object_) break;
        parent = node->object_->GetVisibleObject();
    }
    if (!parent) return visible->InheritVisibility(0, {});
    visible->InheritVisibility(parent->GetHiddenBy() & ~HiddenBy::kCoarse, parent->GetFading());
}

void SpaceNode::PropagateVisibility() {
    for (size_t i = 0; i < children_.size(); ++i)
        if (children_[i].node->inherit_ & Inherit::kVisible) children_[i].node->InheritVisibility();
}

bool SpaceNode::IsMovedByPhysics() const {
    const ISpaceObject::IPhysicsListener *physics = object_ ? object_->GetPhysicsListener() : nullptr;
    return physics && physics->IsPhysicsActive();
}

void SpaceNode::MoveTo(const math3d::Vector3 &target, const Move &move) {
    std::optional<NodeMotion> &motion = GetExtras().motion;
    if (!motion) motion.emplace(*this);
    motion->MoveTo(target, move);
}

void SpaceNode::StopMoving() {
    if (extras_ && extras_->motion) extras_->motion->Stop();
}

bool SpaceNode::IsMoving() const { return extras_ && extras_->motion && extras_->motion->IsMoving(); }

void SpaceNode::SetBillboardType(BillboardType type) {
    // Adds 1 when a type is set on a plain node, -1 when it is removed and 0 from one type to
    // another.
    g_billboards += (type != BillboardType::None) - (billboard_ != BillboardType::None);
    billboard_ = type;
}

void SpaceNode::SetName(const SharedString &name) {
    name_ = ObjectName(name);
    // FindChild compares the hash in the parent's entry, which would otherwise still be that of
    // the old name.
    if (parent_) parent_->children_[size_t(childIndex_)].nameHash = name_.GetHash();
}

void SpaceNode::SetResName(const SharedString &name) { GetExtras().resName = name; }

SharedString SpaceNode::GetResName() const {
    if (object_) return object_->GetResName();
    return extras_ && extras_->resName ? *extras_->resName : SharedString();
}

void SpaceNode::SetGroupMask(const GroupMask &identifier) { GetExtras().identifier = identifier; }

const GroupMask &SpaceNode::GetGroupMask() const {
    // A shared default mask, so that reading does not create the extras and the returned reference
    // stays valid.
    static constexpr GroupMask kNone;
    return extras_ ? extras_->identifier : kNone;
}

IAttribute &SpaceNode::GetAttribute() { return GetExtras().attributes; }

void SpaceNode::SetLinkA(ISpaceNode *node) { GetExtras().linkA = node; }
ISpaceNode *SpaceNode::GetLinkA() const { return extras_ ? extras_->linkA : nullptr; }
void SpaceNode::SetLinkB(ISpaceNode *node) { GetExtras().linkB = node; }
ISpaceNode *SpaceNode::GetLinkB() const { return extras_ ? extras_->linkB : nullptr; }

} // namespace kivo::world
