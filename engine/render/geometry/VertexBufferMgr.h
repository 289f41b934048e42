#pragma once

#include "engine/render/geometry/IVertexBuffer.h"
#include "engine/render/geometry/IVertexPool.h"
#include "engine/render/geometry/IVertexPoolDynamic.h"

#include <mutex>
#include <string>
#include <unordered_map>
#include <vector>

namespace kivo::utils {
class XmlDoc;
}

namespace kivo::render {

class VertexBuffer;
class VertexFormat;
class VertexPool;
class VertexPoolDynamic;

// The initial size of a static pool's buffers, and the step by which they grow.
struct SegmentSize {
    uint32_t vertices = 4096;
    uint32_t primitives = 4096;
};

// Owns all vertex formats, buffers, and pools, and updates the pools in every frame. Any thread may get a format, and
// create or release a buffer or pool; everything else is for the main thread only. Names appear in the report.
class VertexBufferMgr {
public:
    static VertexBufferMgr &Instance();

    // Null if the description has neither a layout nor `userMemory`.
    IVertexFormat *GetVertexFormat(const VertexFormatDesc &desc);
    IVertexBuffer *CreateVertexBuffer(IVertexFormat *format, std::string_view name);
    IVertexBuffer *CreateVertexBuffer(const VertexFormatDesc &desc, std::string_view name) {
        return CreateVertexBuffer(GetVertexFormat(desc), name);
    }
    // Null without a format.
    IVertexPool *CreateVertexPool(IVertexFormat *format, device::PrimitiveType type, SegmentSize size,
                                  std::string_view name);
    IVertexPool *CreateVertexPool(const VertexFormatDesc &desc, device::PrimitiveType type, SegmentSize size,
                                  std::string_view name) {
        return CreateVertexPool(GetVertexFormat(desc), type, size, name);
    }
    // The sizes apply to each buffer of the pool. If `indexCount` is 0, the pool draws without indices.
    IVertexPoolDynamic *CreateDynamicVertexPool(uint32_t vertexBytes, uint32_t indexCount, std::string_view name);

    // Called by Release of these objects.
    void DestroyVertexBuffer(VertexBuffer *buffer);
    void DestroyVertexPool(VertexPool *pool);
    void DestroyVertexPoolDynamic(VertexPoolDynamic *pool);

    // Empties the dynamic pools.
    void BeginFrame();
    // Uploads the pools. Called before the first render step.
    void CommitAll();
    // Adds to the profiler's counters of video memory. Called after the last render step.
    void UpdateStats();
    uint32_t GetFrame() const { return frame_; }

    // Releases the device buffers of the pools. The next commit creates and fills them again.
    void OnDeviceLost();
    // Call before the device is destroyed. Does nothing without a device. Modules that shut down later may still use
    // buffers and pools: these draw nothing from now on, and exist until their Release.
    void ReleaseAll();
    void WriteReport(const utils::XmlDoc &parent);

private:
    VertexBufferMgr();
    ~VertexBufferMgr() = delete; // lives as long as the process

    template <class Container>
    void Destroy(std::vector<std::unique_ptr<Container>> &list, const Container *container);
    uint64_t CountVertexBytes() const;

    std::mutex mutex_; // guards the lists
    std::vector<std::unique_ptr<VertexFormat>> formats_;
    std::vector<std::unique_ptr<VertexBuffer>> buffers_;
    std::vector<std::unique_ptr<VertexPool>> pools_;
    std::vector<std::unique_ptr<VertexPoolDynamic>> dynamicPools_;
    std::unordered_map<const void *, std::shared_ptr<void>> orphans_; // still in use after ReleaseAll
    std::vector<std::unique_ptr<VertexFormat>> orphanFormats_;
    uint32_t frame_ = 1;
};

} // namespace kivo::render
