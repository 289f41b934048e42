#include "uikit/base/GLView.h"

#include "engine/common/Truncate.h"
#include "uikit/base/Director.h"
#include "uikit/hal/Renderer.h"
#include "uikit/render/IRenderer.h"

namespace cocos2d {

namespace {

// Limits the result so that two of them can be added without overflow.
int toPixels(float value) {
    constexpr int kFarthest = 1 << 28;
    return kivo::common::TruncateWithin(value, -kFarthest, kFarthest);
}

// The first pixel whose center is behind an edge. The same rule decides which pixels a drawn shape covers.
int findPixelBehind(float edge) { return toPixels(std::ceil(edge - 0.5f)); }

bool isUsable(const Size &size) { return !size.isEmpty() && std::isfinite(size.width * size.height); }

} // namespace

void GLView::setFrameSize(float width, float height) { _designResolutionSize = _frameSize = {width, height}; }

void GLView::setDesignResolutionSize(float width, float height, ResolutionPolicy policy) {
    _designResolutionSize = isUsable({width, height}) ? Size{width, height} : _frameSize;
    _resolutionPolicy = policy;
    if (isUsable(_frameSize)) applyPolicy();
    Director *director = Director::findInstance();
    if (director && director->getOpenGLView() == this) director->onDesignResolutionChanged();
}

void GLView::applyPolicy() {
    Size &design = _designResolutionSize;
    // The adapted side is rounded up. It is computed in doubles, so that an exact fit does not gain a point.
    auto follow = [](double frameSide, double otherDesign, double otherFrame) {
        return float(std::ceil(frameSide * otherDesign / otherFrame));
    };
    _scaleX = _frameSize.width / design.width;
    _scaleY = _frameSize.height / design.height;
    switch (_resolutionPolicy) {
    case ResolutionPolicy::EXACT_FIT:
        break;
    case ResolutionPolicy::NO_BORDER:
        _scaleX = _scaleY = std::max(_scaleX, _scaleY);
        break;
    case ResolutionPolicy::SHOW_ALL:
        _scaleX = _scaleY = std::min(_scaleX, _scaleY);
        break;
    case ResolutionPolicy::FIXED_HEIGHT:
        _scaleX = _scaleY;
        design.width = follow(_frameSize.width, design.height, _frameSize.height);
        break;
    case ResolutionPolicy::FIXED_WIDTH:
        _scaleY = _scaleX;
        design.height = follow(_frameSize.height, design.width, _frameSize.width);
        break;
    }
    const Size covered{design.width * _scaleX, design.height * _scaleY};
    _viewPortRect = {{(_frameSize.width - covered.width) / 2, (_frameSize.height - covered.height) / 2}, covered};
}

Size GLView::getVisibleSize() const {
    if (_resolutionPolicy != ResolutionPolicy::NO_BORDER) return _designResolutionSize;
    return {_frameSize.width / _scaleX, _frameSize.height / _scaleY};
}

Vec2 GLView::getVisibleOrigin() const {
    const Size visible = getVisibleSize();
    return {(_designResolutionSize.width - visible.width) / 2, (_designResolutionSize.height - visible.height) / 2};
}

Vec2 GLView::getPixelsPerPoint() const {
    if (_frameSize.isEmpty() || _designResolutionSize.isEmpty()) return {1, 1};
    return {_frameSize.width / _designResolutionSize.width, _frameSize.height / _designResolutionSize.height};
}

Vec2 GLView::convertToWindowSpace(const Vec2 &locationInView) const {
    const Vec2 pixel = Vec2{locationInView.x * _scaleX, locationInView.y * _scaleY} + _viewPortRect.origin;
    const Vec2 scale = getPixelsPerPoint();
    return {pixel.x / scale.x, (_frameSize.height - pixel.y) / scale.y};
}

void GLView::setViewPortInPoints(float, float, float, float) {
    hal::g_currentRenderer->setViewport(0, 0, toPixels(_frameSize.width), toPixels(_frameSize.height));
}

void GLView::setScissorInPoints(float x, float y, float width, float height) {
    _scissorRect = {x, y, width, height};
    hal::Renderer &renderer = *hal::g_currentRenderer;
    int targetWidth, targetHeight;
    renderer.getTargetSize(&targetWidth, &targetHeight);
    const Director *director = Director::findInstance();
    const std::optional<Rect> area = director ? director->getRenderer()->getTextureArea() : std::nullopt;
    const Vec2 scale = area ? Vec2{float(targetWidth) / area->size.width, float(targetHeight) / area->size.height}
                            : getPixelsPerPoint() * (float(getRetinaFactor()) * getFrameZoomFactor());
    const Vec2 corner = Vec2{x, y} - area.value_or(Rect::ZERO).origin;
    const int left = findPixelBehind(corner.x * scale.x), right = findPixelBehind((corner.x + width) * scale.x);
    const int bottom = findPixelBehind(corner.y * scale.y), top = findPixelBehind((corner.y + height) * scale.y);
    // Some devices treat an empty rectangle as the whole target. A pixel beside the target lets nothing through.
    if (left >= right || bottom >= top) return renderer.setScissor(targetWidth, 0, 1, 1);
    renderer.setScissor(left, targetHeight - top, right - left, top - bottom);
}

} // namespace cocos2d
