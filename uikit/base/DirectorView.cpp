#include "uikit/base/Configuration.h"
#include "uikit/base/Director.h"
#include "uikit/base/GLView.h"
#include "uikit/base/Log.h"
#include "uikit/event/EventDispatcher.h"
#include "uikit/hal/Renderer.h"
#include "uikit/render/GLStateCache.h"
#include "uikit/render/IRenderer.h"

#include <numbers>

// The director's window, and the states and matrices that it is drawn with.

namespace cocos2d {

namespace {

using enum MATRIX_STACK_TYPE;

constexpr float kFieldOfView = 60; // degrees
constexpr float kNearPlane = 10;   // points from the eye
constexpr float kFlatDepth = 1024; // points before and behind the window, in the 2D projection

} // namespace

// --- The window

void Director::setOpenGLView(GLView *view) {
    if (view == _openGLView) return;
    Configuration::getInstance()->gatherGPUInfo();
    logWithLevel(kLogDetail, "%s\n", Configuration::getInstance()->getInfo().c_str());
    _openGLView = view;
    _renderer->initGLView();
    getEventDispatcher()->setEnabled(true);
    onDesignResolutionChanged();
}

void Director::onDesignResolutionChanged() {
    _winSizeInPoints = _openGLView ? _openGLView->getDesignResolutionSize() : Size::ZERO;
    if (_openGLView) setGLDefaultValues();
}

Size Director::getVisibleSize() const { return _openGLView ? _openGLView->getVisibleSize() : Size::ZERO; }
Vec2 Director::getVisibleOrigin() const { return _openGLView ? _openGLView->getVisibleOrigin() : Vec2::ZERO; }
Vec2 Director::getPixelsPerPoint() const { return _openGLView ? _openGLView->getPixelsPerPoint() : Vec2{1, 1}; }

void Director::setContentScaleFactor(float factor) {
    if (factor > 0 && std::isnormal(factor)) _contentScaleFactor = factor;
}

Mat4 Director::getWorldToClip() const { return getMatrix(MATRIX_STACK_PROJECTION) * getMatrix(MATRIX_STACK_MODELVIEW); }

Vec2 Director::convertToGL(const Vec2 &uiPoint) const {
    Mat4 transform = getWorldToClip();
    const float depthOfWindow = transform.m[14] / transform.m[15];
    if (!_openGLView || !transform.inverse()) return uiPoint;
    const GLView &view = *_openGLView;
    const Vec2 pixel = Vec2{uiPoint.x * view.getScaleX(), uiPoint.y * view.getScaleY()} + view.getViewPortRect().origin;
    const Size &frame = view.getFrameSize();
    const Vec4 world =
        transform.transformVector({2 * pixel.x / frame.width - 1, 1 - 2 * pixel.y / frame.height, depthOfWindow, 1});
    return Vec2{world.x, world.y} / world.w;
}

Vec2 Director::convertToUI(const Vec2 &glPoint) const {
    if (!_openGLView) return glPoint;
    const GLView &view = *_openGLView;
    const Vec4 clip = getWorldToClip().transformVector({glPoint.x, glPoint.y, 0, 1});
    const Size half = view.getFrameSize() / 2;
    const Vec2 pixel =
        Vec2{half.width * (1 + clip.x / clip.w), half.height * (1 - clip.y / clip.w)} - view.getViewPortRect().origin;
    return {pixel.x / view.getScaleX(), pixel.y / view.getScaleY()};
}

// --- States

void Director::setGLDefaultValues() {
    hal::RenderStates &states = *hal::g_currentRenderer->getRenderStates();
    states.blend = {true, hal::BlendFactor::ONE, hal::BlendFactor::ONE_MINUS_SRC_ALPHA};
    states.depth = {};
    states.raster = {};
    states.stencil = {};
    GL::invalidateStateCache();
    setProjection(_projection);
}

void Director::setAlphaBlending(bool on) { GL::blendFunc(on ? BlendFunc::ALPHA_PREMULTIPLIED : BlendFunc::DISABLE); }
void Director::setClearColor(const Color4F &color) { _renderer->setClearColor(color); }

void Director::setViewport() {
    if (_openGLView) _openGLView->setViewPortInPoints(0, 0, _winSizeInPoints.width, _winSizeInPoints.height);
}

// --- Matrices

// Half the height over the tangent of half the field of view.
float Director::getZEye() const { return _winSizeInPoints.height / 2 * std::numbers::sqrt3_v<float>; }

void Director::setProjection(Projection projection) {
    _projection = projection;
    setViewport();
    const auto [width, height] = _winSizeInPoints;
    if (projection != Projection::_2D && projection != Projection::_3D) {
        if (projection != Projection::CUSTOM) logWithLevel(kLogDetail, "cocos2d: Director: unrecognized projection");
    } else if (!_winSizeInPoints.isEmpty()) {
        const float eye = getZEye();
        loadMatrix(MATRIX_STACK_PROJECTION,
                   projection == Projection::_2D
                       ? Mat4::createOrthographicOffCenter(0, width, 0, height, -kFlatDepth, kFlatDepth)
                       : Mat4::createPerspective(kFieldOfView, width / height, std::min(kNearPlane, eye / 2),
                                                 eye + height / 2) *
                             Mat4::createTranslation(-width / 2, -height / 2, -eye));
        loadIdentityMatrix(MATRIX_STACK_MODELVIEW);
    }
    getEventDispatcher()->dispatchCustomEvent(EVENT_PROJECTION_CHANGED, this);
}

void Director::pushMatrix(MATRIX_STACK_TYPE type) { _matrixStacks[size_t(type)].push_back(getMatrix(type)); }

void Director::popMatrix(MATRIX_STACK_TYPE type) {
    std::vector<Mat4> &stack = _matrixStacks[size_t(type)];
    if (stack.size() > 1) stack.pop_back();
}

} // namespace cocos2d
