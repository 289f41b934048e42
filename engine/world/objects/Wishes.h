#pragma once

#include <algorithm>
#include <vector>

namespace kivo::world {

// Values that several callers want instead of the owner's, each until the caller removes it. The latest one is active.
template <class Value>
class Wishes {
public:
    // `by` only identifies the caller. A new wish replaces the caller's previous one.
    constexpr void Add(const void *by, const Value &value) {
        Remove(by);
        wishes_.push_back({by, value});
    }
    // True if it was the active one.
    constexpr bool Remove(const void *by) {
        const auto known = std::ranges::find(wishes_, by, &Wish::by);
        if (known == wishes_.end()) return false;
        const auto next = wishes_.erase(known);
        return next == wishes_.end();
    }
    constexpr bool IsEmpty() const { return wishes_.empty(); }
    // Returns the active wish, or `own` if there is none.
    constexpr const Value &Hear(const Value &own) const { return wishes_.empty() ? own : wishes_.back().value; }

private:
    struct Wish {
        const void *by;
        Value value;
    };

    std::vector<Wish> wishes_;
};

} // namespace kivo::world
