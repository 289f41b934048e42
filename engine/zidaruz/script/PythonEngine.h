#pragma once

#include "uikit/base/ScriptEngine.h"

#include <cstdint>
#include <unordered_map>

struct _object; // the interpreter's PyObject

namespace kivo::zidaruz {

// The scripts as the kit sees them, and the books of what each side holds of the other. It lives as long as the
// process. Main thread, but for the notice of an object that scripts never saw.
class PythonEngine final : public cocos2d::ScriptEngineProtocol {
public:
    static PythonEngine &Instance();

    // Becomes the kit's engine, for good. From now on scripts may call the kit.
    void Start();
    // Scripts may call it no more; what they retained is released, and the kit lets go of every script object. Before
    // the kit's own end, and the interpreter's.
    void Stop();
    static bool IsRunning() { return isRunning_; }

    cocos2d::ccScriptType getScriptType() override { return cocos2d::kScriptTypePython; }
    void removeScriptObjectByObject(cocos2d::Ref *object) override;
    void retainScriptObject(void *scriptObject) override;
    void releaseScriptObject(void *scriptObject) override;
    // What the kit was given to hold, borrowed; null for null, and for what Stop has taken from it.
    _object *FindScriptObject(void *scriptObject) const;

    // One reference on the object, which the caller has, is the scripts' from now on.
    void GiveToScripts(cocos2d::Ref &object) { ++retainedByScripts_[&object]; }
    // One of theirs is the caller's again. False when they have none.
    [[nodiscard]] bool TakeFromScripts(cocos2d::Ref &object);

private:
    PythonEngine() = default;

    static inline bool isRunning_ = false;
    std::unordered_map<cocos2d::Ref *, uint32_t> retainedByScripts_;
    std::unordered_map<_object *, uint32_t> heldByKit_;
};

} // namespace kivo::zidaruz
