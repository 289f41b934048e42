#pragma once

#include "uikit/base/RefPtr.h"

#include <algorithm>
#include <utility>
#include <vector>

namespace cocos2d {

// A node's place among those of its class that are laid out before the next drawing. The list holds nobody: a place
// leaves it with its owner.
template <class Owner>
class LayoutTurn {
public:
    explicit LayoutTurn(Owner &owner) : _owner(&owner) {}
    ~LayoutTurn() {
        if (_waiting) std::erase(getWaiting(), this);
    }
    LayoutTurn(const LayoutTurn &) = delete;
    LayoutTurn &operator=(const LayoutTurn &) = delete;

    void wait() {
        if (!std::exchange(_waiting, true)) getWaiting().push_back(this);
    }

    // Calls layOut(owner) for all that wait, the last one first. A layout lets go of nodes, and so may run scripts that
    // change or destroy any of them.
    static void callAll(auto layOut) {
        std::vector<LayoutTurn *> &waiting = getWaiting();
        for (size_t count = waiting.size(); count > 0 && !waiting.empty(); --count) {
            LayoutTurn *turn = waiting.back();
            waiting.pop_back();
            turn->_waiting = false;
            const RefPtr owner(turn->_owner);
            layOut(*owner);
        }
    }

private:
    // Never destroyed: a node may live to the very end.
    static std::vector<LayoutTurn *> &getWaiting() {
        static auto &waiting = *new std::vector<LayoutTurn *>;
        return waiting;
    }

    Owner *const _owner;
    bool _waiting = false;
};

} // namespace cocos2d
