#pragma once

#include "uikit/event/IMEDispatcher.h"
#include "uikit/label/Label.h"

namespace cocos2d {

// A label that receives typed text while it is attached, and shows a placeholder while it is empty. Text that an input
// method is composing appears after the text, but is not a part of it. The field detaches when the player presses
// Return, when it leaves the scene, and when it is hidden.
class TextFieldTTF : public Label, public IMEDelegate {
public:
    // The font is a file or a family. Logs an error and returns null if a file is missing or broken.
    static TextFieldTTF *create(const std::string &placeholder, const std::string &fontName, float fontSize);
    bool initWithPlaceHolder(const std::string &placeholder, const std::string &fontName, float fontSize);

    // The typed text, not the one that is shown.
    void setString(const std::string &text) override { change(_field.text, text); }
    const std::string &getString() const override { return _field.text; }
    int getCharCount() const;
    void setTextColor(const Color4B &color) override { change(_field.textColor, color); }
    const Color4B &getTextColor() const override { return _field.textColor; }

    void setPlaceHolder(const std::string &text) { change(_field.placeholder, text); }
    const std::string &getPlaceHolder() const { return _field.placeholder; }
    void setColorSpaceHolder(const Color4B &color) { change(_field.placeholderColor, color); }
    const Color4B &getColorSpaceHolder() const { return _field.placeholderColor; }

    // Shows a dot for each character.
    void setSecureTextEntry(bool secure) { change(_field.secure, secure); }
    bool isSecureTextEntry() const { return _field.secure; }

    void onExit() override;

protected:
    // Called with the characters of one input, without control characters. Never empty.
    virtual void appendTyped(const std::string &characters) { setString(_field.text + characters); }
    void insertText(std::string_view text) override;
    void deleteBackward() override;
    void showComposition(std::string_view text) override;
    Rect findCaret() override;
    // Called when the text's size may have changed.
    virtual void didShowComposition() {}
    // Position of the caret in the field's space, with a width of 0: after the text, or before the placeholder. Empty
    // if neither is shown.
    std::optional<Rect> findCaretInside();
    bool acceptsText() const override;
    void didAttachWithIME() override;
    void didDetachWithIME() override;
    Node *createCloneInstance() const override { return makeAutoreleased<TextFieldTTF>(); }
    void copyProperties(const Node &source) override;

private:
    struct Field {
        std::string text;
        std::string placeholder;
        Color4B textColor = Color4B::WHITE;
        Color4B placeholderColor{127, 127, 127, 255};
        bool secure = false;
    };

    template <class T>
    void change(T &setting, const T &value) {
        setting = value;
        show();
    }
    void show();
    bool hasText() const { return !_field.text.empty() || !_composition.empty(); }

    Field _field;
    std::string _composition; // only while it is attached
};

} // namespace cocos2d
