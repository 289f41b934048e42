#include "uikit/shape/ProgressTimer.h"

#include "uikit/render/GLStateCache.h"
#include "uikit/render/IRenderer.h"
#include "uikit/render/QuadSampling.h"
#include "uikit/shader/GLProgramState.h"
#include "uikit/shape/TriangleSampling.h"

#include <numbers>

namespace cocos2d {

namespace {

constexpr float kFullTurn = 2 * std::numbers::pi_v<float>;
constexpr float kNothing = 1e-5f; // smaller values are rounding errors, or too small to be seen

// Clamps to the range from 0 to `highest`. NaN becomes 0.
float limitTo(float highest, float value) { return value > 0 ? std::min(value, highest) : 0; }

// The point at which a ray from inside the unit square leaves it.
Vec2 getExit(const Vec2 &from, const Vec2 &direction) {
    auto reach = [](float start, float step) {
        return step > kNothing ? (1 - start) / step : step < -kNothing ? -start / step : 2;
    };
    return from + direction * std::min(reach(from.x, direction.x), reach(from.y, direction.y));
}

} // namespace

ProgressTimer::ProgressTimer(Sprite *sprite) {
    setAnchorPoint(Vec2::ANCHOR_MIDDLE);
    setDefaultProgram(GLProgram::SHADER_NAME_POSITION_TEXTURE_COLOR);
    setSprite(sprite);
    _customCommand.func = [this] { onDraw(); };
}

// The sprite is shared, not cloned. It is only read, and it may even be an ancestor of this node.
Node *ProgressTimer::createCloneInstance() const { return create(_sprite); }

void ProgressTimer::copyProperties(const Node &source) {
    Node::copyProperties(source);
    const auto &timer = static_cast<const ProgressTimer &>(source);
    _type = timer._type;
    _percentage = timer._percentage;
    _midpoint = timer._midpoint;
    _barChangeRate = timer._barChangeRate;
    _reverseDirection = timer._reverseDirection;
}

void ProgressTimer::setSprite(Sprite *sprite) {
    setContentSize(sprite ? sprite->getContentSize() : Size::ZERO);
    _sprite = sprite;
}

void ProgressTimer::setPercentage(float percentage) { _percentage = limitTo(100, percentage); }
void ProgressTimer::setMidpoint(const Vec2 &midpoint) { _midpoint = {limitTo(1, midpoint.x), limitTo(1, midpoint.y)}; }

// --- The visible part

// Creates a triangle to each corner that the sweep has passed, and one to its end. Skips triangles without area, like
// DrawNode. If reversed, everything is mirrored.
ProgressTimer::Outline ProgressTimer::getSector() const {
    auto mirror = [this](const Vec2 &point) { return _reverseDirection ? Vec2{1 - point.x, point.y} : point; };
    const Vec2 center = mirror(_midpoint), top{center.x, 1};
    const float sweep = kFullTurn * _percentage / 100;

    Outline outline;
    Vec2 last = top;
    auto sweepTo = [&](const Vec2 &next) {
        if (std::abs((last - center).cross(next - center)) > kNothing)
            for (const Vec2 &point : {center, last, next}) outline.points[size_t(outline.count++)] = mirror(point);
        last = next;
    };
    for (const Vec2 &corner : {Vec2{1, 1}, Vec2{1, 0}, Vec2{0, 0}, Vec2{0, 1}}) {
        const float fromTop = std::atan2(std::abs(corner.x - center.x), corner.y - center.y);
        if (_percentage < 100 && (corner.x == 1 ? fromTop : kFullTurn - fromTop) >= sweep) break;
        sweepTo(corner);
    }
    sweepTo(_percentage == 100 ? top : getExit(center, {std::sin(sweep), std::cos(sweep)}));
    return outline;
}

// A triangle strip: the bar, or a ring around it.
ProgressTimer::Outline ProgressTimer::getBar() const {
    auto getRange = [this](float middle, float rate) {
        const float length = limitTo(1, 1 - rate + rate * _percentage / 100);
        const float start = limitTo(1 - length, middle - length / 2);
        return std::pair(start, start + length);
    };
    const auto [left, right] = getRange(_midpoint.x, _barChangeRate.x);
    const auto [bottom, top] = getRange(_midpoint.y, _barChangeRate.y);
    const Vec2 tl{left, top}, bl{left, bottom}, tr{right, top}, br{right, bottom};
    if (!_reverseDirection) return {{tl, bl, tr, br}, 4};
    return {{Vec2{0, 1}, tl, Vec2{0, 0}, bl, Vec2{1, 0}, br, Vec2{1, 1}, tr, Vec2{0, 1}, tl}, 10};
}

Color4B ProgressTimer::getVertexColor() const {
    Color4B own(getDisplayedColor(), getDisplayedOpacity());
    if (_sprite->isOpacityModifyRGB()) own = own.premultiplied();
    return own.tinted(_sprite->getQuad().tl.colors);
}

// --- Drawing

void ProgressTimer::draw(IRenderer *renderer, const Mat4 &transform, uint32_t) {
    _drawnTransform = transform;
    _customCommand.init(getGlobalZOrder());
    renderer->addCommand(&_customCommand);
}

bool ProgressTimer::drawsAt(const Vec2 &nodePoint) const {
    if (!_sprite) return false;
    const Outline outline = getOutline();
    auto covers = [&](int first) {
        V2F_C4B_T2F corners[3];
        for (int i = 0; i < 3; ++i) corners[i] = sampleQuad(_sprite->getQuad(), outline.points[size_t(first + i)]);
        return sampleTriangle(corners, nodePoint).has_value();
    };
    for (int first = 0; first + 2 < outline.count; first += _type == Type::BAR ? 1 : 3)
        if (covers(first)) return true;
    return false;
}

// Creates the vertices for each draw, because the sprite may have changed, or may have moved to another shared texture.
void ProgressTimer::onDraw() {
    const Texture2D *texture = _sprite ? _sprite->getTexture() : nullptr;
    if (!texture || !texture->getHalTexture() || _sprite->getTextureRect().size.isEmpty()) return;
    const Outline outline = getOutline();
    const Color4B color = getVertexColor();
    std::array<V2F_C4B_T2F, std::tuple_size_v<decltype(outline.points)>> vertices;
    for (size_t i = 0; i < vertices.size(); ++i) {
        vertices[i] = sampleQuad(_sprite->getQuad(), outline.points[i]);
        vertices[i].colors = color;
    }
    if (!_stream.upload(vertices)) return;

    GLProgramState *state = getGLProgramState();
    texture->getHalTexture()->bind(0);
    if (const Texture2D *alpha = texture->getSeparateAlphaTexture(); alpha && alpha->getHalTexture()) {
        alpha->getHalTexture()->bind(1);
        if (state->getSeparateAlphaProgramState()) state = state->getSeparateAlphaProgramState();
    }
    VertexStream::useProgram(*state, _drawnTransform);
    GL::blendFunc(_sprite->getBlendFunc());
    const auto type = _type == Type::BAR ? hal::PrimitiveType::TRIANGLE_STRIP : hal::PrimitiveType::TRIANGLES;
    _stream.draw(type, 0, outline.count);
}

// --- The action

void ProgressTo::startWithTarget(Node *target) {
    ActionInterval::startWithTarget(target);
    if (const auto *timer = dynamic_cast<ProgressTimer *>(target)) _from = timer->getPercentage();
}

void ProgressTo::update(double progress) {
    if (auto *timer = dynamic_cast<ProgressTimer *>(getTarget()))
        timer->setPercentage(std::lerp(_from, _to, float(progress)));
}

} // namespace cocos2d
