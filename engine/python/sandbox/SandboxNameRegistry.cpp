#include "engine/python/sandbox/SandboxNameRegistry.h"

#include "engine/common/log/LogPrint.h"

namespace kivo::python {

bool SandboxNameRegistry::Take(PyObject *owner, const std::string &name, SandboxTargetKind kind) {
    using enum SandboxTargetKind;
    constexpr const char *kKindNames[] = {"global variable", "global function", "instance function",
                                          "class function",  "static method",   "class method"};
    auto refuse = [&](const char *as) {
        common::LogWarning("sandbox -- %s named '%s' already registered%s!", kKindNames[int(kind)], name.c_str(), as);
        return false;
    };
    if (kind == InstanceFunction) {
        auto *type = reinterpret_cast<PyObject *>(Py_TYPE(owner));
        if (instanceFunctions_.Holds(owner, name)) return refuse(" as instance function");
        if (classFunctions_.Holds(type, name)) return refuse(" as class function");
        instanceFunctions_.Add(owner, name);
        instanceFunctionsByClass_.Add(type, name);
    } else if (kind == ClassFunction) {
        if (classFunctions_.Holds(owner, name)) return refuse(" as class function");
        if (instanceFunctionsByClass_.Holds(owner, name)) return refuse(" as instance function");
        classFunctions_.Add(owner, name);
    } else {
        if (globals_.Holds(owner, name)) return refuse("");
        globals_.Add(owner, name);
    }
    return true;
}

} // namespace kivo::python
