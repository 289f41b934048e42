#pragma once

#include <algorithm>
#include <cstdint>
#include <iterator>
#include <utility>
#include <vector>

namespace cocos2d {

// The base of what stands in a WalkList; in one at a time.
class WalkListItem {
    template <class T>
    friend class WalkList;
    uint32_t _slot = 0;
};

// Counted objects in order, for a walk that calls out: whatever is called may add and remove items, its own included.
// Children, actions, timers and listeners stand in such lists.
//
// A walk meets the items that were there when it began and are still there when their turn comes. What is removed
// meanwhile lives until the outermost walk is over. Whoever walks keeps the list itself alive.
//
// Adding and removing take constant time: a removed item leaves a hole, which is closed when nobody walks.
template <class T>
class WalkList {
public:
    WalkList() = default;
    WalkList(const WalkList &) = delete;
    WalkList &operator=(const WalkList &) = delete;
    ~WalkList() { clear(); }

    size_t size() const { return _count; }
    bool empty() const { return _count == 0; }
    bool isWalked() const { return _walks != 0; }
    bool contains(const T *item) const { return item->_slot < _items.size() && _items[item->_slot] == item; }
    // Null when there is none.
    T *at(size_t index) const {
        if (index >= _count) return nullptr;
        return _count == _items.size() ? _items[index] : *std::next(begin(), ptrdiff_t(index));
    }
    T *back() const {
        const auto last = std::find_if(_items.rbegin(), _items.rend(), [](T *item) { return item; });
        return last == _items.rend() ? nullptr : *last;
    }

    void add(T *item) {
        if (!_walks && _items.size() > 2 * size_t(_count)) closeHoles();
        item->retain();
        item->_slot = uint32_t(_items.size());
        _items.push_back(item);
        ++_count;
    }
    // False when it is not in this list.
    bool remove(T *item) {
        if (!contains(item)) return false;
        _items[item->_slot] = nullptr;
        --_count;
        if (_walks) {
            _removed.push_back(item);
            return true;
        }
        while (!_items.empty() && !_items.back()) _items.pop_back();
        item->release();
        return true;
    }
    void clear() {
        walk([this](T *item) { remove(item); });
    }

    // False, and unchanged, during a walk.
    template <class Less>
    bool sort(Less less) {
        if (_walks) return false;
        std::erase(_items, nullptr);
        std::sort(_items.begin(), _items.end(), less);
        renumber();
        return true;
    }

    // Hot. `visit` takes an item; with a result of bool, true ends the walk.
    template <class Visit>
    void walk(Visit visit) {
        ++_walks;
        for (size_t i = 0, end = _items.size(); i < end; ++i) {
            T *item = _items[i];
            if (!item) continue;
            if constexpr (std::is_void_v<decltype(visit(item))>)
                visit(item);
            else if (visit(item))
                break;
        }
        if (--_walks == 0 && _count != _items.size()) tidyUp();
    }

    // For loops that only look. They survive removals too, but keep nothing alive.
    class Iterator {
    public:
        using iterator_category = std::forward_iterator_tag;
        using value_type = T *;
        using difference_type = ptrdiff_t;
        using pointer = void;
        using reference = T *;

        Iterator() = default;
        Iterator(const std::vector<T *> &items, size_t index) : _items(&items), _index(index) { skipHoles(); }
        T *operator*() const { return (*_items)[_index]; }
        Iterator &operator++() {
            ++_index;
            skipHoles();
            return *this;
        }
        Iterator operator++(int) { return std::exchange(*this, Iterator(*_items, _index + 1)); }
        bool operator==(const Iterator &other) const { return _index == other._index; }

    private:
        void skipHoles() {
            while (_index < _items->size() && !(*_items)[_index]) ++_index;
            if (_index >= _items->size()) _index = kEnd;
        }

        const std::vector<T *> *_items = nullptr;
        size_t _index = kEnd;
    };
    Iterator begin() const { return {_items, 0}; }
    Iterator end() const { return {}; }

private:
    static constexpr size_t kEnd = SIZE_MAX;

    void closeHoles() {
        std::erase(_items, nullptr);
        renumber();
    }
    void renumber() {
        for (uint32_t slot = 0; T * item : _items) item->_slot = slot++;
    }
    // Destructors may use the list, so it is in order before they run.
    [[gnu::noinline]] void tidyUp() {
        closeHoles();
        for (T *item : std::exchange(_removed, {})) item->release();
    }

    uint32_t _count = 0;
    uint32_t _walks = 0;
    std::vector<T *> _items;   // null: a hole
    std::vector<T *> _removed; // during the walks that are going on
};

} // namespace cocos2d
