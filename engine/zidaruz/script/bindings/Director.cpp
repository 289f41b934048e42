/*
 * Gives scripts access to the Director singleton: the frame loop, the scene stack, the shared
 * managers, the view sizes and the GL and matrix state. There is no create row, so scripts start
 * from the static getInstance and call the other rows on the object that it returns. From there
 * they reach the scheduler, the action manager, the event dispatcher and the texture cache.
 * BindDirector registers the class on top of Ref, then the two enums that go with its projection
 * and matrix methods.
 */
#include "uikit/base/Director.h"
#include "engine/zidaruz/script/Class.h"
#include "uikit/action/ActionManager.h"
#include "uikit/action/Scheduler.h"
#include "uikit/base/GLView.h"
#include "uikit/event/EventDispatcher.h"
#include "uikit/node/Scene.h"
#include "uikit/texture/TextureCache.h"

namespace kivo::zidaruz {

using namespace cocos2d;

namespace {

// Most rows forward to a member of the same name. Two differ: endToLua calls Director::end, so a
// search for the script name finds no such C++ member, and setProjection goes through a lambda
// that takes a plain int and casts it to Director::Projection before the call. Scripts rely on the
// strings, so a renamed C++ member must keep its old string here.
constexpr Methods<Director> kDirector = {
    Static<"getInstance", &Director::getInstance>,
    Method<"endToLua", &Director::end>,
    Method<"restart", &Director::restart>,

    Method<"updateLogic", &Director::updateLogic>,
    Method<"doRender", &Director::doRender>,
    Method<"drawScene", &Director::drawScene>,
    Method<"getTotalFrames", &Director::getTotalFrames>,
    Method<"getDeltaTime", &Director::getDeltaTime>,
    Method<"setNextDeltaTimeZero", &Director::setNextDeltaTimeZero>,
    Method<"pause", &Director::pause>,
    Method<"resume", &Director::resume>,
    Method<"isPaused", &Director::isPaused>,
    Method<"setAnimationInterval", &Director::setAnimationInterval>,
    Method<"getAnimationInterval", &Director::getAnimationInterval>,
    Method<"startAnimation", &Director::startAnimation>,
    Method<"stopAnimation", &Director::stopAnimation>,

    Method<"runWithScene", &Director::runWithScene>,
    Method<"pushScene", &Director::pushScene>,
    Method<"replaceScene", &Director::replaceScene>,
    Method<"popScene", &Director::popScene>,
    Method<"popToSceneStackLevel", &Director::popToSceneStackLevel>,
    Method<"getRunningScene", &Director::getRunningScene>,
    Method<"setNotificationNode", &Director::setNotificationNode>,
    Method<"getNotificationNode", &Director::getNotificationNode>,

    Method<"getScheduler", &Director::getScheduler>,
    Method<"getActionManager", &Director::getActionManager>,
    Method<"getEventDispatcher", &Director::getEventDispatcher>,
    Method<"getTextureCache", &Director::getTextureCache>,
    Method<"purgeCachedData", &Director::purgeCachedData>,
    Method<"insertMergeSpritePath", &Director::insertMergeSpritePath>,

    Method<"getOpenGLView", &Director::getOpenGLView>,
    Method<"getWinSize", &Director::getWinSize>,
    Method<"getWinSizeInPixels", &Director::getWinSizeInPixels>,
    Method<"getVisibleSize", &Director::getVisibleSize>,
    Method<"getVisibleOrigin", &Director::getVisibleOrigin>,
    Method<"setContentScaleFactor", &Director::setContentScaleFactor>,
    Method<"getContentScaleFactor", &Director::getContentScaleFactor>,
    Method<"convertToGL", &Director::convertToGL>,
    Method<"convertToUI", &Director::convertToUI>,

    Method<"setGLDefaultValues", &Director::setGLDefaultValues>,
    Method<"setAlphaBlending", &Director::setAlphaBlending>,
    Method<"setDepthTest", &Director::setDepthTest>,
    Method<"setClearColor", &Director::setClearColor>,
    Method<"setViewport", &Director::setViewport>,
    Method<"setProjection", [](Director &self, int code) { self.setProjection(Director::Projection(code)); }>,
    Method<"getProjection", &Director::getProjection>,
    Method<"getZEye", &Director::getZEye>,
    Method<"getMatrix", &Director::getMatrix>,
    Method<"pushMatrix", &Director::pushMatrix>,
    Method<"popMatrix", &Director::popMatrix>,
    Method<"loadMatrix", &Director::loadMatrix>,
    Method<"loadIdentityMatrix", &Director::loadIdentityMatrix>,
    Method<"multiplyMatrix", &Director::multiplyMatrix>,
};

} // namespace

// Ref has to be bound before this runs, because it is the base given to BindClass. BindRef comes
// earlier in KIVO_UI_BINDINGS.
void BindDirector() {
    BindClass<Director, Ref>(kCore, "Director", kDirector);
    // Names the values whose integer form setProjection accepts.
    BindEnum<Director::Projection>();
    // The matrix methods, such as pushMatrix and loadMatrix, use this type to say which of the
    // matrix stacks they work on.
    BindEnum<MATRIX_STACK_TYPE>();
}

} // namespace kivo::zidaruz
