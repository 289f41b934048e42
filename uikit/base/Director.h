#pragma once

#include "uikit/base/Color.h"
#include "uikit/base/Mat4.h"
#include "uikit/base/Ref.h"
#include "uikit/base/RefPtr.h"

#include <array>
#include <memory>
#include <vector>

namespace cocos2d {

class ActionManager;
class EventDispatcher;
class GLView;
class IRenderer;
class Node;
class Scene;
class Scheduler;
class StatsDisplay;
class TextureCache;

// Scripts know these numbers.
enum class MATRIX_STACK_TYPE { MATRIX_STACK_MODELVIEW, MATRIX_STACK_PROJECTION, MATRIX_STACK_TEXTURE };

// What the whole UI shares: the scenes, the view, the time, the events and the matrices. It has no loop of its own: the
// engine calls updateLogic in its tick and doRender in its frame. Main thread only.
class Director : public Ref {
public:
    // In the first two the plane z = 0 covers the window exactly. Scripts know these numbers.
    enum class Projection { _2D, _3D, CUSTOM /* the stack is left as it is */ };

    // Custom events, with the director as their user data.
    static constexpr char EVENT_AFTER_UPDATE[] = "director_after_update";
    static constexpr char EVENT_AFTER_VISIT[] = "director_after_visit";
    static constexpr char EVENT_AFTER_DRAW[] = "director_after_draw";
    static constexpr char EVENT_PROJECTION_CHANGED[] = "director_projection_changed";

    // Makes one when there is none, also after `purge`.
    static Director *getInstance() { return s_instance ? s_instance : create(); }
    // Null when there is none.
    static Director *findInstance() { return s_instance; }
    // Has the next updateLogic purge, and do nothing else.
    void end() { _ending = true; }
    // At once, and so not from inside a frame: stops every action, timer and listener, empties the kit's caches and
    // pools, and lets go of the scenes, the view and itself.
    void purge();
    // Neither does anything.
    void restart() {}
    void mainLoop() {}

    // --- A frame ---

    // Steps the time unless paused, brings the top scene on, and clears the autorelease pool. It does nothing from
    // inside a tick or a drawing.
    void updateLogic();
    // Draws over what the frame holds. Like the next, it does nothing without a view or from inside a drawing.
    void doRender();
    // For scripts: steps the time once more, and draws the scene through each of its cameras.
    void drawScene();
    // For what queues commands outside the drawing: it lives until they have run.
    void keepUntilDrawn(Ref *object) { _keptUntilDrawn.emplace_back(object); }
    bool isDrawingDue() const { return !_keptUntilDrawn.empty(); }

    uint32_t getTotalFrames() const { return _totalFrames; }
    // Seconds: an animation interval for each frame that was drawn while no pause held.
    double getShaderTime() const { return _shaderTime; }
    float getDeltaTime() const { return _deltaTime; } // seconds
    void setNextDeltaTimeZero(bool zero) { _nextDeltaTimeZero = zero; }
    // For the engine: the next step plays so much more.
    void passTime(double seconds) { _timeToPlay += seconds; }
    // No time passes; scenes are still switched and drawn.
    void pause();
    void resume();
    bool isPaused() const { return _paused; }

    // None of these paces or stops a frame. The interval is the step of the shaders' time.
    void setAnimationInterval(double seconds);
    double getAnimationInterval() const { return _animationInterval; }
    void startAnimation();
    void stopAnimation() { _invalid = true; }

    // --- The stack of scenes. Its top comes on at the next tick; what leaves it is cleaned up ---

    // These three refuse, with a line in the log, null and a scene that has a parent.
    void runWithScene(Scene *scene);
    void pushScene(Scene *scene);
    void replaceScene(Scene *scene);
    // Taking the last one ends the director.
    void popScene();
    // Leaves so many.
    void popToSceneStackLevel(int level);
    Scene *getRunningScene() const { return _runningScene; }

    // It runs beside whatever scene does, and is drawn over it. May be null.
    void setNotificationNode(Node *node);
    Node *getNotificationNode() const { return _notificationNode; }

    // --- What it hands out. The first three outlive every director ---

