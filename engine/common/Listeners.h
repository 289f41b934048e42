#pragma once

#include <algorithm>
#include <vector>

namespace kivo::common {

// Tells each listener, any of which may add some or take some away meanwhile: the new ones are not told, nor are those
// that have gone.
template <class Listener, class Tell>
void TellEach(const std::vector<Listener *> &listeners, Tell tell) {
    if (listeners.empty()) return;
    for (Listener *listener : std::vector(listeners))
        if (std::ranges::count(listeners, listener)) tell(*listener);
}

} // namespace kivo::common
