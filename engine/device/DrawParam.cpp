/*
 * Holds the state of draw calls and resolves their buffers to device objects. Callers fill the
 * slots and the index buffer, then Prepare commits each buffer and stores the resulting pointer
 * for the current frame. Plain copies share one BufferSlots object, so a buffer set through one
 * copy shows up in the others; Clone separates them.
 */
#include "engine/device/DrawParam.h"

#include "engine/device/IVertexFormat.h"
#include "engine/rm/BufferImpl.h"
#include "engine/rm/KVResource.h"

namespace kivo::device {
namespace {

template <class Param>
std::shared_ptr<DrawParam> MakeClone(const Param &param) {
    auto clone = std::make_shared<Param>(param);
    // The copy above still shares the slots. Copying them lets the clone change buffers without
    // affecting the original; the buffers themselves stay shared.
    if (param.slots) clone->slots = std::make_shared<BufferSlots>(*param.slots);
    return clone;
}

} // namespace

uint32_t GetPrimitiveVertexCount(PrimitiveType type, uint32_t primitiveCount) {
    switch (type) {
    case PrimitiveType::LineList:
        return 2 * primitiveCount;
    case PrimitiveType::LineStrip:
        return primitiveCount + 1;
    case PrimitiveType::TriangleList:
        return 3 * primitiveCount;
    case PrimitiveType::TriangleStrip:
    case PrimitiveType::TriangleFan:
        // Each primitive after the first adds one vertex: 4 triangles need 6 vertices here, but 12
        // in a list.
        return primitiveCount + 2;
    default:
        return primitiveCount;
    }
}

BufferSlots::BufferSlots(const StreamAssignment &assignment) : vertexSize_(assignment.GetVertexSize()) {
    for (uint32_t stream = 0; stream < kStreamCount; ++stream) {
        const StreamAssignment::Stream &layout = assignment.GetStream(stream);
        if (layout.elementIndices.empty()) continue;
        slots_[stream].used = true;
        slots_[stream].stride = layout.stride;
        ++usedCount_;
    }
}

bool BufferSlots::SetBuffer(uint32_t stream, std::shared_ptr<rm::KVResource> buffer, uint32_t offset) {
    if (stream >= kStreamCount || !slots_[stream].used) return false;
    slots_[stream].buffer = std::move(buffer);
    slots_[stream].offset = offset;
    // The old pointer belongs to the previous buffer, so it stays null until the next Prepare.
    slots_[stream].impl = nullptr;
    return true;
}

void BufferSlots::ClearBuffers() {
    for (Slot &slot : slots_) {
        slot.buffer.reset();
        slot.impl = nullptr;
    }
}

// `stream` must be below kStreamCount. With 100 bytes, an offset of 20 and a stride of 32, the
// result is 2.
uint32_t BufferSlots::GetVertexCount(uint32_t stream, uint32_t byteSize) const {
    const Slot &slot = slots_[stream];
    if (!slot.buffer || !slot.stride) return 0;
    if (!byteSize) byteSize = slot.buffer->GetImpl().GetSize();
    // The comparison keeps the unsigned subtraction from wrapping when the offset is at or past
    // the end.
    return byteSize > slot.offset ? (byteSize - slot.offset) / slot.stride : 0;
}

void BufferSlots::Prepare() {
    for (Slot &slot : slots_)
        if (slot.buffer) slot.impl = rm::As<rm::VertexBufferImpl>(slot.buffer->Commit());
}

const common::SharedString &DrawParam::NoName() {
    static const common::SharedString none;
    return none;
}

void DrawParam::Reset() { format.reset(); }

void DrawVerticeParam::Reset() {
    DrawParam::Reset();
    // Keeps the slots and their strides, so new buffers can be set for the same layout. This also
    // empties the slots of copies that share them.
    if (slots) slots->ClearBuffers();
}

// Each concrete class needs its own override, since MakeClone creates exactly the type it is
// given.
std::shared_ptr<DrawParam> DrawVerticeParam::Clone() const { return MakeClone(*this); }
std::shared_ptr<DrawParam> DrawIndiceParam::Clone() const { return MakeClone(*this); }
std::shared_ptr<DrawParam> DrawIndiceInstanceParam::Clone() const { return MakeClone(*this); }

void DrawVerticeParam::Prepare() {
    if (slots) slots->Prepare();
}

DrawIndiceParam::DrawIndiceParam(const DrawVerticeParam &other) {
    format = other.format;
    primitiveType = other.primitiveType;
    primitiveCount = other.primitiveCount;
    baseVertex = other.baseVertex;
    // Shares the slots with `other`; only Clone makes separate ones.
    slots = other.slots;
    // The device pointer is not copied, so Prepare has to run before the new object is drawn.
    if (auto *indexed = dynamic_cast<const DrawIndiceParam *>(&other)) {
        indexBuffer = indexed->indexBuffer;
        minIndex = indexed->minIndex;
        vertexCount = indexed->vertexCount;
        startIndex = indexed->startIndex;
    }
}

void DrawIndiceParam::Reset() {
    DrawVerticeParam::Reset();
    indexBuffer.reset();
    indexImpl = nullptr;
}

void DrawIndiceParam::Prepare() {
    DrawVerticeParam::Prepare();
    if (indexBuffer) indexImpl = rm::As<rm::IndexBufferImpl>(indexBuffer->Commit());
}

} // namespace kivo::device
