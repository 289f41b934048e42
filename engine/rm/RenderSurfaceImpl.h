#pragma once

#include "engine/rm/KVResourceImpl.h"

#include <algorithm>
#include <span>

namespace kivo::rm {

// A picture that draws go to: colour, depth or stencil, of its own or a level of a texture.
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

    RenderSurfaceDesc desc_; // what it is; a back end that can't have it just so changes it
};

// Surfaces that are drawn to together; the device binds it.
class RenderTargetImpl {
public:
    virtual ~RenderTargetImpl() = default;
    // Called once. Depth and stencil may be null.
    virtual bool Initialize(std::span<RenderSurfaceImpl *const> colours, RenderSurfaceImpl *depth,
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
