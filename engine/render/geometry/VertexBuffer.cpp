/*
 * Holds a vertex format, vertex streams and an index buffer, and draws ranges of them through a
 * DrawRecord. The setters only store what they get; Draw passes it on to record_ and then issues
 * the ranges. The record keeps the buffers of the last draw alive, so a setter that replaces one
 * also makes the record let go of them. A cloned draw with the same base vertex skips the binding.
 */
#include "engine/render/geometry/VertexBuffer.h"

#include "engine/common/log/LogPrint.h"
#include "engine/render/geometry/PrimitiveCounts.h"
#include "engine/render/geometry/VertexBufferMgr.h"
#include "engine/render/geometry/VertexFormat.h"

namespace kivo::render {
namespace {

void RefuseUserMemory() { common::LogError("Draw From User Memory Is Deprecated"); }

} // namespace

VertexBuffer::VertexBuffer(VertexFormat *format, std::string_view name)
    : format_(format), streams_(format ? format->GetStreamCount() : 0), name_(name) {
    if (format && format->IsUserMemory()) common::LogError("m_usermem_enable is deprecated");
}

void VertexBuffer::Release() { VertexBufferMgr::Instance().DestroyVertexBuffer(this); }

void VertexBuffer::ReleaseDeviceBuffers() {
    // A null format has no streams, so this also empties streams_ and releases the buffers of the
    // record.
    SetVertexFormat(nullptr);
    indexBuffer_.reset();
}

void VertexBuffer::SetPrimitiveType(device::PrimitiveType type) { type_ = ToKnownType(type); }

IVertexFormat *VertexBuffer::GetVertexFormat() const { return format_; }

void VertexBuffer::SetVertexFormat(IVertexFormat *format) {
    format_ = static_cast<VertexFormat *>(format);
    // Streams that exist in both formats keep their buffer and offset; only the surplus is
    // dropped.
    streams_.resize(format_ ? format_->GetStreamCount() : 0);
    record_.ReleaseBuffers();
    if (format_ && format_->IsUserMemory()) RefuseUserMemory();
}

bool VertexBuffer::SetStream(uint32_t stream, std::shared_ptr<rm::KVResource> buffer, uint32_t offset) {
    if (stream >= streams_.size()) return false;
    if (streams_[stream].buffer != buffer) record_.ReleaseBuffers(); // or the old one would live on until the next draw
    streams_[stream] = {std::move(buffer), offset};
    return true;
}

bool VertexBuffer::SetStreamBySemantic(device::Semantic semantic, std::shared_ptr<rm::KVResource> buffer,
                                       uint32_t offset) {
    // The semantic leads to an element of the layout, and the element to the stream that SetStream
    // fills. Fails without a format, or if the layout lacks the semantic.
    const int32_t element = format_ ? format_->GetLayout().GetElements().Find(semantic) : -1;
    return element >= 0 &&
           SetStream(format_->GetLayout().GetAssign(uint32_t(element)).stream, std::move(buffer), offset);
}

void VertexBuffer::SetIndexBuffer(std::shared_ptr<rm::KVResource> buffer) {
    if (indexBuffer_ != buffer) record_.ReleaseBuffers();
    indexBuffer_ = std::move(buffer);
}

void VertexBuffer::Draw(const DrawRequest &request) {
    // A clone of the last draw: the streams are already bound as this range needs them.
    const bool isPlain = request.ranges.size() == 1 && request.ranges[0].primitiveCount && !request.instances;
    // Only the base vertex is compared here, so request.clone has to vouch that the format,
    // streams and index buffer are those of the last draw.
    if (request.clone && isPlain && boundBase_ == request.ranges[0].baseVertex)
        return record_.Draw(request.ranges[0], true);
    // Cleared before the early returns, so that no clone can follow a draw that bound nothing.
    boundBase_.reset();

    if (!format_ || request.ranges.empty()) return;
    if (format_->IsUserMemory()) return RefuseUserMemory();
    if (!record_.Begin(*format_, type_, format_->IsIndexed(), request)) return;
    lastDrawnFrame_ = VertexBufferMgr::Instance().GetFrame();
    for (uint32_t stream = 0; stream < streams_.size(); ++stream)
        record_.SetStream(stream, streams_[stream].buffer, streams_[stream].offset);
    record_.SetIndexBuffer(indexBuffer_);

    DrawRange range = request.ranges.front();
    for (const DrawRange &next : request.ranges.subspan(1)) {
        // A range is drawn only when the next one cannot be joined to it. If the second of three
        // ranges joins the first and the third does not, the loop draws the first two with one
        // call, and the call after the loop draws the third.
        if (JoinRanges(range, next, type_, format_->IsIndexed())) continue;
        record_.Draw(range);
        range = next;
    }
    record_.Draw(range);
    // After several ranges, an empty range, an instanced draw or a draw without indices,
    // boundBase_ stays unset and the next draw binds everything again.
    if (isPlain && format_->IsIndexed()) boundBase_ = range.baseVertex;
}

} // namespace kivo::render
