/*
 * Keeps track of the one delegate that receives typed text and passes input on to it. Input goes
 * through getFocused(), so it is dropped while no delegate is attached or the attached one accepts
 * no text. Attaching and detaching ask for permission first and change _attached before notifying,
 * so the callbacks may attach or detach again.
 */
#include "uikit/event/IMEDispatcher.h"

#include <utility>

namespace cocos2d {

IMEDelegate::~IMEDelegate() {
    IMEDispatcher &dispatcher = *IMEDispatcher::getInstance();
    if (dispatcher._attached == this) dispatcher._attached = nullptr;
}

bool IMEDelegate::attachWithIME() { return IMEDispatcher::getInstance()->attach(this); }
bool IMEDelegate::detachWithIME() { return IMEDispatcher::getInstance()->detach(this); }
bool IMEDelegate::isAttachedWithIME() const { return IMEDispatcher::getInstance()->getFocused() == this; }

IMEDispatcher *IMEDispatcher::getInstance() {
    // Initialized at compile time and trivially destroyed, so delegates that are destroyed during
    // exit can still use it.
    static constinit IMEDispatcher dispatcher;
    return &dispatcher;
}

void IMEDispatcher::dispatchInsertText(std::string_view text) {
    if (IMEDelegate *delegate = getFocused(); delegate && !text.empty()) delegate->insertText(text);
}

void IMEDispatcher::dispatchDeleteBackward() {
    if (IMEDelegate *delegate = getFocused()) delegate->deleteBackward();
}

// Passes on empty text too, unlike dispatchInsertText(), because it ends the composition.
void IMEDispatcher::dispatchComposition(std::string_view text) {
    if (IMEDelegate *delegate = getFocused()) delegate->showComposition(text);
}

std::optional<Rect> IMEDispatcher::findCaret() const {
    IMEDelegate *delegate = getFocused();
    return delegate ? std::optional(delegate->findCaret()) : std::nullopt;
}

bool IMEDispatcher::attach(IMEDelegate *delegate) {
    if (_attached == delegate) return true;
    if (!delegate->canAttachWithIME() || (_attached && !_attached->canDetachWithIME())) return false;
    // Set the new delegate first. If the notification of the old one destroys it or attaches a third, _attached has
    // changed.
    if (IMEDelegate *old = std::exchange(_attached, delegate)) old->didDetachWithIME();
    // The delegate has lost its place again or is destroyed, so it must not be notified.
    if (_attached != delegate) return false;
    delegate->didAttachWithIME();
    return true;
}

bool IMEDispatcher::detach(IMEDelegate *delegate) {
    if (_attached != delegate || !delegate->canDetachWithIME()) return false;
    _attached = nullptr;
    delegate->didDetachWithIME();
    return true;
}

} // namespace cocos2d
