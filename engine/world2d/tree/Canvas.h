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

// An object is drawn after its parent and before its parent's next sibling. Siblings are sorted by level, by texture,
// by blending (those without it come first), and by the order in which they were added. Each frame goes through flat
// lists in that order. The lists are only rebuilt after an object was added, removed, shown, or hidden, or its parent
// or level has changed.
class Canvas final : public ICanvas {
public:
    using Objects = std::vector<SpaceObject2D *>;

    Canvas();
    ~Canvas();
    void Release() override;
    // Permanently empties the canvas, and releases the renderer's resources.
    void Shutdown();

    // --- The tree (CanvasTree.cpp). Functions that fail log an error, unless stated otherwise

    bool AddObject(ISpaceObject2D &object) override;
    bool AddObjectAsChild(SpaceObject2D &child, SpaceObject2D &parent);
    bool RemoveObject(ISpaceObject2D &object) override;
    void Clear();
    // Both keep the object's local transform. DetachFromParent does not log an error.
    bool AttachToParent(SpaceObject2D &child, SpaceObject2D &parent);
    bool DetachFromParent(SpaceObject2D &object);

    bool Has(const SpaceObject2D &object) const;
    // Returns null if there is no such object. Names with the same hash are the same name.
    SpaceObject2D *GetObject(const char *name) const;
    // `parent` must be in this canvas. The children are in the order in which they are drawn.
    Objects GetChildren(const SpaceObject2D &parent);
    std::span<SpaceObject2D *const> GetDrawList();
    void InvalidateDrawList() { isOrderStale_ = true; }

    // --- Queries. They find the objects whose pick mask has a bit in common with `mask`, even hidden ones, in the
    // order of their names' hashes

    Objects SelectWithRect(bool inside, const math3d::Rect &rect, uint32_t mask) const;
    Objects SelectWithSegment(const math3d::Vector2 &a, const math3d::Vector2 &b, uint32_t mask) const;
    Objects Pick(float x, float y, bool hitAlpha, uint32_t mask) const;

    // --- View

    void SetViewRegionSize(const math3d::Vector2 &size) override { size_ = size; }
    const math3d::Vector2 &GetViewRegionSize() const override { return size_; }
    void SetViewRegionCenter(const math3d::Vector2 &center) override { center_ = center; }
    const math3d::Vector2 &GetViewRegionCenter() const override { return center_; }
    // Convert between the window's pixels and positions in the canvas.
    math3d::Vector2 ClientToWorld(float x, float y) const;
    math3d::Vector2 WorldToClient(float x, float y) const;

    void SetActive(bool on) override { isActive_ = on; }
    bool IsActive() const override { return isActive_; }
    void SetVisible(bool on) override { isVisible_ = on; }
    bool IsVisible() const override { return isVisible_; }
    void SetGui(bool on) override { isGui_ = on; }
    bool IsGui() const override { return isGui_; }
    void SetRenderCommand(render::IRenderCommand *command) override { command_ = command; }

    // --- Called in each frame (hot path). If script code removes an object during a call, the rest of this canvas is
    // skipped

    void Update();
    void Draw() override;

private:
    using Nodes = std::vector<SpaceNode2D *>;

    Nodes &GetSiblings(const SpaceNode2D &node);
    void Relink(SpaceNode2D &node, SpaceNode2D *parent);
    void InvalidateOrder();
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
