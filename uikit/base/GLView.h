#pragma once

#include "uikit/base/Geometry.h"
#include "uikit/base/Ref.h"

#include <span>
#include <string>

namespace cocos2d {

// How the design size is fitted to a frame with another aspect ratio. Scripts use these numbers.
enum class ResolutionPolicy {
    EXACT_FIT,    // each axis has its own scale
    NO_BORDER,    // the larger scale for both axes; only a part counts as visible
    SHOW_ALL,     // the smaller scale for both axes
    FIXED_HEIGHT, // the design width is adapted to the frame
    FIXED_WIDTH,  // the design height is adapted to the frame
};

// One finger, or the mouse, as the window reports it.
struct TouchPoint {
    intptr_t id = 0;
    float x = 0; // pixels of the frame, from its top left
    float y = 0;
    double pressure = 0;
    double maxPressure = 0;
};

// The engine's frame as the UI sees it: its size in pixels, the design size in points, and the touches on it.
//
// The design size always covers the whole frame. The policy sets the scales, the viewport rectangle and the visible
// area that layouts use. With FIXED_HEIGHT and FIXED_WIDTH, it also adapts one side of the design size. Main thread
// only.
class GLView : public Ref {
public:
    static constexpr int MAX_TOUCHES = 15;

    // Returns a GLViewImpl.
    static GLView *createWithRect(const std::string &viewName, Rect rect, float frameZoomFactor = 1);

    // --- Only useful for a view with its own window ---

    virtual void end() = 0;
    virtual bool isOpenGLReady() = 0;
    virtual void swapBuffers() = 0;
    virtual void setIMEKeyboardState(bool open) = 0;
    virtual void *getNativeWindowHandle() = 0;
    virtual bool windowShouldClose() { return false; }
    virtual void pollInputEvents() { pollEvents(); }
    virtual void pollEvents() {}
    virtual void setFrameZoomFactor(float /*zoomFactor*/) {}
    virtual float getFrameZoomFactor() const { return 1; }
    virtual int getRetinaFactor() const { return 1; }
    virtual bool setContentScaleFactor(float /*scaleFactor*/) { return false; }
    virtual float getContentScaleFactor() const { return 1; }
    virtual bool isRetinaDisplay() const { return false; }

    void setViewName(const std::string &name) { _viewName = name; }
    const std::string &getViewName() const { return _viewName; }

    // --- Sizes ---

    const Size &getFrameSize() const { return _frameSize; }
    // Also sets the design size to the same values, so call setDesignResolutionSize() afterwards.
    void setFrameSize(float width, float height);
    // An empty size stands for the frame size.
    void setDesignResolutionSize(float width, float height, ResolutionPolicy policy);
    const Size &getDesignResolutionSize() const { return _designResolutionSize; }
    ResolutionPolicy getResolutionPolicy() const { return _resolutionPolicy; }
    float getScaleX() const { return _scaleX; } // pixels per point
    float getScaleY() const { return _scaleY; }
    // The scale at which the picture is drawn. getScaleX() and getScaleY() may differ from it, depending on the policy.
    Vec2 getPixelsPerPoint() const;
    const Rect &getViewPortRect() const { return _viewPortRect; } // pixels
    Size getVisibleSize() const;
    Vec2 getVisibleOrigin() const;
    Rect getVisibleRect() const { return {getVisibleOrigin(), getVisibleSize()}; }

    // Converts a touch position in the view to the point of the window that is drawn there, with y up.
    Vec2 convertToWindowSpace(const Vec2 &locationInView) const;

    // --- Drawing ---

    // Always sets the whole frame, and ignores the arguments.
    void setViewPortInPoints(float x, float y, float width, float height);
    // Converts points with y up to pixels of the current target. Does not turn the scissor test on or off. ScissorClip
    // does, and can be nested.
    void setScissorInPoints(float x, float y, float width, float height);
    // The last rectangle passed to setScissorInPoints().
    const Rect &getScissorRect() const { return _scissorRect; }
    // Always false. The actual state is RasterState::scissorTest.
    bool isScissorEnabled() const { return false; }

    // --- Touches. These functions return true if a listener stopped the event ---

    bool handleTouchesBegin(std::span<const TouchPoint> points);
    bool handleTouchesMove(std::span<const TouchPoint> points);
    // Drops all touches if none of these is known.
    bool handleTouchesEnd(std::span<const TouchPoint> points);
    // Drops all touches, but reports only those in `points`.
    bool handleTouchesCancel(std::span<const TouchPoint> points);
    // Forgets the touches of all views without notifying listeners.
    static void resetTouches();

private:
    void applyPolicy();

    Size _frameSize;
    Size _designResolutionSize;
    Rect _viewPortRect;
    std::string _viewName;
    float _scaleX = 1;
    float _scaleY = 1;
    ResolutionPolicy _resolutionPolicy = ResolutionPolicy::EXACT_FIT;
    Rect _scissorRect;
};

} // namespace cocos2d
