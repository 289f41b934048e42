#pragma once

#include "uikit/event/IMEDispatcher.h"
#include "uikit/label/Label.h"

namespace cocos2d {

// A label that takes what the player types while it is attached, and shows a placeholder while it is empty. What an
// input method is composing stands behind the text without being a part of it. Return detaches the field, and so do
// leaving the scene and being hidden.
class TextFieldTTF : public Label, public IMEDelegate {
public:
    // The font is a file or a family. Null, with a line in the log, for a file that is missing or broken.
    static TextFieldTTF *create(const std::string &placeholder, const std::string &fontName, float fontSize);
    bool initWithPlaceHolder(const std::string &placeholder, const std::string &fontName, float fontSize);

    // What was typed, not what is shown.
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
    // The characters of one input that are no control characters; never none.
    virtual void appendTyped(const std::string &characters) { setString(_field.text + characters); }
    void insertText(std::string_view text) override;
    void deleteBackward() override;
    void showComposition(std::string_view text) override;
    Rect findCaret() override;
    // The text's size may have changed.
    virtual void didShowComposition() {}
    // In its own space and without a width: behind the text, or before the placeholder. None when it shows neither.
    std::optional<Rect> findCaretInside();
    bool canBeTypedInto() const override;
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
