/*
 * Builds the layout of a table family one parameter at a time; a new material parameter moves the
 * positions and offsets of the engine's parameters behind it.
 */
#include "engine/render/effect/ParamSchema.h"

#include "engine/common/Hash.h"

namespace kivo::render {

int32_t ParamSchema::Add(ParamItem item) {
    const bool inFront = !IsEngineSemantic(item.semantic);
    const int32_t position = inFront ? frontCount : int32_t(entries.size());
    if (!nameIndex.emplace(item.name, position).second) return -1;

    item.count = GetElementCount(item.type, item.count);
    const uint32_t nameHash = common::HashString(item.name.c_str());
    // Taken before the insertion: the offset of the entry that stands here now, or the size of all
    // values at the end. With 4-byte values, an insertion at position 1 gets offset 4, and the
    // entry that was there moves from 4 to 8.
    const uint32_t offset = GetBlockSize(position);
    const Entry &added = *entries.insert(entries.begin() + position, {std::move(item), nameHash, offset});
    size += added.GetSize();
    for (size_t later = position + 1; later < entries.size(); ++later) {
        entries[later].offset += added.GetSize();
        ++nameIndex[entries[later].item.name];
    }

    if (inFront) {
        ++frontCount;
        if (added.item.type == ParamValueType::Texture) frontTextures.push_back(offset);
        const auto slot = uint32_t(added.item.semantic);
        if (slot && slot < kMaterialSemanticCount) semanticSlots[slot] = position;
    }
    return position;
}

} // namespace kivo::render
