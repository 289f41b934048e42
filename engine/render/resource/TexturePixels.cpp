#include "engine/render/resource/TexturePixels.h"

#include "engine/kvimage/Surface.h"
#include "engine/render/resource/PixelRows.h"

#include <algorithm>
#include <utility>

namespace kivo::render {
namespace {

using math3d::IntRect;

IntRect GetUnion(const IntRect &a, const IntRect &b) {
    return {std::min(a.left, b.left), std::min(a.top, b.top), std::max(a.right, b.right), std::max(a.bottom, b.bottom)};
}

IntRect GetWhole(const image::SurfaceData &pixels) {
    return {0, 0, int32_t(pixels.GetWidth()), int32_t(pixels.GetHeight())};
}

} // namespace

void TexturePixels::Level::Replace(Pixels other) {
    if (locks) replaced.push_back(pixels);
    pixels = std::move(other);
    written.reset();
}

bool TexturePixels::Lock(LockedPixels &out, bool read, Place place, const IntRect &rect,
                         const std::function<Pixels()> &load) {
    std::lock_guard lock(mutex_);
    Level &level = levels_[place];
    if (!level.pixels) level.pixels = load();
    if (!level.pixels) return false;
    image::SurfaceData &pixels = *level.pixels;
    // The main thread may have reloaded the texture since the caller looked at its size.
    if (GetUnion(rect, GetWhole(pixels)) != GetWhole(pixels)) return false;

    ++level.locks;
    if (!read) level.written = GetUnion(level.written.value_or(rect), rect);
    uint32_t pixelsInUnit;
    const size_t pixelSize = pixels.GetPixelFormat().GetBytesPerPixel(pixelsInUnit);
    out = {.data =
               pixels.GetData() + size_t(rect.top) * pixels.GetPitch() + size_t(rect.left) * pixelSize / pixelsInUnit,
           .pitch = int32_t(pixels.GetPitch()),
           .width = rect.right - rect.left,
           .height = rect.bottom - rect.top};
    return true;
}

std::optional<TexturePixels::Change> TexturePixels::Unlock(Place place) {
    std::lock_guard lock(mutex_);
    const auto found = levels_.find(place);
    if (found == levels_.end()) return {};
    Level &level = found->second;
    if (!level.locks || --level.locks) return {};
    level.replaced.clear();
    const std::optional<IntRect> written = std::exchange(level.written, std::nullopt);
    if (!written) return {};
    return Change{place, *written, CopyPixels(*level.pixels, *written)};
}

std::vector<TexturePixels::Change> TexturePixels::MakeMipmaps(int32_t levelCount) {
    std::lock_guard lock(mutex_);
    std::vector<Change> changes;
    for (const auto &[top, largest] : levels_) {
        if (top.level || !largest.pixels) continue;
        std::shared_ptr<image::Mipmap> mipmap = std::make_shared<image::Surface>(largest.pixels);
        for (Place place{1, top.face}; place.level < levelCount && (mipmap = mipmap->CreateNextMip()); ++place.level) {
            const Pixels pixels = mipmap->GetSurface(0)->GetData();
            levels_[place].Replace(pixels);
            changes.push_back({place, GetWhole(*pixels), CopyPixels(*pixels, GetWhole(*pixels))});
        }
    }
    return changes;
}

void TexturePixels::Forget() {
    std::lock_guard lock(mutex_);
    for (auto &[place, level] : levels_) level.Replace(nullptr);
}

} // namespace kivo::render
