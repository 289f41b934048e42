#pragma once

#include "engine/common/TextMap.h"
#include "engine/render/effect/IParamTable.h"

#include <array>
#include <vector>

namespace kivo::render {

// The parameters of a family of tables, and the positions of their values. Parameters that materials set come first,
// and the engine's parameters after them, so that the values of a copy are the first part of its owner's. A schema does
// not change anymore once two tables share it.
struct ParamSchema {
    struct Entry {
        ParamItem item;
        uint32_t nameHash;
        uint32_t offset; // bytes, in the block of values
        uint32_t GetSize() const { return GetStorageSize(item.type, item.count); }
    };

    ParamSchema() { semanticSlots.fill(-1); }
    // Returns the position of the new entry, or -1 if the name exists already.
    int32_t Add(ParamItem item);
    // Size of the values of the first `count` entries, in bytes.
    uint32_t GetBlockSize(int32_t count) const { return size_t(count) < entries.size() ? entries[count].offset : size; }

    std::vector<Entry> entries;
    uint32_t size = 0; // bytes of all values
    int32_t frontCount = 0;
    std::vector<uint32_t> frontTextures;                       // offsets
    std::array<int32_t, kMaterialSemanticCount> semanticSlots; // positions, or -1
    common::TextMap<int32_t> nameIndex;
};

} // namespace kivo::render
