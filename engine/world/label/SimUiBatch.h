#pragma once

#include "engine/math3d/Color.h"
#include "engine/math3d/Rect.h"
#include "engine/math3d/Vector.h"
#include "engine/render/effect/ITechnique.h"

#include <vector>

namespace kivo::render {
class IRenderContext;
class ITexture;
class IVertexFormat;
class IVertexPoolDynamic;
} // namespace kivo::render

namespace kivo::world {

// Collects the images of a scene's panels in one frame. Successive images become one draw of the current render step if
// they have the same texture and are all grayscale or all not. Hot path: a steady frame allocates nothing.
class SimUiBatch {
public:
    static constexpr uint32_t kMaxQuads = 1999; // per draw

    struct Quad {
        math3d::Vector2 topLeft, topRight, bottomLeft, bottomRight; // pixels
        math3d::Rect uv;
        math3d::Color32 color;
        float depth;
    };

    SimUiBatch();
    ~SimUiBatch();

    void Begin(uint8_t sortLayer);
    void AddQuad(render::ITexture &texture, bool isGrey, const Quad &quad);
    // Releases the textures that only earlier frames have used.
    void End();

private:
    void BeginDraw(render::ITexture &texture, bool isGrey);

    common::Held<render::IVertexPoolDynamic> pool_; // created with the first quad
    render::IVertexFormat *format_ = nullptr;
    render::TechniquePtr techniques_[2]; // color and grayscale; created on first use
    std::vector<std::unique_ptr<render::IRenderContext>> contexts_;
    size_t contextsUsed_ = 0;
    uint8_t sortLayer_ = 0;

    // The current draw.
    const render::ITexture *texture_ = nullptr;
    bool isGrey_ = false;
    int32_t record_ = -1;
    uint32_t quadCount_ = 0;
};

} // namespace kivo::world
