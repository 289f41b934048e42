#include "engine/zidaruz/script/PythonEngine.h"

#include "engine/zidaruz/script/Callback.h"
#include "engine/zidaruz/script/KitObject.h"

namespace kivo::zidaruz {

PythonEngine &PythonEngine::Instance() {
    static PythonEngine &engine = *new PythonEngine;
    return engine;
}

void PythonEngine::Start() {
    cocos2d::ScriptEngineManager::getInstance()->setScriptEngine(this);
    isRunning_ = true;
}

// Releasing objects may run scripts, but these can no longer call the kit.
void PythonEngine::Stop() {
    if (!std::exchange(isRunning_, false)) return;
    const InterpreterLock lock;
    HeldCallable::ReleaseAll();
    for (auto [object, count] : std::exchange(heldByKit_, {}))
        while (count--) Py_DECREF(object);
    for (auto [object, count] : std::exchange(retainedByScripts_, {}))
        while (count--) object->release();
}

void PythonEngine::removeScriptObjectByObject(cocos2d::Ref *object) {
    if (object->_scriptWrapper) KitObject::Of(static_cast<PyObject *>(object->_scriptWrapper)).Detach();
    // An event is on the stack, and is destroyed even if scripts have retained it.
    if (!object->isDying() && object->getReferenceCount() > 1) retainedByScripts_.erase(object);
}

void PythonEngine::retainScriptObject(void *scriptObject) {
    auto *object = static_cast<PyObject *>(scriptObject);
    if (!isRunning_) return;
    ++heldByKit_[object];
    Py_INCREF(object);
}

void PythonEngine::releaseScriptObject(void *scriptObject) {
    const auto held = heldByKit_.find(static_cast<PyObject *>(scriptObject));
    if (held == heldByKit_.end()) return;
    const InterpreterLock lock;
    const python::Ref reference = python::Ref::Take(held->first);
    if (--held->second == 0) heldByKit_.erase(held);
}

PyObject *PythonEngine::FindScriptObject(void *scriptObject) const {
    auto *object = static_cast<PyObject *>(scriptObject);
    return heldByKit_.contains(object) ? object : nullptr;
}

bool PythonEngine::TransferFromScripts(cocos2d::Ref &object) {
    const auto retained = retainedByScripts_.find(&object);
    if (retained == retainedByScripts_.end()) return false;
    if (--retained->second == 0) retainedByScripts_.erase(retained);
    return true;
}

} // namespace kivo::zidaruz
