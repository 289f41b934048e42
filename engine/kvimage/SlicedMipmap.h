#pragma once

#include "engine/kvimage/Mipmap.h"
#include "engine/kvimage/VolumeData.h"

namespace kivo::image {

// Base class of volumes and surface arrays, which consist of slices with the same size. Each slice is a surface.
class SlicedMipmap : public Mipmap {
public:
    // Null if the level was created from surfaces that do not match.
    const std::shared_ptr<VolumeData> &GetVolume() const { return volume_; }

    PixelFormat GetPixelFormat() const override { return volume_ ? volume_->GetPixelFormat() : PixelFormat(); }
    uint32_t GetWidth() const override { return volume_ ? volume_->GetWidth() : 0; }
    uint32_t GetHeight() const override { return volume_ ? volume_->GetHeight() : 0; }
    uint32_t GetDepth() const override { return volume_ ? volume_->GetDepth() : 0; }
    uint32_t GetSurfaceCount() const override { return uint32_t(surfaces_.size()); }
    std::shared_ptr<Surface> GetSurface(uint32_t index) override;
    bool FlipVertical() override;
    bool FlipHorizontal() override;
    bool FlipDepth() override { return volume_ && volume_->FlipDepth(); }
    bool SetPixelFormat(PixelFormat format) override { return volume_ && volume_->SetPixelFormat(format); }

protected:
    explicit SlicedMipmap(std::shared_ptr<VolumeData> volume) { SetVolume(std::move(volume)); }
    explicit SlicedMipmap(const std::vector<std::shared_ptr<Surface>> &surfaces);
    void SetVolume(std::shared_ptr<VolumeData> volume);

private:
    std::shared_ptr<VolumeData> volume_;
    std::vector<std::shared_ptr<Surface>> surfaces_;
};

} // namespace kivo::image
