#pragma once

#include "uikit/ui/LabelWidget.h"

namespace cocos2d {
class TextLine;
}

namespace cocos2d::ui {

// A text that the player types. A click attaches the field to the keyboard. It is detached by a touch on anything else,
// by Return, when it leaves the scene, and when it or one of its ancestors is hidden or disabled. While it is attached,
// a caret blinks after the text.
class TextField : public LabelWidget {
public:
    // The last two are only for input by the player, not for setString().
    enum class EventType { ATTACH_WITH_IME, DETACH_WITH_IME, INSERT_TEXT, DELETE_BACKWARD };

    static TextField *create() { return makeAutoreleased<TextField>(); }
    // An empty font name stands for the default font.
    static TextField *create(const std::string &placeholder, const std::string &fontName, float fontSize);
    TextField();
    ~TextField() override;

    void setString(const std::string &text) override;
    void setPlaceHolder(const std::string &text);
    const std::string &getPlaceHolder() const;
    // In characters. Cuts off the rest, also of the current text. 0 or less, the default, means no limit.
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
    // These are only used while the field is attached.
    bool _isTouched = false; // the last touch that began over the field has reached it
    RefPtr<EventListenerTouchOneByOne> _outsideTouchListener;
    RefPtr<TextLine> _caret;
};

} // namespace cocos2d::ui
