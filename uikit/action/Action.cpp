/*
 * Keeps the state common to actions: target, end flag, run counter and, for finite ones, the
 * elapsed time that step() turns into progress for update().
 */
#include "uikit/action/Action.h"

#include <cfloat>

namespace cocos2d {

Action *Action::clone() const {
    Action *copy = createCloneInstance();
    copy->_tag = _tag;
    return copy;
}

void Action::startWithTarget(Node *target) {
    _target = target;
    _done = false;
    ++_run;
}

void Action::stop() {
    _target = nullptr;
    ++_run;
}

// An infinite duration becomes FLT_MAX, because composites multiply it by progress, and 0 times
// infinity would be NaN.
FiniteTimeAction::FiniteTimeAction(double seconds) : _duration(seconds > 0 ? std::min<double>(seconds, FLT_MAX) : 0) {}

void FiniteTimeAction::startWithTarget(Node *target) {
    Action::startWithTarget(target);
    _elapsed = 0;
}

void FiniteTimeAction::step(float seconds) {
    _elapsed += seconds;
    const double progress = getProgressAt(_elapsed);
    _done = progress == 1; // before update(), because a callback may restart the action
    update(progress);
}

} // namespace cocos2d
