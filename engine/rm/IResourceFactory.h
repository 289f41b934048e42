#pragma once

#include "engine/rm/RenderSurfaceImpl.h"
#include "engine/rm/TextureImpl.h"

namespace kivo::dyntex {
class IDataProvider;
}

namespace kivo::rm {

// Creates the device's objects for the resource library. Can be called on any thread that creates resources.
class IResourceFactory {
public:
    virtual ~IResourceFactory() = default;

    // Returns an object that is not initialized yet, or null if the device does not support the type.
    virtual std::unique_ptr<KVResourceImpl> CreateResourceImpl(ResourceType type) = 0;
    virtual std::unique_ptr<RenderTargetImpl> CreateRenderTargetImpl() = 0;
    virtual std::shared_ptr<dyntex::IDynamicTexture> CreateDynamicTexture() = 0;
    // The device's own surfaces. Null if it does not expose them.
    virtual RenderSurfaceImpl *GetSystemColorSurfaceImpl() { return nullptr; }
    virtual RenderSurfaceImpl *GetSystemDepthSurfaceImpl() { return nullptr; }
    virtual RenderSurfaceImpl *GetSystemStencilSurfaceImpl() { return nullptr; }
    // Creates a view of one level and cube face of a texture, ready for use. Returns null if it cannot be drawn to.
    virtual std::unique_ptr<RenderSurfaceImpl> CreateTextureSurfaceImpl(TextureImpl &texture, uint32_t level,
                                                                        uint32_t face) = 0;
    // Creates a view of the largest level of a texture, ready for use.
    virtual std::unique_ptr<TextureImpl> CreateTopLevelViewImpl(TextureImpl &texture) = 0;
    // Returns whether each copy of such a resource also needs its data in main memory.
    virtual bool NeedsMemoryCopy(ResourceType type) const = 0;
    // Returns after the render thread, if there is one, has run all recorded commands.
    virtual void FinishRecordedDraws() = 0;

    // These create and initialize the objects above, and add them to the memory statistics. If they fail, they log an
    // error.
    std::unique_ptr<KVResourceImpl> MakeResource(const ResourceDesc &desc, ResourceUsage usage,
                                                 std::unique_ptr<KVMemoryImpl> memory);
    std::unique_ptr<KVResourceImpl> MakeDynamicTexture(const std::shared_ptr<dyntex::IDataProvider> &provider);
    std::unique_ptr<RenderTargetImpl> MakeRenderTarget(std::span<RenderSurfaceImpl *const> colors,
                                                       RenderSurfaceImpl *depth, RenderSurfaceImpl *stencil);
};

} // namespace kivo::rm
