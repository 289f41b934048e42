#pragma once

#include <atomic>

namespace cocos2d {

class Ref;

// Scripts use these numbers. Engines from kScriptTypeJavascript on wrap UI objects, and are notified when one is
// destroyed.
enum ccScriptType : int { kScriptTypeNone, kScriptTypeLua, kScriptTypeJavascript, kScriptTypePython };

// Interface to the script engine. Script objects are opaque here.
class ScriptEngineProtocol {
public:
    virtual ~ScriptEngineProtocol() = default;

    virtual ccScriptType getScriptType() = 0;
    // Called for every UI object that is destroyed, on the thread that destroys it. Use only its Ref part.
    virtual void removeScriptObjectByObject(Ref *object) = 0;
    // Nodes use these to keep their script data alive.
    virtual void retainScriptObject(void * /*scriptObject*/) {}
    virtual void releaseScriptObject(void * /*scriptObject*/) {}
};

// Holds the current script engine, but does not own it. Thread-safe.
class ScriptEngineManager {
public:
    static ScriptEngineManager *getInstance() {
        static constinit ScriptEngineManager manager;
        return &manager;
    }

    ScriptEngineProtocol *getScriptEngine() const { return _engine; }
    void setScriptEngine(ScriptEngineProtocol *engine) { _engine = engine; }

private:
    std::atomic<ScriptEngineProtocol *> _engine = nullptr;
};

} // namespace cocos2d
