#pragma once

#include "engine/render/font/TextItem.h"
#include "engine/render/material/ITechnique.h"
#include "engine/render/resource/ITexture.h"

#include <cmath>
#include <vector>

namespace kivo::render {

class IRenderContext;
class IRenderer;

inline math3d::Rect ToTextureCoordinates(const ITexture &texture, const math3d::IntRect &texels) {
    const TextureSize size = texture.GetSize();
    const auto width = float(size.width), height = float(size.height);
    return {float(texels.left) / width, float(texels.top) / height, float(texels.right) / width,
            float(texels.bottom) / height};
}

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
    void Add(ITexture *texture, const math3d::Rect &uv, const math3d::Rect &area, uint32_t color, float depth) {
        TextBatch &batch = *batch_;
        if ((texture != batch.texture || batch.count == batch.capacity || !texture) && !Prepare(texture)) [[unlikely]]
            return;
        const auto [left, top, right, bottom] = area;
        const auto [u0, v0, u1, v1] = uv;
        TextVertex *corners = batch.quads[batch.count++].corners;
        corners[0] = corners[4] = {left, top, depth, 1, color, u0, v0};
        corners[1] = {left, bottom, depth, 1, color, u0, v1};
        corners[2] = corners[5] = {right, bottom, depth, 1, color, u1, v1};
        corners[3] = {right, top, depth, 1, color, u1, v0};
    }
    // The same, moved to where texels meet pixels on a device that counts from a pixel's centre.
    void AddAligned(ITexture *texture, const math3d::Rect &uv, math3d::Rect area, uint32_t color, float depth) {
        if (hasHalfPixelOffset_) area = ShiftByHalfPixel(area);
        Add(texture, uv, area, color, depth);
    }

private:
    struct Block;

    static math3d::Rect ShiftByHalfPixel(math3d::Rect area);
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
