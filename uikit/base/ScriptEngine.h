#pragma once

#include <atomic>

namespace cocos2d {

class Ref;

// Scripts know these numbers. Engines from kScriptTypeJavascript on wrap kit objects and are told when one goes.
enum ccScriptType : int { kScriptTypeNone, kScriptTypeLua, kScriptTypeJavascript, kScriptTypePython };

// The scripts as the kit sees them. Script objects are opaque here.
class ScriptEngineProtocol {
public:
    virtual ~ScriptEngineProtocol() = default;

    virtual ccScriptType getScriptType() = 0;
    // Every kit object says so when it goes, on the thread that destroys it. Only its Ref part may be used.
    virtual void removeScriptObjectByObject(Ref *object) = 0;
    // How a node holds its script data.
    virtual void retainScriptObject(void * /*scriptObject*/) {}
    virtual void releaseScriptObject(void * /*scriptObject*/) {}
};

// Knows the current script engine, which it does not own. Any thread may ask.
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
