#include "uikit/label/LabelRich.h"

#include "uikit/base/Configuration.h"
#include "uikit/base/Director.h"
#include "uikit/base/StringUtils.h"
#include "uikit/font/TextPicture.h"
#include "uikit/label/RichLayout.h"

namespace cocos2d {

using namespace RichDetail;

namespace {

// Returns the font, or another one for a character that it lacks.
FontFreeType &findFontWithFallback(char16_t code, FontFreeType &font) {
    FontFreeType *found = font.findFontFor(code);
    return found ? *found : font;
}

float getInkBottom(std::span<const Atom> atoms) {
    float bottom = 0;
    for (const Atom &atom : atoms)
        if (atom.kind == AtomKind::Char)
            bottom = std::max(bottom, atom.position.y + atom.glyphOffset.y + atom.size.height);
    return bottom;
}

Color3B getColorOfFirst(std::span<const Atom> atoms) {
    Color3B color;
    for (const Atom &atom : atoms) {
        if (atom.kind == AtomKind::Char) break;
        if (atom.kind == AtomKind::Color) color = atom.color;
    }
    return color;
}

} // namespace

LabelRich *LabelRich::create() {
    auto *label = makeAutoreleased<LabelRich>();
    label->init();
    return label;
}

// The copy creates its own pictures.
Node *LabelRich::clone() const {
    LabelRich *copy = create();
    copy->copyProperties(*this);
    for (Node *child : getChildren())
        if (!isPart(*child)) copy->addChild(child->clone());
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

// --- Queries

std::string LabelRich::getClickEvent(const Vec2 &point) const {
    const Atom *atom = hitInTexture(_markup.atoms, Vec2{point.x, getContentSize().height - point.y} * _scale);
    return atom ? _markup.getEventName(*atom) : "";
}

Vec2 LabelRich::getLastCharPosition() const {
    return _markup.atoms.empty() ? Vec2{0, getFontSize()} : getEndOf(_markup.atoms.back()) / _scale;
}

void LabelRich::setRichColorDef(const std::string &name) {
    _pen.palette = &RichColorDef::getInstance()->getColorDef(name);
    setFontColor(unpackColor((*_pen.palette)[RichColorDef::kTextEntry]));
}

// --- Drawing

bool LabelRich::updateTexture() {
    // Release the old sprites last. This may run scripts, which must find the label in a consistent state.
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
    _scale = Director::getInstance()->getContentScaleFactor();
    const int fontSize = truncateLength(getFontSize() * _scale);
    RefPtr font = FontFreeType::get(getFontName(), fontSize);
    if (!font && !getFontName().empty()) font = FontFreeType::get("", fontSize);
    if (!font) return nullptr;
    parseString(*font);
    if (_markup.atoms.empty()) return nullptr;

    const Size box = getDimensions() * _scale;
    const Extent lines = layOutForTexture(_markup.atoms, font->getFontMaxHeight(), box);
    const float withDescenders = getFontSize() * _scale / 10 + 1 + float(lines.height);
    const float height = std::max({withDescenders, getInkBottom(_markup.atoms), box.height});
    // The clear pixels have the letters' color, too. Otherwise, filtering would darken the edges.
    TextPicture picture =
        TextPicture::create(lines.width, truncateLength(height), Color4B(getColorOfFirst(_markup.atoms), 0));
    if (picture.isEmpty()) return nullptr;
    drawGlyphs(*font, picture);
    const RefPtr texture = makeRef<Texture2D>();
    if (!std::move(picture).moveInto(*texture)) return nullptr;
    _images.show(_markup, *this, 0, 1, 1 / _scale);
    return texture;
}

void LabelRich::parseString(FontFreeType &font) {
    std::u16string text;
    StringUtils::UTF8ToUTF16(getString(), text);
    _penBeforeParse = _pen;
    _markup = parseMarkup(text, Dialect::Texture, getFontColor(), _pen);
    _images.load(_markup, _scale);
    for (Atom &atom : _markup.atoms) {
        if (atom.kind != AtomKind::Char) continue;
        const Rect ink = findFontWithFallback(atom.code, font).measureGlyph(atom.code).getRect();
        atom.glyphOffset = ink.origin;
        atom.size = {std::max(ink.size.width, getFontSize() * _scale / 2), ink.size.height};
    }
}

// Each letter is centered in its space, so that it is complete, and can be clicked where it is visible.
void LabelRich::drawGlyphs(FontFreeType &font, TextPicture &picture) {
    const int largestSide = Configuration::getInstance()->getMaxTextureSize();
    for (const Atom &atom : _markup.atoms) {
        if (atom.kind == AtomKind::Color) _textFillColor = atom.color;
        if (atom.kind != AtomKind::Char) continue;
        const GlyphBitmap glyph = findFontWithFallback(atom.code, font).getGlyphBitmap(atom.code, largestSide);
        const Vec2 corner = atom.position + Vec2{(atom.size.width - float(glyph.width)) / 2, atom.glyphOffset.y};
        picture.drawGlyph(glyph, truncateLength(corner.x), truncateLength(corner.y),
                          [this](Color4B &pixel, uint8_t coverage) {
                              if (coverage >= pixel.a) pixel = Color4B(_textFillColor, coverage);
                          });
    }
}

} // namespace cocos2d
