#include "uikit/base/Director.h"

#include "uikit/action/ActionManager.h"
#include "uikit/action/Scheduler.h"
#include "uikit/base/Configuration.h"
#include "uikit/base/DirectorSettings.h"
#include "uikit/base/GLView.h"
#include "uikit/base/Log.h"
#include "uikit/base/StatsDisplay.h"
#include "uikit/event/EventDispatcher.h"
#include "uikit/file/FileUtils.h"
#include "uikit/font/FontAtlasCache.h"
#include "uikit/font/GlyphPageSet.h"
#include "uikit/loader/CSLoader.h"
#include "uikit/node/Scene.h"
#include "uikit/render/BufferPools.h"
#include "uikit/render/Renderer.h"
#include "uikit/shader/GLProgramCache.h"
#include "uikit/shader/GLProgramState.h"
#include "uikit/sprite/MergedSpriteFrameMgr.h"
#include "uikit/sprite/SpriteFrameCache.h"
#include "uikit/texture/TextureCache.h"

// The director's life cycle, caches and scenes. Ticks and frames are in DirectorFrame.cpp; the window and the
// projection are in DirectorView.cpp.

namespace cocos2d {

namespace {

bool mayShow(const Node *node) {
    if (node && !node->getParent()) return true;
    logWithLevel(kLogError, "cocos2d: Director: the scene to show %s", node ? "has a parent" : "is null");
    return false;
}

void retire(Node *node) {
    if (node && node->isRunning()) node->onExit();
    if (node) node->cleanup();
}

} // namespace

Director *Director::create() {
    s_instance = new Director;
    s_instance->setDefaultValues();
    return s_instance;
}

Director::Director() : _renderer(std::make_unique<Renderer>()), _textureCache(makeRef<TextureCache>()) {
    for (auto &stack : _matrixStacks) stack.push_back(Mat4::IDENTITY);
}

Director::~Director() { logWithLevel(kLogNotice, "deallocing Director: %p", static_cast<void *>(this)); }

void Director::setDefaultValues() {
    _animationInterval = 1. / 60;
    Texture2D::setDefaultAlphaPixelFormat(Texture2D::PixelFormat::RGBA8888);
    applySettings(*this, Configuration::getInstance()->getValues());
}

// Releases the nodes first, because this may run scripts, which may use everything else.
void Director::purge() {
    if (s_instance != this || std::exchange(_purging, true)) return;
    setNotificationNode(nullptr);
    leaveStack(0, nullptr);
    retire(std::exchange(_runningScene, nullptr));
    std::exchange(_keptUntilDrawn, {});
    CSLoader::destroyInstance();
    _stats.reset();
    _renderer->clean();

    getActionManager()->removeAllActions();
    getScheduler()->unscheduleAll();
    getScheduler()->setTimeScale(1);
    getEventDispatcher()->removeAllEventListeners();
    GLView::resetTouches();

    _textureCache->waitForQuit();
    _textureCache->unbindAllImageAsync();
    _textureCache->removeAllTextures();
    MergedSpriteFrameMgr::getInstance()->shutDown();
    SpriteFrameCache::destroyInstance();
    FontAtlasCache::purgeCachedData();
    GlyphPageSet::releaseAll();
    GLProgramStateCache::getInstance()->removeAllGLProgramState();
    GLProgramCache::destroyInstance();
    VertexBufferPool::getInstance().releaseAll();
    IndexBufferPool::getInstance().releaseAll();
    Configuration::destroyInstance();
    if (FileUtils::hasInstance()) FileUtils::getInstance()->init(); // not destroyed: the next director uses it, too

    _openGLView = nullptr;
    s_instance = nullptr;
    release();
}

// --- Services

Scheduler *Director::getScheduler() const { return Scheduler::getInstance(); }
ActionManager *Director::getActionManager() const { return ActionManager::getInstance(); }
EventDispatcher *Director::getEventDispatcher() const { return EventDispatcher::getInstance(); }

void Director::purgeCachedData() {
    const RefPtr self(this);
    FontAtlasCache::purgeCachedData();
    MergedSpriteFrameMgr::getInstance()->resetAll();
    if (_openGLView) {
        SpriteFrameCache::getInstance()->removeUnusedSpriteFrames();
        _textureCache->removeUnusedTextures();
        logWithLevel(kLogDetail, "%s\n", _textureCache->getCachedTextureInfo().c_str());
    }
    FileUtils::getInstance()->purgeCachedEntries();
}

void Director::insertMergeSpritePath(const std::string &path) {
    MergedSpriteFrameMgr::getInstance()->insertMergeSpritePath(path);
}

void Director::setDisplayStats(bool display) {
    if (display != isDisplayStats()) _stats = display ? std::make_unique<StatsDisplay>() : nullptr;
}

// --- Scenes

void Director::runWithScene(Scene *scene) {
    pushScene(scene);
    startAnimation();
}

void Director::pushScene(Scene *scene) {
    if (mayShow(scene)) _scenesStack.emplace_back(scene);
}

void Director::replaceScene(Scene *scene) {
    if (_scenesStack.empty()) return runWithScene(scene);
    if (mayShow(scene)) leaveStack(_scenesStack.size() - 1, scene);
}

void Director::popScene() {
    if (!_scenesStack.empty()) popToSceneStackLevel(int(_scenesStack.size()) - 1);
}

void Director::popToSceneStackLevel(int level) {
    if (level == 0) end();
    if (level >= 0 && size_t(level) < _scenesStack.size()) leaveStack(size_t(level), nullptr);
}

// Removes the scenes from `level` up, then pushes the successor, if any. The running scene is cleaned up later, when
// another one replaces it.
void Director::leaveStack(size_t level, Scene *successor) {
    const RefPtr self(this);
    const std::vector<RefPtr<Scene>> left(_scenesStack.begin() + ptrdiff_t(level), _scenesStack.end());
    _scenesStack.resize(level);
    if (successor) _scenesStack.emplace_back(successor);
    for (Scene *scene : left)
        if (scene != _runningScene && !isOnStack(scene)) scene->cleanup();
}

bool Director::isOnStack(const Scene *scene) const {
    return std::ranges::count(_scenesStack, scene, &RefPtr<Scene>::get);
}

void Director::setNextScene() {
    if (_scenesStack.empty() || _scenesStack.back() == _runningScene) return;
    const RefPtr<Scene> next = _scenesStack.back();
    if (const RefPtr<Scene> last = _runningScene) {
        if (last->isRunning()) last->onExit();
        if (!isOnStack(last)) last->cleanup();
    }
    _runningScene = next;
    if (!next->isRunning()) next->onEnter();
}

void Director::setNotificationNode(Node *node) {
    if (node == _notificationNode || (node && !mayShow(node))) return;
    const RefPtr self(this);
    const RefPtr held(node);
    retire(std::exchange(_notificationNode, held));
    if (node && node == _notificationNode && !node->isRunning()) node->onEnter();
}

} // namespace cocos2d
