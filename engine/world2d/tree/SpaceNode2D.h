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

// What a child takes from its parent; bits that scripts know.
enum InheritFlags : int32_t {
    InheritNone = 0,
    InheritPosition = 1,
    InheritRotation = 2,
    InheritScale = 4,
    InheritTransform = 7,
    InheritVisible = 8, // these two pass changes on; they multiply nothing
    InheritColor = 16,
    InheritAll = 31,
};

// An object's place in a canvas, which owns the node. Scripts may hang nodes as deep as they like, so nothing here
// recurses.
class SpaceNode2D {
public:
    // Holds a reference on the object.
    SpaceNode2D(Canvas &canvas, SpaceObject2D &object);
    ~SpaceNode2D();
    SpaceNode2D(const SpaceNode2D &) = delete;
    // From a pool, so that a frame finds them side by side.
    static void *operator new(size_t);
    static void operator delete(void *slot);

    Canvas &GetCanvas() const { return canvas_; }
    SpaceObject2D &GetObject() const { return *object_; }
    SpaceNode2D *GetParent() const { return parent_; }
    // It is the other, or hangs below it.
    bool IsWithin(const SpaceNode2D &other) const;
    // Parents before their children. Where `visit` answers false, what hangs below that node is passed over. It may
    // walk again.
    template <class Visit>
    void ForEachDescendant(Visit visit);

    // --- Its place. Hot: a change marks the nodes below it, unless an earlier one has done so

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

    // Whether the object's bounds have to be worked out anew, as after every move. The caller does so.
    bool TakeStaleBounds() { return std::exchange(areBoundsStale_, false); }
    void InvalidateBounds() { areBoundsStale_ = true; }

    void SetInheritFlags(int32_t flags) { inheritFlags_ = flags, MarkDirty(Reshaped); }
    int32_t GetInheritFlags() const { return inheritFlags_; }
    // Also for the descendants that inherit it.
    void SetVisible(bool on);
    bool IsVisible() const { return isVisible_; }

    // --- Tracks and colour effects. They run in the order of their coming, and its end detaches them

    // One that is not attached; the node holds a reference.
    void Attach(Animation2D &animation);
    // One of its own.
    void Detach(Animation2D &animation);

    // Whether a logic frame has anything to do here. A mere move needs none: matrices and bounds follow when asked for.
    bool NeedsUpdate() const;
    // Of this node alone. Hot.
    void Update(double frameTime);

private:
    friend class Canvas; // which links and sorts the nodes

    // Why the world matrix is stale; bits.
    enum Dirt : uint8_t { Moved = 1, Reshaped = 2 };

    void MarkDirty(Dirt dirt) {
        const bool wasClean = !dirty_;
        dirty_ |= dirt;
        InvalidateBounds();
        if (wasClean && !children_.empty()) SpreadDirt();
    }
    void SpreadDirt();
    void RefreshWorldMatrix();
    void UpdateWorldMatrix();

    // The nodes that walks have yet to visit; one within another keeps its own on top. It stays from call to call, so a
    // steady frame allocates nothing.
    static inline std::vector<SpaceNode2D *> s_waiting;

    math3d::Matrix world_ = math3d::kIdentity;
    Transform2D local_;
    uint8_t dirty_ = Reshaped; // if it is, so is all that hangs below
    bool areBoundsStale_ = true;
    bool isVisible_ = true;
    const bool objectNeedsUpdate_; // so that a track does not have to fetch it
    int32_t inheritFlags_ = InheritTransform;
    SpaceNode2D *parent_ = nullptr;
    Animation2D *animations_ = nullptr; // the first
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
