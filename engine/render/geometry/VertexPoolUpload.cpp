#include "engine/common/log/LogPrint.h"
#include "engine/device/KivoDevice.h"
#include "engine/render/geometry/PrimitiveCounts.h"
#include "engine/render/geometry/StagedBuffer.h"
#include "engine/render/geometry/VertexFormat.h"
#include "engine/render/geometry/VertexPool.h"
#include "engine/rm/KVResource.h"
#include "engine/rm/ResourceManager.h"

// Copies the blocks' arrays to the device buffers of a static pool.

namespace kivo::render {
namespace {

constexpr uint32_t kNone = SegmentTable::kNone;

// Creates a buffer that is updated in parts. Each of its shadow copies must get every write, or be able to catch up.
std::shared_ptr<rm::KVResource> CreateSegmentBuffer(rm::ResourceType type, uint32_t size) {
    const device::KivoDevice &device = *device::KivoDevice::Current();
    const uint32_t shadows = device.GetShadowCount();
    return rm::ResourceManager::Instance().CreateResource(
        DescribeBuffer(type, size),
        {.usage = rm::ResourceUsage::Dynamic,
         .shadows = shadows,
         .historyLimit = shadows > 1 ? 2 * shadows : 0,
         .memoryCopy = shadows > 1 || device.NeedsMemoryCopy(type) || !device.GetCaps().mappableBuffers});
}

// Locks the used part of a buffer as soon as a block needs it. The data of the other blocks is preserved.
class SegmentLock {
public:
    SegmentLock(rm::KVResource &buffer, uint32_t size) : buffer_(buffer), size_(size) {}
    ~SegmentLock() {
        if (data_) buffer_.Unlock();
    }
    SegmentLock(const SegmentLock &) = delete;
    SegmentLock &operator=(const SegmentLock &) = delete;

