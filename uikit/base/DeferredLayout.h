#pragma once

#include "uikit/base/RefPtr.h"

#include <algorithm>
#include <utility>
#include <vector>

namespace cocos2d {

// Queues a node for a layout before the next drawing. Each class of nodes has its own queue. The queue holds no
// references: a node that is destroyed leaves it.
template <class Owner>
class DeferredLayout {
public:
    explicit DeferredLayout(Owner &owner) : _owner(&owner) {}
    ~DeferredLayout() {
        if (_waiting) std::erase(getWaiting(), this);
    }
    DeferredLayout(const DeferredLayout &) = delete;
    DeferredLayout &operator=(const DeferredLayout &) = delete;

    void schedule() {
        if (!std::exchange(_waiting, true)) getWaiting().push_back(this);
    }

    // Calls layOut(owner) for all queued nodes, the last one first. A layout may release nodes, and so run scripts that
    // change or destroy any of the queued ones.
    static void runAll(auto layOut) {
        std::vector<DeferredLayout *> &waiting = getWaiting();
        for (size_t count = waiting.size(); count > 0 && !waiting.empty(); --count) {
            DeferredLayout *next = waiting.back();
            waiting.pop_back();
            next->_waiting = false;
            const RefPtr owner(next->_owner);
            layOut(*owner);
        }
    }

private:
    // Never destroyed, because nodes may exist until the process ends.
    static std::vector<DeferredLayout *> &getWaiting() {
        static auto &waiting = *new std::vector<DeferredLayout *>;
        return waiting;
    }

    Owner *const _owner;
    bool _waiting = false;
};

} // namespace cocos2d
