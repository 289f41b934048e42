#pragma once

#include <algorithm>
#include <cstdint>
#include <vector>

namespace kivo::world {

// The items that a scene updates in every frame. There is one list for each depth of the scene's tree, so that parents
// come before their children. The owner of an item stores its slot, which is -1 while the item is not in a list. Items
// may be added and removed during ForEach.
template <class T>
class DepthLists {
public:
    // Uses the first empty slot.
    void Add(T &item, int depth, int32_t &slot) {
        if (slot >= 0) return;
        if (size_t(depth) >= lists_.size()) lists_.resize(size_t(depth) + 1);
        List &list = lists_[size_t(depth)];
        if (list.empty.empty()) {
            slot = int32_t(list.slots.size());
            list.slots.emplace_back();
        } else {
            std::ranges::pop_heap(list.empty, std::greater());
            slot = list.empty.back();
            list.empty.pop_back();
        }
        list.slots[size_t(slot)] = {&item, &slot};
    }

    void Remove(int depth, int32_t &slot) {
        if (slot < 0) return;
        List &list = lists_[size_t(depth)];
        list.slots[size_t(slot)] = {};
        list.empty.push_back(slot);
        std::ranges::push_heap(list.empty, std::greater());
        slot = -1;
    }

    template <class Visit>
    void ForEach(Visit visit) {
        ++walks_;
        for (size_t depth = 0; depth < lists_.size(); ++depth) {
            for (size_t i = 0; i < lists_[depth].slots.size(); ++i)
                if (T *item = lists_[depth].slots[i].item) visit(*item);
            if (walks_ == 1) CompactIfSparse(lists_[depth]);
        }
        --walks_;
    }

private:
    static constexpr size_t kMaxSparseListSize = 50;

    struct Slot {
        T *item = nullptr;
        int32_t *ownersIndex = nullptr;
    };
    struct List {
        std::vector<Slot> slots;
        std::vector<int32_t> empty; // a heap with the lowest on top
    };

    static void CompactIfSparse(List &list) {
        if (list.slots.size() <= kMaxSparseListSize || 2 * list.empty.size() <= list.slots.size()) return;
        std::erase_if(list.slots, [](const Slot &slot) { return !slot.item; });
        for (size_t i = 0; i < list.slots.size(); ++i) *list.slots[i].ownersIndex = int32_t(i);
        list.empty.clear();
    }

    std::vector<List> lists_;
    int walks_ = 0;
};

} // namespace kivo::world