    template <class T>
    T *Get() {
        if (!data_) data_ = buffer_.Lock({0, size_}, {.history = true});
        if (!data_) common::LogError("Failed to LockWrite vertex segment!");
        return static_cast<T *>(data_);
    }

private:
    rm::KVResource &buffer_;
    const uint32_t size_;
    void *data_ = nullptr;
};

// Stops if `visit` returns false.
template <class Visit>
bool ForEachBlock(const SegmentTable &table, uint32_t segment, Visit visit) {
    for (uint32_t id = table.Get(segment).head; id != kNone; id = table.GetPlacement(id).next)
        if (!visit(id)) return false;
    return true;
}

} // namespace

// Data that cannot be uploaded stays dirty: it is not drawn, and the next commit tries again.
void VertexPool::Upload() {
    if (!device::KivoDevice::Current()) return;
    record_.ReleaseBuffers(); // some buffers may be replaced
    lastDrawn_ = kNone;
    bool created = true, written = true;
    auto upload = [&](Side &side, auto create, auto write) {
        for (uint32_t segment = 0; segment < side.table.GetIdCount(); ++segment) {
            Storage &storage = side.GetStorage(segment);
            if (!side.table.IsLive(segment)) {
                storage = {};
            } else if (storage.capacity != side.table.Get(segment).capacity && !(this->*create)(segment)) {
                created = false;
            } else if (storage.dirty) {
                storage.dirty = !(this->*write)(segment);
                written &= !storage.dirty;
            }
        }
    };
    upload(vertices_, &VertexPool::CreateVertexBuffers, &VertexPool::WriteVertices);
    upload(indices_, &VertexPool::CreateIndexBuffer, &VertexPool::WriteIndices);
    state_ = !created ? PoolState::NoBuffers : written ? PoolState::Committed : PoolState::Created;
    changed_ = false;
}

void VertexPool::ReleaseDeviceBuffers() {
    vertices_.storage.clear();
    indices_.storage.clear();
    record_.ReleaseBuffers();
    state_ = PoolState::NoBuffers;
    changed_ = true;
}

// --- Vertices

bool VertexPool::CreateVertexBuffers(uint32_t segment) {
    const uint32_t capacity = vertices_.table.Get(segment).capacity;
    Storage &storage = vertices_.storage[segment];
    storage = {.buffers = std::vector<Buffer>(format_.GetStreamCount()), .dirty = true};
    for (uint32_t stream = 0; stream < storage.buffers.size(); ++stream) {
        const uint32_t stride = format_.GetStreamStride(stream);
        if (!stride) continue;
        storage.buffers[stream] = CreateSegmentBuffer(rm::ResourceType::VertexBuffer, capacity * stride);
        if (storage.buffers[stream]) continue;
        common::LogError(format_.IsLate(stream) ? "Failed to create vertex buffer!" : "Failed to create vertex buffer");
        return false;
    }
    storage.capacity = capacity;
    return ForEachBlock(vertices_.table, segment, [&](uint32_t id) {
        blocks_[id].dirtyStreams = GeometryBlock::kAllStreams;
        return true;
    });
}

bool VertexPool::WriteVertices(uint32_t segment) {
    const SegmentTable &table = vertices_.table;
    for (uint32_t stream = 0; stream < format_.GetStreamCount(); ++stream) {
        const uint32_t stride = format_.GetStreamStride(stream);
        if (!stride) continue;
        const auto bit = uint8_t(1 << stream);
        SegmentLock lock(*vertices_.storage[segment].buffers[stream], table.Get(segment).used * stride);
        const bool done = ForEachBlock(table, segment, [&](uint32_t id) {
            GeometryBlock &block = blocks_[id];
            if (!(block.dirtyStreams & bit) || !block.hasVertices || !block.vertexCount) return true;
            auto *data = lock.Get<std::byte>();
            if (!data) return false;
            block.WriteStream(format_.GetLayout(), stream, data + table.GetPlacement(id).start * stride);
            block.dirtyStreams &= uint8_t(~bit);
            return true;
        });
        if (!done) return false;
    }
    return true;
}

// --- Indices

// Space for the indices of one primitive. This is enough for any block, because a strip needs no more indices than the
// same number of separate primitives.
uint32_t VertexPool::GetIndicesPerUnit() const { return uint32_t(IndicesForPrimitives(type_, 1)); }

bool VertexPool::CreateIndexBuffer(uint32_t segment) {
    const uint32_t capacity = indices_.table.Get(segment).capacity;
    const uint32_t size = capacity * GetIndicesPerUnit() * sizeof(uint16_t);
    Storage &storage = indices_.storage[segment];
    storage = {.buffers = {CreateSegmentBuffer(rm::ResourceType::IndexBuffer, size)}, .dirty = true};
    if (!storage.buffers[0]) return false;
    storage.capacity = capacity;
    return ForEachBlock(indices_.table, segment, [&](uint32_t id) { return blocks_[id].indicesDirty = true; });
}

bool VertexPool::WriteIndices(uint32_t segment) {
    const SegmentTable &table = indices_.table;
    const uint32_t unit = GetIndicesPerUnit();
    SegmentLock lock(*indices_.storage[segment].buffers[0], table.Get(segment).used * unit * sizeof(uint16_t));
    uint32_t end = 0; // end of the indices written so far, in draw-list mode
    auto write = [&](uint32_t id) {
        GeometryBlock &block = blocks_[id];
        if (!block.indicesDirty || !block.indices || !block.primitiveCount || !vertices_.table.IsPlaced(id))
            return true;
        auto *data = lock.Get<uint16_t>();
        if (!data) return false;
        const auto count = uint32_t(IndicesForPrimitives(type_, block.primitiveCount));
        block.indexStart = drawListMode_ ? end : table.GetPlacement(id).start * unit;
        block.WriteIndices(count, vertices_.table.GetPlacement(id).start, data + block.indexStart);
        block.indicesDirty = false;
        end += count;
        return true;
    };
    if (drawListMode_) {
        // Write all indices again, those of the listed blocks first. These may overwrite the old indices of the others.
        ForEachBlock(table, segment, [&](uint32_t id) { return blocks_[id].indicesDirty = true; });
        for (uint32_t id : drawOrder_)
            if (table.GetPlacement(id).segment == segment && !write(id)) return false;
    }
    return ForEachBlock(table, segment, write);
}

} // namespace kivo::render
