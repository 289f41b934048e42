#pragma once

#include "uikit/ui/LabelWidget.h"

namespace cocos2d::ui {

// A label as a widget.
class Text : public LabelWidget {
public:
    static Text *create() { return makeAutoreleased<Text>(); }
    // An empty font name is the default font.
    static Text *create(const std::string &text, const std::string &fontName, float fontSize);
    Text() : LabelWidget(Label::create()) {}

    // --- As Label's

    void enableOutline(const Color4B &color, int width = 1);
    void enableGlow(const Color4B &color);
    void enableShadow(const Color4B &color = Color4B::BLACK, const Size &offset = {2, -2});
    void disableEffect();
    void setKerning(float kerning);
    float getKerning() const { return _label->getAdditionalKerning(); }
    void setLineHeight(float height);
    float getLineHeight() const { return _label->getLineHeight(); }

    // --- Markup (docs/ui-text.md)

    // On, the text begins in the widget's colour, which becomes white for good, and the widget has its text's size
    // until the mode is off again. The palette is taken only when the mode goes on.
    void setRichMode(bool enabled, const std::string &colorDefName = "");
    void setRichtextHeightKerning(float spacing);
    float getRichtextHeightKerning() const { return _label->getRichtextHeightKerning(); }
    // The name of the run at a point of the widget's space; empty when there is none.
    std::string getClickEvent(const Vec2 &point) const { return _richTextEnabled ? _label->getClickEvent(point) : ""; }

protected:
    Node *createCloneInstance() const override;

private:
    explicit Text(const Text *source);

    bool _richTextEnabled = false;
    bool _savedIgnoreSize = true; // from before the rich mode
};

} // namespace cocos2d::ui
