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

// Scripts and emitter files use the first two numbers.
enum class Blending : uint8_t { Alpha, Additive, None };

// The states of a draw call. Quads with the same states are drawn with one call.
struct DrawState {
    render::ITexture *texture = nullptr;   // null: white
    render::IMaterial *material = nullptr; // replaces technique and blending
    Blending blending = Blending::Alpha;
    // Bits: 1 if the texture repeats horizontally, 2 vertically. Otherwise it is clamped, or each edge would show a bit
    // of the opposite one.
    uint8_t repeats = 0;

    bool operator==(const DrawState &) const = default;
};

// The render contexts of all 2D draw calls. Each draw call gets one, which lives until the next frame begins, even if
// its object is deleted. They neither test nor write depth, and do not cull. Allocates nothing as long as the frames do
// not change.
class QuadBatchPool2D {
public:
    explicit QuadBatchPool2D(render::IRenderer &renderer);
    ~QuadBatchPool2D();

    // Both set everything except the geometry, its transform, and its layer. The first is for Vertex2D, the second for
    // positions without other data.
    render::IRenderContext &Acquire(const DrawState &state);
    render::IRenderContext &Acquire(math3d::Color32 color);
    // Makes all contexts available again. The pool shrinks if the last frame has used less than half of it.
    void RecycleAll();

    // Releases contexts and techniques. Draw calls that are still queued are not drawn. The next draw call or Init gets
    // the techniques again.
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
