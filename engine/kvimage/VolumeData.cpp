#include "engine/kvimage/VolumeData.h"

#include "engine/common/memory/Pooled.h"
#include "engine/kvimage/SurfaceDataSharedMemory.h"

#include <algorithm>
#include <cstring>

namespace kivo::image {

namespace {

constexpr uint32_t kJoinedAlignShift = 2;

void CopyPixels(const SurfaceData &source, SurfaceData &target) {
    if (source.GetPitch() == target.GetPitch()) {
        std::memcpy(target.GetData(), source.GetData(), std::min(source.GetSize(), target.GetSize()));
        return;
    }
    size_t row = std::min(source.GetPitch(), target.GetPitch());
    for (size_t y = 0; y < target.GetHeight(); ++y)
        std::memcpy(target.GetData() + y * target.GetPitch(), source.GetData() + y * source.GetPitch(), row);
}

} // namespace

std::shared_ptr<VolumeData> VolumeData::Create(SharedBytes memory, size_t offset, PixelFormat format, uint32_t width,
                                               uint32_t height, uint32_t depth, uint32_t alignShift) {
    uint32_t size = format.GetVolumeDataSize(width, height, depth, alignShift);
    if (!size) return nullptr;
    auto volume = common::MakePooled<VolumeData>(std::move(memory), offset, format, width, height, depth);
    volume->size_ = size;
    volume->pitch_ = format.GetPitch(width, alignShift);
    if (!volume->IsSliceable()) return volume;
    volume->slicePitch_ = format.GetDataSize(width, height, alignShift);
    volume->slices_.reserve(depth);
    for (size_t i = 0; i < depth; ++i)
        volume->slices_.push_back(SurfaceDataSharedMemory::Create(volume->memory_, offset + i * volume->slicePitch_,
                                                                  format, width, height, alignShift));
    return volume;
}

std::shared_ptr<VolumeData> VolumeData::Join(std::span<const std::shared_ptr<SurfaceData>> slices) {
    if (slices.empty() || !slices[0]) return nullptr;
    const SurfaceData &first = *slices[0];
    for (const std::shared_ptr<SurfaceData> &slice : slices)
        if (!slice || slice->GetWidth() != first.GetWidth() || slice->GetHeight() != first.GetHeight() ||
            slice->GetPixelFormat() != first.GetPixelFormat())
            return nullptr;
    uint32_t depth = uint32_t(slices.size());
    uint32_t size =
        first.GetPixelFormat().GetVolumeDataSize(first.GetWidth(), first.GetHeight(), depth, kJoinedAlignShift);
    std::shared_ptr<VolumeData> volume = Create(SharedBytes(new uint8_t[size]), 0, first.GetPixelFormat(),
                                                first.GetWidth(), first.GetHeight(), depth, kJoinedAlignShift);
    for (uint32_t i = 0; volume && i < depth; ++i) CopyPixels(*slices[i], *volume->slices_[i]);
    return volume;
}

bool VolumeData::SetPixelFormat(PixelFormat format) {
    if (!format_.HasSamePixelSize(format)) return false;
    format_ = format;
    for (const std::shared_ptr<SurfaceData> &slice : slices_) slice->SetPixelFormat(format);
    return true;
}

std::shared_ptr<VolumeData> VolumeData::Convert(PixelFormat format) const {
    std::vector<std::shared_ptr<SurfaceData>> converted;
    converted.reserve(slices_.size());
    for (const std::shared_ptr<SurfaceData> &slice : slices_) {
        converted.push_back(slice->Convert(format));
        if (!converted.back()) return nullptr;
    }
    return Join(converted);
}

bool VolumeData::FlipDepth() {
    if (!IsSliceable()) return false;
    uint8_t *front = GetData();
    for (uint8_t *back = front + size_t(slicePitch_) * depth_; front + slicePitch_ < back; front += slicePitch_) {
        back -= slicePitch_;
        std::swap_ranges(front, front + slicePitch_, back);
    }
    return true;
}

} // namespace kivo::image
