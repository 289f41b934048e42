/*
 * Builds device resources through the factory that the device installs, and tracks them from
 * commit to deletion. Creation reads the factory once, gives up with null if there is none, and
 * wraps what the factory made in a KVResource or KVRenderTarget. AddCommitted fills committed_;
 * ProcessCommits moves its entries to awaited_ and drops those whose ApplyCommit returns true.
 * Resources to delete wait in deletes_ until ProcessDeletes finds them released. Each list has its
 * own mutex, and awaitedMutex_ is taken before committedMutex_.
 */
#include "engine/rm/ResourceManager.h"

#include "engine/rm/IResourceFactory.h"
#include "engine/rm/KVMemoryImpl.h"
#include "engine/rm/KVRenderTarget.h"
#include "engine/rm/KVResource.h"
#include "engine/rm/ResourceLog.h"

#include <iterator>

namespace kivo::rm {
namespace {

constexpr size_t kTypicalCommits = 1000; // typical number per frame

std::vector<ResourceShadow> OneShadow(std::unique_ptr<KVResourceImpl> impl) {
    std::vector<ResourceShadow> shadows;
    shadows.emplace_back(std::move(impl));
    return shadows;
}

// Render targets must have only one copy. Otherwise each frame would draw to another one.
RenderSurfaceImpl *GetTargetSurface(const std::shared_ptr<KVResource> &resource, const char *part) {
    if (!resource) return nullptr;
    // Extra copies cause only a warning; the surface is still used.
    if (resource->GetShadowCount() > 1)
        LogWarning("%s RenderSurface with shadow count %d more than 1", part, int(resource->GetShadowCount()));
    return resource->GetRenderSurfaceImpl();
}

} // namespace

ResourceManager &ResourceManager::Instance() {
    // Allocated and never freed, because the destructor is deleted and a plain static object would
    // not compile.
    static ResourceManager &manager = *new ResourceManager;
    return manager;
}

ResourceManager::ResourceManager() {
    committed_.reserve(kTypicalCommits);
    awaited_.reserve(kTypicalCommits);
}

std::shared_ptr<KVResource> ResourceManager::CreateResource(const ResourceDesc &desc, const ResourceOptions &options) {
    if (!options.shadows) {
        LogError("Resource needs at least one shadow!");
        return {};
    }
    // factory_ is atomic and can change at any time, so the null check and the later calls must
    // use the same loaded pointer.
    IResourceFactory *factory = factory_;
    if (!factory) return {};
    const ResourceType type = TypeOf(desc);
    auto makeMemory = [&](bool wanted) { return wanted ? KVMemoryImpl::Create(desc, options.usage) : nullptr; };
    // With memoryCopy set, the KVResource gets one copy in main memory below. Each shadow gets its
    // own as well, but only if the factory asks for it for this type.
    const bool shadowMemory = options.memoryCopy && factory->NeedsMemoryCopy(type);

    std::vector<ResourceShadow> shadows;
    shadows.reserve(options.shadows);
    for (uint32_t i = 0; i < options.shadows; ++i) {
        auto impl = factory->MakeResource(desc, options.usage, makeMemory(shadowMemory));
        if (impl) {
            // A shadow that reports IsWriteRecorded ends the loop. If the first one does, a
            // request for 3 shadows yields 1.
            if (shadows.emplace_back(std::move(impl)).GetImpl().IsWriteRecorded()) break;
            continue;
        }
        LogError("Create shadow index %d of resource type %d usage %d failed", int(i), int(type), int(options.usage));
        // Only a failure of the first shadow is fatal. If index 1 of 3 fails, the loop goes on and
        // the resource has 2 shadows, so the list is never empty below.
        if (!i) return {};
    }
    return std::shared_ptr<KVResource>(
        new KVResource(std::move(shadows), options.historyLimit, makeMemory(options.memoryCopy)));
}

std::shared_ptr<KVResource> ResourceManager::CreateTextureSurface(const std::shared_ptr<KVResource> &texture,
                                                                  uint32_t level, uint32_t face) {
    IResourceFactory *factory = factory_;
    if (!factory) return {};
    TextureImpl *impl = texture ? texture->GetTextureImpl() : nullptr;
    if (!impl) {
        LogError("TextureImpl can't be NULL to init render surface!");
        return {};
    }
    if (!impl->IsRenderable()) {
        LogError("Only renderable texture can be used to create RenderSurface");
        return {};
    }
    if (level >= impl->GetLevelCount()) {
        LogError("Mip level %d exceeds texture total mipcount", int(level));
        return {};
    }
    std::unique_ptr<RenderSurfaceImpl> surface = factory->CreateTextureSurfaceImpl(*impl, level, face);
    if (!surface) return {};
    surface->SetReady(impl->GetUsage());
    return std::shared_ptr<KVResource>(new KVResource(OneShadow(std::move(surface)), 0, nullptr, {texture}));
}

std::shared_ptr<KVResource> ResourceManager::CreateTopLevelView(const std::shared_ptr<KVResource> &texture) {
    IResourceFactory *factory = factory_;
    TextureImpl *impl = texture ? texture->GetTextureImpl() : nullptr;
    if (!factory || !impl) return {};
    std::unique_ptr<TextureImpl> view = factory->CreateTopLevelViewImpl(*impl);
    view->SetReady(impl->GetUsage());
    return std::shared_ptr<KVResource>(new KVResource(OneShadow(std::move(view)), 0, nullptr, {texture}));
}

std::shared_ptr<KVResource>
ResourceManager::CreateDynamicTexture(const std::shared_ptr<dyntex::IDataProvider> &provider) {
    IResourceFactory *factory = factory_;
    std::unique_ptr<KVResourceImpl> texture = factory ? factory->MakeDynamicTexture(provider) : nullptr;
    if (!texture) return {};
    texture->SetReady(ResourceUsage::Default);
    return std::shared_ptr<KVResource>(new KVResource(OneShadow(std::move(texture))));
}

std::shared_ptr<KVRenderTarget>
ResourceManager::CreateMultipleRenderTarget(const std::vector<std::shared_ptr<KVResource>> &colors,
                                            const std::shared_ptr<KVResource> &depth,
                                            const std::shared_ptr<KVResource> &stencil) {
    IResourceFactory *factory = factory_;
    if (!factory) return {};
    std::vector<RenderSurfaceImpl *> colorImpls;
    for (const auto &color : colors) {
        colorImpls.push_back(GetTargetSurface(color, "Color"));
        // A null entry in `colors` also ends here, so one missing color fails the whole target. An
        // empty list passes, which allows targets with only depth or stencil.
        if (colorImpls.back()) continue;
        LogError("Only RENDER_SURFACE type resource can be used as RenderTarget's color buffer.");
        return {};
    }
    RenderSurfaceImpl *depthImpl = GetTargetSurface(depth, "Depth");
    RenderSurfaceImpl *stencilImpl = GetTargetSurface(stencil, "Stencil");
    std::unique_ptr<RenderTargetImpl> impl = factory->MakeRenderTarget(colorImpls, depthImpl, stencilImpl);
    if (!impl) return {};
    // The size comes from the first color, else from depth, else from stencil. Without colors, a
    // 1024x512 depth surface gives 1024x512; with no surface at all the size stays 0x0.
    if (const RenderSurfaceImpl *size = colorImpls.empty() ? depthImpl ? depthImpl : stencilImpl : colorImpls[0])
        impl->SetSize(size->GetWidth(), size->GetHeight());
    return std::make_shared<KVRenderTarget>(std::move(impl), colors, depth, stencil);
}

std::shared_ptr<KVRenderTarget> ResourceManager::CreateRenderTarget(const std::shared_ptr<KVResource> &color,
                                                                    const std::shared_ptr<KVResource> &depth,
                                                                    const std::shared_ptr<KVResource> &stencil) {
    std::vector<std::shared_ptr<KVResource>> colors;
    // A null color must be left out, because CreateMultipleRenderTarget rejects null entries but
    // accepts an empty list.
    if (color) colors.push_back(color);
    return CreateMultipleRenderTarget(colors, depth, stencil);
}

std::shared_ptr<KVResource> ResourceManager::WrapSystemSurface(RenderSurfaceImpl *surface, const char *name) {
    if (!surface) return {};
    if (!surface->IsSystemProvided()) {
        LogError("System %s Surface must IsSystemProvided!", name);
        return {};
    }
    std::vector<ResourceShadow> shadows;
    // Passes a reference, not a unique_ptr as OneShadow does, because the surface belongs to the
    // device.
    shadows.emplace_back(*surface);
    return std::shared_ptr<KVResource>(new KVResource(std::move(shadows)));
}

std::shared_ptr<KVResource> ResourceManager::GetSystemColorSurface() {
    IResourceFactory *factory = factory_;
    return WrapSystemSurface(factory ? factory->GetSystemColorSurfaceImpl() : nullptr, "Color");
}
std::shared_ptr<KVResource> ResourceManager::GetSystemDepthSurface() {
    IResourceFactory *factory = factory_;
    return WrapSystemSurface(factory ? factory->GetSystemDepthSurfaceImpl() : nullptr, "Depth");
}
std::shared_ptr<KVResource> ResourceManager::GetSystemStencilSurface() {
    IResourceFactory *factory = factory_;
    return WrapSystemSurface(factory ? factory->GetSystemStencilSurfaceImpl() : nullptr, "Stencil");
}

void ResourceManager::AddCommitted(KVResourceImpl &resource) {
    // Takes only committedMutex_, which is held just while entries are added or moved. A thread
    // that holds a resource's lock can therefore call this even while ProcessCommits is waiting
    // for that resource.
    std::lock_guard lock(committedMutex_);
    committed_.push_back(&resource);
}

// The caller must hold awaitedMutex_, since this appends to awaited_.
void ResourceManager::AwaitCommitted() {
    std::lock_guard lock(committedMutex_);
    awaited_.insert(awaited_.end(), committed_.begin(), committed_.end());
    committed_.clear();
}

void ResourceManager::ProcessCommits(uint32_t frame) {
    // Held during the ApplyCommit calls too. Resources for which ApplyCommit returns false stay in
    // awaited_ for a later call.
    std::lock_guard lock(awaitedMutex_);
    AwaitCommitted();
    // A resource that is ready again may be deleted at any moment, so remove it from the list.
    std::erase_if(awaited_, [frame](KVResourceImpl *resource) { return resource->ApplyCommit(frame); });
}

void ResourceManager::DeferDelete(std::unique_ptr<KVResourceImpl> resource) {
    std::lock_guard lock(deletesMutex_);
    deletes_.push_back(std::move(resource));
}

void ResourceManager::ProcessDeletes() {
    std::vector<std::unique_ptr<KVResourceImpl>> waiting;
    {
        std::lock_guard lock(deletesMutex_);
        waiting.swap(deletes_);
    }
    // Do this without the lock, because deleting a resource may release others, which are added to the list again.
    std::erase_if(waiting, [](const std::unique_ptr<KVResourceImpl> &resource) {
        // Resources that do not reach Released stay in `waiting`, and Release is called on them
        // again in the next pass.
        resource->Release();
        return resource->GetState() == ResourceState::Released;
    });
    // Appends instead of swapping back, because deletes_ may have grown meanwhile. If 5 were
    // waiting, 3 were released and 1 was added, the list now holds 3.
    std::lock_guard lock(deletesMutex_);
    std::ranges::move(waiting, std::back_inserter(deletes_));
}

void ResourceManager::FinishAllFrames() {
    {
        std::lock_guard lock(awaitedMutex_);
        AwaitCommitted();
        // Ends every commit whatever its frame number, unlike ProcessCommits.
        for (KVResourceImpl *resource : awaited_) resource->EndCommit();
        awaited_.clear();
    }
    // Must come after the commits have ended, so that resources that waited for a frame can be
    // released. awaitedMutex_ is already unlocked here.
    ProcessDeletes();
}

} // namespace kivo::rm
