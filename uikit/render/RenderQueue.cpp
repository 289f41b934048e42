#include "uikit/render/RenderQueue.h"

#include <algorithm>

namespace cocos2d {

// Uses the arrival as a second key, because a stable sort would allocate memory.
void RenderQueue::sort() {
    for (std::vector<Ordered> *list : {&_queueNegZ, &_queuePosZ})
        std::ranges::sort(*list, {}, [](const Ordered &entry) { return std::pair(entry.order, entry.arrival); });
}

void RenderQueue::clear() {
    _queueNegZ.clear();
    _queue0.clear();
    _queuePosZ.clear();
}

void RenderQueue::remove(const RenderCommand *command) {
    std::ranges::replace(_queue0, command, nullptr);
    for (std::vector<Ordered> *list : {&_queueNegZ, &_queuePosZ})
        for (Ordered &entry : *list)
            if (entry.command == command) entry.command = nullptr;
}

} // namespace cocos2d
