#include "tests/engine/zidaruz/script/KitScriptTest.h"

#include "engine/script/Module.h"
#include "engine/zidaruz/script/KitModules.h"
#include "engine/zidaruz/script/KitObject.h"
#include "tests/support/TurkishLocale.h"
#include "uikit/event/EventDispatcher.h"
#include "uikit/event/EventKeyboard.h"
#include "uikit/event/EventMouse.h"

namespace kivo::zidaruz {

using namespace cocos2d;

namespace {

void Tick(float seconds) {
    Scheduler::getInstance()->update(seconds);
    AutoreleasePool::getCurrent()->clear();
}

void Press(int key) {
    for (bool isPressed : {true, false}) {
        EventKeyboard event(EventKeyboard::KeyCode(key), isPressed);
        EventDispatcher::getInstance()->dispatchEvent(&event);
    }
}

// Returns whether the touch was swallowed when it began.
bool Click(float x, float y) {
    using enum EventMouse::MouseEventType;
    for (auto type : {MOUSE_DOWN, MOUSE_MOVE, MOUSE_UP, MOUSE_SCROLL}) {
        EventMouse event(type);
        event.setCursorPosition(x, y);
        EventDispatcher::getInstance()->dispatchEvent(&event);
    }
    const RefPtr view(Director::getInstance()->getOpenGLView());
    if (!view) return false;
    const TouchPoint points[] = {{0, x, y}};
    const bool isTaken = view->handleTouchesBegin(points);
    view->handleTouchesMove(points);
    view->handleTouchesEnd(points);
    return isTaken;
}

void Draw() {
    Director::getInstance()->doRender();
    static_cast<tests::RecordingHal *>(hal::g_currentRenderer)->calls.clear();
}

// Does the same as the bridge after a script has ended the director.
void Restart() {
    Director::getInstance()->purge();
    AutoreleasePool::getCurrent()->drain();
    GLView *view = GLView::createWithRect("test", {});
    Director::getInstance()->setOpenGLView(view);
    view->setFrameSize(640, 480);
    view->setDesignResolutionSize(0, 0, ResolutionPolicy::EXACT_FIT);
}

constexpr PyMethodDef kFunctions[] = {
    python::Function<Tick>("tick", ""), python::Function<Press>("press", ""),     python::Function<Click>("click", ""),
    python::Function<Draw>("draw", ""), python::Function<Restart>("restart", ""),
};

const bool g_usesScripts = tests::UseInterpreter([] {
    {
        const tests::TurkishLocale chosen; // a script may load the plug-in while such a locale is active
        CreateKitModules(python::CreateModule({.name = "kit", .functions = kFunctions}));
    }
    tests::Execute(R"(
import sys
sys.dont_write_bytecode = True
sys.path.append(")" KIVO_TEST_DATA R"(")
class Printed(list):
    write = list.append
    def take(self):
        text, self[:] = ''.join(self), []
        return text
sys.stderr = printed = Printed()

# Tells of its end.
class Mortal(object):
    def __init__(self, at_end=None): self.at_end = at_end or (lambda: seen.append('gone'))
    def __call__(self, *arguments): pass
    def __del__(self): self.at_end()
)");
});

} // namespace

KitScriptTest::KitScriptTest() {
    PythonEngine::Instance().Start();
    PyDict_SetItemString(tests::Globals(), "scene", python::MakeValue(scene).Get());
    Run("import cc, gc, kit; seen = []; printed.take()");
}

KitScriptTest::~KitScriptTest() { PythonEngine::Instance().Stop(); }

} // namespace kivo::zidaruz
