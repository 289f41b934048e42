/*
 * Parses the bytes of a terrain file and answers which chunks of its grid exist. Read collects
 * everything in a local copy and moves it into the object after the last check, which is why a
 * failed read leaves the old content intact. The presence bits it fills are what IsPresent looks
 * up, centred on chunk (0, 0) in the same way as GetGridRange.
 */
#include "engine/terrain/TerrainFile.h"

#include "engine/common/ByteReader.h"

#include <algorithm>
#include <cmath>

namespace kivo::terrain {

using common::ByteReader;

namespace {

// Offsets in the file. The block begins with its own size, and the water effect's name follows it.
enum Offset : size_t {
    kBlock = 24,
    kGridSize = 28,
    // One byte per chunk, in 100 rows of 100, even for a smaller grid.
    kPresence = 32,
    kWaterScale = 10036,
    kWaterNameLength = 10040,
    kLayerScales = 10048,
    kLayerIndices = 10080,
    kTransposed = 10120,
    kFlagA = 10136,
    kFlagB = 10137,
    kMaxBlockEndSize = 10140,
};

constexpr const char *kCut = "the file is truncated";

// Returns `fallback` if the field is beyond the end of a short block.
template <class T>
T ReadField(const ByteReader &head, size_t offset, T fallback) {
    T value;
    return head.Part(offset, sizeof(T)).Read(value) ? value : fallback;
}

// Finds each layer's scale through an index: if layer 2 has index 5, its scale is at 10048 + 4 * 5
// = 10068. Where the block is too short, a layer's index is its own number and the scale is 1.
const char *ReadLayerScales(const ByteReader &head, std::array<float, 8> &scales) {
    for (uint32_t layer = 0; layer < scales.size(); ++layer) {
        const uint32_t index = ReadField(head, kLayerIndices + 4 * layer, layer);
        if (index >= scales.size()) return "invalid layer index";
        scales[layer] = ReadField(head, kLayerScales + 4 * index, 1.f);
    }
    return nullptr;
}

} // namespace

const char *TerrainFile::Read(std::span<const uint8_t> bytes) {
    ByteReader in(bytes);
    TerrainFile file;
    const std::string_view magic = in.ReadText(8);
    const auto version = in.Read<uint32_t>();
    if (!in.Ok()) return kCut;
    if (version > kVersion) return "terrain version too new to read";
    if (version == 0) return "terrain version too old to read";
    if (magic != std::string_view("terrain\0", 8)) return "not a terrain file";

    file.dimension = in.Read<int32_t>();
    file.unitSize = in.Read<float>();
    file.layerScales.fill(version == 1 ? float(in.Read<int32_t>()) : in.Read<float>());
    // The stored size counts its own four bytes, so 4 is the smallest valid value and gives 28.
    // The seek also leaves the reader at the water effect's name, which is read further down.
    const uint64_t blockEnd = kBlock + in.Read<uint32_t>();
    if (!in.Seek(blockEnd)) return kCut;
    if (blockEnd < kGridSize || blockEnd > kMaxBlockEndSize) return "invalid header size";

    const ByteReader head = in.Part(0, blockEnd);
    file.gridSize = ReadField<int32_t>(head, kGridSize, file.gridSize);
    for (size_t i = 0; i < file.presence.size(); ++i)
        file.presence[i] = ReadField<uint8_t>(head, kPresence + i, 0) == 1;
    file.waterScale = ReadField(head, kWaterScale, file.waterScale);
    file.isTransposed = ReadField<uint8_t>(head, kTransposed, 0);
    file.flagA = ReadField<uint8_t>(head, kFlagA, 0);
    file.flagB = ReadField<uint8_t>(head, kFlagB, 0);
    if (const char *error = version > 2 ? ReadLayerScales(head, file.layerScales) : nullptr) return error;
    const std::string_view name = in.ReadText(ReadField<uint32_t>(head, kWaterNameLength, 0));
    if (!in.Ok()) return kCut;
    file.waterEffect = name.substr(0, name.find('\0'));

    if (file.dimension < 1 || file.dimension > kMaxDimension) return "invalid chunk dimension";
    if (!IsUnitSize(file.unitSize)) return "invalid unit size";
    if (file.gridSize < 0 || file.gridSize > kMaxGridSize) return "invalid grid size";
    const auto isFinite = [](float scale) { return std::isfinite(scale); };
    if (!isFinite(file.waterScale) || !std::ranges::all_of(file.layerScales, isFinite)) return "a scale is not finite";
    *this = std::move(file);
    return nullptr;
}

// Both ends are inclusive. A grid of 5 spans -2 to 2, one of 100 spans -50 to 49, and one of 0
// gives 0 to -1, which is empty.
ChunkRange TerrainFile::GetGridRange() const {
    const int first = -(gridSize / 2), last = first + gridSize - 1;
    return {first, last, first, last};
}

bool TerrainFile::IsPresent(ChunkId chunk) const {
    // The 64-bit sums keep extreme chunk ids from overflowing. Rows are kMaxGridSize apart
    // whatever the grid size: in a grid of 5, chunk (0, 0) is at row 2 and column 2, so its bit is
    // 202.
    const int64_t column = int64_t(chunk.column) + gridSize / 2, row = int64_t(chunk.row) + gridSize / 2;
    return column >= 0 && column < gridSize && row >= 0 && row < gridSize &&
           presence[size_t(row * kMaxGridSize + column)];
}

} // namespace kivo::terrain
