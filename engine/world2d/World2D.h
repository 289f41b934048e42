#pragma once

#include "engine/world2d/IWorld2D.h"

#include <memory>
#include <vector>

namespace kivo::world2d {

class Canvas;
class QuadBatchPool2D;
class VertexPoolMgr;

// Keeps the list of canvases, and what all of them draw with. It asks the renderer for nothing before a canvas does, so
// a game without one pays nothing.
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

    // Empties all canvases, which stay their owners', and lets go of all that is the renderer's.
    void Shutdown();
    // From an Init that has found a renderer to Shutdown. Only then are there pools.
    bool IsOpen() const { return pools_ != nullptr; }
    VertexPoolMgr &GetVertexPools() const { return *pools_; }
    QuadBatchPool2D &GetBatchPool() const { return *batches_; }

    // For Canvas::Release. It ends at once, or when the world is done with it.
    void RemoveCanvas(Canvas &canvas);

private:
    World2D();
    ~World2D();

    template <class Visit>
    void ForEachCanvas(Visit visit);

    std::vector<std::shared_ptr<Canvas>> canvases_; // null where one has gone
    std::unique_ptr<VertexPoolMgr> pools_;
    std::unique_ptr<QuadBatchPool2D> batches_;
};

} // namespace kivo::world2d
