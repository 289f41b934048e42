#pragma once

#include "uikit/ui/LabelWidget.h"

namespace cocos2d::ui {

// A label as a widget.
class Text : public LabelWidget {
public:
    static Text *create() { return makeAutoreleased<Text>(); }
    // An empty font name stands for the default font.
    static Text *create(const std::string &text, const std::string &fontName, float fontSize);
    Text() : LabelWidget(Label::create()) {}

    // --- The same as in Label

    void enableOutline(const Color4B &color, int width = 1);
    void enableGlow(const Color4B &color);
    void enableShadow(const Color4B &color = Color4B::BLACK, const Size &offset = {2, -2});
    void disableEffect();
    void setKerning(float kerning);
    float getKerning() const { return _label->getAdditionalKerning(); }
    void setLineHeight(float height);
    float getLineHeight() const { return _label->getLineHeight(); }

    // --- Markup (docs/ui-text.md)

    // If enabled, the text begins in the widget's color. Until the mode is disabled, the widget's own color is white,
    // and the widget has the size of its text. The palette is only used if this call turns the mode on.
    void setRichMode(bool enabled, const std::string &colorDefName = "");
    void setRichtextHeightKerning(float spacing);
    float getRichtextHeightKerning() const { return _label->getRichtextHeightKerning(); }
    // Name of the run at a point in the widget's space, or an empty string.
    std::string getClickEvent(const Vec2 &point) const { return _richTextEnabled ? _label->getClickEvent(point) : ""; }

protected:
    Node *createCloneInstance() const override;

private:
    explicit Text(const Text *source);

    bool _richTextEnabled = false;
    bool _savedIgnoreSize = true; // from before the rich mode
};

} // namespace cocos2d::ui
