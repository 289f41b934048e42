#pragma once

#include "uikit/base/Geometry.h"

#include <optional>
#include <string_view>

namespace cocos2d {

// Receives typed text while it is attached. Only one delegate can be attached at a time. Main thread only.
class IMEDelegate {
public:
    // Detaches without calling didDetachWithIME().
    virtual ~IMEDelegate();

    // Returns false if this delegate or the attached one refuses.
    virtual bool attachWithIME();
    // Returns false if it is not attached, or refuses.
    virtual bool detachWithIME();
    // Also false while acceptsText() is false.
    bool isAttachedWithIME() const;

protected:
    friend class IMEDispatcher;

    virtual bool canAttachWithIME() { return true; }
    virtual bool canDetachWithIME() { return true; }
    // Whether the player can see and use it. If not, it receives no text.
    virtual bool acceptsText() const { return true; }
    virtual void didAttachWithIME() {}
    virtual void didDetachWithIME() {}
    // UTF-8, never empty.
    virtual void insertText(std::string_view text) = 0;
    // Deletes one whole character, see StringUtils::eraseLastUTF8Character().
    virtual void deleteBackward() = 0;
    // The whole text that an input method is composing and has not inserted yet. UTF-8; empty when composing ends.
    virtual void showComposition(std::string_view /*text*/) {}
    // Where the next character will appear, in window points, y up.
    virtual Rect findCaret() { return Rect::ZERO; }
};

// Passes the player's text to the attached delegate.
class IMEDispatcher {
public:
    static IMEDispatcher *getInstance();

    // True if there is a delegate that can receive text.
    bool hasDelegate() const { return getFocused(); }
    void dispatchInsertText(std::string_view text);
    void dispatchDeleteBackward();
    void dispatchComposition(std::string_view text);
    // Empty if no delegate can receive text.
    std::optional<Rect> findCaret() const;

private:
    friend class IMEDelegate;

    IMEDelegate *getFocused() const { return _attached && _attached->acceptsText() ? _attached : nullptr; }
    bool attach(IMEDelegate *delegate);
    bool detach(IMEDelegate *delegate);

    IMEDelegate *_attached = nullptr;
};

} // namespace cocos2d
