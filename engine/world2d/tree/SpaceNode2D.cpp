/*
 * Keeps the transforms, visibility and animations of the nodes in a canvas's tree. A change only
 * marks the node and those below it, and the world matrix is calculated when it is next asked for.
 * This relies on one rule: below a marked node, everything is marked. So marking can stop at a
 * marked node, and the search for stale ancestors can stop at a clean one.
 */
#include "engine/world2d/tree/SpaceNode2D.h"

#include "engine/common/memory/Pooled.h"
#include "engine/math3d/Components.h"
#include "engine/world2d/anim/Animation2D.h"
#include "engine/world2d/tree/Canvas.h"
#include "engine/world2d/tree/SpaceObject2D.h"

namespace kivo::world2d {

using math3d::Matrix;
using math3d::Vector3;

namespace {

// Returns the part of the parent's matrix that is inherited. Its scale is the length of its axes, and its rotation is
// their directions, which need not be at right angles. So both together are the whole matrix, even below an ancestor
// that is scaled unevenly and rotated.
Matrix TakeInherited(const Matrix &parent, int32_t flags) {
    Matrix inherited = math3d::kIdentity;
    for (int row = 0; row < 3; ++row) {
        const Vector3 axis = parent.GetRow(row);
        const Vector3 direction = flags & InheritRotation ? axis.Normalized() : math3d::kIdentity.GetRow(row);
        // With scale but no rotation, a first axis of (0, 2, 0) has length 2 and becomes (2, 0,
        // 0).
        inherited.SetRow(row, flags & InheritScale ? direction * axis.Length() : direction);
    }
    if (flags & InheritPosition) inherited.SetRow(3, parent.GetRow(3));
    return inherited;
}

} // namespace

void *SpaceNode2D::operator new(size_t) { return common::PoolAllocator<SpaceNode2D>().allocate(1); }
void SpaceNode2D::operator delete(void *slot) {
    common::PoolAllocator<SpaceNode2D>().deallocate(static_cast<SpaceNode2D *>(slot), 1);
}

SpaceNode2D::SpaceNode2D(Canvas &canvas, SpaceObject2D &object)
    : objectNeedsUpdate_(object.NeedsUpdate()), object_(common::Hold(&object)), canvas_(canvas) {
    object.AttachToNode(*this);
}

SpaceNode2D::~SpaceNode2D() {
    while (animations_) Detach(*animations_);
    object_->DetachFromNode();
}

bool SpaceNode2D::IsWithin(const SpaceNode2D &other) const {
    // A node without children can only contain itself, which saves the walk up to the root.
    if (other.children_.empty()) return this == &other;
    const SpaceNode2D *node = this;
    while (node && node != &other) node = node->parent_;
    return node;
}

void SpaceNode2D::Scale(const Vector3 &factors) { SetScale(Scaled(local_.scale, factors)); }

void SpaceNode2D::SetVisible(bool on) {
    isVisible_ = on;
    ForEachDescendant([on](SpaceNode2D &node) {
        // This skips the whole branch, so a grandchild that inherits visibility keeps its value if
        // the node between them does not.
        if (!(node.inheritFlags_ & InheritVisible)) return false;
        node.isVisible_ = on;
        return true;
    });
    canvas_.InvalidateDrawList();
}

// --- The world matrix

void SpaceNode2D::MarkDescendantsDirty() {
    ForEachDescendant([](SpaceNode2D &node) {
        if (node.dirty_) return false;
        node.dirty_ = Reshaped;
        node.InvalidateBounds();
        return true;
    });
}

void SpaceNode2D::RefreshWorldMatrix() {
    static std::vector<SpaceNode2D *> stale;
    // Goes up from this node, so the highest stale ancestor ends up at the back and is calculated
    // first.
    for (SpaceNode2D *node = this; node && node->dirty_; node = node->parent_) stale.push_back(node);
    for (; !stale.empty(); stale.pop_back()) stale.back()->UpdateWorldMatrix();
}

// The parent's matrix must be up to date.
void SpaceNode2D::UpdateWorldMatrix() {
    dirty_ = 0;
    world_ = local_.ToMatrix();
    if (!parent_ || !(inheritFlags_ & InheritTransform)) return;
    if ((inheritFlags_ & InheritTransform) == InheritTransform)
        world_.PostMultiply(parent_->world_);
    else
        world_.PostMultiply(TakeInherited(parent_->world_, inheritFlags_));
}

// --- Updates

void SpaceNode2D::Attach(Animation2D &animation) {
    // This must come before linking. A node that had nothing to update is not in the canvas's
    // update list, so the lists have to be rebuilt.
    if (!NeedsUpdate()) canvas_.InvalidateDrawList();
    Animation2D **last = &animations_;
    while (*last) last = &(*last)->next_;
    *last = &animation;
    animation.node_ = this;
    animation.AddRef();
}

void SpaceNode2D::Detach(Animation2D &animation) {
    Animation2D **link = &animations_;
    while (*link != &animation) link = &(*link)->next_;
    *link = std::exchange(animation.next_, nullptr);
    animation.node_ = nullptr;
    // Comes last, because it may drop the last reference to the animation.
    animation.Release();
}

bool SpaceNode2D::NeedsUpdate() const { return animations_ || objectNeedsUpdate_; }

void SpaceNode2D::Update(double frameTime) {
    for (Animation2D *animation = animations_; animation; animation = animation->next_) animation->Update(frameTime);
    // The object comes after its animations, so it sees what they have changed in this frame.
    if (objectNeedsUpdate_) object_->Update();
}

} // namespace kivo::world2d
