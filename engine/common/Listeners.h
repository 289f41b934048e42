#pragma once

#include <algorithm>
#include <vector>

namespace kivo::common {

// Calls `tell` for each listener. Listeners may be added or removed during these calls: new ones are not called, and
// neither are those that have been removed.
template <class Listener, class Tell>
void TellEach(const std::vector<Listener *> &listeners, Tell tell) {
    if (listeners.empty()) return;
    for (Listener *listener : std::vector(listeners))
        if (std::ranges::count(listeners, listener)) tell(*listener);
}

} // namespace kivo::common
