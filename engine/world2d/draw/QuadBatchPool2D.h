#pragma once

#include "engine/common/memory/Held.h"
#include "engine/math3d/Color.h"

#include <vector>

namespace kivo::render {
class IMaterial;
class IRenderContext;
class IRenderer;
class ITechnique;
class ITexture;
} // namespace kivo::render

namespace kivo::world2d {

// Scripts and emitter files know the first two numbers.
enum class Blending : uint8_t { Alpha, Additive, None };

// What a draw looks like. Quads of one look leave as one draw.
struct Look {
    render::ITexture *texture = nullptr;   // null: white
    render::IMaterial *material = nullptr; // takes the place of technique and blending
    Blending blending = Blending::Alpha;
    uint8_t repeats = 0; // 1 across, 2 down; else the texture's opposite edge would show at each

    bool operator==(const Look &) const = default;
};

// The render contexts of all 2D draws. One is handed out for each draw and lives until the next frame begins, whatever
// becomes of the object that it shows. None tests or writes depth, and none culls. A steady frame allocates nothing.
class QuadBatchPool2D {
public:
    explicit QuadBatchPool2D(render::IRenderer &renderer);
    ~QuadBatchPool2D();

    // Both set all but the geometry, its place and its layer. The first is for Vertex2D, the second for bare positions.
    render::IRenderContext &Acquire(const Look &look);
    render::IRenderContext &Acquire(math3d::Color32 color);
    // Takes all back. While more lie idle than the last frame has needed, the pool shrinks.
    void RecycleAll();

    // Lets go of contexts and techniques; what was queued is not drawn. The next draw fetches its technique, or Init.
    void Shutdown();
    void Init();

private:
    render::IRenderContext &Take();
    void SetBlending(render::IRenderContext &context, Blending blending) const;

    render::IRenderer &renderer_;
    std::vector<std::unique_ptr<render::IRenderContext>> contexts_;
    size_t used_ = 0;
    common::Held<render::ITechnique> quadTechnique_, colorTechnique_;
};

} // namespace kivo::world2d
