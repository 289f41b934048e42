/*
 * Draws the picture for the current state and keeps an optional title label centered. The label is
 * made when a text is first set; until then, font and color are stored in the button, and they are
 * applied to the new label. Changes of text or font update the content size, and onSizeChanged()
 * places the label.
 */
#include "uikit/ui/Button.h"

#include "uikit/label/Label.h"

namespace cocos2d::ui {

Button *Button::create(const std::string &normal, const std::string &pressed, const std::string &disabled,
                       TextureResType kind) {
    auto *button = makeAutoreleased<Button>();
    button->loadTextureNormal(normal, kind);
    button->loadTexturePressed(pressed, kind);
    button->loadTextureDisabled(disabled, kind);
    return button;
}

Button::Button() { Widget::setTouchEnabled(true); }
Button::~Button() = default;

void Button::copyProperties(const Node &source) {
    const auto &button = static_cast<const Button &>(source);
    _titleFont = button._titleFont;
    _titleColor = button._titleColor;
    // Without a title in the source, the label stays null and is made later from the font and
    // color copied above.
    if (button._title) addProtectedChild(_title = static_cast<Label *>(button._title->clone()));
    PictureWidget::copyProperties(source);
}

// --- The title

void Button::setTitleText(const std::string &text) {
    if (!_title) {
        addProtectedChild(_title = Label::create());
        // The position is then the lower left corner, as onSizeChanged() computes it.
        _title->setAnchorPoint(Vec2::ZERO);
        _title->setHorizontalAlignment(TextHAlignment::CENTER);
        _title->setTextColor(Color4B(_titleColor));
        _titleFont.applyTo(*_title);
    }
    _title->setString(text);
    updateContentSize();
}

std::string Button::getTitleText() const { return _title ? _title->getString() : ""; }

void Button::setTitleFontName(const std::string &name) {
    _titleFont.setName(name);
    updateTitleFont();
}

void Button::setTitleFontSize(float size) {
    _titleFont.setSize(size);
    updateTitleFont();
}

void Button::updateTitleFont() {
    if (!_title) return;
    _titleFont.applyTo(*_title);
    updateContentSize();
}

void Button::setTitleColor(const Color3B &color) {
    _titleColor = color;
    if (_title) _title->setTextColor(Color4B(color));
}

// --- Size and appearance

Size Button::getVirtualRendererSize() const {
    // An empty text does not count; the base class then decides the size.
    const bool isOnlyTitle = !_pictures[kNormal].get() && _title && !_title->getString().empty();
    return isOnlyTitle ? _title->getContentSize() : PictureWidget::getVirtualRendererSize();
}

void Button::onSizeChanged() {
    PictureWidget::onSizeChanged();
    if (!_title) return;
    const Size own = getContentSize(), title = _title->getContentSize();
    // A title of 80 x 20 in a button of 200 x 60 goes to (60, 20).
    _title->setPosition((own.width - title.width) / 2, (own.height - title.height) / 2);
}

void Button::draw(IRenderer *renderer, const Mat4 &transform, uint32_t) {
    // Disabled wins over highlighted. The title is a child, so it is not drawn here.
    const PictureSlot &wanted = _pictures[!isEnabled() ? kDisabled : isHighlighted() ? kPressed : kNormal];
    drawPicture(wanted.get() ? wanted : _pictures[kNormal], renderer, transform);
}

} // namespace cocos2d::ui
