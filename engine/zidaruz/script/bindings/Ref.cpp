#include "engine/zidaruz/script/Class.h"
#include "uikit/base/Log.h"

namespace kivo::zidaruz {

using namespace cocos2d;

namespace {

void Retain(Ref &self) {
    self.retain();
    HandOver(&self);
}

// A reference that is not the scripts' own is somebody's who counts on it.
void Release(Ref &self) {
    if (!PythonEngine::Instance().TakeFromScripts(self))
        python::Raise(PyExc_RuntimeError, "release() without a retain() before it");
    self.release();
}

constexpr Methods<Ref> kRef = {
    Method<"retain", Retain>, Method<"release", Release>,
    Method<"getReferenceCount", [](Ref &self) { return self.getReferenceCount() - 1; }>, // one is this call's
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
