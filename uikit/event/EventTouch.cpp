/*
 * Hands touch events to the callbacks of the listeners. A one-by-one listener records a claim when
 * its callback accepts a new touch, and looks it up later to decide whether the rest of the touch
 * concerns it. An all-at-once listener keeps no such state.
 */
#include "uikit/event/EventTouch.h"

namespace cocos2d {

void EventListenerTouchOneByOne::onEvent(Event &event) {
    const auto &touches = static_cast<const EventTouch &>(event);
    Touch &touch = *touches.getCurrentTouches().front();
    const EventCode code = touches.getEventCode();
    const bool claimed = code == EventCode::BEGAN ? handleBegan(touch, event) : handleClaimed(code, touch, event);
    if (claimed && _swallowTouches) event.stopPropagation();
}

bool EventListenerTouchOneByOne::handleBegan(Touch &touch, Event &event) {
    const Claim claim{touch.getID(), touch.getObjectId()};
    // The id is in use again, so an old claim on it belongs to a touch that is gone.
    std::erase_if(_claims, [&](const Claim &old) { return old.touchId == claim.touchId; });
    if (!call(_onBegan, &touch, &event)) return false;
    _claims.push_back(claim);
    return true;
}

bool EventListenerTouchOneByOne::handleClaimed(EventCode code, Touch &touch, Event &event) {
    // Compares the object, not the id, so a later touch that reuses the id does not match.
    const auto claim = std::ranges::find(_claims, touch.getObjectId(), &Claim::objectId);
    if (claim == _claims.end()) return false;
    // Erase before the callback, which may dispatch events that change _claims and invalidate the
    // iterator.
    if (code != EventCode::MOVED) _claims.erase(claim);
    call(code == EventCode::MOVED ? _onMoved : code == EventCode::ENDED ? _onEnded : _onCancelled, &touch, &event);
    return true;
}

void EventListenerTouchAllAtOnce::onEvent(Event &event) {
    const auto &touches = static_cast<const EventTouch &>(event);
    call(on(touches.getEventCode()), touches.getCurrentTouches(), &event);
}

} // namespace cocos2d
