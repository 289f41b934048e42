#pragma once

#include "engine/rm/KVResourceImpl.h"

#include <algorithm>
#include <span>

namespace kivo::rm {

// A surface that can be drawn to: color, depth, or stencil. Either has its own memory, or is a level of a texture.
class RenderSurfaceImpl : public KVResourceImpl {
public:
    static constexpr ResourceType kType = ResourceType::RenderSurface;
    ResourceType GetType() const final { return kType; }
    uint32_t GetSize() const override;

    uint32_t GetWidth() const { return desc_.width; }
    uint32_t GetHeight() const { return desc_.height; }
    uint32_t GetSampleCount() const { return std::max(desc_.samples, 1u); }
    image::PixelFormat GetPixelFormat() const { return desc_.format; }

protected:
    bool DoInitialize(ResourceUsage usage, const ResourceDesc &desc) final {
        desc_ = std::get<RenderSurfaceDesc>(desc);
        return DoInitialize(usage, desc_);
    }
    virtual bool DoInitialize(ResourceUsage usage, const RenderSurfaceDesc &desc) = 0;

    // The actual properties; the back end changes them if it does not support the requested ones.
    RenderSurfaceDesc desc_;
};

// Surfaces that are drawn to together. The device binds this object.
class RenderTargetImpl {
public:
    virtual ~RenderTargetImpl() = default;
    // Call once. `depth` and `stencil` may be null.
    virtual bool Initialize(std::span<RenderSurfaceImpl *const> colors, RenderSurfaceImpl *depth,
                            RenderSurfaceImpl *stencil) = 0;

    uint32_t GetWidth() const { return width_; }
    uint32_t GetHeight() const { return height_; }
    void SetSize(uint32_t width, uint32_t height) {
        width_ = width;
        height_ = height;
    }

private:
    uint32_t width_ = 0;
    uint32_t height_ = 0;
};

} // namespace kivo::rm
