#pragma once

#include <span>
#include <unordered_map>
#include <vector>

namespace cocos2d {

// Finds the actions, timers or listeners of one owner without a search through all. Holds no references.
template <class T>
class OwnerIndex {
public:
    void add(const void *owner, T *item) { _items[owner].push_back(item); }
    void remove(const void *owner, T *item) {
        const auto found = _items.find(owner);
        if (found == _items.end()) return;
        std::erase(found->second, item);
        if (found->second.empty()) _items.erase(found);
    }
    // In the order in which they were added. Valid until the next change.
    std::span<T *const> of(const void *owner) const {
        const auto found = _items.find(owner);
        return found == _items.end() ? std::span<T *const>() : found->second;
    }
    // Passes the owner's items to `remove` one by one. `remove` must take the item out of the index, and may change
    // anything else.
    template <class Remove>
    void drain(const void *owner, Remove remove) const {
        for (auto items = of(owner); !items.empty(); items = of(owner)) remove(items.back());
    }

private:
    std::unordered_map<const void *, std::vector<T *>> _items;
};

} // namespace cocos2d
