/*
 * Copies a block's vertices and indices from the caller's arrays into buffer memory. A stream
 * comes from one ready-made array if it has one, or else is gathered from one array per element.
 * Indices are shifted to where the block's vertices lie. Sizes are not checked here, so `out` must
 * have room for the whole block.
 */
#include "engine/render/geometry/GeometryBlock.h"

#include <cstring>

namespace kivo::render {
namespace {

using Bytes = const std::byte *;

constexpr uint32_t kVectorSize = 3 * sizeof(float);

// Fast path for positions and normals, which a mesh that is skinned on the CPU writes in every frame.
void InterleaveVectors(Bytes first, Bytes second, uint32_t count, std::byte *out) {
    for (size_t i = 0; i < count; ++i, out += 2 * kVectorSize) {
        std::memcpy(out, first + i * kVectorSize, kVectorSize);
        std::memcpy(out + kVectorSize, second + i * kVectorSize, kVectorSize);
    }
}

void Scatter(Bytes source, size_t size, uint32_t count, size_t stride, std::byte *out) {
    // A ready-made stream arrives with `size` equal to `stride` and needs one copy. Otherwise the
    // bytes between the copies stay untouched, for the other elements.
    if (size == stride) return void(std::memcpy(out, source, size * count));
    for (size_t i = 0; i < count; ++i) std::memcpy(out + i * stride, source + i * size, size);
}

} // namespace

void GeometryBlock::WriteStream(const device::StreamAssignment &layout, uint32_t stream, std::byte *out) const {
    const uint32_t stride = layout.GetStream(stream).stride;
    if (streams[stream]) return Scatter(Bytes(streams[stream]), stride, vertexCount, stride, out);

    const std::vector<uint32_t> &members = layout.GetStream(stream).elementIndices;
    auto source = [&](uint32_t element) { return elements.empty() ? nullptr : Bytes(elements[element]); };
    auto size = [&](uint32_t element) { return layout.GetElements()[element].GetSize(); };
    // One missing array is enough to clear the whole stream; the arrays that exist are then copied
    // over the zeros.
    if (!std::ranges::all_of(members, source))
        std::memset(out, 0, size_t(stride) * vertexCount);
    else if (members.size() == 2 && size(members[0]) == kVectorSize && size(members[1]) == kVectorSize)
        return InterleaveVectors(source(members[0]), source(members[1]), vertexCount, out);
    for (uint32_t element : members)
        if (source(element))
            Scatter(source(element), size(element), vertexCount, stride, out + layout.GetAssign(element).offset);
}

void GeometryBlock::WriteIndices(uint32_t count, uint32_t vertexStart, uint16_t *out) const {
    // The difference may wrap, and the sum wraps back: with base 100 and start 40, `shift` is
    // 65476, and index 101 becomes 65577 - 65536 = 41.
    const auto shift = uint16_t(vertexStart - indexBase);
    for (uint32_t i = 0; i < count; ++i) out[i] = uint16_t(indices[i] + shift);
}

} // namespace kivo::render
