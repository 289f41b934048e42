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

// An image, with everything that is needed for its four vertices.
struct Quad {
    const math3d::Matrix *world = nullptr;
    math3d::Rect corners;
    math3d::Rect uv;                  // in the texture of the draw state
    std::array<uint32_t, 4> colors{}; // of the vertices
};

// Passes the objects of a canvas to the renderer. Everything is drawn in the order in which it is added. Quads with the
// same draw state share a draw call: their vertices are written straight into the pool, a few at a time, while they are
// still in the processor's cache. The first draw call queues a render step, so a canvas that shows nothing has none.
// Hot path.
class RenderQueue2D {
public:
    struct View {
        math3d::Vector2 center, size;
        bool isGui = false;
        const render::IRenderCommand *command = nullptr;
    };

    RenderQueue2D();
    ~RenderQueue2D();
    // Releases what belongs to the renderer. Render steps that are already queued are skipped.
    void Shutdown();

    // Call in each frame, while the 2D world is open.
    void Begin(const View &view);
    // Also true if the bounds only touch the view.
    bool Sees(const math3d::Rect &bounds) const { return Overlaps(region_, bounds); }
    // Both must stay valid until the next Flush. A quad with a material has its own draw call.
    void AddQuad(const Quad &quad, const DrawState &state) {
        if (state != drawState_ || state.material) [[unlikely]]
            BeginBatch(state);
        pendingQuads_[pendingCount_++] = &quad;
        if (pendingCount_ == pendingQuads_.size()) [[unlikely]]
            FlushQuads();
    }
    // Adds one draw call with as many of the quads as fit, and returns their vertices, which the caller has to write.
    // Returns nothing if there is no room.
    std::span<Vertex2D> DrawQuads(size_t count, const DrawState &state, const math3d::Matrix &world);
    void DrawBlock(const PoolBlock &block, math3d::Color32 color, const math3d::Matrix &world);
    // Draws a gray outline.
    void DrawOutline(const math3d::Rect &rect);
    // Ends the current draw call, to which quads are added.
    void Flush();
    // Call when something else queues a render step, because everything after that needs a new one.
    void EndPass();

private:
    // A record in the dynamic pool.
    struct Room {
        int32_t record = -1;
        Vertex2D *vertices = nullptr;
        uint16_t *indices = nullptr;
    };

    void BeginBatch(const DrawState &state);
    void FlushQuads();
    void BeginPass();
    void PlaceCamera();
    void Submit(render::IRenderContext &context, const math3d::Matrix &world);
    Room SubmitDynamic(render::IRenderContext &context, const math3d::Matrix &world, device::PrimitiveType type,
                       uint32_t vertexCount, uint32_t primitiveCount);
    Room SubmitQuads(uint32_t count, const DrawState &state, const math3d::Matrix &world);

    DrawState drawState_;
    std::array<const Quad *, 32> pendingQuads_;
    uint32_t pendingCount_ = 0;
    Room batch_;             // the current draw call, if any
    uint32_t batchSize_ = 0; // in quads

    View view_;
    math3d::Rect region_;
    std::unique_ptr<render::ICameraBase> camera_;
    std::vector<std::unique_ptr<render::ISceneContext>> scenes_; // one for each pass
    size_t passCount_ = 0;
    bool needsPass_ = true;
};

} // namespace kivo::world2d
