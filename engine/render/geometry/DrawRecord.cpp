/*
 * Fills the parameters of a draw call and passes them to the device. There is one parameter object
 * each for plain, indexed and instanced draws, and they share one set of buffer slots. Begin must
 * succeed first, as it chooses the current object and the layout; then streams and the index
 * buffer are set, and Draw sends a range. Buffers that have not changed are not set again.
 * JoinRanges is independent of this and merges neighboring ranges into one draw.
 */
#include "engine/render/geometry/DrawRecord.h"

#include "engine/device/KivoDevice.h"
#include "engine/render/FrameCounters.h"
#include "engine/render/geometry/InstanceInfo.h"
#include "engine/render/geometry/PrimitiveCounts.h"
#include "engine/render/geometry/VertexFormat.h"

namespace kivo::render {

bool DrawRecord::Begin(VertexFormat &format, device::PrimitiveType type, bool indexed, const DrawRequest &request) {
    const auto *instances = static_cast<const InstanceInfo *>(request.instances);
    // Instancing needs an index buffer and at least one instance. The failure checks come before
    // any change, so a refused call leaves the record as it was.
    if (instances && (!indexed || !instances->GetInstanceCount())) return false;
    const InstanceLayout variant = instances ? instances->GetLayoutVariant() : InstanceLayout::None;
    const std::shared_ptr<device::IVertexFormat> &declaration = format.GetDeclaration(variant);
    if (!declaration || !device::KivoDevice::Current()) return false;

    // Must precede Select, which gives slots_ to a parameter object that it creates.
    UseLayout(format.GetLayout(variant));
    if (instances) {
        Select(instanced_);
        BindInstances(*instances);
    } else if (indexed) {
        Select(indexed_);
    } else {
        Select(plain_);
    }
    static const common::SharedString noName;
    if (current_->format != declaration) current_->format = declaration;
    current_->primitiveType = type;
    // A missing name is replaced too, or the object would keep the name from its previous draw.
    current_->modelName = request.modelName ? *request.modelName : noName;
    current_->materialName = request.materialName ? *request.materialName : noName;
    return true;
}

// Layouts are compared by address, so the caller's layout must stay in place. The slots are
// overwritten in place because the parameter objects share them. Buffers of the former layout are
// not carried over and must be set again.
void DrawRecord::UseLayout(const device::StreamAssignment &layout) {
    if (layout_ == &layout) return;
    layout_ = &layout;
    if (slots_)
        *slots_ = device::BufferSlots(layout);
    else
        slots_ = std::make_shared<device::BufferSlots>(layout);
}

// Creates the object at first use. currentIndexed_ points to the same object as current_, or is
// null for plain draws, which is how the other methods tell them apart.
template <class Param>
void DrawRecord::Select(std::shared_ptr<Param> &param) {
    if (!param) {
        if constexpr (std::is_default_constructible_v<Param>)
            param = std::make_shared<Param>();
        else
            param = std::make_shared<Param>(device::DrawIndiceParam());
        param->slots = slots_;
    }
    if (current_ == param) return;
    current_ = param;
    if constexpr (std::is_base_of_v<device::DrawIndiceParam, Param>)
        currentIndexed_ = param.get();
    else
        currentIndexed_ = nullptr;
}

void DrawRecord::BindInstances(const InstanceInfo &instances) {
    instances.Flush();
    instanced_->instanceCount = instances.GetInstanceCount();
    // Goes through all remaining streams, since SetStream skips those that the layout does not
    // use.
    for (uint32_t stream = kFirstInstanceStream; stream < device::kStreamCount; ++stream)
        SetStream(stream, instances.GetStreamBuffer(stream), instances.GetStreamOffset(stream));
}

void DrawRecord::SetStream(uint32_t stream, const std::shared_ptr<rm::KVResource> &buffer, uint32_t offset) {
    const device::BufferSlots::Slot &slot = slots_->GetSlot(stream);
    if (slot.used && (slot.buffer != buffer || slot.offset != offset)) slots_->SetBuffer(stream, buffer, offset);
}

void DrawRecord::SetIndexBuffer(const std::shared_ptr<rm::KVResource> &buffer) {
    if (currentIndexed_ && currentIndexed_->indexBuffer != buffer) currentIndexed_->indexBuffer = buffer;
}

void DrawRecord::Draw(const DrawRange &range, bool clone) {
    if (!range.primitiveCount || (currentIndexed_ && !currentIndexed_->indexBuffer)) return;
    current_->primitiveCount = range.primitiveCount;
    // For indexed draws this is the offset added to each index, and firstVertex becomes the lowest
    // index. Without indices it is the vertex to start at.
    current_->baseVertex = int32_t(currentIndexed_ ? range.baseVertex : range.firstVertex);
    if (currentIndexed_) {
        currentIndexed_->minIndex = range.firstVertex;
        currentIndexed_->vertexCount = range.vertexCount;
        currentIndexed_->startIndex = range.startIndex;
    }
    device::KivoDevice::Current()->Draw(current_, clone);
    ++g_frameCounters.drawCalls;
    g_frameCounters.primitives += range.primitiveCount;
}

// plain_ needs no step of its own, because its vertex buffers are in the shared slots.
void DrawRecord::ReleaseBuffers() {
    if (slots_) slots_->ClearBuffers();
    if (indexed_) indexed_->Reset();
    if (instanced_) instanced_->Reset();
}

// Extends range only if next directly follows it, and leaves it unchanged otherwise. Strips are
// refused because joining them would add primitives between the two. A triangle list of 4
// primitives from index 6 uses 12 indices, so next must start at 18.
bool JoinRanges(DrawRange &range, const DrawRange &next, device::PrimitiveType type, bool indexed) {
    if (!IsList(type)) return false;
    // 64 bits, so that the sums below cannot wrap around and match by accident.
    const uint64_t length = IndicesForPrimitives(type, range.primitiveCount);
    if (!indexed) {
        if (next.firstVertex != range.firstVertex + length) return false;
    } else {
        if (next.startIndex != range.startIndex + length || next.baseVertex != range.baseVertex) return false;
        // The joined range covers the vertices of both. A vertex count of 0 means all vertices.
        const uint32_t end = std::max(range.firstVertex + range.vertexCount, next.firstVertex + next.vertexCount);
        const bool known = range.vertexCount && next.vertexCount;
        // Needs end from above, which uses the old first vertex. Vertices 10 to 29 and 25 to 39
        // give end 40, first 10 and count 30.
        range.firstVertex = std::min(range.firstVertex, next.firstVertex);
        range.vertexCount = known ? end - range.firstVertex : 0;
    }
    range.primitiveCount += next.primitiveCount;
    return true;
}

} // namespace kivo::render
