#pragma once

#include "engine/rm/RenderSurfaceImpl.h"
#include "engine/rm/TextureImpl.h"

namespace kivo::dyntex {
class IDataProvider;
}

namespace kivo::rm {

// The device as the resource library sees it. Any thread that creates resources may call.
class IResourceFactory {
public:
    virtual ~IResourceFactory() = default;

    // Not initialised yet; null for a type that the device does not have.
    virtual std::unique_ptr<KVResourceImpl> CreateResourceImpl(ResourceType type) = 0;
    virtual std::unique_ptr<RenderTargetImpl> CreateRenderTargetImpl() = 0;
    virtual std::shared_ptr<dyntex::IDynamicTexture> CreateDynamicTexture() = 0;
    // The device's own surfaces; null when it shows none.
    virtual RenderSurfaceImpl *GetSystemColorSurfaceImpl() { return nullptr; }
    virtual RenderSurfaceImpl *GetSystemDepthSurfaceImpl() { return nullptr; }
    virtual RenderSurfaceImpl *GetSystemStencilSurfaceImpl() { return nullptr; }
    // A view of one level and cube face of a texture, ready for use; null when it cannot be drawn to.
    virtual std::unique_ptr<RenderSurfaceImpl> CreateTextureSurfaceImpl(TextureImpl &texture, uint32_t level,
                                                                        uint32_t face) = 0;
    // A view of the largest level of a texture, ready for use.
    virtual std::unique_ptr<TextureImpl> CreateTopLevelViewImpl(TextureImpl &texture) = 0;
    // Whether every copy of such a resource keeps its bytes in ordinary memory too.
    virtual bool NeedsMemoryCopy(ResourceType type) const = 0;
    // Returns when the render thread, if there is one, has run all that is recorded.
    virtual void FinishRecordedDraws() = 0;

    // The objects above, initialised and entered in the memory counters. A failure leaves a line in the log.
    std::unique_ptr<KVResourceImpl> MakeResource(const ResourceDesc &desc, ResourceUsage usage,
                                                 std::unique_ptr<KVMemoryImpl> memory);
    std::unique_ptr<KVResourceImpl> MakeDynamicTexture(const std::shared_ptr<dyntex::IDataProvider> &provider);
    std::unique_ptr<RenderTargetImpl> MakeRenderTarget(std::span<RenderSurfaceImpl *const> colours,
                                                       RenderSurfaceImpl *depth, RenderSurfaceImpl *stencil);
};

} // namespace kivo::rm
