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

// What all objects of a canvas share, and by itself one that only carries others. Its place is its node's. It begins
// with one reference, its maker's; a node holds one and a script object another. Its end runs no script code.
class SpaceObject2D : public ISpaceObject2D {
public:
    explicit SpaceObject2D(const char *name, ObjectKind kind = ObjectKind::Plain);
    SpaceObject2D(const SpaceObject2D &) = delete;

    void AddRef() { ++references_; }
    void Release() final {
        if (--references_ == 0) delete this;
    }

    ObjectKind GetType() const { return kind_; }
    // Null when it has none.
    const char *GetName() const { return name_ ? name_->c_str() : nullptr; }
    // For messages.
    const char *GetNameOrBlank() const { return name_ ? name_->c_str() : " "; }
    // False for another name while it is in a canvas.
    bool SetName(const char *name);
    python::ScriptLink &GetScriptLink() { return scriptLink_; }

    // --- Its place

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

    // --- Its looks

    void SetVisible(bool on) final { node_->SetVisible(on); }
    bool IsVisible() const final { return node_->IsVisible(); }
    // Also for the descendants that inherit it.
    void SetColor(math3d::Color32 color);
    math3d::Color32 GetColor() const { return color_; }
    void SetRenderLevel(int32_t level) final;
    int32_t GetRenderLevel() const final { return renderLevel_; }
    void EnableBoundsDraw(bool on) { drawsBounds_ = on; }

    // --- Picking

    // In the canvas's plane, as of the last Flush. Only pictures and particles have any.
    const math3d::Rect &GetBounds() const { return bounds_; }
    // Brings them up to date, in a canvas. Draws and queries begin with it. Hot.
    void Flush() {
        if (node_->TakeStaleBounds()) OnFlush();
    }
    void SetPickMask(uint32_t mask) { pickMask_ = mask; }
    uint32_t GetPickMask() const { return pickMask_; }
    bool HitTestBounds(float x, float y) const { return Contains(bounds_, x, y); }
    // The exact test, for a point within the bounds.
    virtual bool HitTest(float, float) const { return true; }

    // --- For its canvas

    // Once in each logic frame, for the kinds that live by the clock.
    virtual void Update() {}
    bool NeedsUpdate() const { return kind_ == ObjectKind::Sprite || kind_ >= ObjectKind::Scene; }
    bool IsRenderable() const { return kind_ != ObjectKind::Plain; }
    // Siblings of one level are sorted by these two, so that their quads leave in few draws.
    virtual uint32_t GetBatchKey() const { return 0; }
    virtual bool IsAlphaBlend() const { return true; }
    // What has bounds draws nothing unless the queue sees them.
    virtual void Render(RenderQueue2D &) {}

protected:
    virtual ~SpaceObject2D() = default;

    void SetBounds(const math3d::Rect &bounds) { bounds_ = bounds; }
    void InvalidateBounds() {
        if (node_) node_->InvalidateBounds();
    }
    bool DrawsBounds() const { return drawsBounds_; }

    // Its bounds are stale.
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
    // Every frame reads from here on, and on into the derived class.
    math3d::Color32 color_ = 0xffffffff;
    const ObjectKind kind_;
    bool drawsBounds_ = false;
    SpaceNode2D *node_ = nullptr;
    math3d::Rect bounds_;
};

} // namespace kivo::world2d
