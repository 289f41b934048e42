#pragma once

#include "engine/common/TextMap.h"
#include "engine/render/effect/IParamTable.h"

#include <array>
#include <vector>

namespace kivo::render {

// Which parameters the tables of a family have, and where their values lie. Those that materials set stand in front,
// the engine's behind them, so that a copy is the first part of its owner. Never changed once two tables share it.
struct ParamSchema {
    struct Entry {
        ParamItem item;
        uint32_t nameHash;
        uint32_t offset; // bytes, in the block of values
        uint32_t GetSize() const { return GetStorageSize(item.type, item.count); }
    };

    ParamSchema() { semanticSlots.fill(-1); }
    // The new entry's position; -1 for a name that is taken.
    int32_t Add(ParamItem item);
    // Bytes of the values of the first entries.
    uint32_t GetBlockSize(int32_t count) const { return size_t(count) < entries.size() ? entries[count].offset : size; }

    std::vector<Entry> entries;
    uint32_t size = 0; // of all values
    int32_t frontCount = 0;
    std::vector<uint32_t> frontTextures;                       // offsets
    std::array<int32_t, kMaterialSemanticCount> semanticSlots; // positions, or -1
    common::TextMap<int32_t> nameIndex;
};

} // namespace kivo::render