    Scheduler *getScheduler() const;
    ActionManager *getActionManager() const;
    EventDispatcher *getEventDispatcher() const;
    TextureCache *getTextureCache() const { return _textureCache.get(); }
    // Drops what the caches hold for nobody.
    void purgeCachedData();
    void insertMergeSpritePath(const std::string &path);

    // What nodes hand their commands to.
    IRenderer *getRenderer() const { return _renderer.get(); }
    // The counts of draws and vertices, in the bottom left corner.
    void setDisplayStats(bool display);
    bool isDisplayStats() const { return _stats != nullptr; }

    // --- The window, in points ---

    GLView *getOpenGLView() const { return _openGLView; }
    void setOpenGLView(GLView *view);
    // The view calls this.
    void onDesignResolutionChanged();

    const Size &getWinSize() const { return _winSizeInPoints; }
    Size getWinSizeInPixels() const { return _winSizeInPoints * _contentScaleFactor; }
    Size getVisibleSize() const;
    Vec2 getVisibleOrigin() const;
    Vec2 getPixelsPerPoint() const;
    // Pixels of a picture to a point, for the nodes that are made from now on. What is not above 0 is ignored.
    void setContentScaleFactor(float factor);
    float getContentScaleFactor() const { return _contentScaleFactor; }

    // Between the view's coordinates, which touches come in, and the world's.
    Vec2 convertToGL(const Vec2 &uiPoint) const;
    Vec2 convertToUI(const Vec2 &glPoint) const;

    // --- States and matrices ---

    // Blending for premultiplied colours, no depth, stencil or scissor, and the projection.
    void setGLDefaultValues();
    void setAlphaBlending(bool on);
    void setDepthTest(bool) {}
    void setClearColor(const Color4F &color);
    // The whole frame.
    void setViewport();
    void setProjection(Projection projection);
    Projection getProjection() const { return _projection; }
    // How far in front of the window the eye of the 3D projection is.
    float getZEye() const;

    const Mat4 &getMatrix(MATRIX_STACK_TYPE type) const { return _matrixStacks[size_t(type)].back(); }
    // Doubles the top.
    void pushMatrix(MATRIX_STACK_TYPE type);
    // The last matrix of a stack stays.
    void popMatrix(MATRIX_STACK_TYPE type);
    void loadMatrix(MATRIX_STACK_TYPE type, const Mat4 &matrix) { _matrixStacks[size_t(type)].back() = matrix; }
    void loadIdentityMatrix(MATRIX_STACK_TYPE type) { loadMatrix(type, Mat4::IDENTITY); }
    void multiplyMatrix(MATRIX_STACK_TYPE type, const Mat4 &matrix) { loadMatrix(type, getMatrix(type) * matrix); }

private:
    static Director *create();
    Director();
    ~Director() override;

    void setDefaultValues();
    void stepTime();
    void setNextScene();
    void leaveStack(size_t level, Scene *successor);
    bool isOnStack(const Scene *scene) const;
    void draw(bool throughCameras);
    Mat4 getWorldToClip() const;

    static inline Director *s_instance = nullptr;

    RefPtr<GLView> _openGLView;
    const std::unique_ptr<IRenderer> _renderer;
    const RefPtr<TextureCache> _textureCache;
    std::unique_ptr<StatsDisplay> _stats;

    std::vector<RefPtr<Scene>> _scenesStack;
    RefPtr<Scene> _runningScene;
    RefPtr<Node> _notificationNode;
    std::vector<RefPtr<Ref>> _keptUntilDrawn;

    Size _winSizeInPoints;
    float _contentScaleFactor = 1;
    Projection _projection = Projection::_3D;
    std::array<std::vector<Mat4>, 3> _matrixStacks;

    double _timeToPlay = 0;
    float _deltaTime = 0;
    uint32_t _totalFrames = 0;
    double _shaderTime = 0;
    double _animationInterval = 0;
    double _intervalBeforePause = 0;
    bool _nextDeltaTimeZero = false;
    bool _paused = false;
    bool _invalid = false;
    bool _ending = false;
    bool _purging = false;
    bool _updating = false;
    bool _drawing = false;
};

} // namespace cocos2d
