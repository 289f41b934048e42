// A canvas's objects: their names, parents and order, and the queries.
#include "engine/common/Hash.h"
#include "engine/common/log/LogPrint.h"
#include "engine/world2d/tree/Canvas.h"
#include "engine/world2d/tree/SpaceObject2D.h"

#include <algorithm>
#include <tuple>

namespace kivo::world2d {

using common::LogError;

namespace {

int32_t HashName(const char *name) { return int32_t(common::HashString(name)); }

// Among thousands of names, two will have the same hash. So this skips names that the canvas would reject.
std::string MakeDefaultName(const Canvas &canvas) {
    // All canvases share this counter. It also advances when a name is taken, so the next round
    // tries another one.
    static uint32_t count = 0;
    for (;;)
        if (std::string name = "_kivo_default_name__" + std::to_string(count++); !canvas.GetObject(name.c_str()))
            return name;
}

void SortSiblings(std::vector<SpaceNode2D *> &nodes) {
    const auto getKey = [](const SpaceNode2D *node) {
        const SpaceObject2D &object = node->GetObject();
        return std::tuple(object.GetRenderLevel(), object.GetBatchKey(), object.IsAlphaBlend());
    };
    // The siblings are usually in order already, and then nothing is moved. The sort has to be
    // stable, because objects with equal keys must stay in the order in which they were added.
    if (!std::ranges::is_sorted(nodes, {}, getKey)) std::ranges::stable_sort(nodes, {}, getKey);
}

} // namespace

// --- Adding and removing

bool Canvas::AddObject(ISpaceObject2D &added) {
    auto &object = static_cast<SpaceObject2D &>(added);
    if (isShutDown_) return false;
    // An object has one node at most, so this also refuses an object that is in another canvas.
    if (object.GetNode()) {
        LogError("add obj already in canvas");
        return false;
    }
    if (!object.GetName() || !*object.GetName()) object.SetName(MakeDefaultName(*this).c_str());
    // A new name creates an empty slot here, which is filled below. A slot that is already filled
    // belongs to another object and is left alone.
    std::unique_ptr<SpaceNode2D> &node = nodes_[HashName(object.GetName())];
    if (node) {
        LogError("try to add object with the same name, %s", object.GetName());
        return false;
    }
    node = std::make_unique<SpaceNode2D>(*this, object);
    roots_.push_back(node.get());
    InvalidateDrawList();
    return true;
}

bool Canvas::AddObjectAsChild(SpaceObject2D &child, SpaceObject2D &parent) {
    // The child starts as a root and is then moved. It has just been added and has no children, so
    // the parent cannot be below it.
    if (Has(parent)) return AddObject(child) && AttachToParent(child, parent);
    LogError("AddObjectAsChild error, parent not in canvas, child: %s, parent: %s", child.GetNameOrBlank(),
             parent.GetNameOrBlank());
    return false;
}

bool Canvas::RemoveObject(ISpaceObject2D &removed) {
    const auto &object = static_cast<SpaceObject2D &>(removed);
    if (!Has(object)) {
        LogError("remove obj is not in the canvas, %s", object.GetNameOrBlank());
        return false;
    }
    // Both lists hold plain pointers to what is about to be destroyed, so they are emptied first.
    // This also ends a loop in Update or Draw that is running now.
    InvalidateOrder();
    // Relinking makes the node the last root, even if it was a root before. That is why it can be
    // taken from the back.
    Relink(*object.GetNode(), nullptr);
    Nodes subtree = {roots_.back()};
    roots_.pop_back();
    subtree[0]->ForEachDescendant([&](SpaceNode2D &node) { return subtree.push_back(&node), true; });
    // The nodes are collected before any is erased, because the walk reads the children of each
    // node. Erasing a node drops its reference to the object, which may be the last one, so
    // `object` must not be used afterwards.
    for (const SpaceNode2D *node : subtree) nodes_.erase(HashName(node->GetObject().GetName()));
    return true;
}

void Canvas::Clear() {
    InvalidateOrder();
    roots_.clear();
    nodes_.clear();
}

bool Canvas::Has(const SpaceObject2D &object) const {
    return object.GetNode() && &object.GetNode()->GetCanvas() == this;
}

SpaceObject2D *Canvas::GetObject(const char *name) const {
    const auto found = nodes_.find(HashName(name));
    return found == nodes_.end() ? nullptr : &found->second->GetObject();
}

// --- Parents

Canvas::Nodes &Canvas::GetSiblings(const SpaceNode2D &node) { return node.parent_ ? node.parent_->children_ : roots_; }

// The node becomes the last of its new siblings.
void Canvas::Relink(SpaceNode2D &node, SpaceNode2D *parent) {
    Nodes &siblings = GetSiblings(node);
    // The base of a reverse iterator is one place further on. In A, B, C, finding C gives the end,
    // and one less is C. The node must be in this list.
    siblings.erase(std::find(siblings.rbegin(), siblings.rend(), &node).base() - 1); // usually it was added last
    node.parent_ = parent;
    // The parent has changed, so this call returns the new list, not the one from above.
    GetSiblings(node).push_back(&node);
    node.MarkDirty(SpaceNode2D::Reshaped);
    InvalidateDrawList();
}

bool Canvas::AttachToParent(SpaceObject2D &child, SpaceObject2D &parent) {
    // Membership is tested first, because the second test needs the nodes of both objects. It also
    // refuses to attach an object to itself.
    const char *refusal = !Has(child) || !Has(parent)                    ? "not in canvas"
                          : parent.GetNode()->IsWithin(*child.GetNode()) ? "it would hang under itself"
                                                                         : nullptr;
    if (refusal) {
        LogError("attch obj error, %s, child: %s, parent: %s", refusal, child.GetNameOrBlank(),
                 parent.GetNameOrBlank());
        return false;
    }
    Relink(*child.GetNode(), parent.GetNode());
    // The parent's current value replaces the child's own, which does not come back on detaching.
    if (child.GetNode()->GetInheritFlags() & InheritVisible) child.SetVisible(parent.IsVisible());
    return true;
}

bool Canvas::DetachFromParent(SpaceObject2D &object) {
    if (!Has(object) || !object.GetNode()->GetParent()) return false;
    Relink(*object.GetNode(), nullptr);
    return true;
}

// --- Order

Canvas::Objects Canvas::GetChildren(const SpaceObject2D &parent) {
    Nodes &children = parent.GetNode()->children_;
    // If the order is not stale, RebuildDrawList has already sorted them. The flag stays set,
    // because other siblings may still be unsorted.
    if (isOrderStale_) SortSiblings(children);
    Objects objects;
    for (const SpaceNode2D *child : children) objects.push_back(&child->GetObject());
    return objects;
}

std::span<SpaceObject2D *const> Canvas::GetDrawList() {
    RebuildDrawList();
    // The span points into the list itself, so it must not be kept while objects are added,
    // removed or reordered.
    return drawList_;
}

// InvalidateDrawList only sets the flag, so a running loop can finish with the old lists. This
// also empties them, which is needed before nodes are destroyed.
void Canvas::InvalidateOrder() {
    updateList_.clear();
    drawList_.clear();
    InvalidateDrawList();
}

void Canvas::RebuildDrawList() {
    if (!isOrderStale_) return;
    InvalidateOrder();
    const auto list = [this](SpaceNode2D &node) {
        // The children must be sorted before this returns, because ForEachDescendant queues them
        // right afterwards.
        SortSiblings(node.children_);
        if (node.NeedsUpdate()) updateList_.push_back(&node);
        // A hidden node is left out, but the walk goes on below it, since a child that does not
        // inherit visibility may still be shown.
        if (node.IsVisible() && node.GetObject().IsRenderable()) drawList_.push_back(&node.GetObject());
        return true;
    };
    SortSiblings(roots_);
    for (SpaceNode2D *root : roots_) {
        list(*root);
        root->ForEachDescendant(list);
    }
    isOrderStale_ = false;
}

// --- Queries

template <class Test>
Canvas::Objects Canvas::Select(uint32_t mask, Test test) const {
    Objects found;
    for (const auto &[hash, node] : nodes_) {
        SpaceObject2D &object = node->GetObject();
        object.Flush();
        // One shared bit is enough: pick mask 4 matches mask 6. A mask of 0 finds nothing.
        if ((object.GetPickMask() & mask) && test(object)) found.push_back(&object);
    }
    return found;
}

Canvas::Objects Canvas::SelectWithRect(bool inside, const math3d::Rect &rect, uint32_t mask) const {
    return Select(mask, [&](const SpaceObject2D &object) {
        // For a rectangle from 0 to 10 on both axes, bounds from 5 to 15 overlap but are not
        // inside.
        return inside ? Contains(rect, object.GetBounds()) : Overlaps(rect, object.GetBounds());
    });
}

Canvas::Objects Canvas::SelectWithSegment(const math3d::Vector2 &a, const math3d::Vector2 &b, uint32_t mask) const {
    return Select(mask, [&](const SpaceObject2D &object) { return IntersectsBorder(object.GetBounds(), a, b); });
}

Canvas::Objects Canvas::Pick(float x, float y, bool hitAlpha, uint32_t mask) const {
    return Select(mask, [&](const SpaceObject2D &object) {
        // The bounds are tested first, so HitTest only runs for objects whose bounds are hit, and
        // only if `hitAlpha` is set.
        return object.HitTestBounds(x, y) && (!hitAlpha || object.HitTest(x, y));
    });
}

} // namespace kivo::world2d
