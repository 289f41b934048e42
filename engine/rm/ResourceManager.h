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
    uint32_t shadows = 1;      // copies on the device, where a write would otherwise wait for a draw
    uint32_t historyLimit = 0; // recorded writes kept for the copies that lack them
    bool memoryCopy = false;   // of a buffer: keep its bytes in ordinary memory too
};

// Makes all device resources, and returns the copies that a frame's draws have used to their writers when the frame is
// done. Any thread may create; without a device everything comes back empty.
//
// A frame on the device: ProcessDeletes, draws that commit resources, NextFrame, and, once the GPU is through with it,
// ProcessCommits with its number.
class ResourceManager {
public:
    static ResourceManager &Instance();

    // Empty, with a line in the log, when not even the first copy could be made.
    std::shared_ptr<KVResource> CreateResource(const ResourceDesc &desc, const ResourceOptions &options = {});
    // A surface to draw to that is one level and cube face of a renderable texture.
    std::shared_ptr<KVResource> CreateTextureSurface(const std::shared_ptr<KVResource> &texture, uint32_t level,
                                                     uint32_t face);
    // The texture as one that has its largest level alone: no sampler reads the smaller ones through it, whatever its
    // states are. Whoever writes does it through the texture, which has one copy. Empty for no texture.
    std::shared_ptr<KVResource> CreateTopLevelView(const std::shared_ptr<KVResource> &texture);
    std::shared_ptr<KVResource> CreateDynamicTexture(const std::shared_ptr<dyntex::IDataProvider> &provider);
    std::shared_ptr<KVRenderTarget> CreateMultipleRenderTarget(const std::vector<std::shared_ptr<KVResource>> &colours,
                                                               const std::shared_ptr<KVResource> &depth,
                                                               const std::shared_ptr<KVResource> &stencil);
    // Any of the three may be empty.
    std::shared_ptr<KVRenderTarget> CreateRenderTarget(const std::shared_ptr<KVResource> &colour,
                                                       const std::shared_ptr<KVResource> &depth,
                                                       const std::shared_ptr<KVResource> &stencil);
    // The device's own surfaces; empty when it shows none.
    std::shared_ptr<KVResource> GetSystemColorSurface();
    std::shared_ptr<KVResource> GetSystemDepthSurface();
    std::shared_ptr<KVResource> GetSystemStencilSurface();

    // The device, for as long as it lives.
    void SetFactory(IResourceFactory *factory) { factory_ = factory; }
    IResourceFactory *GetFactory() const { return factory_; }

    // Of the frame that is being recorded.
    uint32_t GetFrame() const { return frame_.load(std::memory_order_relaxed); }
    // Answers that number and goes on to the next frame.
    uint32_t NextFrame() { return frame_.fetch_add(1, std::memory_order_relaxed); }
    // Ends every frame up to that one: a device that is lost may never report some.
    void ProcessCommits(uint32_t frame);
    void ProcessDeletes();
    // Ends every frame, whether presented or not, and deletes what waited for it: before the device goes.
    void FinishAllFrames();

    void AddCommitted(KVResourceImpl &resource);
    void DeferDelete(std::unique_ptr<KVResourceImpl> resource);

private:
    ResourceManager();
    ~ResourceManager() = delete; // lives as long as the process

    std::shared_ptr<KVResource> WrapSystemSurface(RenderSurfaceImpl *surface, const char *name);
    void AwaitCommitted();

    std::atomic<IResourceFactory *> factory_ = nullptr;
    std::atomic<uint32_t> frame_ = 0;

    std::mutex deletesMutex_;
    std::vector<std::unique_ptr<KVResourceImpl>> deletes_;
    // Who writes to a resource holds its lock, and may commit others meanwhile. So they come into a list of their own,
    // under whose lock no resource is touched.
    std::mutex committedMutex_;
    std::vector<KVResourceImpl *> committed_; // since the last report of a frame
    std::mutex awaitedMutex_;                 // taken before the locks of resources
    std::vector<KVResourceImpl *> awaited_;   // until their frames are done
};

} // namespace kivo::rm
