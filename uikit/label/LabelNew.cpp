#include "uikit/label/LabelNew.h"

#include "uikit/base/Director.h"
#include "uikit/base/Log.h"
#include "uikit/base/StringUtils.h"
#include "uikit/font/Device.h"

namespace cocos2d {

// --- Creation

LabelNew *LabelNew::create() {
    auto *label = makeAutoreleased<LabelNew>();
    label->init();
    return label;
}

LabelNew *LabelNew::create(const std::string &text, const std::string &fontName, float fontSize, const Size &dimensions,
                           TextHAlignment hAlignment, TextVAlignment vAlignment) {
    auto *label = makeAutoreleased<LabelNew>();
    label->initWithString(text, fontName, fontSize, dimensions, hAlignment, vAlignment);
    return label;
}

LabelNew *LabelNew::createWithFontDefinition(const std::string &text, const FontDefinition &definition) {
    auto *label = makeAutoreleased<LabelNew>();
    label->initWithStringAndTextDefinition(text, definition);
    return label;
}

bool LabelNew::initWithString(const std::string &text, const std::string &fontName, float fontSize,
                              const Size &dimensions, TextHAlignment hAlignment, TextVAlignment vAlignment) {
    _dimensions = dimensions;
    _alignment = hAlignment;
    _vAlignment = vAlignment;
    _fontName = fontName;
    _fontSize = fontSize;
    return showFirst(text);
}

bool LabelNew::initWithStringAndTextDefinition(const std::string &text, const FontDefinition &definition) {
    applyDefinition(definition);
    return showFirst(text);
}

// Resets the sprite, so the text has to be drawn again even if it is the same.
bool LabelNew::showFirst(const std::string &text) {
    initWithTexture(nullptr, Rect::ZERO);
    if (text.empty() && _string.empty()) return true;
    _string = text;
    updateTexture();
    return true;
}

void LabelNew::copyProperties(const Node &source) {
    const auto &label = static_cast<const LabelNew &>(source);
    _dimensions = label._dimensions;
    _alignment = label._alignment;
    _vAlignment = label._vAlignment;
    _fontName = label._fontName;
    _fontSize = label._fontSize;
    _string = label._string;
    _fontColor = label._fontColor;
    _textFillColor = label._textFillColor;
    Sprite::copyProperties(source);
}

// --- Settings

void LabelNew::setString(const std::string &text) {
    if (text == _string) return;
    _string = text;
    updateTexture();
}

bool LabelNew::setFontColor(const Color3B &color) {
    return std::exchange(_fontColor, color) != color && updateTexture();
}

void LabelNew::applyDefinition(const FontDefinition &definition) {
    _dimensions = definition.dimensions;
    _alignment = definition.alignment;
    _vAlignment = definition.vertAlignment;
    _fontName = definition.fontName;
    _fontSize = float(definition.fontSize);
    if (const auto &shadow = definition.shadow; shadow.enabled)
        enableShadow(shadow.offset, shadow.opacity, shadow.blur);
    if (definition.stroke.enabled) enableStroke(definition.stroke.color, definition.stroke.size);
    setFontFillColor(definition.fontFillColor);
}

void LabelNew::setTextDefinition(const FontDefinition &definition) {
    applyDefinition(definition);
    updateTexture();
}

FontDefinition LabelNew::getTextDefinition() const {
    return {_fontName, truncateLength(_fontSize), _alignment, _vAlignment, _dimensions, 0, _textFillColor};
}

std::string LabelNew::describe(const char *className) const {
    return StringUtils::format("<%s | FontName = %s, FontSize = %.1f, Label = '%s'>", className, _fontName.c_str(),
                               _fontSize, _string.c_str());
}

void LabelNew::refuse() { logWithLevel(kLogError, "Currently only supported on iOS and Android!"); }

// --- Drawing

bool LabelNew::updateTexture() {
    const float scale = Director::getInstance()->getContentScaleFactor();
    const RefPtr texture = makeRef<Texture2D>();
    TextPicture picture = Device::getTextureDataForText(
        _string, {_fontName, truncateLength(_fontSize * scale), _alignment, _vAlignment, _dimensions * scale});
    const float above = float(picture.above) / scale, below = float(picture.below) / scale;
    std::move(picture).moveInto(*texture);
    const Size whole = texture->getContentSize();
    setSpriteFrame(SpriteFrame::createWithTexture(texture, {Vec2::ZERO, whole}, false, {0, (above - below) / 2},
                                                  {whole.width, whole.height - above - below}));
    return true;
}

} // namespace cocos2d
