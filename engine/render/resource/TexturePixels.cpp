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

IntRect GetFullRect(const image::SurfaceData &pixels) {
    return {0, 0, int32_t(pixels.GetWidth()), int32_t(pixels.GetHeight())};
}

} // namespace

void TexturePixels::Level::Replace(Pixels other) {
    if (locks) replaced.insert(replaced.end(), {pixels, draft});
    pixels = std::move(other);
    draft.reset();
    written.reset();
    pendingMipmaps = madeMipmaps = 0;
}

void TexturePixels::Keep(Pixels pixels) {
    std::lock_guard lock(mutex_);
    levels_[{}].pixels = std::move(pixels);
}

TexturePixels::Pixels TexturePixels::GetLargest() {
    std::lock_guard lock(mutex_);
    const auto found = levels_.find({});
    return found == levels_.end() ? nullptr : found->second.pixels;
}

bool TexturePixels::Lock(LockedPixels &out, bool read, Subresource subresource, const IntRect &rect,
                         const std::function<Pixels()> &load) {
    std::lock_guard lock(mutex_);
    Level &level = levels_[subresource];
    if (!level.pixels) level.pixels = load();
    if (!level.pixels) return false;
    // The main thread may have reloaded the texture since the caller looked at its size.
    const IntRect whole = GetFullRect(*level.pixels);
    if (GetUnion(rect, whole) != whole) return false;
    if (!read && !level.draft && !(level.draft = CopyPixels(*level.pixels, whole))) return false;

    ++level.locks;
    if (!read) level.written = GetUnion(level.written.value_or(rect), rect);
    image::SurfaceData &pixels = read ? *level.pixels : *level.draft;
    uint32_t pixelsInUnit;
    const size_t pixelSize = pixels.GetPixelFormat().GetBytesPerPixel(pixelsInUnit);
    out = {.data =
               pixels.GetData() + size_t(rect.top) * pixels.GetPitch() + size_t(rect.left) * pixelSize / pixelsInUnit,
           .pitch = int32_t(pixels.GetPitch()),
           .width = rect.right - rect.left,
           .height = rect.bottom - rect.top,
           .revision = revision_};
    return true;
}

std::vector<TexturePixels::Change> TexturePixels::Unlock(Subresource subresource) {
    std::lock_guard lock(mutex_);
    const auto found = levels_.find(subresource);
    if (found == levels_.end()) return {};
    Level &level = found->second;
    if (!level.locks || --level.locks) return {};
    level.replaced.clear();
    const std::optional<IntRect> written = std::exchange(level.written, std::nullopt);
    if (!written) return {};
    level.pixels = std::exchange(level.draft, nullptr);
    levels_[{0, subresource.face}].madeMipmaps = 0;
    const bool isAll = *written == GetFullRect(*level.pixels);
    std::vector<Change> changes = {{subresource, *written, isAll ? level.pixels : CopyPixels(*level.pixels, *written)}};
    if (const int32_t levelCount = std::exchange(level.pendingMipmaps, 0))
        AddMipmaps(subresource.face, levelCount, changes);
    return changes;
}

std::vector<TexturePixels::Change> TexturePixels::MakeMipmaps(int32_t levelCount, bool again) {
    std::lock_guard lock(mutex_);
    std::vector<Change> changes;
    for (auto &[subresource, largest] : levels_) {
        if (subresource.level || !largest.pixels) continue;
        if (largest.draft)
            largest.pendingMipmaps = levelCount;
        else if (again || largest.madeMipmaps != levelCount)
            AddMipmaps(subresource.face, levelCount, changes);
    }
    return changes;
}

void TexturePixels::AddMipmaps(int32_t face, int32_t levelCount, std::vector<Change> &changes) {
    Level &largest = levels_[{0, face}];
    largest.madeMipmaps = levelCount;
    std::shared_ptr<image::Mipmap> mipmap = std::make_shared<image::Surface>(largest.pixels);
    for (Subresource subresource{1, face}; subresource.level < levelCount && (mipmap = mipmap->CreateNextMip());
         ++subresource.level) {
        const Pixels pixels = mipmap->GetSurface(0)->GetData();
        levels_[subresource].Replace(pixels);
        changes.push_back({subresource, GetFullRect(*pixels), pixels});
    }
}

void TexturePixels::DropAll() {
    std::lock_guard lock(mutex_);
    ++revision_;
    for (auto &[subresource, level] : levels_) level.Replace(nullptr);
}

} // namespace kivo::render
