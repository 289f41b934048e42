#include "engine/zidaruz/script/Callback.h"

#include "engine/script/Errors.h"

namespace kivo::zidaruz {

namespace {

auto &g_callables = *new std::list<HeldCallable *>;

} // namespace

HeldCallable::HeldCallable(PyObject *callable)
    : callable_(python::Ref::Share(callable)), iterator_(g_callables.insert(g_callables.end(), this)) {}

HeldCallable::~HeldCallable() {
    g_callables.erase(iterator_);
    if (!callable_) return;
    const InterpreterLock lock;
    callable_ = {};
}

void HeldCallable::ReleaseAll() {
    std::vector<python::Ref> callables; // released last, because that may run scripts
    for (HeldCallable *held : g_callables) callables.push_back(std::move(held->callable_));
}

void HeldCallable::PrintError() { python::CheckScriptError(); }

void HeldCallable::ReportWrongResult(PyObject *callable, const python::TypeName &wanted) {
    const std::string name = wanted.ToString();
    const size_t scopeEnd = name.rfind(':');
    PySys_WriteStderr("%.800sUnable to convert the python return value to c++ type '%s'\n",
                      python::NamePlace(callable).c_str(), name.c_str() + (scopeEnd == name.npos ? 0 : scopeEnd + 1));
}

bool HeldCallable::IsTrue(PyObject *result) {
    const int truth = PyObject_IsTrue(result);
    PyErr_Clear();
    return truth > 0;
}

} // namespace kivo::zidaruz
