/*
 * Sorts draw items by key with a stable sort chosen by their number. Lists already in order return
 * at once, which also keeps empty ones away from RadixSort, which reads the first item.
 */
#include "engine/render/pipeline/DrawItem.h"

#include <algorithm>
#include <array>
#include <utility>
#include <vector>

namespace kivo::render {

namespace {

// Within a layer, keys differ in these bytes alone.
constexpr int kFirstByte = 2, kByteCount = 5;
// For fewer items, insertion sort is faster than radix sort.
constexpr size_t kFewItems = 32;

uint8_t GetByte(const DrawItem &item, int byte) { return uint8_t(item.key >> 8 * (kFirstByte + byte)); }

void InsertionSort(std::span<DrawItem> items) {
    // upper_bound places an item behind those with an equal key, which keeps their order.
    for (auto next = items.begin(); next != items.end(); ++next)
        std::rotate(std::ranges::upper_bound(items.begin(), next, next->key, {}, &DrawItem::key), next, next + 1);
}

void RadixSort(std::span<DrawItem> items) {
    static std::vector<DrawItem> spare;
    if (spare.size() < items.size()) spare.resize(items.size());

    // One pass counts all bytes, since sorting moves items without changing the counts.
    std::array<std::array<uint32_t, 256>, kByteCount> counts{};
    for (const DrawItem &item : items)
        for (int byte = 0; byte < kByteCount; ++byte) ++counts[byte][GetByte(item, byte)];

    std::span<DrawItem> from = items, to(spare.data(), items.size());
    for (int byte = 0; byte < kByteCount; ++byte) {
        std::array<uint32_t, 256> &places = counts[byte];
        if (places[GetByte(from[0], byte)] == items.size()) continue; // this byte is the same in all items
        uint32_t next = 0;
        // Turns counts into start positions: 3, 0, 2 become 0, 3, 3.
        for (uint32_t &place : places) next += std::exchange(place, next);
        for (const DrawItem &item : from) to[places[GetByte(item, byte)]++] = item;
        std::swap(from, to);
    }
    // After an odd number of passes, the result is in the spare buffer.
    if (from.data() != items.data()) std::ranges::copy(from, items.begin());
}

} // namespace

void SortDrawItems(std::span<DrawItem> items) {
    if (std::ranges::is_sorted(items, {}, &DrawItem::key)) return;
    items.size() < kFewItems ? InsertionSort(items) : RadixSort(items);
}

} // namespace kivo::render
