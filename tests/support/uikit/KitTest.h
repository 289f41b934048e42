/*
 * Sets up the UI kit's global objects around each test and takes them down again, with a recording
 * renderer in place of a device. A hook collects log lines in a shared list that tests can search,
 * and tests advance time by calling tick().
 */
#pragma once

#include "tests/support/uikit/RecordingHal.h"
#include "uikit/action/Scheduler.h"
#include "uikit/base/AutoreleasePool.h"
#include "uikit/base/Director.h"
#include "uikit/base/GLView.h"
#include "uikit/base/Log.h"
#include "uikit/file/FileUtils.h"
#include "uikit/node/Scene.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

namespace cocos2d {

// These have to be in the namespace of their types, where GoogleTest finds them by
// argument-dependent lookup.
inline void PrintTo(const Vec2 &v, std::ostream *out) { *out << "(" << v.x << ", " << v.y << ")"; }
inline void PrintTo(const Size &s, std::ostream *out) { *out << s.width << " x " << s.height; }
inline void PrintTo(const Rect &r, std::ostream *out) {
    *out << testing::PrintToString(r.size) << " at " << testing::PrintToString(r.origin);
}

MATCHER_P2(IsNear, x, y, "") { return std::abs(arg.x - float(x)) < 1e-3f && std::abs(arg.y - float(y)) < 1e-3f; }

// The UI kit without a device. It has a window of 640 x 480 pixels, one point per pixel, and a running scene.
class KitTest : public testing::Test {
protected:
    KitTest() {
        setLogHook([](int, const char *text) { log.push_back(text); });
        Director::getInstance()->setOpenGLView(view);
        view->setFrameSize(640, 480);
        view->setDesignResolutionSize(0, 0, ResolutionPolicy::EXACT_FIT);
        scene = makeRef<Scene>();
        scene->onEnter();
        // Drops what the setup itself logged and recorded, so a test starts with empty lists.
        log.clear();
        renderer.calls.clear();
    }
    ~KitTest() override {
        // The scene has to exit and be released before the director is purged and the pool
        // drained. The hook is removed after them, so their messages still reach the log.
        scene->onExit();
        scene = nullptr;
        Director::getInstance()->purge();
        AutoreleasePool::getCurrent()->drain();
        FileUtils::destroyInstance();
        setLogHook(nullptr);
        setLogLevel(0);
    }

    // Does the same as the director in each tick.
    static void tick(float seconds) {
        Scheduler::getInstance()->update(seconds);
        // Clearing comes after the update, so objects autoreleased during it stay alive until it
        // ends.
        AutoreleasePool::getCurrent()->clear();
    }
    template <class T = Node>
    static T *addTo(Node *parent, int zOrder = 0, const std::string &name = "") {
        T *child = makeAutoreleased<T>();
        parent->addChild(child, zOrder, name);
        return child;
    }
    // Counts the log lines that contain `text`.
    static auto logged(std::string_view text) {
        return std::ranges::count_if(log, [&](const std::string &line) { return line.find(text) != line.npos; });
    }

    // Static because the hook is a lambda without captures. It outlives the fixture, so the
    // constructor has to clear it.
    static inline std::vector<std::string> log;
    kivo::tests::RecordingHal renderer;
    GLView *view = GLView::createWithRect("test", {});
    RefPtr<Scene> scene;
};

} // namespace cocos2d
