#include "uikit/base/Ref.h"

#include "uikit/base/AutoreleasePool.h"
#include "uikit/base/ScriptEngine.h"

#include <atomic>

namespace cocos2d {

namespace {

std::atomic<uint32_t> g_objectCount = 0; // images are born on a loader thread

} // namespace

Ref::Ref() : _id(g_objectCount.fetch_add(1, std::memory_order_relaxed) + 1) {}

Ref::~Ref() {
    ScriptEngineProtocol *engine = ScriptEngineManager::getInstance()->getScriptEngine();
    if (engine && engine->getScriptType() >= kScriptTypeJavascript) engine->removeScriptObjectByObject(this);
}

void Ref::destroy() {
    // What runs in the destructor may hold the object for a moment; that must not end it a second time.
    _referenceCount = 1;
    delete this;
}

Ref *Ref::autorelease() {
    AutoreleasePool::getCurrent()->addObject(this);
    return this;
}

} // namespace cocos2d
