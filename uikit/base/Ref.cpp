#include "uikit/base/Ref.h"

#include "uikit/base/AutoreleasePool.h"
#include "uikit/base/ScriptEngine.h"

#include <atomic>
#include <vector>

namespace cocos2d {

namespace {

std::atomic<uint32_t> g_objectCount = 0; // atomic, because images are created on a loader thread

// Destructors release what their object holds, so destroying a long chain of objects would need a deep stack. Beyond
// this depth, objects are destroyed after the outermost destructor has returned.
constexpr int kMaxNestedDestructors = 200;
thread_local int t_nestedDestructors = 0;
thread_local std::vector<Ref *> *t_waiting = nullptr;

void notifyScripts(Ref &object) {
    ScriptEngineProtocol *engine = ScriptEngineManager::getInstance()->getScriptEngine();
    if (engine && engine->getScriptType() >= kScriptTypeJavascript) engine->removeScriptObjectByObject(&object);
    object._scriptWrapper = nullptr;
}

} // namespace

Ref::Ref() : _id(g_objectCount.fetch_add(1, std::memory_order_relaxed) + 1) {}

// For objects on the stack, and for objects that got a new script wrapper while they were destroyed.
Ref::~Ref() {
    if (!isDying() || _scriptWrapper) notifyScripts(*this);
}

// Destructors release callbacks, which may run scripts. So detach the script wrapper first.
void Ref::destroy() {
    _referenceCount = kDying;
    notifyScripts(*this);
    if (t_nestedDestructors == kMaxNestedDestructors) return t_waiting->push_back(this);

    std::vector<Ref *> waiting;
    if (t_nestedDestructors++ == 0) t_waiting = &waiting;
    delete this;
    for (size_t i = 0; i < waiting.size(); ++i) delete waiting[i];
    if (--t_nestedDestructors == 0) t_waiting = nullptr;
}

Ref *Ref::autorelease() {
    AutoreleasePool::getCurrent()->addObject(this);
    return this;
}

} // namespace cocos2d
