/*
 * Hands out memory for geometry that lasts one frame, and draws it. Each of the two chains, for
 * vertices and for indices, fills buffers of a fixed size one after the other; a record notes
 * where a draw's data lies in them. Callers add a draw, write through the pointers of its record,
 * and draw it by its id after the commit. Reset makes all ids and pointers invalid, but keeps the
 * buffers and the record list for reuse.
 */
#include "engine/render/geometry/VertexPoolDynamic.h"

#include "engine/common/log/LogPrint.h"
#include "engine/render/geometry/PrimitiveCounts.h"
#include "engine/render/geometry/VertexBufferMgr.h"
#include "engine/render/geometry/VertexFormat.h"

#include <utility>

namespace kivo::render {

// The limit keeps the size in bytes within 32 bits: 2147483647 indices give 4294967294 bytes,
// while one more would wrap to 0.
VertexPoolDynamic::VertexPoolDynamic(uint32_t vertexBytes, uint32_t indexCount, std::string_view name)
    : vertices_{rm::ResourceType::VertexBuffer, vertexBytes}, indices_{rm::ResourceType::IndexBuffer,
                                                                       std::min(indexCount, ~0u / 2) *
                                                                           uint32_t(sizeof(uint16_t))},
      name_(name) {}

void VertexPoolDynamic::Release() { VertexBufferMgr::Instance().DestroyVertexPoolDynamic(this); }

// --- Memory

inline std::byte *VertexPoolDynamic::Chain::Take(uint64_t bytes) {
    // A request must lie in one buffer. With 100 of 1000 bytes left, a request for 200 opens the
    // next buffer, and the 100 stay unused in this frame. One for 1001 fails without opening
    // anything.
    if (!next || bytes > uint64_t(end - next)) [[unlikely]]
        if (bytes > bufferSize || !OpenNext()) return nullptr;
    return std::exchange(next, next + bytes);
}

bool VertexPoolDynamic::Chain::OpenNext() {
    // `opened` counts the buffers used since Reset. A new one is created only when all existing
    // ones are in use.
    if (opened == buffers.size()) {
        auto buffer = std::make_unique<StagedBuffer>(type, bufferSize);
        if (!buffer->GetData()) return false;
        buffers.push_back(std::move(buffer));
    }
    // Must run before `opened` and `next` change, because it reads the fill level of the previous
    // buffer from them.
    MarkUsed();
    StagedBuffer &buffer = *buffers[opened++];
    if (maps) buffer.Map();
    next = buffer.GetData();
    end = next + bufferSize;
    return true;
}

// A mapped buffer can't take more data after the commit, so the next Take opens another one, which
// stays unmapped. An unmapped buffer is simply filled further.
void VertexPoolDynamic::Chain::Close() {
    maps = false;
    if (opened && buffers[opened - 1]->IsMapped()) next = end = nullptr;
}

void VertexPoolDynamic::Chain::MarkUsed() {
    if (!next) return;
    StagedBuffer &open = *buffers[opened - 1];
    // Reports just what was added since the last call: at byte 600 with 400 reported, it takes
    // 200. Repeated calls add nothing.
    open.Take(uint32_t(next - open.GetData()) - open.GetUsed());
}

// --- Records

inline uint64_t VertexPoolDynamic::GetIndexBytes(device::PrimitiveType type, uint32_t primitiveCount) const {
    return HasIndices() ? IndicesForPrimitives(type, primitiveCount) * sizeof(uint16_t) : 0;
}

// Inlined, because otherwise `vertices` is passed on the stack, where reading it has to wait for all that the caller
// has just written.
[[gnu::always_inline]] inline int32_t VertexPoolDynamic::Append(Vertices vertices, uint32_t primitiveCount,
                                                                device::PrimitiveType type) {
    std::byte *indices = HasIndices() ? indices_.Take(GetIndexBytes(type, primitiveCount)) : nullptr;
    if (HasIndices() && !indices) return -1;
    if (recordCount_ == records_.size()) [[unlikely]]
        records_.emplace_back();
    // Without indices, `opened` is 0 and the buffer number wraps around. It is read only if
    // HasIndices.
    records_[recordCount_] = Record{vertices, indices, primitiveCount, uint32_t(indices_.opened - 1), type};
    return int32_t(recordCount_++);
}

int32_t VertexPoolDynamic::AddDraw(uint32_t vertexCount, uint32_t primitiveCount, IVertexFormat &format,
                                   device::PrimitiveType type) {
    auto &own = static_cast<VertexFormat &>(format);
    type = ToKnownType(type);
    // Checked before vertices are taken, since those can't be given back until Reset.
    if (GetIndexBytes(type, primitiveCount) > indices_.bufferSize) return -1;
    std::byte *vertices = vertices_.Take(uint64_t(own.GetStreamStride(0)) * vertexCount);
    return vertices ? Append({vertices, &own, vertexCount, uint32_t(vertices_.opened - 1)}, primitiveCount, type) : -1;
}

bool VertexPoolDynamic::ExtendDraw(int32_t id, uint32_t vertexCount, uint32_t primitiveCount) {
    // Only the newest record can grow, because its data lies at the end of the chains. Once it is
    // committed it must stay as it is: CommitAllBuffers notices new data by the number of records
    // alone.
    if (!Has(id) || Has(id + 1) || committedRecords_ == recordCount_) return false;
    Record &record = records_[size_t(id)];
    const uint64_t stride = record.vertices.format->GetStreamStride(0);
    const uint64_t vertexBytes = stride * vertexCount, indexBytes = GetIndexBytes(record.type, primitiveCount);
    // Both chains are checked before either moves, so a failure changes nothing. With a stride of
    // 20, a record of 4 vertices must end 80 bytes after its start, exactly at `next`; 2 more
    // vertices then move `next` by 40.
    if (record.vertices.data + stride * record.vertices.count != vertices_.next ||
        vertexBytes > uint64_t(vertices_.end - vertices_.next) || indexBytes > uint64_t(indices_.end - indices_.next))
        return false;
    vertices_.next += vertexBytes;
    indices_.next += indexBytes;
    record.vertices.count += vertexCount;
    record.primitiveCount += primitiveCount;
    return true;
}

int32_t VertexPoolDynamic::AddDrawSharingVertices(int32_t record, uint32_t primitiveCount, device::PrimitiveType type) {
    if (!Has(record)) return -1;
    // The new record points to the same vertices and takes only index memory. Append gets a copy,
    // which matters because it may grow `records_` and so move the source.
    return Append(records_[size_t(record)].vertices, primitiveCount, ToKnownType(type));
}

// After the commit, mapped memory belongs to the device again.
bool VertexPoolDynamic::MayWrite(int32_t id) const {
    if (!Has(id) || uint32_t(id) >= committedRecords_) return Has(id);
    const Record &record = records_[size_t(id)];
    return !vertices_.buffers[record.vertices.buffer]->IsMapped() &&
           !(HasIndices() && indices_.buffers[record.indexBuffer]->IsMapped());
}

void *VertexPoolDynamic::GetVertexPointer(int32_t record) {
    return MayWrite(record) ? records_[size_t(record)].vertices.data : nullptr;
}

uint16_t *VertexPoolDynamic::GetIndexPointer(int32_t record) {
    return MayWrite(record) ? reinterpret_cast<uint16_t *>(records_[size_t(record)].indices) : nullptr;
}

// --- Every frame

void VertexPoolDynamic::Reset() {
    recordCount_ = committedRecords_ = 0;
    for (Chain *chain : {&vertices_, &indices_}) {
        for (const auto &buffer : chain->buffers) buffer->Reset();
        chain->opened = 0;
        chain->next = chain->end = nullptr;
        chain->maps = true;
    }
}

void VertexPoolDynamic::CommitAllBuffers() {
    // Returns at once if no record was added since the last commit, so Draw can call this every
    // time.
    if (std::exchange(committedRecords_, recordCount_) == recordCount_) return;
    vertices_.MarkUsed();
    indices_.MarkUsed();
    for (const auto &buffer : vertices_.buffers) {
        if (!buffer->CreateDeviceBuffer()) common::LogError("Failed to create vertex buffer");
        if (!buffer->Flush()) common::LogError("VertexPoolDynamic::CommitAllBuffers Failed to lock vertex segment.");
    }
    for (const auto &buffer : indices_.buffers)
        if (!buffer->CreateDeviceBuffer() || !buffer->Flush())
            common::LogError("VertexPoolDynamic::CommitAllBuffers Failed to lock index segment.");
    vertices_.Close();
    indices_.Close();
}

void VertexPoolDynamic::ReleaseDeviceBuffers() {
    bool wasMapped = false;
    for (Chain *chain : {&vertices_, &indices_})
        for (const auto &buffer : chain->buffers) {
            wasMapped |= buffer->IsMapped();
            buffer->ReleaseDeviceBuffer();
        }
    record_.ReleaseBuffers();
    // Makes the next commit upload the remaining records again.
    committedRecords_ = 0;
    if (wasMapped) Reset(); // the records of this frame were in the mapped memory
}

void VertexPoolDynamic::Draw(const DrawRequest &request) {
    CommitAllBuffers(); // what a render step has added after the frame's commit
    for (int32_t id : request.indices) {
        if (!Has(id)) continue;
        const Record &record = records_[size_t(id)];
        const StagedBuffer &vertices = *vertices_.buffers[record.vertices.buffer];
        if (!vertices.GetDeviceBuffer() || !record_.Begin(*record.vertices.format, record.type, HasIndices(), request))
            continue;
        // All streams start at the record's first vertex, so the range needs no `firstVertex`.
        for (uint32_t stream = 0; stream < record.vertices.format->GetStreamCount(); ++stream)
            record_.SetStream(stream, vertices.GetDeviceBuffer(), uint32_t(record.vertices.data - vertices.GetData()));

        DrawRange range{.primitiveCount = record.primitiveCount, .vertexCount = record.vertices.count};
        if (HasIndices()) {
            const StagedBuffer &indices = *indices_.buffers[record.indexBuffer];
            record_.SetIndexBuffer(indices.GetDeviceBuffer());
            // From bytes to indices: an offset of 600 bytes is index 300.
            range.startIndex = uint32_t(size_t(record.indices - indices.GetData()) / sizeof(uint16_t));
        } else {
            // Without indices, the vertices limit the count: 7 vertices of a triangle list give at
            // most 2 triangles.
            range.primitiveCount =
                std::min(range.primitiveCount, PrimitivesForIndices(record.type, record.vertices.count));
        }
        record_.Draw(range);
    }
}

} // namespace kivo::render
