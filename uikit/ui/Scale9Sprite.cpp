#include "uikit/ui/Scale9Sprite.h"

#include "uikit/render/IRenderer.h"
#include "uikit/render/QuadSampling.h"
#include "uikit/shader/GLProgram.h"

namespace cocos2d::ui {

namespace {

struct Range {
    float from, to;
};

// One of the three slices along an axis.
struct Slice {
    Range source; // fractions of the sprite's quad
    Range place;  // points of the node
};

// Clamps to the range. NaN becomes the lowest value.
float limitTo(const Range &range, float value) { return value > range.from ? std::min(value, range.to) : range.from; }

// `stored` is the part of the picture's length that the sheet has kept, and `middle` the part that stretches.
std::array<Slice, 3> cut(float length, Range stored, Range middle, float wanted) {
    middle.from = limitTo({0, length}, middle.from);
    middle.to = limitTo({middle.from, length}, middle.to);
    const float caps = middle.from + length - middle.to, shrink = caps > wanted ? wanted / caps : 1;
    const float edges[] = {0, middle.from, middle.to, length};
    const float places[] = {0, middle.from * shrink, wanted - (length - middle.to) * shrink, wanted};

    std::array<Slice, 3> slices;
    for (size_t i = 0; i < slices.size(); ++i) {
        const Range part{limitTo(stored, edges[i]), limitTo(stored, edges[i + 1])};
        const float whole = edges[i + 1] - edges[i];
        auto toFraction = [&](float at) { return (at - stored.from) / (stored.to - stored.from); };
        auto toPlace = [&](float at) { return std::lerp(places[i], places[i + 1], (at - edges[i]) / whole); };
        // If the middle has no length, one line of the picture is stretched.
        slices[i] = {{toFraction(part.from), toFraction(part.to)},
                     whole > 0 ? Range{toPlace(part.from), toPlace(part.to)} : Range{places[i], places[i + 1]}};
    }
    return slices;
}

Slice crop(const Slice &slice, const Range &shown) {
    const auto &[source, place] = slice;
    if (shown.from <= place.from && place.to <= shown.to) return slice;
    auto toSource = [&](float at) {
        return std::lerp(source.from, source.to, (at - place.from) / (place.to - place.from));
    };
    const Range part{limitTo(place, shown.from), limitTo(place, shown.to)};
    return {{toSource(part.from), toSource(part.to)}, part};
}

} // namespace

Scale9Sprite *Scale9Sprite::create(const std::string &file) {
    Scale9Sprite *sprite = create();
    return sprite->initWithFile(file) ? sprite : nullptr;
}

Scale9Sprite *Scale9Sprite::createWithSpriteFrame(SpriteFrame *frame, const Rect &capInsets) {
    Scale9Sprite *sprite = create();
    return sprite->initWithSpriteFrame(frame, capInsets) ? sprite : nullptr;
}

Scale9Sprite *Scale9Sprite::createWithSpriteFrameName(const std::string &name, const Rect &capInsets) {
    Scale9Sprite *sprite = create();
    return sprite->initWithSpriteFrameName(name, capInsets) ? sprite : nullptr;
}

Scale9Sprite *Scale9Sprite::createAlike(const Scale9Sprite &source) {
    Scale9Sprite *sprite = create();
    if (source._sprite) sprite->show(Sprite::createAlike(*source._sprite), Rect::ZERO);
    return sprite;
}

Scale9Sprite::Scale9Sprite() {
    setAnchorPoint(Vec2::ANCHOR_MIDDLE);
    setDefaultProgram(GLProgram::SHADER_NAME_POSITION_TEXTURE_COLOR_NO_MVP);
}

bool Scale9Sprite::initWithFile(const std::string &file, const Rect &, const Rect &) {
    return show(Sprite::create(file), Rect::ZERO);
}

bool Scale9Sprite::initWithSpriteFrame(SpriteFrame *frame, const Rect &capInsets) {
    return show(Sprite::createWithSpriteFrame(frame), capInsets);
}

bool Scale9Sprite::initWithSpriteFrameName(const std::string &name, const Rect &capInsets) {
    return show(Sprite::createWithSpriteFrameName(name), capInsets);
}

bool Scale9Sprite::show(Sprite *sprite, const Rect &capInsets) {
    if (!sprite) return false;
    _sprite = sprite;
    setCapInsets(capInsets);
    setContentSize(getOriginalSize());
    return true;
}

void Scale9Sprite::copyProperties(const Node &source) {
    const auto &other = static_cast<const Scale9Sprite &>(source);
    if (other._sprite) show(Sprite::createAlike(*other._sprite), other._capInsets);
    _scale9Enabled = other._scale9Enabled;
    setShownPart(other._shownFrom, other._shownTo);
    Node::copyProperties(source);
}

Rect Scale9Sprite::getCapInsets() const {
    const Size third = getOriginalSize() / 3;
    return _capInsets == Rect::ZERO ? Rect({third.width, third.height}, third) : _capInsets;
}

void Scale9Sprite::setContentSize(const Size &size) {
    Node::setContentSize(size);
    _stale = true;
}

// --- Drawing

void Scale9Sprite::updateQuads() {
    _source = _sprite->getQuad();
    _stale = false;
    _quadCount = 0;
    const Size picture = getOriginalSize(), size = getContentSize();
    if (size.isEmpty() || picture.isEmpty()) return;

    // With y up, and flipped like the picture.
    Rect middle = _scale9Enabled ? getCapInsets() : Rect(Vec2::ZERO, picture);
    if (_sprite->isFlippedX()) middle.origin.x = picture.width - middle.getMaxX();
    if (!_sprite->isFlippedY()) middle.origin.y = picture.height - middle.getMaxY();
    const Vec3 &low = _source.bl.vertices, &high = _source.tr.vertices;
    auto columns = cut(picture.width, {low.x, high.x}, {middle.getMinX(), middle.getMaxX()}, size.width);
    for (Slice &column : columns) column = crop(column, {_shownFrom * size.width, _shownTo * size.width});
    const auto rows = cut(picture.height, {low.y, high.y}, {middle.getMinY(), middle.getMaxY()}, size.height);

    const Color4B color(getDisplayedColor(), getDisplayedOpacity());
    for (const Slice &row : rows)
        for (const Slice &column : columns) {
            const Rect rect = Rect::fromEdges(column.place.from, row.place.from, column.place.to, row.place.to);
            if (rect.size.isEmpty()) continue;
            V3F_C4B_T2F_Quad &quad = _quads[size_t(_quadCount++)];
            quad.setCorners(rect);
            quad.setColor(_sprite->isOpacityModifyRGB() ? color.premultiplied() : color);
            quad.tl.texCoords = sampleQuad(_source, {column.source.from, row.source.to}).texCoords;
            quad.bl.texCoords = sampleQuad(_source, {column.source.from, row.source.from}).texCoords;
            quad.tr.texCoords = sampleQuad(_source, {column.source.to, row.source.to}).texCoords;
            quad.br.texCoords = sampleQuad(_source, {column.source.to, row.source.from}).texCoords;
        }
}

void Scale9Sprite::draw(IRenderer *renderer, const Mat4 &transform, uint32_t flags) {
    if (!_sprite || !renderer->checkVisibility(transform, getContentSize())) return;
    Texture2D *texture = _sprite->getTexture();
    if (_stale || std::memcmp(&_source, &_sprite->getQuad(), sizeof _source) != 0) updateQuads();
    if (!_quadCount || !texture->getHalTexture()) return;
    _quadCommand.init(getGlobalZOrder(), texture, getGLProgramState(), _sprite->getBlendFunc(), _quads.data(),
                      _quadCount, transform, flags);
    renderer->addCommand(&_quadCommand);
}

} // namespace cocos2d::ui
