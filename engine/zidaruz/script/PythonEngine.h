#pragma once

#include "uikit/base/ScriptEngine.h"

#include <cstdint>
#include <unordered_map>

struct _object; // the interpreter's PyObject

namespace kivo::zidaruz {

// The interface through which the kit uses scripts. It also counts the references that scripts hold to objects of the
// kit, and those that the kit holds to script objects. Exists as long as the process. Main thread only, except when the
// kit reports the end of an object that scripts have never seen.
class PythonEngine final : public cocos2d::ScriptEngineProtocol {
public:
    static PythonEngine &Instance();

    // Permanently becomes the kit's script engine. After this, scripts may call the kit.
    void Start();
    // Ends the access of scripts to the kit, releases what scripts have retained, and releases all script objects that
    // the kit holds. Call before the kit and the interpreter end.
    void Stop();
    static bool IsRunning() { return isRunning_; }

    cocos2d::ccScriptType getScriptType() override { return cocos2d::kScriptTypePython; }
    void removeScriptObjectByObject(cocos2d::Ref *object) override;
    void retainScriptObject(void *scriptObject) override;
    void releaseScriptObject(void *scriptObject) override;
    // Returns a script object that the kit holds, as a borrowed reference. Null for null, and for an object that Stop
    // has released.
    _object *FindScriptObject(void *scriptObject) const;

    // Passes one of the caller's references to the scripts.
    void TransferToScripts(cocos2d::Ref &object) { ++retainedByScripts_[&object]; }
    // Passes one of the scripts' references to the caller. False if they have none.
    [[nodiscard]] bool TransferFromScripts(cocos2d::Ref &object);

private:
    PythonEngine() = default;

    static inline bool isRunning_ = false;
    std::unordered_map<cocos2d::Ref *, uint32_t> retainedByScripts_;
    std::unordered_map<_object *, uint32_t> heldByKit_;
};

} // namespace kivo::zidaruz
