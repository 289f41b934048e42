#include "uikit/action/Scheduler.h"
#include "uikit/base/AutoreleasePool.h"
#include "uikit/base/Director.h"
#include "uikit/base/GLView.h"
#include "uikit/base/KitSettings.h"
#include "uikit/base/StatsDisplay.h"
#include "uikit/event/EventDispatcher.h"
#include "uikit/font/FontAtlasCache.h"
#include "uikit/font/GlyphPageSet.h"
#include "uikit/hal/Renderer.h"
#include "uikit/label/Label.h"
#include "uikit/node/Scene.h"
#include "uikit/render/GLStateCache.h"
#include "uikit/render/IRenderer.h"
#include "uikit/richtext/RichText.h"
#include "uikit/sprite/MergedSpriteFrameMgr.h"

#include <algorithm>

// Ticks and drawing. Both call listeners and scripts, which may call these functions again.

namespace cocos2d {

namespace {

constexpr double kIntervalWhilePaused = 0.25;

// Created once, so that no frame has to allocate these strings.
const std::string kAfterUpdate = Director::EVENT_AFTER_UPDATE;
const std::string kAfterVisit = Director::EVENT_AFTER_VISIT;
const std::string kAfterDraw = Director::EVENT_AFTER_DRAW;

// Brings glyphs and shared textures up to date before the scene is drawn. Texts come first, because they add letters
// and pictures.
void updateSharedTextures() {
    ui::RichText::formatDirtyTexts();
    Label::updateDirtyContents();
    MergedSpriteFrameMgr::getInstance()->flushPackingTextures();
    FontAtlasCache::trimLetterCaches(g_kitSettings.ttfLetterCacheRatio);
    GlyphPageSet::flushAll();
}

} // namespace

// --- Time

void Director::pause() {
    if (std::exchange(_paused, true)) return;
    _intervalBeforePause = _animationInterval;
    setAnimationInterval(kIntervalWhilePaused);
}

void Director::resume() {
    if (!std::exchange(_paused, false)) return;
    setAnimationInterval(_intervalBeforePause);
    _deltaTime = 0;
    _nextDeltaTimeZero = true;
}

void Director::setAnimationInterval(double seconds) {
    _animationInterval = seconds;
    if (!_invalid) startAnimation();
}

void Director::startAnimation() {
    _invalid = false;
    _nextDeltaTimeZero = true;
}

void Director::stepTime() {
    if (std::exchange(_updating, true)) return;
    const auto time = float(std::exchange(_timeToPlay, 0));
    _deltaTime = std::exchange(_nextDeltaTimeZero, false) ? 0 : time;
    if (!_paused) {
        getScheduler()->update(_deltaTime);
        getEventDispatcher()->dispatchCustomEvent(kAfterUpdate, this);
    }
    setNextScene();
    _updating = false;
}

void Director::updateLogic() {
    if (_updating || _drawing || s_instance != this) return;
    const RefPtr self(this);
    _ending ? purge() : stepTime();
    AutoreleasePool::getCurrent()->clear();
}

// --- Drawing

void Director::doRender() {
    if (!_openGLView || _drawing) return;
    const RefPtr self(this);
    updateSharedTextures();
    // A scissor test left on by the engine would limit the clear. The clear turns depth writes on, so send the depth
    // state again after it.
    GL::invalidateStateCache();
    hal::g_currentRenderer->clear(hal::CLEAR_DEPTH, {}, 1, 0);
    hal::g_currentRenderer->getRenderStates()->setDepthState(nullptr);
    setViewport();
    draw(false);
    setViewport();
    GL::invalidateStateCache();
}

void Director::drawScene() {
    if (!_openGLView || _drawing) return;
    const RefPtr self(this);
    stepTime();
    updateSharedTextures();
    draw(true);
}

void Director::draw(bool throughCameras) {
    _drawing = true;
    pushMatrix(MATRIX_STACK_TYPE::MATRIX_STACK_MODELVIEW);
    if (const RefPtr<Scene> scene = _runningScene) {
        _renderer->clearDrawStats();
        if (throughCameras) {
            scene->render(_renderer.get());
        } else {
            scene->visit(_renderer.get(), Mat4::IDENTITY, 0);
            _renderer->render();
        }
        getEventDispatcher()->dispatchCustomEvent(kAfterVisit, this);
    }
    if (const RefPtr<Node> node = _notificationNode) node->visit(_renderer.get(), Mat4::IDENTITY, 0);
    if (_stats) _stats->show(*_renderer);
    _renderer->render();
    if (!throughCameras) _renderer->recycleBuffers();
    if (!_keptUntilDrawn.empty()) std::exchange(_keptUntilDrawn, {});
    getEventDispatcher()->dispatchCustomEvent(kAfterDraw, this);
    popMatrix(MATRIX_STACK_TYPE::MATRIX_STACK_MODELVIEW);
    ++_totalFrames;
    if (!_paused) _shaderTime += _animationInterval;
    _drawing = false;
}

} // namespace cocos2d
