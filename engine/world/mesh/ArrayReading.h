#pragma once

#include "engine/common/ByteReader.h"
#include "engine/world/mesh/MeshArrays.h"

#include <algorithm>

// Helpers that read the arrays of a mesh file. If the data is invalid, the reader fails.

namespace kivo::world {

static_assert(std::endian::native == std::endian::little, "arrays of numbers are copied as they are");

template <class T>
void CopyArray(std::span<const uint8_t> bytes, T *out) {
    if (!bytes.empty()) std::memcpy(static_cast<void *>(out), bytes.data(), bytes.size());
}

template <class T, class Allocator>
void AppendArray(common::ByteReader &in, uint64_t count, std::vector<T, Allocator> &out) {
    const std::span<const uint8_t> bytes = in.ReadBytes(count * sizeof(T));
    const size_t first = out.size();
    out.resize(first + bytes.size() / sizeof(T));
    CopyArray(bytes, out.data() + first);
}

// Copies the part that is already filled, which is several times as fast as storing 12 bytes at a time.
template <class T>
void FillArray(MeshArray<T> &out, size_t count, const T &value) {
    constexpr size_t kMaxCopy = 1024; // fits into the L1 cache
    out.resize(count);
    if (count > 0) out[0] = value;
    for (size_t done = 1, step; done < count; done += step)
        std::copy_n(out.begin(), step = std::min({done, count - done, kMaxCopy}), out.begin() + ptrdiff_t(done));
}

struct IndexLimits {
    uint16_t lowest = 0xFFFF, highest = 0;
};

// Hot path: works on rows of a fixed length, so that the compiler uses SIMD instructions. SSE2 has them only for signed
// numbers, hence kSign.
inline IndexLimits FindLimits(std::span<const uint16_t> indices) {
    constexpr size_t kRow = 1024;
    constexpr uint16_t kSign = 0x8000;
    int16_t lowest = INT16_MAX, highest = INT16_MIN;
    const auto take = [&](uint16_t index) {
        const auto shifted = int16_t(index ^ kSign);
        lowest = std::min(lowest, shifted), highest = std::max(highest, shifted);
    };
    for (; indices.size() >= kRow; indices = indices.subspan(kRow))
        for (size_t i = 0; i < kRow; ++i) take(indices[i]);
    std::ranges::for_each(indices, take);
    return {uint16_t(lowest ^ kSign), uint16_t(highest ^ kSign)};
}

// Reads bone indices and weights. Both arrays stay empty if there is no skeleton.
inline void ReadSkin(common::ByteReader &in, uint32_t count, uint32_t boneCount, std::vector<BoneIndices> &bones,
                     std::vector<BoneWeights> &weights) {
    if (boneCount == 0) return void(in.Skip(uint64_t(count) * (sizeof(BoneIndices) + sizeof(BoneWeights))));
    AppendArray(in, count, bones);
    AppendArray(in, count, weights);
    for (BoneIndices &vertex : bones) {
        bool hasEnded = false;
        for (uint8_t &bone : vertex) {
            if (hasEnded |= bone == kNoBone)
                bone = kNoBone;
            else if (bone >= boneCount)
                in.Fail();
        }
    }
}

} // namespace kivo::world
