#pragma once

#include <algorithm>
#include <cstdint>
#include <iterator>
#include <utility>
#include <vector>

namespace cocos2d {

// Base class of the items of a WalkList. An item can be in one list at a time.
class WalkListItem {
    template <class T>
    friend class WalkList;
    uint32_t _slot = 0;
};

// An ordered list of reference-counted objects that may change while it is walked: a callback may add and remove any
// items, including the current one. Used for children, actions, timers and listeners.
//
// A walk visits the items that were in the list when it began, except those that are removed before their turn. Removed
// items stay alive until the outermost walk ends. The caller must keep the list itself alive.
//
// Adding and removing take constant time: a removed item leaves a hole, which is closed when no walk is in progress.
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
    // Null if `index` is out of range.
    T *at(size_t index) const {
        if (index >= _count) return nullptr;
        return _count == _items.size() ? _items[index] : *std::next(begin(), ptrdiff_t(index));
    }
    T *back() const {
        const auto last = std::find_if(_items.rbegin(), _items.rend(), [](T *item) { return item; });
        return last == _items.rend() ? nullptr : *last;
    }

    void add(T *item) {
        if (!_walks && _items.size() > 2 * size_t(_count)) compact();
        item->retain();
        item->_slot = uint32_t(_items.size());
        _items.push_back(item);
        ++_count;
    }
    // Returns false if the item is not in this list.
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

    // Returns false and does nothing during a walk.
    template <class Less>
    bool sort(Less less) {
        if (_walks) return false;
        std::erase(_items, nullptr);
        std::sort(_items.begin(), _items.end(), less);
        renumber();
        return true;
    }

    // Hot path. `visit` takes an item. If it returns a bool, true ends the walk.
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
        if (--_walks == 0 && _count != _items.size()) cleanUp();
    }

    // For loops that do not change anything. Iterators survive removals, but do not keep items alive.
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

    void compact() {
        std::erase(_items, nullptr);
        renumber();
    }
    void renumber() {
        for (uint32_t slot = 0; T * item : _items) item->_slot = slot++;
    }
    // Destructors may use the list, so close the holes before releasing items.
    [[gnu::noinline]] void cleanUp() {
        compact();
        for (T *item : std::exchange(_removed, {})) item->release();
    }

    uint32_t _count = 0;
    uint32_t _walks = 0;
    std::vector<T *> _items;   // null: a hole
    std::vector<T *> _removed; // released when the outermost walk ends
};

} // namespace cocos2d
