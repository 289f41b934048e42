#pragma once

#include "uikit/base/Geometry.h"
#include "uikit/base/Ref.h"

#include <span>
#include <string>

namespace cocos2d {

// How a design size meets a frame of another shape. Scripts know these numbers.
enum class ResolutionPolicy {
    EXACT_FIT,    // each axis has its own scale
    NO_BORDER,    // the larger scale for both: only a part counts as visible
    SHOW_ALL,     // the smaller scale for both
    FIXED_HEIGHT, // the design width follows the frame
    FIXED_WIDTH,  // the design height does
};

// One finger, or the mouse, as the window reports it.
struct TouchPoint {
    intptr_t id = 0;
    float x = 0; // pixels of the frame, from its top left
    float y = 0;
    double pressure = 0;
    double maxPressure = 0;
};

// The engine's frame as the kit sees it: its size in pixels, the design size in points, and the touches on it.
//
// The design size is always spread over the whole frame. The policy decides the scales, the viewport rectangle and the
// visible part that layouts go by, and the design size itself where one side follows the frame. Main thread only.
class GLView : public Ref {
public:
    static constexpr int MAX_TOUCHES = 15;

    // A GLViewImpl.
    static GLView *createWithRect(const std::string &viewName, Rect rect, float frameZoomFactor = 1);

    // --- What a view with a window of its own would do ---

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
    // The design size becomes the same; setDesignResolutionSize is to follow.
    void setFrameSize(float width, float height);
    // An empty size stands for the frame's.
    void setDesignResolutionSize(float width, float height, ResolutionPolicy policy);
    const Size &getDesignResolutionSize() const { return _designResolutionSize; }
    ResolutionPolicy getResolutionPolicy() const { return _resolutionPolicy; }
    float getScaleX() const { return _scaleX; } // pixels a point
    float getScaleY() const { return _scaleY; }
    // As the picture is drawn, which the policy's scales need not be.
    Vec2 getPixelsPerPoint() const;
    const Rect &getViewPortRect() const { return _viewPortRect; } // pixels
    Size getVisibleSize() const;
    Vec2 getVisibleOrigin() const;
    Rect getVisibleRect() const { return {getVisibleOrigin(), getVisibleSize()}; }

    // From a touch's place in the view to the point of the window that is drawn there, y up.
    Vec2 convertToWindowSpace(const Vec2 &locationInView) const;

    // --- Drawing ---

    // The whole frame, whatever is asked for.
    void setViewPortInPoints(float x, float y, float width, float height);
    // From points with y up to the pixels of the current target. ScissorClip switches the test and nests.
    void setScissorInPoints(float x, float y, float width, float height);
    // What was last given there.
    const Rect &getScissorRect() const { return _scissorRect; }
    // The render states know; the view does not.
    bool isScissorEnabled() const { return false; }

    // --- Touches: each is true when a listener stopped the event ---

    bool handleTouchesBegin(std::span<const TouchPoint> points);
    bool handleTouchesMove(std::span<const TouchPoint> points);
    // Drops all touches when it knows none of these.
    bool handleTouchesEnd(std::span<const TouchPoint> points);
    // Drops all touches, but only the named ones are reported.
    bool handleTouchesCancel(std::span<const TouchPoint> points);
    // Forgets the touches of all views without telling a listener.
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
