#pragma once

#include "uikit/base/Geometry.h"

#include <optional>
#include <string_view>

namespace cocos2d {

// Something that takes typed text while it is attached. One is at a time. Main thread only.
class IMEDelegate {
public:
    // Detaches without a notice.
    virtual ~IMEDelegate();

    // False when this one or the one that is attached refuses.
    virtual bool attachWithIME();
    // False when it is not attached, or refuses.
    virtual bool detachWithIME();
    // False also while it cannot be typed into.
    bool isAttachedWithIME() const;

protected:
    friend class IMEDispatcher;

    virtual bool canAttachWithIME() { return true; }
    virtual bool canDetachWithIME() { return true; }
    // Whether the player can see and use it. While not, nothing reaches it.
    virtual bool canBeTypedInto() const { return true; }
    virtual void didAttachWithIME() {}
    virtual void didDetachWithIME() {}
    // UTF-8, never empty.
    virtual void insertText(std::string_view text) = 0;
    // One whole character: see StringUtils::eraseLastUTF8Character.
    virtual void deleteBackward() = 0;
    // All that an input method is composing and has not yet typed: UTF-8, empty when that ends.
    virtual void showComposition(std::string_view /*text*/) {}
    // Where the next character will stand, in points of the window, y up.
    virtual Rect findCaret() { return Rect::ZERO; }
};

// Hands what the player types to the delegate that is attached.
class IMEDispatcher {
public:
    static IMEDispatcher *getInstance();

    // Whether typed text has somewhere to go.
    bool hasDelegate() const { return getListening(); }
    void dispatchInsertText(std::string_view text);
    void dispatchDeleteBackward();
    void dispatchComposition(std::string_view text);
    // None while typed text has nowhere to go.
    std::optional<Rect> findCaret() const;

private:
    friend class IMEDelegate;

    IMEDelegate *getListening() const { return _attached && _attached->canBeTypedInto() ? _attached : nullptr; }
    bool attach(IMEDelegate *delegate);
    bool detach(IMEDelegate *delegate);

    IMEDelegate *_attached = nullptr;
};

} // namespace cocos2d
