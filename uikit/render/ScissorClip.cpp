/*
 * Narrows the scissor rectangle while a clipping node draws: begin() saves the state of the device
 * and the view in the object and end() writes it back, so nested clips need one object each and
 * must end in reverse order.
 */
#include "uikit/render/ScissorClip.h"

#include "uikit/base/Director.h"
#include "uikit/base/GLView.h"

namespace cocos2d {

namespace {

void setScissorTest(bool on) {
    hal::RenderStates &states = *hal::g_currentRenderer->getRenderStates();
    states.raster.scissorTest = on;
    states.setRasterState(nullptr);
}

} // namespace

void ScissorClip::begin(const Rect &rect) {
    hal::Renderer &renderer = *hal::g_currentRenderer;
    _outerTest = renderer.getRenderStates()->raster.scissorTest;
    _outerPixels = renderer.getScissor();
    GLView *view = Director::getInstance()->getOpenGLView();
    if (!view) return;
    _outerPoints = view->getScissorRect();
    // The outer rectangle counts only while its test is on. Then a clip from x = 50 to 150 inside
    // one from 0 to 100 leaves 50 to 100.
    const Rect cut = _outerTest ? rect.intersectionWithRect(_outerPoints) : rect;
    view->setScissorInPoints(cut.origin.x, cut.origin.y, cut.size.width, cut.size.height);
    setScissorTest(true);
}

void ScissorClip::end() {
    if (GLView *view = Director::getInstance()->getOpenGLView())
        view->setScissorInPoints(_outerPoints.origin.x, _outerPoints.origin.y, _outerPoints.size.width,
                                 _outerPoints.size.height);
    // If another target has been bound since, the view's rectangle is not that of the device.
    hal::g_currentRenderer->setScissor(_outerPixels.x, _outerPixels.y, _outerPixels.width, _outerPixels.height);
    setScissorTest(_outerTest);
}

} // namespace cocos2d
