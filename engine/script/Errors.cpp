#include "engine/script/Errors.h"

#include "engine/common/log/LogPrint.h"
#include "engine/script/Advice.h"
#include "engine/script/Repetitions.h"
#include "engine/script/ScriptCall.h"
#include "engine/script/Value.h"

#include <frameobject.h>
#include <ranges>
#include <set>

namespace kivo::python {

using common::g_interfaces;
using namespace std::string_literals;

namespace {

PyObject *GetSystemObject(const char *name) { return PySys_GetObject(const_cast<char *>(name)); }
void SetSystemObject(const char *name, const Ref &value) { PySys_SetObject(const_cast<char *>(name), value.Get()); }

struct Exception {
    static Exception Fetch() {
        PyObject *type, *value, *traceback;
        PyErr_Fetch(&type, &value, &traceback);
        PyErr_NormalizeException(&type, &value, &traceback);
        auto take = [](PyObject *object) { return object ? Ref::Take(object) : Ref::Share(Py_None); };
        return {take(type), take(value), take(traceback)};
    }
    // The interpreter cannot print exceptions whose text is not ASCII, so convert that to UTF-8.
    Ref GetReadableValue() const {
        if (Ref::Take(PyObject_Str(value.Get()))) return value;
        PyErr_Clear();
        const Ref text = Ref::Take(PyObject_Unicode(value.Get()));
        Ref bytes = Ref::Take(text && PyUnicode_Check(text.Get()) ? PyUnicode_AsUTF8String(text.Get()) : nullptr);
        PyErr_Clear();
        return bytes ? bytes : value;
    }
    void Display() const {
        const bool hasLimit = GetSystemObject("tracebacklimit");
        if (!hasLimit) SetSystemObject("tracebacklimit", MakeValue(30)); // only the innermost calls of a recursion
        PyErr_Display(type.Get(), GetReadableValue().Get(), traceback.Get());
        const std::string advice = Advise(type.Get(), value.Get(), traceback.Get());
        if (!advice.empty()) PySys_WriteStderr("%.900s\n", advice.c_str());
        if (!hasLimit) SetSystemObject("tracebacklimit", {});
    }

