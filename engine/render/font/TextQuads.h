#pragma once

#include "engine/render/effect/ITechnique.h"
#include "engine/render/font/Edges.h"
#include "engine/render/font/TextItem.h"
#include "engine/render/resource/ITexture.h"

#include <bit>
#include <cstring>
#include <utility>
#include <vector>

namespace kivo::render {

class IRenderContext;
class IRenderer;

// Collects the textured rectangles that a frame draws on the screen. Consecutive ones with the same texture and layer
// become one draw. It goes to the render step that is current when they are flushed. A steady frame allocates nothing.
class TextQuads {
public:
    static constexpr int32_t kBlockSize = 2000; // quads in a vertex buffer

    TextQuads();
    ~TextQuads();

    // Draws only between Init and Release.
    void Init(IRenderer &renderer);
    void Release();
    void OnDeviceLost();

    // Removes the last frame's rectangles.
    void BeginFrame();
    // Submits the rectangles that were added since the last call.
    void Flush();
    // Uploads the frame's vertices to the device.
    void Commit();

    // RestoreLayer goes back to the layer before the last SetLayer. Only that one is remembered. Neither call flushes.
    void SetLayer(uint8_t layer) { formerLayer_ = std::exchange(layer_, layer); }
    void RestoreLayer() { layer_ = formerLayer_; }
    // From now on quads are written to the caller's batch and not drawn, until this is called with null. Quads that do
    // not fit are dropped.
    void SetBatch(TextBatch *batch) { batch_ = batch ? batch : &own_; }

    // Converts 0xAARRGGBB to the color format of Add.
    uint32_t ConvertColor(uint32_t argb) const;
    // Does nothing without a texture. Hot path.
    void Add(ITexture *texture, Edges uv, Edges area, uint32_t color, float depth) {
        TextBatch &batch = *batch_;
        if ((texture != batch.texture || batch.count == batch.capacity || !texture) && !Prepare(texture)) [[unlikely]]
            return;
        const Edges common{depth, 1, 1, std::bit_cast<float>(color)};
        TextVertex *corners = batch.quads[batch.count++].corners;
        Write<Left, Top>(corners[0], area, uv, common);
        Write<Left, Bottom>(corners[1], area, uv, common);
        Write<Right, Bottom>(corners[2], area, uv, common);
        Write<Right, Top>(corners[3], area, uv, common);
        Write<Left, Top>(corners[4], area, uv, common);
        Write<Right, Bottom>(corners[5], area, uv, common);
    }
    // Like Add, but moves the area so that texels match pixels, on devices where coordinates refer to the center of a
    // pixel.
    void AddAligned(ITexture *texture, Edges uv, Edges area, uint32_t color, float depth) {
        Add(texture, uv, hasHalfPixelOffset_ ? ShiftByHalfPixel(area) : area, color, depth);
    }

private:
    enum Edge { Left, Top, Right, Bottom };
    struct Block;

    // Writes a vertex with two stores instead of seven: first x, y, z, rhw, then rhw again, color, u, v.
    template <Edge x, Edge y>
    static void Write(TextVertex &corner, Edges area, Edges uv, Edges common) {
        const Edges front = __builtin_shufflevector(area, common, x, y, 4, 5);
        const Edges back = __builtin_shufflevector(uv, common, 6, 7, x, y);
        std::memcpy(&corner, &front, sizeof front);
        std::memcpy(reinterpret_cast<std::byte *>(&corner) + offsetof(TextVertex, rhw), &back, sizeof back);
    }
    static Edges ShiftByHalfPixel(Edges area);
    bool Prepare(ITexture *texture);
    void BeginBlock();
    IRenderContext &TakeContext();

    TextBatch own_;
    TextBatch *batch_ = &own_;
    bool hasHalfPixelOffset_ = false;
    int32_t flushed_ = 0; // quads of the block that were submitted
    TexturePtr pendingTexture_;
    uint8_t layer_ = TextItem::kMainLayer;
    uint8_t formerLayer_ = TextItem::kMainLayer;

    IRenderer *renderer_ = nullptr;
    TechniquePtr technique_;
    std::vector<std::unique_ptr<Block>> blocks_;
    size_t blocksUsed_ = 0; // the last of them is being filled
    std::vector<std::unique_ptr<IRenderContext>> contexts_;
    size_t contextsUsed_ = 0;
};

} // namespace kivo::render
