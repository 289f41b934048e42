#pragma once

#include "engine/render/font/FontImage.h"
#include "engine/render/font/GlyphBitmap.h"
#include "engine/render/resource/ITexture.h"

#include <deque>

namespace kivo::render {

// A square texture that is filled with glyphs, shelf by shelf, and never emptied. Main thread.
class GlyphPage {
public:
    static constexpr int32_t kSize = 256;
    static constexpr int32_t kGap = 2; // pixels round each image, so that scaled ones do not bleed

    // Whether a picture of that size has room on an empty page.
    static constexpr bool CanHold(int32_t width, int32_t height) { return std::max(width, height) <= kSize - 2 * kGap; }

    // Formats of 32 bits with alpha last, A8L8 and A4B4G4R4; 0 is the device's own.
    explicit GlyphPage(image::PixelFormat format = {});

    // Room for a transparent image; the size includes the gap. Null, with nothing changed, when the page is full.
    const FontImage *Allocate(int32_t width, int32_t height, TextPoint offset);
    // The picture has the size of the image.
    void Blit(const FontImage &image, const GlyphBitmap &picture);
    // Sends the rows that have changed.
    void Upload();
    // The device has lost all of them.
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
