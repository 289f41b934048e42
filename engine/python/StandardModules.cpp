#include "engine/python/StandardModules.h"

#include "engine/framework/Clock.h"
#include "engine/script/Module.h"
#include "platform/Signals.h"

#include <iterator>

namespace kivo::python {

namespace {

constexpr const char *kNames[] = {
    "_bisect",
    "_codecs_cn",
    "_codecs_hk",
    "_codecs_iso2022",
    "_codecs_jp",
    "_codecs_kr",
    "_codecs_tw",
    "_collections",
    "_csv",
    "_ctypes",
    "_elementtree",
    "_functools",
    "_heapq",
    "_hotshot",
    "_io",
    "_json",
    "_locale",
    "_lsprof",
    "_md5",
    "_multibytecodec",
    "_multiprocessing",
    "_random",
    "_sha",
    "_sha256",
    "_sha512",
    "_socket",
    "_sqlite3",
    "_ssl",
    "_struct",
    "array",
    "audioop",
    "binascii",
    "bz2",
    "cPickle",
    "cStringIO",
    "cmath",
    "crypt",
    "datetime",
    "fcntl",
    "future_builtins",
    "grp",
    "itertools",
    "linuxaudiodev",
    "math",
    "mmap",
    "nis",
    "operator",
    "ossaudiodev",
    "parser",
    "pyexpat",
    "resource",
    "select",
    "spwd",
    "strop",
    "syslog",
    "termios",
    "time",
    "unicodedata",
    "zlib",
};

// Runs when a script first imports the module; a failure stays pending for that import.
void Load(const char *name) {
    Ref loader = Ref::Take(PyImport_ImportModule("imp"));
    const std::string file = std::string(KIVO_PYTHON_MODULES "/") + name + ".so";
    if (loader)
        Ref::Take(PyObject_CallMethod(loader.Get(), const_cast<char *>("load_dynamic"), const_cast<char *>("ss"), name,
                                      file.c_str()));
}

template <size_t index = std::size(kNames) - 1>
void Add() {
    PyImport_AppendInittab(kNames[index], [] { Load(kNames[index]); });
    if constexpr (index > 0) Add<index - 1>();
}

double GetClock() { return sys::GetTimeMs() / 1000; }

PyObject *RunThread(PyObject *function, PyObject *arguments, PyObject *keywords) {
    platform::UseSignalStack();
    return PyObject_Call(function, arguments, keywords);
}

// start_new_thread(function, arguments[, keywords]); what is wrong with the call is for the original to say.
PyObject *StartThread(PyObject *original, PyObject *call) {
    static PyMethodDef run = {"run", PyCFunction(reinterpret_cast<void (*)()>(RunThread)),
                              METH_VARARGS | METH_KEYWORDS};
    if (PyTuple_GET_SIZE(call) == 0 || !PyCallable_Check(PyTuple_GET_ITEM(call, 0)))
        return PyObject_CallObject(original, call);
    const Ref guarded = Ref::Take(PyCFunction_New(&run, PyTuple_GET_ITEM(call, 0)));
    const Ref first = Ref::Take(guarded ? PyTuple_Pack(1, guarded.Get()) : nullptr);
    const Ref rest = Ref::Take(first ? PyTuple_GetSlice(call, 1, PyTuple_GET_SIZE(call)) : nullptr);
    const Ref changed = Ref::Take(rest ? PySequence_Concat(first.Get(), rest.Get()) : nullptr);
    return changed ? PyObject_CallObject(original, changed.Get()) : nullptr;
}

} // namespace

void GuardThreadStacks() {
    static PyMethodDef start = {"start_new_thread", StartThread, METH_VARARGS};
    const Ref thread = Ref::Take(PyImport_ImportModule("thread"));
    const Ref original = Ref::Take(thread ? PyObject_GetAttrString(thread.Get(), start.ml_name) : nullptr);
    const Ref guarded = Ref::Take(original ? PyCFunction_New(&start, original.Get()) : nullptr);
    if (!guarded) return PyErr_Clear();
    for (const char *name : {start.ml_name, "start_new"}) PyObject_SetAttrString(thread.Get(), name, guarded.Get());
}

void AddStandardModules() { Add(); }

void ReplaceClock() {
    static PyMethodDef clock = Function<GetClock>("clock", "clock() -> seconds since the first call");
    Ref time = Ref::Take(PyImport_ImportModule("time"));
    Ref function = Ref::Take(PyCFunction_New(&clock, nullptr));
    if (time && function) PyObject_SetAttrString(time.Get(), "clock", function.Get());
}

} // namespace kivo::python
