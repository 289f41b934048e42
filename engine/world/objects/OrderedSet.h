#pragma once

#include <cstddef>
#include <unordered_map>
#include <vector>

namespace kivo::world {

// Pointers in the order in which they were added, so that runs are reproducible. Does not own the objects. Adding and
// removing take constant time, and are allowed during a loop, which skips removed and added objects.
template <class T>
class OrderedSet {
public:
    bool Add(T *item) {
        if (!item) return false;
        CloseGaps();
        if (!places_.emplace(item, items_.size()).second) return false;
        items_.push_back(item);
        return true;
    }
    bool Remove(T *item) {
        const auto found = places_.find(item);
        if (found == places_.end()) return false;
        items_[found->second] = nullptr;
        places_.erase(found);
        return true;
    }
    void Clear() {
        ForEach([&](T &item) { Remove(&item); });
    }
    bool Has(T *item) const { return places_.contains(item); }
    int GetCount() const { return int(places_.size()); }

    template <class Visit>
    void ForEach(Visit visit) {
        FindIf([&](T &item) {
            visit(item);
            return false;
        });
    }
    template <class Test>
    T *FindIf(Test test) {
        CloseGaps();
        ++walks_;
        T *found = nullptr;
        for (size_t i = 0, count = items_.size(); i < count && !found; ++i)
            if (T *item = items_[i]; item && test(*item)) found = item;
        --walks_;
        return found;
    }

private:
    void CloseGaps() {
        if (walks_ > 0 || items_.size() <= 2 * places_.size()) return;
        std::erase(items_, nullptr);
        for (size_t i = 0; i < items_.size(); ++i) places_[items_[i]] = i;
    }

    std::vector<T *> items_; // null where one was removed
    std::unordered_map<T *, size_t> places_;
    int walks_ = 0;
};

} // namespace kivo::world
