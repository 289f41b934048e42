#include "uikit/label/LabelRich.h"

#include "uikit/base/Configuration.h"
#include "uikit/base/StringUtils.h"
#include "uikit/font/TextPicture.h"
#include "uikit/label/RichLayout.h"

namespace cocos2d {

using namespace RichDetail;

LabelRich *LabelRich::create() {
    auto *label = makeAutoreleased<LabelRich>();
    label->init();
    return label;
}

// The copy makes pictures of its own.
Node *LabelRich::clone() const {
    LabelRich *copy = create();
    copy->copyProperties(*this);
    for (Node *child : getChildren())
        if (!std::ranges::count(_images.getSprites(), child, &RefPtr<Sprite>::get)) copy->addChild(child->clone());
    return copy;
}

void LabelRich::copyProperties(const Node &source) {
    const auto &label = static_cast<const LabelRich &>(source);
    LabelNew::copyProperties(source);
    _pen = label._penBeforeParse;
    if (!getString().empty()) updateTexture();
    _pen = label._pen;
    setBlendFunc(label.getBlendFunc());
}

// --- Asking

std::string LabelRich::getClickEvent(const Vec2 &point) const {
    const Atom *atom = hitInTexture(_markup.atoms, {point.x, getContentSize().height - point.y});
    return atom ? _markup.getEventName(*atom) : "";
}

Vec2 LabelRich::getLastCharPosition() const {
    return _markup.atoms.empty() ? Vec2{0, getFontSize()} : getEndOf(_markup.atoms.back());
}

void LabelRich::setRichColorDef(const std::string &name) {
    _pen.palette = &RichColorDef::getInstance()->getColorDef(name);
    setFontColor(unpackColor((*_pen.palette)[RichColorDef::kTextEntry]));
}

// --- Drawing

bool LabelRich::updateTexture() {
    // The old sprites go last: a script that runs as they do finds the label whole.
    const RefPtr self(this);
    RichImages old = std::exchange(_images, {});
    _markup = {};
    const RefPtr texture = buildTexture();
    setTexture(texture);
    setTextureRect({Vec2::ZERO, texture ? texture->getContentSize() : Size{0, getFontSize()}});
    old.clear(*this);
    return texture;
}

RefPtr<Texture2D> LabelRich::buildTexture() {
    const int fontSize = truncateLength(getFontSize());
    RefPtr font = FontFreeType::create(getFontName(), fontSize);
    if (!font && !getFontName().empty()) font = FontFreeType::create("", fontSize);
    if (!font) return nullptr;
    parseString(*font);
    if (_markup.atoms.empty()) return nullptr;

    const Extent lines = layOutForTexture(_markup.atoms, font->getFontMaxHeight(), getDimensions());
    const int withDescenders = truncateLength(getFontSize() / 10 + 1 + float(lines.height));
    TextPicture picture =
        TextPicture::create(lines.width, std::max(withDescenders, truncateLength(getDimensions().height)), {});
    if (picture.isEmpty()) return nullptr;
    drawGlyphs(*font, picture);
    const RefPtr texture = makeRef<Texture2D>();
    if (!std::move(picture).moveInto(*texture)) return nullptr;
    _images.show(_markup, *this, 0, 1, 1);
    return texture;
}

void LabelRich::parseString(FontFreeType &font) {
    std::u16string text;
    StringUtils::UTF8ToUTF16(getString(), text);
    _penBeforeParse = _pen;
    _markup = parseMarkup(text, Dialect::Texture, getFontColor(), _pen);
    _images.load(_markup, 1);
    for (Atom &atom : _markup.atoms) {
        if (atom.kind != AtomKind::Char) continue;
        const Rect ink = font.measureGlyph(atom.code).getRect();
        atom.glyphOffset = ink.origin;
        atom.size = {std::max(ink.size.width, getFontSize() / 2), ink.size.height};
    }
}

// A glyph's whole rectangle replaces what was there.
void LabelRich::drawGlyphs(FontFreeType &font, TextPicture &picture) {
    const int largestSide = Configuration::getInstance()->getMaxTextureSize();
    for (const Atom &atom : _markup.atoms) {
        if (atom.kind == AtomKind::Color) _textFillColor = atom.color;
        if (atom.kind != AtomKind::Char) continue;
        const GlyphBitmap glyph = font.getGlyphBitmap(atom.code, largestSide);
        const Vec2 corner = atom.position + atom.glyphOffset + Vec2{(atom.size.width - float(glyph.width)) / 2, 0};
        picture.drawGlyph(glyph, truncateLength(corner.x), truncateLength(corner.y),
                          [this](Color4B &pixel, uint8_t coverage) { pixel = Color4B(_textFillColor, coverage); });
    }
}

} // namespace cocos2d
