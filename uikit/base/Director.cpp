#include "uikit/base/Director.h"

#include "uikit/action/ActionManager.h"
#include "uikit/action/Scheduler.h"
#include "uikit/base/Configuration.h"
#include "uikit/base/GLView.h"
#include "uikit/base/Log.h"
#include "uikit/event/EventDispatcher.h"

namespace cocos2d {

namespace {

Director *g_director = nullptr;

} // namespace

Director *Director::getInstance() {
    if (!g_director) g_director = new Director;
    return g_director;
}

Director *Director::findInstance() { return g_director; }

Director::Director() {
    for (auto &stack : _matrixStacks) stack.push_back(Mat4::IDENTITY);
}

Director::~Director() { logWithLevel(kLogNotice, "deallocing Director: %p", static_cast<void *>(this)); }

void Director::end() {
    if (g_director != this) return;
    getActionManager()->removeAllActions();
    getScheduler()->unscheduleAll();
    getScheduler()->setTimeScale(1);
    getEventDispatcher()->removeAllEventListeners();
    GLView::resetTouches();
    Configuration::destroyInstance();
    _openGLView = nullptr;
    g_director = nullptr;
    release();
}

Scheduler *Director::getScheduler() const { return Scheduler::getInstance(); }
ActionManager *Director::getActionManager() const { return ActionManager::getInstance(); }
EventDispatcher *Director::getEventDispatcher() const { return EventDispatcher::getInstance(); }

void Director::setOpenGLView(GLView *view) {
    if (view == _openGLView) return;
    Configuration::getInstance()->gatherGPUInfo();
    logWithLevel(kLogDetail, "%s\n", Configuration::getInstance()->getInfo().c_str());
    _openGLView = view;
    onDesignResolutionChanged();
    getEventDispatcher()->setEnabled(true);
}

void Director::onDesignResolutionChanged() {
    _winSizeInPoints = _openGLView ? _openGLView->getDesignResolutionSize() : Size::ZERO;
}

Size Director::getVisibleSize() const { return _openGLView ? _openGLView->getVisibleSize() : Size::ZERO; }
Vec2 Director::getVisibleOrigin() const { return _openGLView ? _openGLView->getVisibleOrigin() : Vec2::ZERO; }

void Director::pushMatrix(MATRIX_STACK_TYPE type) { _matrixStacks[size_t(type)].push_back(getMatrix(type)); }

void Director::popMatrix(MATRIX_STACK_TYPE type) {
    std::vector<Mat4> &stack = _matrixStacks[size_t(type)];
    if (stack.size() > 1) stack.pop_back();
}

} // namespace cocos2d
