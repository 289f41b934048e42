#pragma once

#include "engine/math3d/Color.h"
#include "engine/script/ScriptLink.h"
#include "engine/world2d/ISpaceObject2D.h"
#include "engine/world2d/tree/Rectangles.h"
#include "engine/world2d/tree/SpaceNode2D.h"

#include <optional>
#include <string>

namespace kivo::world2d {

class RenderQueue2D;

enum class ObjectKind : uint8_t { Plain = 1, Image, Sprite, Lines = 5, Rectangle, Scene, Emitter };

// Base class of all objects in a canvas. On its own it shows nothing, and only carries others. Its transform is that of
// its node. Reference-counted: its creator has the first reference, a node has another, and a script object a third.
// Its destructor runs no script code.
class SpaceObject2D : public ISpaceObject2D {
public:
    explicit SpaceObject2D(const char *name, ObjectKind kind = ObjectKind::Plain);
    SpaceObject2D(const SpaceObject2D &) = delete;

    void AddRef() { ++references_; }
    void Release() final {
        if (--references_ == 0) delete this;
    }

    ObjectKind GetType() const { return kind_; }
    // Null if the object has no name.
    const char *GetName() const { return name_ ? name_->c_str() : nullptr; }
    // For messages.
    const char *GetNameOrBlank() const { return name_ ? name_->c_str() : " "; }
    // Returns false if the object is in a canvas and has another name.
    bool SetName(const char *name);
    python::ScriptLink &GetScriptLink() { return scriptLink_; }

    // --- Position

    // Null outside a canvas.
    SpaceNode2D *GetNode() const { return node_; }
    void SetPosition(const math3d::Vector3 &position) final { node_->SetPosition(position); }
    math3d::Vector3 GetPosition() const final { return node_->GetLocalTransform().position; }
    void SetRotation(const math3d::Matrix &rotation) final;
    math3d::Matrix GetRotation() const final;
    void Rotate(float angle) final { node_->Rotate(TurnAboutZ(angle)); }
    void RotateTo(float angle) final { node_->SetRotation(TurnAboutZ(angle)); }
    void SetScale(const math3d::Vector3 &scale) final { node_->SetScale(scale); }
    math3d::Vector3 GetScale() const final { return node_->GetLocalTransform().scale; }
    math3d::Vector3 GetWorldPosition() const { return node_->GetWorldMatrix().GetRow(3); }
    math3d::Matrix GetWorldRotation() const;
    math3d::Vector3 GetWorldScale() const;
    void SetKeyPoint(const math3d::Vector2 &point) override { keyPoint_ = point; }
    math3d::Vector2 GetKeyPoint() const final { return keyPoint_; }

    // --- Appearance

    void SetVisible(bool on) final { node_->SetVisible(on); }
    bool IsVisible() const final { return node_->IsVisible(); }
    // Also applies to the descendants that inherit it.
    void SetColor(math3d::Color32 color);
    math3d::Color32 GetColor() const { return color_; }
    void SetRenderLevel(int32_t level) final;
    int32_t GetRenderLevel() const final { return renderLevel_; }
    void EnableBoundsDraw(bool on) { drawsBounds_ = on; }

    // --- Picking

    // In the plane of the canvas, as of the last Flush. Only images and particles have bounds.
    const math3d::Rect &GetBounds() const { return bounds_; }
    // Updates the bounds of an object in a canvas. Drawing and queries call this first. Hot path.
    void Flush() {
        if (node_->TakeStaleBounds()) OnFlush();
    }
    void SetPickMask(uint32_t mask) { pickMask_ = mask; }
    uint32_t GetPickMask() const { return pickMask_; }
    bool HitTestBounds(float x, float y) const { return Contains(bounds_, x, y); }
    // The exact test, for a point within the bounds.
    virtual bool HitTest(float, float) const { return true; }

    // --- Called by the canvas

    // Called once in each logic frame, for the kinds that depend on time.
    virtual void Update() {}
    bool NeedsUpdate() const { return kind_ == ObjectKind::Sprite || kind_ >= ObjectKind::Scene; }
    bool IsRenderable() const { return kind_ != ObjectKind::Plain; }
    // Siblings with the same level are sorted by these two, so that fewer draw calls are needed.
    virtual uint32_t GetBatchKey() const { return 0; }
    virtual bool IsAlphaBlend() const { return true; }
    // An object with bounds draws nothing if the queue does not see them.
    virtual void Render(RenderQueue2D &) {}

protected:
    virtual ~SpaceObject2D() = default;

    void SetBounds(const math3d::Rect &bounds) { bounds_ = bounds; }
    void InvalidateBounds() {
        if (node_) node_->InvalidateBounds();
    }
    bool DrawsBounds() const { return drawsBounds_; }

    // Called when the bounds must be calculated again.
    virtual void OnFlush() {}
    virtual void OnColorChanged() {}

private:
    friend class SpaceNode2D;

    void AttachToNode(SpaceNode2D &node) { node_ = &node; }
    void DetachFromNode() { node_ = nullptr; }
    void TakeColor(math3d::Color32 color);

    std::optional<std::string> name_;
    python::ScriptLink scriptLink_;
    int32_t references_ = 1;
    int32_t renderLevel_ = 0;
    uint32_t pickMask_ = 0xffffffff;
    math3d::Vector2 keyPoint_;
    // Everything from here on is read in every frame, including the members of the derived class.
    math3d::Color32 color_ = 0xffffffff;
    const ObjectKind kind_;
    bool drawsBounds_ = false;
    SpaceNode2D *node_ = nullptr;
    math3d::Rect bounds_;
};

} // namespace kivo::world2d
