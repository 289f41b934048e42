#include "engine/python/StandardModules.h"

#include "engine/framework/Clock.h"
#include "engine/framework/Path.h"
#include "engine/script/Module.h"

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

// Searches next to the client, where a shipped game has the modules, and otherwise where they were when the client was
// built.
std::string FindModule(const std::string &file) {
    const framework::Path beside = framework::JoinPath(framework::GetExecutableDir(), "python/" + file);
    return sys::FileExists(beside) ? beside.ToString() : KIVO_PYTHON_MODULES "/" + file;
}

// Runs when a script first imports the module; a failure stays pending for that import.
void Load(const char *name) {
    Ref loader = Ref::Take(PyImport_ImportModule("imp"));
    const std::string file = FindModule(name + std::string(".so"));
    if (loader)
        Ref::Take(PyObject_CallMethod(loader.Get(), const_cast<char *>("load_dynamic"), const_cast<char *>("ss"), name,
                                      file.c_str()));
}

// The interpreter creates a built-in module by calling its function without arguments, so each module needs its own
// function.
template <size_t index = std::size(kNames) - 1>
void Add() {
    PyImport_AppendInittab(kNames[index], [] { Load(kNames[index]); });
    if constexpr (index > 0) Add<index - 1>();
}

double GetClock() { return sys::GetTimeMs() / 1000; }

} // namespace

void AddStandardModules() { Add(); }

void ReplaceClock() {
    static PyMethodDef clock = Function<GetClock, AnyThread>("clock", "clock() -> seconds since the first call");
    Ref time = Ref::Take(PyImport_ImportModule("time"));
    Ref function = Ref::Take(PyCFunction_New(&clock, nullptr));
    if (time && function) PyObject_SetAttrString(time.Get(), "clock", function.Get());
}

} // namespace kivo::python
