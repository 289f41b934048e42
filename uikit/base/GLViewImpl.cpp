#include "uikit/base/GLViewImpl.h"

#include "uikit/base/Log.h"

#include <cfloat>

namespace cocos2d {

GLView *GLView::createWithRect(const std::string &viewName, Rect rect, float frameZoomFactor) {
    return GLViewImpl::createWithRect(viewName, rect, frameZoomFactor);
}

GLViewImpl *GLViewImpl::createWithRect(const std::string &viewName, Rect rect, float frameZoomFactor) {
    auto *view = makeAutoreleased<GLViewImpl>();
    view->initWithRect(viewName, rect, frameZoomFactor);
    return view;
}

GLViewImpl::~GLViewImpl() { logWithLevel(kLogNotice, "deallocing GLViewImpl: %p", static_cast<void *>(this)); }

bool GLViewImpl::initWithRect(const std::string &viewName, Rect, float frameZoomFactor) {
    setViewName(viewName);
    _frameZoomFactor = frameZoomFactor;
    return true;
}

void GLViewImpl::setFrameZoomFactor(float zoomFactor) {
    if (std::abs(_frameZoomFactor - zoomFactor) >= FLT_EPSILON) _frameZoomFactor = zoomFactor;
}

} // namespace cocos2d
