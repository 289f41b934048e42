#include "uikit/ui/LabelWidget.h"

#include "uikit/base/Log.h"

namespace cocos2d::ui {

LabelWidget::LabelWidget(Label *label) : _label(label), _font(10) {
    _label->setAnchorPoint(Vec2::ZERO);
    _font.applyTo(*_label);
    addProtectedChild(_label);
}

LabelWidget::LabelWidget(const LabelWidget *source)
    : _label(static_cast<Label *>(source->_label->clone())), _font(source->_font),
      _textAreaSize(source->_textAreaSize) {
    addProtectedChild(_label);
}

void LabelWidget::setString(const std::string &text) {
    _label->setString(text);
    updateContentSize();
}

// --- The font

void LabelWidget::setFont(const std::string &name, float size) {
    _font.setSize(size);
    name.empty() ? setFontSize(size) : setFontName(name);
}

void LabelWidget::setFontName(const std::string &name) {
    if (name.empty())
        return logWithLevel(kLogTrace, "ERROR Text::setFontName, font name is NULL! Label default Font = %s",
                            Label::getDefaultFont().c_str());
    _font.setName(name);
    setFontSize(_font.getSize());
}

void LabelWidget::setFontSize(float size) {
    _font.setSize(size);
    _font.applyTo(*_label);
    updateContentSize();
}

// --- The box

void LabelWidget::setTextAreaSize(const Size &size) {
    _textAreaSize = size;
    _label->setDimensions(size.width, size.height);
    isIgnoreContentAdaptWithSize() ? updateContentSize() : setContentSize(size);
}

void LabelWidget::setTextHorizontalAlignment(TextHAlignment alignment) {
    _label->setHorizontalAlignment(alignment);
    updateContentSize();
}

void LabelWidget::setTextVerticalAlignment(TextVAlignment alignment) {
    _label->setVerticalAlignment(alignment);
    updateContentSize();
}

void LabelWidget::ignoreContentAdaptWithSize(bool ignore) {
    if (ignore) _label->setDimensions(_textAreaSize.width, _textAreaSize.height);
    Widget::ignoreContentAdaptWithSize(ignore);
}

void LabelWidget::onSizeChanged() {
    if (!isIgnoreContentAdaptWithSize()) _label->setDimensions(getCustomSize().width, getCustomSize().height);
}

} // namespace cocos2d::ui
