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

// By how much the buffers of a static pool begin and grow.
struct SegmentSize {
    uint32_t vertices = 4096;
    uint32_t primitives = 4096;
};

// Owns all vertex formats, buffers and pools, and takes the pools through the frame. Any thread may ask for a format,
// and make or release a container; all else is the main thread's. Names appear in the report.
class VertexBufferMgr {
public:
    static VertexBufferMgr &Instance();

    // Null for a description that needs a layout and has none.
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
    // The sizes of each of its buffers; with 0 indices it draws without.
    IVertexPoolDynamic *CreateDynamicVertexPool(uint32_t vertexBytes, uint32_t indexCount, std::string_view name);

    // For the containers' Release.
    void DestroyVertexBuffer(VertexBuffer *buffer);
    void DestroyVertexPool(VertexPool *pool);
    void DestroyVertexPoolDynamic(VertexPoolDynamic *pool);

    // Empties the dynamic pools.
    void BeginFrame();
    // Before the first render step.
    void CommitAll();
    // After the last one: adds to the profiler's counters of video memory.
    void UpdateStats();
    uint32_t GetFrame() const { return frame_; }

    // The pools drop their device buffers; the next commit makes and fills them again.
    void OnDeviceLost();
    // Before the device goes; nothing without one. Modules that end later still hold containers: those draw nothing
    // from now on, and go with their Release.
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
    std::unordered_map<const void *, std::shared_ptr<void>> orphans_; // since ReleaseAll
    std::vector<std::unique_ptr<VertexFormat>> orphanFormats_;
    uint32_t frame_ = 1;
};

} // namespace kivo::render
