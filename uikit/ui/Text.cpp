#include "uikit/ui/Text.h"

namespace cocos2d::ui {

Text *Text::create(const std::string &text, const std::string &fontName, float fontSize) {
    Text *widget = create();
    widget->setFont(fontName, fontSize);
    widget->setString(text);
    return widget;
}

// Uses the default palette. That changes the label's color, so the color in which the text begins is set again.
Text::Text(const Text *source)
    : LabelWidget(source), _richTextEnabled(source->_richTextEnabled), _savedIgnoreSize(source->_savedIgnoreSize) {
    if (!_richTextEnabled) return;
    _label->setRichColorDef("");
    _label->setColor(source->_label->getColor());
}

Node *Text::createCloneInstance() const { return static_cast<Node *>((new Text(this))->autorelease()); }

// --- The same as in Label

void Text::enableOutline(const Color4B &color, int width) {
    _label->enableOutline(color, width);
    updateContentSize();
}

void Text::enableGlow(const Color4B &color) {
    _label->enableGlow(color);
    updateContentSize();
}

void Text::enableShadow(const Color4B &color, const Size &offset) { _label->enableShadow(color, offset); }

void Text::disableEffect() {
    _label->disableEffect();
    updateContentSize();
}

void Text::setKerning(float kerning) {
    _label->setAdditionalKerning(kerning);
    updateContentSize();
}

void Text::setLineHeight(float height) {
    _label->setLineHeight(height);
    updateContentSize();
}

// --- Markup

void Text::setRichMode(bool enabled, const std::string &colorDefName) {
    if (std::exchange(_richTextEnabled, enabled) == enabled) return;
    _label->setRichMode(enabled);
    if (enabled) {
        _label->setRichColorDef(colorDefName);
        _label->setColor(getColor());
        setColor(Color3B::WHITE);
        _savedIgnoreSize = isIgnoreContentAdaptWithSize();
    } else { // the widget gets the visible color back
        setColor(Color4B(_label->getColor()).tinted(Color4B(getColor())).toColor3B());
        _label->setColor(Color3B::WHITE);
    }
    ignoreContentAdaptWithSize(enabled || _savedIgnoreSize);
}

void Text::setRichtextHeightKerning(float spacing) {
    _label->setRichtextHeightKerning(spacing);
    updateContentSize();
}

} // namespace cocos2d::ui
