#pragma once

#include "engine/math3d/Rect.h"
#include "engine/math3d/Vector.h"
#include "engine/world2d/ICanvas.h"

#include <cstdint>
#include <map>
#include <memory>
#include <span>
#include <vector>

namespace kivo::world2d {

class RenderQueue2D;
class SpaceNode2D;
class SpaceObject2D;

// An object is drawn after its parent and before its parent's next sibling. Siblings go by level, then by texture, then
// those without blending first, then by their coming. Frames walk flat lists in that order, which are made anew only
// after something has come, gone, changed its parent or its level, or been shown or hidden.
class Canvas final : public ICanvas {
public:
    using Objects = std::vector<SpaceObject2D *>;

    Canvas();
    ~Canvas();
    void Release() override;
    // Empty for good, and without anything of the renderer's.
    void Shutdown();

    // --- The tree (CanvasTree.cpp). What is refused costs an error line, unless it says otherwise

    bool AddObject(ISpaceObject2D &object) override;
    bool AddObjectAsChild(SpaceObject2D &child, SpaceObject2D &parent);
    bool RemoveObject(ISpaceObject2D &object) override;
    void Clear();
    // With both the object keeps its local transform. The second refuses silently.
    bool AttachToParent(SpaceObject2D &child, SpaceObject2D &parent);
    bool DetachFromParent(SpaceObject2D &object);

    bool Has(const SpaceObject2D &object) const;
    // Null when there is none. Two names with one hash are one name.
    SpaceObject2D *GetObject(const char *name) const;
    // Of an object that it has, in the order of their drawing.
    Objects GetChildren(const SpaceObject2D &parent);
    std::span<SpaceObject2D *const> GetDrawList();
    void InvalidateDrawList() { isOrderStale_ = true; }

    // --- Queries. They find the objects whose pick mask shares a bit with `mask`, hidden ones too, in the order of
    // their names' hashes

    Objects SelectWithRect(bool inside, const math3d::Rect &rect, uint32_t mask) const;
    Objects SelectWithSegment(const math3d::Vector2 &a, const math3d::Vector2 &b, uint32_t mask) const;
    Objects Pick(float x, float y, bool hitAlpha, uint32_t mask) const;

    // --- The view

    void SetViewRegionSize(const math3d::Vector2 &size) override { size_ = size; }
    const math3d::Vector2 &GetViewRegionSize() const override { return size_; }
    void SetViewRegionCenter(const math3d::Vector2 &center) override { center_ = center; }
    const math3d::Vector2 &GetViewRegionCenter() const override { return center_; }
    // Between the window's pixels and the plane.
    math3d::Vector2 ClientToWorld(float x, float y) const;
    math3d::Vector2 WorldToClient(float x, float y) const;

    void SetActive(bool on) override { isActive_ = on; }
    bool IsActive() const override { return isActive_; }
    void SetVisible(bool on) override { isVisible_ = on; }
    bool IsVisible() const override { return isVisible_; }
    void SetGui(bool on) override { isGui_ = on; }
    bool IsGui() const override { return isGui_; }
    void SetRenderCommand(render::IRenderCommand *command) override { command_ = command; }

    // --- Frames. Hot. Script code that removes an object during one of them ends it for this canvas

    void Update();
    void Draw() override;

private:
    using Nodes = std::vector<SpaceNode2D *>;

    Nodes &GetSiblings(const SpaceNode2D &node);
    void Relink(SpaceNode2D &node, SpaceNode2D *parent);
    void ForgetOrder();
    void RebuildDrawList();
    template <class Test>
    Objects Select(uint32_t mask, Test test) const;

    std::map<int32_t, std::unique_ptr<SpaceNode2D>> nodes_; // by the hashes of their objects' names
    Nodes roots_;
    Nodes updateList_; // those that need it, parents first
    Objects drawList_;
    bool isOrderStale_ = true;

    math3d::Vector2 center_, size_;
    bool isActive_ = true, isVisible_ = true, isGui_ = false;
    render::IRenderCommand *command_ = nullptr;
    const std::unique_ptr<RenderQueue2D> queue_;
    bool isShutDown_ = false;
};

} // namespace kivo::world2d
