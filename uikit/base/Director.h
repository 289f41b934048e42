#pragma once

#include "uikit/base/Mat4.h"
#include "uikit/base/Ref.h"
#include "uikit/base/RefPtr.h"

#include <array>
#include <vector>

namespace cocos2d {

class ActionManager;
class EventDispatcher;
class GLView;
class IRenderer;
class Scheduler;

// Scripts know these numbers.
enum class MATRIX_STACK_TYPE { MATRIX_STACK_MODELVIEW, MATRIX_STACK_PROJECTION, MATRIX_STACK_TEXTURE };

// What the whole UI shares: the view, the time, the events and the matrices. Main thread only.
class Director : public Ref {
public:
    // Makes one when there is none, also after `end`.
    static Director *getInstance();
    // Null when there is none.
    static Director *findInstance();
    // Stops every action, timer and listener, and lets go of the view and of itself.
    void end();

    // These three outlive every director.
    Scheduler *getScheduler() const;
    ActionManager *getActionManager() const;
    EventDispatcher *getEventDispatcher() const;

    // What nodes hand their commands to.
    IRenderer *getRenderer() const { return _currentRenderer; }

    // --- The window, in points ---

    GLView *getOpenGLView() const { return _openGLView; }
    void setOpenGLView(GLView *view);
    // The view calls this.
    void onDesignResolutionChanged();

    const Size &getWinSize() const { return _winSizeInPoints; }
    Size getVisibleSize() const;
    Vec2 getVisibleOrigin() const;

    // --- The matrix stacks ---

    const Mat4 &getMatrix(MATRIX_STACK_TYPE type) const { return _matrixStacks[size_t(type)].back(); }
    // Doubles the top.
    void pushMatrix(MATRIX_STACK_TYPE type);
    // The last matrix of a stack stays.
    void popMatrix(MATRIX_STACK_TYPE type);
    void loadMatrix(MATRIX_STACK_TYPE type, const Mat4 &matrix) { _matrixStacks[size_t(type)].back() = matrix; }
    void loadIdentityMatrix(MATRIX_STACK_TYPE type) { loadMatrix(type, Mat4::IDENTITY); }
    void multiplyMatrix(MATRIX_STACK_TYPE type, const Mat4 &matrix) { loadMatrix(type, getMatrix(type) * matrix); }

private:
    Director();
    ~Director() override;

    RefPtr<GLView> _openGLView;
    IRenderer *_currentRenderer = nullptr;
    Size _winSizeInPoints;
    std::array<std::vector<Mat4>, 3> _matrixStacks;
};

} // namespace cocos2d
