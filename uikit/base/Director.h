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

// Scripts use these numbers.
enum class MATRIX_STACK_TYPE { MATRIX_STACK_MODELVIEW, MATRIX_STACK_PROJECTION, MATRIX_STACK_TEXTURE };

// Shared state of the UI: scenes, view, time, events and matrices. It has no main loop: the engine calls updateLogic()
// in each tick and doRender() in each frame. Main thread only.
class Director : public Ref {
public:
    // With _2D and _3D, the plane z = 0 covers the window exactly. Scripts use these numbers.
    enum class Projection { _2D, _3D, CUSTOM /* the stack is left as it is */ };

    // Names of custom events. Their user data is the director.
    static constexpr char EVENT_AFTER_UPDATE[] = "director_after_update";
    static constexpr char EVENT_AFTER_VISIT[] = "director_after_visit";
    static constexpr char EVENT_AFTER_DRAW[] = "director_after_draw";
    static constexpr char EVENT_PROJECTION_CHANGED[] = "director_projection_changed";

    // Creates the director if there is none, even after purge().
    static Director *getInstance() { return s_instance ? s_instance : create(); }
    // Null if there is no director.
    static Director *findInstance() { return s_instance; }
    // Makes the next updateLogic() purge the director instead of running a tick.
    void end() { _ending = true; }
    // Shuts the UI down immediately, so do not call it during a frame. Stops all actions, timers and listeners, empties
    // the caches and pools, and releases the scenes, the view and the director itself.
    void purge();
    // These two do nothing.
    void restart() {}
    void mainLoop() {}

    // --- Every frame ---

    // Advances the time unless paused, switches to the top scene, and clears the autorelease pool. Does nothing if
    // called during a tick or while drawing.
    void updateLogic();
    // Draws the UI over the current frame. Like drawScene(), it does nothing without a view or while drawing.
    void doRender();
    // For scripts. Advances the time once more, then draws the scene once for each of its cameras.
    void drawScene();
    // Keeps an object alive until the next drawing is done. For code that queues commands outside of a drawing.
    void keepUntilDrawn(Ref *object) { _keptUntilDrawn.emplace_back(object); }
    bool isDrawingDue() const { return !_keptUntilDrawn.empty(); }

    uint32_t getTotalFrames() const { return _totalFrames; }
    // Seconds. Grows by one animation interval per frame that is drawn while not paused.
    double getShaderTime() const { return _shaderTime; }
    float getDeltaTime() const { return _deltaTime; } // seconds
    void setNextDeltaTimeZero(bool zero) { _nextDeltaTimeZero = zero; }
    // For the engine. Adds `seconds` to the time of the next tick.
    void advanceTime(double seconds) { _timeToPlay += seconds; }
    // While paused, no time passes, but scenes are still switched and drawn.
    void pause();
    void resume();
    bool isPaused() const { return _paused; }

    // These neither pace nor stop the frames. The interval is only the step of getShaderTime().
    void setAnimationInterval(double seconds);
    double getAnimationInterval() const { return _animationInterval; }
    void startAnimation();
    void stopAnimation() { _invalid = true; }

    // --- Scene stack. The top scene starts at the next tick; scenes that leave the stack are cleaned up ---

    // These three log an error and do nothing if the scene is null or has a parent.
    void runWithScene(Scene *scene);
    void pushScene(Scene *scene);
    void replaceScene(Scene *scene);
    // Popping the last scene ends the director.
    void popScene();
    // Removes scenes from the top until `level` are left.
    void popToSceneStackLevel(int level);
    Scene *getRunningScene() const { return _runningScene; }

    // A node that runs in addition to the current scene, and is drawn over it. May be null.
    void setNotificationNode(Node *node);
    Node *getNotificationNode() const { return _notificationNode; }

    // --- Services. The first three outlive every director ---

    Scheduler *getScheduler() const;
    ActionManager *getActionManager() const;
    EventDispatcher *getEventDispatcher() const;
    TextureCache *getTextureCache() const { return _textureCache.get(); }
    // Removes unused entries from the caches.
    void purgeCachedData();
    // Allows the picture with this full path to be merged into a shared texture.
    void insertMergeSpritePath(const std::string &path);

    // Nodes queue their draw commands here.
    IRenderer *getRenderer() const { return _renderer.get(); }
    // Shows the numbers of draws and vertices in the bottom left corner.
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
    // Image pixels per point, for nodes that are created from now on. Values that are not above 0 are ignored.
    void setContentScaleFactor(float factor);
    float getContentScaleFactor() const { return _contentScaleFactor; }

    // Convert between view coordinates, which touches use, and world coordinates.
    Vec2 convertToGL(const Vec2 &uiPoint) const;
    Vec2 convertToUI(const Vec2 &glPoint) const;

    // --- States and matrices ---

    // Sets blending for premultiplied colors, turns off the depth, stencil and scissor tests, and sets the projection.
    void setGLDefaultValues();
    void setAlphaBlending(bool on);
    void setDepthTest(bool) {}
    void setClearColor(const Color4F &color);
    // Sets the viewport to the whole frame.
    void setViewport();
    void setProjection(Projection projection);
    Projection getProjection() const { return _projection; }
    // Distance from the eye of the 3D projection to the window plane, in points.
    float getZEye() const;

    const Mat4 &getMatrix(MATRIX_STACK_TYPE type) const { return _matrixStacks[size_t(type)].back(); }
    // Pushes a copy of the top matrix.
    void pushMatrix(MATRIX_STACK_TYPE type);
    // Does nothing if only one matrix is left.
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
