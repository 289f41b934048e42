#include "engine/zidaruz/script/Class.h"
#include "uikit/base/Log.h"

namespace kivo::zidaruz {

using namespace cocos2d;

namespace {

void Retain(Ref &self) {
    self.retain();
    TransferToScript(&self);
}

// Scripts can only release what they have retained. All other references belong to code that needs them.
void Release(Ref &self) {
    if (!PythonEngine::Instance().TransferFromScripts(self))
        python::Raise(PyExc_RuntimeError, "release() without a retain() before it");
    self.release();
}

constexpr Methods<Ref> kRef = {
    Method<"retain", Retain>, Method<"release", Release>,
    Method<"getReferenceCount", [](Ref &self) { return self.getReferenceCount() - 1; }>, // without this call's
};

constexpr Methods<FreeFunctions> kFunctions = {
    Static<"setLogLevel", setLogLevel>,
};

} // namespace

void BindRef() {
    BindClass<Ref, void>(kCore, "Ref", kRef);
    BindFunctions(kFunctions);
    BindEnum<ccScriptType>();
}

} // namespace kivo::zidaruz