    Ref type, value, traceback;
};

// Asks the game to end if the exception is SystemExit, for which the interpreter would exit the process immediately.
// Like the interpreter, prints an exit code that is not a number.
bool TakeSystemExit() {
    if (!PyErr_ExceptionMatches(PyExc_SystemExit)) return false;
    const Exception exit = Exception::Fetch();
    const Ref reason = Ref::Take(PyObject_GetAttrString(exit.value.Get(), "code"));
    const bool isNumber = reason && (PyInt_Check(reason.Get()) || PyLong_Check(reason.Get()));
    int code = isNumber ? int(PyInt_AsLong(reason.Get())) : 0;
    if (reason && reason.Get() != Py_None && !isNumber) {
        PyObject *out = GetSystemObject("stderr");
        if (out && PyFile_WriteObject(reason.Get(), out, Py_PRINT_RAW) == 0) PySys_WriteStderr("\n");
        code = 1;
    }
    PyErr_Clear();
    if (g_hostHooks.exit) g_hostHooks.exit(code);
    return true;
}

// The calls of a traceback, the outermost first.
std::vector<const PyTracebackObject *> GetCalls(const Ref &traceback) {
    std::vector<const PyTracebackObject *> calls;
    if (!PyTraceBack_Check(traceback.Get())) return calls;
    auto *call = reinterpret_cast<const PyTracebackObject *>(traceback.Get());
    for (; call; call = call->tb_next) calls.push_back(call);
    return calls;
}

// Copies a traceback without the local variables of its calls, which would keep alive what the game drops.
Ref CopyLines(const Ref &traceback) {
    for (const PyTracebackObject *call : GetCalls(traceback) | std::views::reverse) {
        const PyCodeObject *code = call->tb_frame->f_code;
        const Ref line = Ref::Take(reinterpret_cast<PyObject *>(PyCode_NewEmpty(
            PyString_AS_STRING(code->co_filename), PyString_AS_STRING(code->co_name), call->tb_lineno)));
        const Ref names = Ref::Take(PyDict_New());
        if (!line || !names) break;
        for (const char *name : {"__name__", "__loader__"}) // needed to find the source text of the line
            if (PyObject *value = PyDict_GetItemString(call->tb_frame->f_globals, name))
                PyDict_SetItemString(names.Get(), name, value);
        PyFrameObject *frame =
            PyFrame_New(_PyThreadState_Current, reinterpret_cast<PyCodeObject *>(line.Get()), names.Get(), nullptr);
        if (!frame) break;
        Py_CLEAR(frame->f_back); // would keep the running call and its variables alive
        PyTraceBack_Here(frame);
        Py_DECREF(frame);
    }
    return Exception::Fetch().traceback;
}

Repetitions &GetRepetitions() {
    static auto &repetitions = *new Repetitions;
    return repetitions;
}

// Whether to log the complete error. An error that a callback raises in every frame is only counted.
bool ShouldLog(const Exception &error) {
    std::string text = PyExceptionClass_Check(error.type.Get()) ? PyExceptionClass_Name(error.type.Get()) : "";
    text.erase(0, text.rfind('.') + 1);
    if (const Ref value = Ref::Take(PyObject_Str(error.GetReadableValue().Get())))
        text += ": "s + PyString_AS_STRING(value.Get());
    PyErr_Clear();
    std::string place;
    std::set<std::string> places; // each only once, so that a recursion is the same error at any depth
    for (const PyTracebackObject *call : GetCalls(error.traceback)) {
        place = PyString_AS_STRING(call->tb_frame->f_code->co_filename) + ", line "s + std::to_string(call->tb_lineno) +
                ": ";
        places.insert(place);
    }
    std::string calls;
    for (const std::string &call : places) calls += call;
    return GetRepetitions().ShouldLog(calls, place + text, std::chrono::steady_clock::now());
}

void WriteBanner() {
    common::ILog *log = g_interfaces.log;
    if (!log) return;
    constexpr int level = 50;
    log->WriteRaw(kScriptChannel, level, "\n");
    log->WriteRaw(kScriptChannel, level, "SCRIPT ERROR " + std::string(70, '*') + "\n");
}

void Print(LastError last, bool hasBanner) {
    const Exception error = Exception::Fetch();
    const Ref out = Ref::Share(GetSystemObject("stderr")); // keeps it alive: printing may replace sys.stderr
    if (last == LastError::Keep) {
        SetSystemObject("last_type", error.type);
        SetSystemObject("last_value", error.value);
        SetSystemObject("last_traceback", CopyLines(error.traceback));
    }
    const Ref hook = Ref::Share(GetSystemObject("excepthook"));
    const bool isOwnHook = hook.Get() != GetSystemObject("__excepthook__"); // the game's hook, which gets every error
    if (!isOwnHook && !ShouldLog(error)) return;
    if (hasBanner) WriteBanner();
    if (!isOwnHook) return error.Display();
    if (!hook || hook.Get() == Py_None) {
        PySys_WriteStderr("sys.excepthook is missing\n");
        return error.Display();
    }
    const Ref result =
        CallScript(hook, Ref::Take(PyTuple_Pack(3, error.type.Get(), error.value.Get(), error.traceback.Get())).Get());
    if (result || TakeSystemExit()) return;
    const Exception ofHook = Exception::Fetch();
    PySys_WriteStderr("Error in sys.excepthook:\n");
    ofHook.Display();
    PySys_WriteStderr("\nOriginal exception was:\n");
    error.Display();
}

} // namespace

void PrintScriptError(LastError last) {
    if (PyErr_Occurred() && !TakeSystemExit()) Print(last, false);
}

bool CheckScriptError() {
    if (!PyErr_Occurred()) return false;
    if (TakeSystemExit()) return true;
    // An exception that C++ has raised has no traceback. Add the line where the script called C++.
    const PyThreadState *thread = _PyThreadState_Current;
    if (thread->frame && !thread->curexc_traceback) PyTraceBack_Here(thread->frame);
    Print(LastError::Keep, true); // through sys.stderr, which leads to the log
    ++g_scriptErrorCount;
    return true;
}

void LogRepeatedErrors(Repeated which) {
    const auto now = which == Repeated::All ? Repetitions::Time::max() : std::chrono::steady_clock::now();
    for (const auto &[text, times, isSameText] : GetRepetitions().TakeCounts(now))
        PySys_WriteStderr(isSameText ? "%.800s: again, %d times\n"
                                     : "%.800s: the last of %d more errors from this line\n",
                          text.c_str(), times);
}

std::string DescribeLastError() {
    auto last = [](const char *name) { return Ref::Share(GetSystemObject(name)); };
    const Exception error{last("last_type"), last("last_value"), last("last_traceback")};
    const Ref parts = Ref::Take(PyList_New(0)), collector = Ref::Take(PyModule_New("collector"));
    const Ref append = Ref::Take(parts ? PyObject_GetAttrString(parts.Get(), "append") : nullptr);
    if (!error.type || !collector || PyObject_SetAttrString(collector.Get(), "write", append.Get()) < 0) return {};
    const Ref before = Ref::Share(GetSystemObject("stderr"));
    SetSystemObject("stderr", collector);
    error.Display();
    SetSystemObject("stderr", before);

    std::string text;
    for (Py_ssize_t i = 0; i < PyList_GET_SIZE(parts.Get()); ++i)
        if (const char *part = PyString_AsString(PyList_GET_ITEM(parts.Get(), i))) text += part;
    PyErr_Clear();
    constexpr int longest = 20; // lines
    size_t begin = text.size();
    for (int line = 0; line <= longest && begin != text.npos; ++line)
        begin = begin ? text.rfind('\n', begin - 1) : text.npos;
    return begin == text.npos ? text : text.substr(begin + 1);
}

template <class Visit>
static void VisitFrames(const PyThreadState *thread, int maxCount, Visit visit) {
    for (PyFrameObject *frame = thread ? thread->frame : nullptr; frame && maxCount > 0;
         frame = frame->f_back, --maxCount) {
        PyCodeObject *code = frame->f_code;
        visit(PyString_AsString(code->co_filename), PyFrame_GetLineNumber(frame), PyString_AsString(code->co_name));
    }
}

void LogScriptStack(PyThreadState *thread) {
    constexpr int enough = 100; // the innermost calls of a recursion
    VisitFrames(thread, enough, [](const char *file, int line, const char *function) {
        common::LogPrint<kScriptChannel>(40, "\tFile '%s', line %i ,in '%s'", file, line, function);
    });
}

std::string FormatScriptStack() {
    std::string text;
    VisitFrames(_PyThreadState_Current, INT_MAX, [&](const char *file, int line, const char *function) {
        text += "File '" + std::string(file) + "', line " + std::to_string(line) + " ,in '" + function + "'\n";
    });
    return text;
}

} // namespace kivo::python
