#pragma once

#include "engine/world2d/IWorld2D.h"

#include <memory>
#include <vector>

namespace kivo::world2d {

class Canvas;
class QuadBatchPool2D;
class VertexPoolMgr;

// Keeps the list of canvases, and what they share for drawing. It needs nothing from the renderer before a canvas does,
// so a game without canvases has no costs.
class World2D final : public IWorld2D {
public:
    static World2D &Instance();

    bool Init() override;
    void Update() override;
    void Draw() override;
    ICanvas *CreateCanvas() override;
    Image2D *CreateImage(render::ITexture &texture, const math3d::Rect &uv, const char *name) override;
    Image2D *CreateImage(render::ITexture &texture, const char *name) override;
    Sprite2D *CreateSprite(const char *path, const char *name) override;
    Emitter2D *CreateEmitter(const char *name) override;

    // Empties all canvases, which still belong to their owners, and releases the renderer's resources.
    void Shutdown();
    // True from Init to Shutdown, if there is a renderer. The pools only exist during that time.
    bool IsOpen() const { return pools_ != nullptr; }
    VertexPoolMgr &GetVertexPools() const { return *pools_; }
    QuadBatchPool2D &GetBatchPool() const { return *batches_; }

    // Called by Canvas::Release. The canvas is deleted immediately, or as soon as the world does not use it anymore.
    void RemoveCanvas(Canvas &canvas);

private:
    World2D();
    ~World2D();

    template <class Visit>
    void ForEachCanvas(Visit visit);

    std::vector<std::shared_ptr<Canvas>> canvases_; // null where one has been removed
    std::unique_ptr<VertexPoolMgr> pools_;
    std::unique_ptr<QuadBatchPool2D> batches_;
};

} // namespace kivo::world2d
