#pragma once

#include <algorithm>
#include <vector>

namespace kivo::world {

// What several want a value to be, each until he withdraws it, in the order of their coming. The last one is heard.
template <class Value>
class Wishes {
public:
    // `by` only tells them apart; a second wish takes the place of his first.
    constexpr void Add(const void *by, const Value &value) {
        Remove(by);
        wishes_.push_back({by, value});
    }
    // True when it was the one that is heard.
    constexpr bool Remove(const void *by) {
        const auto known = std::ranges::find(wishes_, by, &Wish::by);
        if (known == wishes_.end()) return false;
        const auto next = wishes_.erase(known);
        return next == wishes_.end();
    }
    constexpr bool IsEmpty() const { return wishes_.empty(); }
    // Without any, the owner's value.
    constexpr const Value &Hear(const Value &own) const { return wishes_.empty() ? own : wishes_.back().value; }

private:
    struct Wish {
        const void *by;
        Value value;
    };

    std::vector<Wish> wishes_;
};

} // namespace kivo::world
