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
    setContentSize(size);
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
    const Size &box = ignore ? _textAreaSize : getCustomSize();
    _label->setDimensions(box.width, box.height);
    Widget::ignoreContentAdaptWithSize(ignore);
}

void LabelWidget::setContentSize(const Size &size) {
    if (!isIgnoreContentAdaptWithSize()) _label->setDimensions(size.width, size.height);
    Widget::setContentSize(size);
}

// An empty text has no size, whatever its box.
Size LabelWidget::getVirtualRendererSize() const {
    return fillSides(_label->getContentSize(), _label->getDimensions());
}

Size LabelWidget::getGivenSize() const { return fillSides(getCustomSize(), getVirtualRendererSize()); }

} // namespace cocos2d::ui
