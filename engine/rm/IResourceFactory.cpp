/*
 * Builds device objects in two steps: a virtual Create function supplies an empty object, and a
 * second call initializes it or attaches its content. The Make functions hand the object out only
 * if both steps succeed. Otherwise they return null, and the unique_ptr deletes the half-made
 * object. Textures fed by a data provider have no ResourceDesc, so they skip Initialize and get a
 * dynamic texture attached instead.
 */
#include "engine/rm/IResourceFactory.h"

#include "engine/kvdyntex/IDynamicTexture.h"
#include "engine/rm/KVMemoryImpl.h"
#include "engine/rm/ResourceLog.h"

namespace kivo::rm {

std::unique_ptr<KVResourceImpl> IResourceFactory::MakeResource(const ResourceDesc &desc, ResourceUsage usage,
                                                               std::unique_ptr<KVMemoryImpl> memory) {
    const int type = int(TypeOf(desc));
    std::unique_ptr<KVResourceImpl> resource = CreateResourceImpl(TypeOf(desc));
    if (!resource) {
        LogError("Failed to create resource type %d", type);
        return nullptr;
    }
    // Attached before Initialize, so that a back end's DoInitialize can already reach the copy
    // through GetMemory.
    resource->SetMemory(std::move(memory));
    if (resource->Initialize(usage, desc)) return resource;
    LogError("Failed to init resource type %d, usage %d", type, int(usage));
    return nullptr;
}

std::unique_ptr<KVResourceImpl>
IResourceFactory::MakeDynamicTexture(const std::shared_ptr<dyntex::IDataProvider> &provider) {
    std::shared_ptr<dyntex::IDynamicTexture> dynamic = CreateDynamicTexture();
    // The provider is set before the texture object is created, so a refused provider costs no
    // such object.
    if (!dynamic || !dynamic->SetDataProvider(provider)) return nullptr;
    std::unique_ptr<KVResourceImpl> resource = CreateResourceImpl(ResourceType::Texture);
    // The cast is unchecked: it relies on CreateResourceImpl returning a TextureImpl for
    // ResourceType::Texture.
    if (resource && static_cast<TextureImpl &>(*resource).AttachDynamicTexture(std::move(dynamic))) return resource;
    LogError("Failed to init dynamic texture");
    return nullptr;
}

std::unique_ptr<RenderTargetImpl> IResourceFactory::MakeRenderTarget(std::span<RenderSurfaceImpl *const> colors,
                                                                     RenderSurfaceImpl *depth,
                                                                     RenderSurfaceImpl *stencil) {
    std::unique_ptr<RenderTargetImpl> target = CreateRenderTargetImpl();
    if (!target) {
        LogError("Failed to create render target!");
        return nullptr;
    }
    if (target->Initialize(colors, depth, stencil)) return target;
    auto with = [](const RenderSurfaceImpl *surface) { return surface ? "with" : "without"; };
    LogError("Failed to init RenderTarget with %d color buffer(s), %s depth buffer, %s stencil buffer.",
             int(colors.size()), with(depth), with(stencil));
    return nullptr;
}

} // namespace kivo::rm
