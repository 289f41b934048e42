#include "engine/render/geometry/VertexPoolDynamic.h"

#include "engine/common/log/LogPrint.h"
#include "engine/render/geometry/PrimitiveCounts.h"
#include "engine/render/geometry/VertexBufferMgr.h"
#include "engine/render/geometry/VertexFormat.h"

namespace kivo::render {

VertexPoolDynamic::VertexPoolDynamic(uint32_t vertexBytes, uint32_t indexCount, std::string_view name)
    : vertices_{rm::ResourceType::VertexBuffer, vertexBytes}, indices_{rm::ResourceType::IndexBuffer,
                                                                       std::min(indexCount, ~0u / 2) *
                                                                           uint32_t(sizeof(uint16_t))},
      name_(name) {}

void VertexPoolDynamic::Release() { VertexBufferMgr::Instance().DestroyVertexPoolDynamic(this); }

inline bool VertexPoolDynamic::Chain::Take(uint32_t bytes, Place &out) {
    if (buffers.empty() || !buffers[current]->HasRoom(bytes)) [[unlikely]] {
        if (current + 1 >= buffers.size()) {
            auto buffer = std::make_unique<StagedBuffer>(type, bufferSize);
            if (!buffer->GetData()) return false;
            buffers.push_back(std::move(buffer));
        }
        if (buffers.size() > 1) ++current;
    }
    out = {current, buffers[current]->Take(bytes)};
    return true;
}

int32_t VertexPoolDynamic::AddDraw(uint32_t vertexCount, uint32_t primitiveCount, IVertexFormat &format,
                                   device::PrimitiveType type) {
    Record record{static_cast<VertexFormat *>(&format), {}, {}, vertexCount, primitiveCount, ToKnownType(type)};
    const uint64_t bytes = uint64_t(record.format->GetStreamStride(0)) * vertexCount;
    if (bytes > vertices_.bufferSize || GetIndexBytes(record) > indices_.bufferSize) return -1;
    return vertices_.Take(uint32_t(bytes), record.vertices) ? Append(record) : -1;
}

int32_t VertexPoolDynamic::AddDrawSharingVertices(int32_t source, uint32_t primitiveCount, device::PrimitiveType type) {
    if (!Has(source)) return -1;
    Record record = records_[size_t(source)];
    record.primitiveCount = primitiveCount;
    record.type = ToKnownType(type);
    return GetIndexBytes(record) > indices_.bufferSize ? -1 : Append(record);
}

inline uint64_t VertexPoolDynamic::GetIndexBytes(const Record &record) const {
    return HasIndices() ? IndicesForPrimitives(record.type, record.primitiveCount) * sizeof(uint16_t) : 0;
}

inline int32_t VertexPoolDynamic::Append(Record &record) {
    if (HasIndices() && !indices_.Take(uint32_t(GetIndexBytes(record)), record.indices)) return -1;
    records_.push_back(record);
    return int32_t(records_.size() - 1);
}

void *VertexPoolDynamic::GetVertexPointer(int32_t record) {
    return Has(record) ? vertices_.GetData(records_[size_t(record)].vertices) : nullptr;
}

uint16_t *VertexPoolDynamic::GetIndexPointer(int32_t record) {
    if (!Has(record) || !HasIndices()) return nullptr;
    return reinterpret_cast<uint16_t *>(indices_.GetData(records_[size_t(record)].indices));
}

void VertexPoolDynamic::Reset() {
    records_.clear();
    committedRecords_ = 0;
    for (Chain *chain : {&vertices_, &indices_}) {
        for (const auto &buffer : chain->buffers) buffer->Reset();
        chain->current = 0;
    }
}

void VertexPoolDynamic::CommitAllBuffers() {
    if (std::exchange(committedRecords_, records_.size()) == records_.size()) return;
    for (const auto &buffer : vertices_.buffers) {
        if (!buffer->CreateDeviceBuffer()) common::LogError("Failed to create vertex buffer");
        if (!buffer->Flush()) common::LogError("VertexPoolDynamic::CommitAllBuffers Failed to lock vertex segment.");
    }
    for (const auto &buffer : indices_.buffers)
        if (!buffer->CreateDeviceBuffer() || !buffer->Flush())
            common::LogError("VertexPoolDynamic::CommitAllBuffers Failed to lock index segment.");
}

void VertexPoolDynamic::ReleaseDeviceBuffers() {
    for (Chain *chain : {&vertices_, &indices_})
        for (const auto &buffer : chain->buffers) buffer->ReleaseDeviceBuffer();
    record_.ReleaseBuffers();
    committedRecords_ = 0;
}

void VertexPoolDynamic::Draw(const DrawRequest &request) {
    CommitAllBuffers(); // what a render step has added after the frame's commit
    for (int32_t id : request.indices) {
        if (!Has(id)) continue;
        const Record &record = records_[size_t(id)];
        const auto &vertices = vertices_.buffers[record.vertices.buffer]->GetDeviceBuffer();
        if (!vertices || !record_.Begin(*record.format, record.type, HasIndices(), request)) continue;
        for (uint32_t stream = 0; stream < record.format->GetStreamCount(); ++stream)
            record_.SetStream(stream, vertices, record.vertices.offset);

        DrawRange range{.primitiveCount = record.primitiveCount, .vertexCount = record.vertexCount};
        if (HasIndices()) {
            record_.SetIndexBuffer(indices_.buffers[record.indices.buffer]->GetDeviceBuffer());
            range.startIndex = record.indices.offset / uint32_t(sizeof(uint16_t));
        } else {
            range.primitiveCount =
                std::min(range.primitiveCount, PrimitivesForIndices(record.type, record.vertexCount));
        }
        record_.Draw(range);
    }
}

} // namespace kivo::render
