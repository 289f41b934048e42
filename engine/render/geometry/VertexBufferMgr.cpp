/*
 * Owns vertex buffers, vertex pools and dynamic pools along with the formats they share, and
 * passes frame and device events on to them. An object is made first and then added to its list
 * under mutex_; the Destroy methods find it again by its address. In each frame, BeginFrame
 * advances the frame number and prepares the pools, and CommitAll commits them. ReleaseAll strips
 * the objects of their device buffers and parks them in orphans_ until their users destroy them.
 * The statistics walk the same lists under the same lock.
 */
#include "engine/render/geometry/VertexBufferMgr.h"

#include "engine/common/module/GlobalInterfaces.h"
#include "engine/device/KivoDevice.h"
#include "engine/render/RenderSwitches.h"
#include "engine/render/geometry/VertexBuffer.h"
#include "engine/render/geometry/VertexFormat.h"
#include "engine/render/geometry/VertexPool.h"
#include "engine/render/geometry/VertexPoolDynamic.h"
#include "engine/rm/KVResource.h"
#include "engine/utils/profiling/PerfScope.h"
#include "engine/utils/xml/XmlDoc.h"

#include <algorithm>
#include <numeric>

namespace kivo::render {
namespace {

// Adds up the size of device buffers. A buffer that several objects use counts only once.
class MemoryCount {
public:
    void Add(const rm::KVResource *resource) {
        if (resource) resources_.push_back(resource);
    }
    void AddVertices(const VertexBuffer &buffer) {
        // Asks for every possible stream. A buffer with fewer streams returns null for the rest,
        // which Add skips.
        for (uint32_t stream = 0; stream < device::kStreamCount; ++stream) Add(buffer.GetStreamResource(stream));
    }
    uint64_t GetBytes() {
        // Sorting puts equal pointers side by side, where unique can drop them: A, B, A becomes A,
        // A, B and then A, B. The sum stops at `end` because the vector itself keeps its length.
        std::ranges::sort(resources_);
        const auto end = std::unique(resources_.begin(), resources_.end());
        return std::accumulate(
            resources_.begin(), end, uint64_t(0),
            [](uint64_t bytes, const rm::KVResource *resource) { return bytes + resource->GetImpl().GetSize(); });
    }

private:
    std::vector<const rm::KVResource *> resources_; // hot path: counted in every frame
};

uint64_t GetStreamBytes(const VertexPool &pool, uint32_t segment, uint32_t stream) {
    // Counts the whole capacity, including holes and the free end: 4000 vertices with a stride of
    // 32 are 128000 bytes. The cast comes first so that the product is 64-bit.
    return uint64_t(pool.GetVertexSegments().Get(segment).capacity) * pool.GetVertexFormat()->GetStreamStride(stream);
}

void WriteSize(const utils::XmlDoc &entry, uint64_t bytes) {
    entry->SetAttributeFloat("", "size(kB)", float(bytes) / 1024);
}

void WritePool(const VertexPool &pool, const utils::XmlDoc &section) {
    const IVertexFormat &format = *pool.GetVertexFormat();
    for (uint32_t segment : pool.GetVertexSegments().GetLive()) {
        // A pool gets one entry for each live segment, so several entries can carry the same id.
        const utils::XmlDoc entry = section.AddChild("VertexPool");
        entry->SetAttributeString("", "id", pool.GetName());
        entry->SetAttributeInt("", "stream_count", int(format.GetStreamCount()));
        entry->SetAttributeInt("", "elm_count", int(format.GetElementCount()));
        for (uint32_t stream = 0; stream < format.GetStreamCount(); ++stream)
            WriteSize(entry.AddChild("Stream " + std::to_string(stream)), GetStreamBytes(pool, segment, stream));
    }
}

template <class Container>
Container *Adopt(std::vector<std::unique_ptr<Container>> &list, std::mutex &mutex, std::unique_ptr<Container> made) {
    std::lock_guard lock(mutex);
    // The list holds pointers, so an object keeps its address while the vector grows or shrinks.
    return list.emplace_back(std::move(made)).get();
}

} // namespace

VertexBufferMgr::VertexBufferMgr() = default;

VertexBufferMgr &VertexBufferMgr::Instance() {
    // Allocated and never deleted, so a release that arrives while other static objects are being
    // destroyed still finds the manager.
    static VertexBufferMgr &manager = *new VertexBufferMgr;
    return manager;
}

// --- Creation and release

IVertexFormat *VertexBufferMgr::GetVertexFormat(const VertexFormatDesc &desc) {
    if (!desc.layout && !desc.userMemory) return nullptr;
    std::lock_guard lock(mutex_);
    // Matching descriptions share one format, so its pointer can serve many buffers and pools. A
    // format cannot be released singly; it stays at least until ReleaseAll.
    for (const auto &format : formats_)
        if (format->Matches(desc)) return format.get();
    return formats_.emplace_back(std::make_unique<VertexFormat>(desc)).get();
}

IVertexBuffer *VertexBufferMgr::CreateVertexBuffer(IVertexFormat *format, std::string_view name) {
    return Adopt(buffers_, mutex_, std::make_unique<VertexBuffer>(static_cast<VertexFormat *>(format), name));
}

IVertexPool *VertexBufferMgr::CreateVertexPool(IVertexFormat *format, device::PrimitiveType type, SegmentSize size,
                                               std::string_view name) {
    // A pool is built on a reference to its format, so null is refused. CreateVertexBuffer accepts
    // null, because a vertex buffer can get its format later.
    if (!format) return nullptr;
    return Adopt(pools_, mutex_,
                 std::make_unique<VertexPool>(static_cast<VertexFormat &>(*format), type, size,
                                              g_renderSwitches.dynamicBatching, name));
}

IVertexPoolDynamic *VertexBufferMgr::CreateDynamicVertexPool(uint32_t vertexBytes, uint32_t indexCount,
                                                             std::string_view name) {
    return Adopt(dynamicPools_, mutex_, std::make_unique<VertexPoolDynamic>(vertexBytes, indexCount, name));
}

// Searches from the newest to the oldest, because new objects are the most likely to be destroyed.
template <class Container>
void VertexBufferMgr::Destroy(std::vector<std::unique_ptr<Container>> &list, const Container *container) {
    std::unique_ptr<Container> doomed; // deleted after unlocking
    std::lock_guard lock(mutex_);
    // After ReleaseAll the object is no longer in its list, only here under its address.
    if (orphans_.erase(container)) return;
    const auto found = std::ranges::find(list.rbegin(), list.rend(), container, &std::unique_ptr<Container>::get);
    if (found == list.rend()) return;
    doomed = std::move(*found);
    // The base of a reverse iterator lies one element further on, hence the step. If the third of
    // four elements is found, found.base() points to the fourth, and std::next(found).base() to
    // the third.
    list.erase(std::next(found).base());
}

void VertexBufferMgr::DestroyVertexBuffer(VertexBuffer *buffer) { Destroy(buffers_, buffer); }
void VertexBufferMgr::DestroyVertexPool(VertexPool *pool) { Destroy(pools_, pool); }
void VertexBufferMgr::DestroyVertexPoolDynamic(VertexPoolDynamic *pool) { Destroy(dynamicPools_, pool); }

void VertexBufferMgr::OnDeviceLost() {
    std::lock_guard lock(mutex_);
    // Only the pools give up their device buffers here; the objects in buffers_ keep theirs.
    for (const auto &pool : pools_) pool->ReleaseDeviceBuffers();
    for (const auto &pool : dynamicPools_) pool->ReleaseDeviceBuffers();
}

void VertexBufferMgr::ReleaseAll() {
    if (!device::KivoDevice::Current()) return;
    std::lock_guard lock(mutex_);
    const auto abandon = [this](auto &list) {
        // The exchange leaves the member list empty at once, while the loop walks the old
        // contents.
        for (auto &object : std::exchange(list, {})) {
            object->ReleaseDeviceBuffers();
            const void *address = object.get();
            orphans_.emplace(address, std::move(object));
        }
    };
    abandon(buffers_);
    abandon(pools_);
    abandon(dynamicPools_);
    for (const auto &format : formats_) format->ReleaseDeclarations();
    // Orphaned pools still refer to their formats, so the formats must live on with them. Without
    // orphans, clear deletes the formats; otherwise it only removes the emptied pointers.
    if (!orphans_.empty()) std::ranges::move(formats_, std::back_inserter(orphanFormats_));
    formats_.clear();
}

// --- Every frame

void VertexBufferMgr::BeginFrame() {
    // VertexBuffer::Draw stores this number, and UpdateStats compares it to find the buffers that
    // were drawn since this call.
    ++frame_;
    std::lock_guard lock(mutex_);
    for (const auto &pool : pools_) pool->BeginFrame();
    for (const auto &pool : dynamicPools_) pool->Reset();
}

void VertexBufferMgr::CommitAll() {
    utils::PerfScope<"VertexCommit"> scope;
    std::lock_guard lock(mutex_);
    for (const auto &pool : pools_) pool->Commit();
    for (const auto &pool : dynamicPools_) pool->CommitAllBuffers();
}

// --- Statistics

uint64_t VertexBufferMgr::CountVertexBytes() const {
    // Takes no lock itself: the caller must hold mutex_, as UpdateStats and WriteReport do. One
    // MemoryCount covers all vertex buffers, so a resource they share counts once, while pools are
    // added segment by segment.
    MemoryCount meshes;
    for (const auto &buffer : buffers_) meshes.AddVertices(*buffer);
    uint64_t bytes = meshes.GetBytes();
    for (const auto &pool : dynamicPools_) bytes += pool->GetVertexMemorySize();
    for (const auto &pool : pools_)
        for (uint32_t segment : pool->GetVertexSegments().GetLive())
            for (uint32_t stream = 0; stream < device::kStreamCount; ++stream)
                bytes += GetStreamBytes(*pool, segment, stream);
    return bytes;
}

void VertexBufferMgr::UpdateStats() {
    utils::IPerfSystem *profiler = common::g_interfaces.perfSystem;
    if (!profiler) return;
    MemoryCount vertices, indices;
    std::unique_lock lock(mutex_);
    for (const auto &buffer : buffers_) {
        // If frame_ is 12, a buffer last drawn in frame 11 adds nothing to the two frame counters,
        // but is still part of the total.
        if (buffer->GetLastDrawnFrame() != frame_) continue;
        vertices.AddVertices(*buffer);
        indices.Add(buffer->GetIndexResource());
    }
    const uint64_t total = CountVertexBytes();
    lock.unlock();
    // The counters are looked up by name only once, in the first call that has a profiler. Later
    // calls reuse the references.
    static utils::IPerfCounter &drawnVertices = *profiler->GetCounter("FrameVRam_Vertex");
    static utils::IPerfCounter &drawnIndices = *profiler->GetCounter("FrameVRam_Index");
    static utils::IPerfCounter &allVertices = *profiler->GetCounter("VRam_VertexPool");
    drawnVertices.Add(double(vertices.GetBytes()), 0);
    drawnIndices.Add(double(indices.GetBytes()), 0);
    allVertices.Add(double(total), 0);
}

void VertexBufferMgr::WriteReport(const utils::XmlDoc &parent) {
    std::lock_guard lock(mutex_);
    const utils::XmlDoc report = parent.AddChild("VertexInfomation");
    // Divides twice by 1024, so 3145728 bytes are written as 3.
    report->SetAttributeFloat("", "TotalSize(MB)", float(CountVertexBytes()) / 1024 / 1024);

    utils::XmlDoc section = report.AddChild("DynamicVertexPool");
    for (const auto &pool : dynamicPools_) {
        const utils::XmlDoc entry = section.AddChild("DynamicVertexPool");
        entry->SetAttributeString("", "id", pool->GetName());
        WriteSize(entry, pool->GetVertexMemorySize());
    }
    section = report.AddChild("VertexPool");
    for (const auto &pool : pools_) WritePool(*pool, section);
    section = report.AddChild("VertexBuffer");
    for (const auto &buffer : buffers_) {
        // A new count for each buffer: a resource shared by two buffers appears in full in both
        // entries, so the entries can add up to more than the total above.
        MemoryCount count;
        count.AddVertices(*buffer);
        const utils::XmlDoc entry = section.AddChild("VertexBuffer");
        entry->SetAttributeString("", "id", buffer->GetName());
        WriteSize(entry, count.GetBytes());
    }
}

} // namespace kivo::render
