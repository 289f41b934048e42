#pragma once

#include "uikit/ui/LabelWidget.h"

namespace cocos2d {
class TextLine;
}

namespace cocos2d::ui {

// A text that the player types. A click attaches it to the keyboard; a touch of anything else detaches it, and so do
// Return, leaving the scene and being hidden or disabled, also with what it lies in. Meanwhile a caret blinks behind
// the text.
class TextField : public LabelWidget {
public:
    // The last two are of what the player does, not of setString.
    enum class EventType { ATTACH_WITH_IME, DETACH_WITH_IME, INSERT_TEXT, DELETE_BACKWARD };

    static TextField *create() { return makeAutoreleased<TextField>(); }
    // An empty font name is the default font.
    static TextField *create(const std::string &placeholder, const std::string &fontName, float fontSize);
    TextField();
    ~TextField() override;

    void setString(const std::string &text) override;
    void setPlaceHolder(const std::string &text);
    const std::string &getPlaceHolder() const;
    // In characters; what is beyond is cut off, also of the text that is there. 0 or less, as at first, is no limit.
    void setMaxLength(int length);
    int getMaxLength() const { return _maxLength; }
    // Shows a dot for each character.
    void setPasswordEnabled(bool enabled);
    bool isPasswordEnabled() const;

    bool attachWithIME();
    bool detachWithIME();
    bool isAttachedWithIME() const;
    void addEventListener(EventCallback listener) { _listener.swap(listener); }

protected:
    bool onTouchBegan(Touch *touch, Event *event) override;
    void reportTouch(TouchEventType type) override;
    void onSizeChanged() override;
    Node *createCloneInstance() const override;

private:
    class Input;

    explicit TextField(const TextField *source);
    Input &getInput() const;
    void onAttached();
    void onDetached();
    void onTyped(const std::string &text, EventType event);
    void placeCaret();
    Rect findCaretInNothing() const;

    int _maxLength = 0;
    EventCallback _listener;
    // All of it only while it is attached.
    bool _isTouched = false; // the latest touch that began over it has come here
    RefPtr<EventListenerTouchOneByOne> _elsewhereListener;
    RefPtr<TextLine> _caret;
};

} // namespace cocos2d::ui
