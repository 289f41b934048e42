#pragma once

#include "engine/world2d/draw/QuadBatchPool2D.h"
#include "engine/world2d/draw/Vertex2D.h"
#include "engine/world2d/tree/Rectangles.h"

#include <array>
#include <span>

namespace kivo::device {
enum class PrimitiveType : uint32_t;
}
namespace kivo::render {
class ICameraBase;
class IRenderCommand;
class ISceneContext;
} // namespace kivo::render

namespace kivo::world2d {

class PoolBlock;

// A picture, all ready to become four vertices.
struct Quad {
    const math3d::Matrix *world = nullptr;
    math3d::Rect corners;
    math3d::Rect uv;                  // of the look's texture
    std::array<uint32_t, 4> colors{}; // of the vertices
};

// A canvas's way to the renderer. All that it is given is drawn in that order. Quads of one look grow one draw:
// a few at a time, while they are still in the cache, their vertices are written straight into the pool. A render step
// is queued with the first draw, so a canvas that shows nothing has none. Hot.
class RenderQueue2D {
public:
    struct View {
        math3d::Vector2 center, size;
        bool isGui = false;
        const render::IRenderCommand *command = nullptr;
    };

    RenderQueue2D();
    ~RenderQueue2D();
    // The steps that it has queued are left out.
    void Shutdown();

    // In each frame, while the 2D world is open.
    void Begin(const View &view);
    // What only touches the view is seen.
    bool Sees(const math3d::Rect &bounds) const { return Overlaps(region_, bounds); }
    // Both are borrowed until the next Flush. A quad with a material is a draw of its own.
    void AddQuad(const Quad &quad, const Look &look) {
        if (look != look_ || look.material) [[unlikely]]
            BeginBatch(look);
        waiting_[waitingCount_++] = &quad;
        if (waitingCount_ == waiting_.size()) [[unlikely]]
            WriteWaiting();
    }
    // One draw of as many of the quads as one holds, whose vertices the caller writes. Empty when there is no room.
    std::span<Vertex2D> DrawQuads(size_t count, const Look &look, const math3d::Matrix &world);
    void DrawBlock(const PoolBlock &block, math3d::Color32 color, const math3d::Matrix &world);
    // In grey.
    void DrawOutline(const math3d::Rect &rect);
    // Ends the draw that quads are added to.
    void Flush();
    // Somebody else queues a step: what follows needs a new one.
    void EndPass();

private:
    // A record of the dynamic pool.
    struct Room {
        int32_t record = -1;
        Vertex2D *vertices = nullptr;
        uint16_t *indices = nullptr;
    };

    void BeginBatch(const Look &look);
    void WriteWaiting();
    void BeginPass();
    void PlaceCamera();
    void Submit(render::IRenderContext &context, const math3d::Matrix &world);
    Room SubmitDynamic(render::IRenderContext &context, const math3d::Matrix &world, device::PrimitiveType type,
                       uint32_t vertexCount, uint32_t primitiveCount);
    Room SubmitQuads(uint32_t count, const Look &look, const math3d::Matrix &world);

    Look look_;
    std::array<const Quad *, 32> waiting_;
    uint32_t waitingCount_ = 0;
    Room batch_;             // the draw that is growing, if any
    uint32_t batchSize_ = 0; // quads

    View view_;
    math3d::Rect region_;
    std::unique_ptr<render::ICameraBase> camera_;
    std::vector<std::unique_ptr<render::ISceneContext>> scenes_; // one for each pass
    size_t passCount_ = 0;
    bool needsPass_ = true;
};

} // namespace kivo::world2d
