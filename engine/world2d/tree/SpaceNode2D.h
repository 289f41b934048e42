#pragma once

#include "engine/common/memory/Held.h"
#include "engine/math3d/Affine.h"
#include "engine/world2d/tree/Transform2D.h"

#include <utility>
#include <vector>

namespace kivo::world2d {

class Animation2D;
class Canvas;
class SpaceObject2D;

// What a child inherits from its parent. Scripts use the same bits.
enum InheritFlags : int32_t {
    InheritNone = 0,
    InheritPosition = 1,
    InheritRotation = 2,
    InheritScale = 4,
    InheritTransform = 7,
    InheritVisible = 8, // for these two, children get each new value; values are not combined
    InheritColor = 16,
    InheritAll = 31,
};

// The node of an object in the tree of a canvas, which owns the node. Scripts may nest nodes to any depth, so nothing
// here is recursive.
class SpaceNode2D {
public:
    // Keeps a reference to the object.
    SpaceNode2D(Canvas &canvas, SpaceObject2D &object);
    ~SpaceNode2D();
    SpaceNode2D(const SpaceNode2D &) = delete;
    // Uses a pool, so that nodes are close together in memory.
    static void *operator new(size_t);
    static void operator delete(void *slot);

    Canvas &GetCanvas() const { return canvas_; }
    SpaceObject2D &GetObject() const { return *object_; }
    SpaceNode2D *GetParent() const { return parent_; }
    // Whether this node is the other one, or below it.
    bool IsWithin(const SpaceNode2D &other) const;
    // Visits parents before their children. If `visit` returns false, everything below that node is skipped. `visit`
    // may call this function again.
    template <class Visit>
    void ForEachDescendant(Visit visit);

    // --- Transform. Hot path: a change marks the nodes below, unless an earlier one has already done so

    const Transform2D &GetLocalTransform() const { return local_; }
    void SetPosition(const math3d::Vector3 &position) { local_.position = position, MarkDirty(Moved); }
    void SetRotation(const math3d::Quaternion &rotation) { local_.rotation = rotation, MarkDirty(Reshaped); }
    void SetScale(const math3d::Vector3 &scale) { local_.scale = scale, MarkDirty(Reshaped); }
    void Translate(const math3d::Vector3 &offset) { SetPosition(local_.position + offset); }
    void Rotate(const math3d::Quaternion &turn) { local_.rotation.PostMultiply(turn), MarkDirty(Reshaped); }
    void Scale(const math3d::Vector3 &factors);

    // Always up to date.
    const math3d::Matrix &GetWorldMatrix() {
        if (dirty_ == Moved && !parent_) {
            SetTranslation(world_, local_.position);
            dirty_ = 0;
        }
        if (dirty_) RefreshWorldMatrix();
        return world_;
    }

    // Returns whether the object's bounds must be calculated again, as after every move. The caller has to do that.
    bool TakeStaleBounds() { return std::exchange(areBoundsStale_, false); }
    void InvalidateBounds() { areBoundsStale_ = true; }

    void SetInheritFlags(int32_t flags) { inheritFlags_ = flags, MarkDirty(Reshaped); }
    int32_t GetInheritFlags() const { return inheritFlags_; }
    // Also applies to the descendants that inherit it.
    void SetVisible(bool on);
    bool IsVisible() const { return isVisible_; }

    // --- Tracks and color effects. They run in the order in which they were attached. The destructor detaches them

    // `animation` must not be attached to any node. This node keeps a reference to it.
    void Attach(Animation2D &animation);
    // `animation` must be attached to this node.
    void Detach(Animation2D &animation);

    // Whether Update has anything to do. After a mere move it has not, because matrices and bounds are updated when
    // they are needed.
    bool NeedsUpdate() const;
    // Only updates this node. Hot path.
    void Update(double frameTime);

private:
    friend class Canvas; // which links and sorts the nodes

    // Why the world matrix is stale; bits.
    enum Dirt : uint8_t { Moved = 1, Reshaped = 2 };

    void MarkDirty(Dirt dirt) {
        const bool wasClean = !dirty_;
        dirty_ |= dirt;
        InvalidateBounds();
        if (wasClean && !children_.empty()) MarkDescendantsDirty();
    }
    void MarkDescendantsDirty();
    void RefreshWorldMatrix();
    void UpdateWorldMatrix();

    // Nodes that ForEachDescendant still has to visit. Nested calls put theirs on top. It is kept between calls, so
    // that frames usually allocate nothing.
    static inline std::vector<SpaceNode2D *> s_waiting;

    math3d::Matrix world_ = math3d::kIdentity;
    Transform2D local_;
    uint8_t dirty_ = Reshaped; // if set, everything below is marked as well
    bool areBoundsStale_ = true;
    bool isVisible_ = true;
    const bool objectNeedsUpdate_; // a copy, so that updating a track does not access the object
    int32_t inheritFlags_ = InheritTransform;
    SpaceNode2D *parent_ = nullptr;
    Animation2D *animations_ = nullptr; // the first of a list
    std::vector<SpaceNode2D *> children_;
    common::Held<SpaceObject2D> object_;
    Canvas &canvas_;
};

template <class Visit>
void SpaceNode2D::ForEachDescendant(Visit visit) {
    const size_t bottom = s_waiting.size();
    s_waiting.insert(s_waiting.end(), children_.rbegin(), children_.rend());
    while (s_waiting.size() > bottom) {
        SpaceNode2D &node = *s_waiting.back();
        s_waiting.pop_back();
        if (visit(node)) s_waiting.insert(s_waiting.end(), node.children_.rbegin(), node.children_.rend());
    }
}

} // namespace kivo::world2d
