#pragma once

#include "uikit/base/GLView.h"

namespace cocos2d {

// The view on the engine's frame. It has no window, no context and no input of its own: the engine presents, and the
// bridge pushes sizes and touches.
class GLViewImpl : public GLView {
public:
    // `rect` is ignored: the frame has no size until setFrameSize() is called.
    static GLViewImpl *createWithRect(const std::string &viewName, Rect rect, float frameZoomFactor = 1);

    GLViewImpl() { setViewName("cocos2dx"); }
    ~GLViewImpl() override;
    bool initWithRect(const std::string &viewName, Rect rect, float frameZoomFactor);

    // Releases one reference.
    void end() override { release(); }
    bool isOpenGLReady() override { return getFrameSize().width != 0 && getFrameSize().height != 0; }
    void swapBuffers() override {}
    void setIMEKeyboardState(bool) override {}
    void *getNativeWindowHandle() override { return nullptr; }
    // Scales later scissor rectangles, and nothing else.
    void setFrameZoomFactor(float zoomFactor) override;
    float getFrameZoomFactor() const override { return _frameZoomFactor; }

private:
    float _frameZoomFactor = 1;
};

} // namespace cocos2d
