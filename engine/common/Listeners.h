#pragma once

#include <algorithm>
#include <vector>

namespace kivo::common {

// Calls `notify` for each listener. Listeners may be added or removed during these calls: new ones are not called, and
// neither are those that have been removed.
template <class Listener, class Notify>
void NotifyAll(const std::vector<Listener *> &listeners, Notify notify) {
    if (listeners.empty()) return;
    for (Listener *listener : std::vector(listeners))
        if (std::ranges::count(listeners, listener)) notify(*listener);
}

} // namespace kivo::common
