#pragma once

#include <algorithm>
#include <vector>

namespace kivo::world {

// Values that several callers want instead of the owner's, each until the caller removes it. The latest one is active.
template <class Value>
class OverrideStack {
public:
    // `by` only identifies the caller. A new override replaces the caller's previous one.
    constexpr void Add(const void *by, const Value &value) {
        Remove(by);
        overrides_.push_back({by, value});
    }
    // True if it was the active one.
    constexpr bool Remove(const void *by) {
        const auto known = std::ranges::find(overrides_, by, &Override::by);
        if (known == overrides_.end()) return false;
        const auto next = overrides_.erase(known);
        return next == overrides_.end();
    }
    constexpr bool IsEmpty() const { return overrides_.empty(); }
    // Returns the active override, or `own` if there is none.
    constexpr const Value &GetActive(const Value &own) const {
        return overrides_.empty() ? own : overrides_.back().value;
    }

private:
    struct Override {
        const void *by;
        Value value;
    };

    std::vector<Override> overrides_;
};

} // namespace kivo::world
