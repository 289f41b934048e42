#pragma once

#include "engine/render/effect/ITechnique.h"
#include "engine/render/font/Edges.h"
#include "engine/render/font/TextItem.h"
#include "engine/render/resource/ITexture.h"

#include <bit>
#include <cstring>
#include <vector>

namespace kivo::render {

class IRenderContext;
class IRenderer;

// A frame's textured rectangles on the screen. Those that follow each other with one texture and one layer are one
// draw, which goes to the render step that is current when they are flushed. A steady frame allocates nothing.
class TextQuads {
public:
    static constexpr int32_t kBlockSize = 2000; // quads in a vertex buffer

    TextQuads();
    ~TextQuads();

    // Between these two it draws.
    void Init(IRenderer &renderer);
    void Release();
    void OnDeviceLost();

    // Forgets the last frame's.
    void BeginFrame();
    // Submits what has come since the last time.
    void Flush();
    // Sends the frame's vertices to the device.
    void Commit();

    // Only one former layer is remembered. Neither flushes.
    void SetLayer(uint8_t layer) { formerLayer_ = std::exchange(layer_, layer); }
    void RestoreLayer() { layer_ = formerLayer_; }
    // Quads go into the caller's batch, as far as they fit, and are not drawn; until null is given.
    void SetBatch(TextBatch *batch) { batch_ = batch ? batch : &own_; }

    // From 0xAARRGGBB to what Add takes.
    uint32_t ConvertColor(uint32_t argb) const;
    // Nothing without a texture. Hot.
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
    // The same, moved to where texels meet pixels on a device that counts from a pixel's centre.
    void AddAligned(ITexture *texture, Edges uv, Edges area, uint32_t color, float depth) {
        Add(texture, uv, hasHalfPixelOffset_ ? ShiftByHalfPixel(area) : area, color, depth);
    }

private:
    enum Edge { Left, Top, Right, Bottom };
    struct Block;

    // Two stores in place of seven: x, y, z, rhw, and from the same rhw on: rhw, colour, u, v.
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
    int32_t flushed_ = 0; // of the block's quads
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
