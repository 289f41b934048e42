#pragma once

#include "engine/render/font/FontImage.h"
#include "engine/render/font/GlyphBitmap.h"
#include "engine/render/resource/ITexture.h"

#include <deque>

namespace kivo::render {

// A square texture that is filled with glyphs row by row ("shelves"). Glyphs are never removed. Main thread only.
class GlyphPage {
public:
    static constexpr int32_t kSize = 256;
    static constexpr int32_t kGap = 2; // pixels around each image, so that scaled ones do not bleed

    // True if a picture of that size fits on an empty page.
    static constexpr bool CanHold(int32_t width, int32_t height) { return std::max(width, height) <= kSize - 2 * kGap; }

    // The format can be A8L8, A4B4G4R4, or one of 32 bits with alpha in the highest byte. 0 is the device's default.
    explicit GlyphPage(image::PixelFormat format = {});

    // Reserves space for an image, which is transparent at first. The size includes the gap. Null if the page has no
    // space.
    const FontImage *Allocate(int32_t width, int32_t height, TextPoint offset);
    // Copies a picture into an image of the same size.
    void Blit(const FontImage &image, const GlyphBitmap &picture);
    // Uploads the changed rows to the device.
    void Upload();
    // Call when the device has lost its textures: uploads all rows again.
    void Invalidate() { MarkChanged(0, kSize); }

private:
    void MarkChanged(int32_t top, int32_t bottom);

    TexturePtr texture_;
    GlyphBitmap bitmap_;
    int32_t changedTop_ = 0, changedBottom_ = kSize;
    int32_t cursor_ = kGap;     // the next image's left edge
    int32_t shelfTop_ = kGap;   // and its top
    int32_t lowestEdge_ = kGap; // where the next shelf begins
    std::deque<FontImage> images_;
};

} // namespace kivo::render
