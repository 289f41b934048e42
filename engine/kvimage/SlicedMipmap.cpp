/*
 * Keeps the slices of a level in two forms: a VolumeData with the pixels, and one Surface for each
 * slice that shares the slice's data. SetVolume builds the surfaces from the volume, so a change
 * of size must go through it to keep both in step. Flips go through the surfaces, while scaling
 * and conversion build a new volume. Surfaces handed out before a call of SetVolume keep the old
 * data.
 */
#include "engine/kvimage/SlicedMipmap.h"

#include "engine/kvimage/ImageLog.h"
#include "engine/kvimage/Surface.h"
#include "engine/kvimage/SurfaceArray.h"
#include "engine/kvimage/Volume.h"

#include <algorithm>

namespace kivo::image {

namespace {

std::shared_ptr<VolumeData> JoinSurfaces(const std::vector<std::shared_ptr<Surface>> &surfaces) {
    std::vector<std::shared_ptr<SurfaceData>> slices;
    // A missing surface stays in the list as a null slice, so the gap is passed on to Join instead
    // of silently shortening the level.
    for (const std::shared_ptr<Surface> &surface : surfaces) slices.push_back(surface ? surface->GetData() : nullptr);
    return VolumeData::Join(slices);
}

// Resizes every slice. Returns null if one cannot be scaled.
std::shared_ptr<VolumeData> ResizeSlices(const VolumeData *volume,
                                         std::shared_ptr<SurfaceData> (*resize)(const SurfaceData &)) {
    if (!volume) return nullptr;
    std::vector<std::shared_ptr<SurfaceData>> slices;
    for (const std::shared_ptr<SurfaceData> &slice : volume->GetSlices()) {
        slices.push_back(resize(*slice));
        // Stops here so that Join never receives a null slice from a failed resize.
        if (!slices.back()) return nullptr;
    }
    return VolumeData::Join(slices);
}

} // namespace

SlicedMipmap::SlicedMipmap(const std::vector<std::shared_ptr<Surface>> &surfaces)
    : SlicedMipmap(JoinSurfaces(surfaces)) {}

void SlicedMipmap::SetVolume(std::shared_ptr<VolumeData> volume) {
    volume_ = std::move(volume);
    // Cleared before the null check, so that a level without a volume has no surfaces either.
    surfaces_.clear();
    if (!volume_) return;
    surfaces_.reserve(volume_->GetSlices().size());
    for (const std::shared_ptr<SurfaceData> &slice : volume_->GetSlices())
        surfaces_.push_back(std::make_shared<Surface>(slice));
}

std::shared_ptr<Surface> SlicedMipmap::GetSurface(uint32_t index) {
    return index < surfaces_.size() ? surfaces_[index] : nullptr;
}

bool SlicedMipmap::FlipVertical() {
    // The first check is needed because all_of returns true for an empty range. If a slice fails,
    // the slices before it stay flipped and those after it are not touched.
    return !surfaces_.empty() &&
           std::all_of(surfaces_.begin(), surfaces_.end(), [](const auto &surface) { return surface->FlipVertical(); });
}

bool SlicedMipmap::FlipHorizontal() {
    return !surfaces_.empty() && std::all_of(surfaces_.begin(), surfaces_.end(),
                                             [](const auto &surface) { return surface->FlipHorizontal(); });
}

std::shared_ptr<Mipmap> Volume::CreateConverted(PixelFormat format) const {
    std::shared_ptr<VolumeData> volume = GetVolume() ? GetVolume()->Convert(format) : nullptr;
    return volume ? std::make_shared<Volume>(std::move(volume)) : nullptr;
}

SurfaceArray::SurfaceArray(std::shared_ptr<VolumeData> volume) : SlicedMipmap(std::move(volume)) { CheckLayers(); }
SurfaceArray::SurfaceArray(const std::vector<std::shared_ptr<Surface>> &layers) : SlicedMipmap(layers) {
    CheckLayers();
}

void SurfaceArray::CheckLayers() const {
    // Logs the error but does not stop construction: the array then exists with no surfaces, and
    // its operations return false or null.
    if (!GetSurfaceCount()) ImageLogError("Surface array must be init with sliceable volume data.");
}

bool SurfaceArray::Downsample() {
    // The parameter type of ResizeSlices selects the overload of ResizeToNextMip without AlphaUse.
    // Each layer shrinks but their number stays: eight layers of 16 x 16 become eight of 8 x 8.
    std::shared_ptr<VolumeData> smaller = ResizeSlices(GetVolume().get(), ResizeToNextMip);
    if (smaller) SetVolume(smaller);
    return smaller != nullptr;
}

std::shared_ptr<Mipmap> SurfaceArray::CreateNextMip() const {
    std::shared_ptr<VolumeData> smaller = ResizeSlices(GetVolume().get(), ResizeToNextMip);
    return smaller ? std::make_shared<SurfaceArray>(std::move(smaller)) : nullptr;
}

bool SurfaceArray::ResizeToPowerOfTwo() {
    // Without image::, the name would mean this member function. The result is also null if the
    // sides already are powers of two, and then the array stays as it is and the method returns
    // false.
    std::shared_ptr<VolumeData> larger = ResizeSlices(GetVolume().get(), image::ResizeToPowerOfTwo);
    if (larger) SetVolume(larger);
    return larger != nullptr;
}

std::shared_ptr<Mipmap> SurfaceArray::CreateConverted(PixelFormat format) const {
    std::shared_ptr<VolumeData> volume = GetVolume() ? GetVolume()->Convert(format) : nullptr;
    return volume ? std::make_shared<SurfaceArray>(std::move(volume)) : nullptr;
}

} // namespace kivo::image
