#pragma once

#include "engine/rm/ResourceTypes.h"

#include <atomic>
#include <mutex>
#include <vector>

namespace kivo::dyntex {
class IDataProvider;
}

namespace kivo::rm {

class IResourceFactory;
class KVRenderTarget;
class KVResource;
class KVResourceImpl;
class RenderSurfaceImpl;

struct ResourceOptions {
    ResourceUsage usage = ResourceUsage::Default;
    uint32_t shadows = 1;      // number of copies on the device, so that writes need not wait for draws
    uint32_t historyLimit = 0; // number of recorded writes that are kept for copies that have not received them yet
    bool memoryCopy = false;   // for buffers: also keep the data in main memory
};

// Creates all device resources, and lets threads write to the resources of a frame again when the frame is finished.
// Resources can be created on any thread. Without a device, all functions return null.
//
// Each frame on the device consists of ProcessDeletes, draws that commit resources, NextFrame, and later, when the GPU
// has finished the frame, ProcessCommits with its number.
class ResourceManager {
public:
    static ResourceManager &Instance();

    // If not even one copy can be created, logs an error and returns null.
    std::shared_ptr<KVResource> CreateResource(const ResourceDesc &desc, const ResourceOptions &options = {});
    // Creates a surface for drawing to one level and cube face of a renderable texture.
    std::shared_ptr<KVResource> CreateTextureSurface(const std::shared_ptr<KVResource> &texture, uint32_t level,
                                                     uint32_t face);
    // Creates a view of the texture that contains only its largest level. Samplers cannot read the smaller levels
    // through it, whatever their states are. To write, use `texture` itself, which must have only one copy. Returns
    // null if `texture` is null.
    std::shared_ptr<KVResource> CreateTopLevelView(const std::shared_ptr<KVResource> &texture);
    std::shared_ptr<KVResource> CreateDynamicTexture(const std::shared_ptr<dyntex::IDataProvider> &provider);
    std::shared_ptr<KVRenderTarget> CreateMultipleRenderTarget(const std::vector<std::shared_ptr<KVResource>> &colors,
                                                               const std::shared_ptr<KVResource> &depth,
                                                               const std::shared_ptr<KVResource> &stencil);
    // Each of the three arguments may be null.
    std::shared_ptr<KVRenderTarget> CreateRenderTarget(const std::shared_ptr<KVResource> &color,
                                                       const std::shared_ptr<KVResource> &depth,
                                                       const std::shared_ptr<KVResource> &stencil);
    // The device's own surfaces. Null if it does not expose them.
    std::shared_ptr<KVResource> GetSystemColorSurface();
    std::shared_ptr<KVResource> GetSystemDepthSurface();
    std::shared_ptr<KVResource> GetSystemStencilSurface();

    // Set by the device for as long as it exists.
    void SetFactory(IResourceFactory *factory) { factory_ = factory; }
    IResourceFactory *GetFactory() const { return factory_; }

    // Number of the frame that is being recorded.
    uint32_t GetFrame() const { return frame_.load(std::memory_order_relaxed); }
    // Starts the next frame, and returns the number of the previous one.
    uint32_t NextFrame() { return frame_.fetch_add(1, std::memory_order_relaxed); }
    // Finishes all frames up to this one, because a device that was lost may not report each of them.
    void ProcessCommits(uint32_t frame);
    void ProcessDeletes();
    // Finishes all frames, even those that were not presented, and deletes everything that was waiting for them. Call
    // before the device is destroyed.
    void FinishAllFrames();

    void AddCommitted(KVResourceImpl &resource);
    void DeferDelete(std::unique_ptr<KVResourceImpl> resource);

private:
    ResourceManager();
    ~ResourceManager() = delete; // lives until the process ends

    std::shared_ptr<KVResource> WrapSystemSurface(RenderSurfaceImpl *surface, const char *name);
    void AwaitCommitted();

    std::atomic<IResourceFactory *> factory_ = nullptr;
    std::atomic<uint32_t> frame_ = 0;

    std::mutex deletesMutex_;
    std::vector<std::unique_ptr<KVResourceImpl>> deletes_;
    // A thread that writes to a resource holds its lock, and may commit other resources at the same time. So newly
    // committed resources are in a separate list, and no resource is accessed while that list is locked.
    std::mutex committedMutex_;
    std::vector<KVResourceImpl *> committed_; // committed since the last frame was reported
    std::mutex awaitedMutex_;                 // must be locked before a resource
    std::vector<KVResourceImpl *> awaited_;   // waiting for their frames to finish
};

} // namespace kivo::rm
