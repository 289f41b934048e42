#include "engine/script/Errors.h"

#include "engine/common/log/LogPrint.h"
#include "engine/script/Host.h"

#include <frameobject.h>

namespace kivo::python {

using common::g_interfaces;

bool CheckScriptError() {
    PyObject *type = PyErr_Occurred();
    if (!type) return false;
    if (PyErr_GivenExceptionMatches(type, PyExc_SystemExit)) {
        // Printing it would end the process on the spot.
        PyErr_Clear();
        if (g_hostHooks.exit) g_hostHooks.exit();
        return true;
    }
    if (common::ILog *log = g_interfaces.log) {
        constexpr int level = 50;
        log->WriteRaw(kScriptChannel, level, "\n");
        log->WriteRaw(kScriptChannel, level, "SCRIPT ERROR " + std::string(70, '*') + "\n");
    }
    PyErr_Print(); // through sys.stderr, which leads to the log
    ++g_scriptErrorCount;
    return true;
}

template <class Visit>
static void VisitFrames(const PyThreadState *thread, Visit visit) {
    for (PyFrameObject *frame = thread ? thread->frame : nullptr; frame; frame = frame->f_back) {
        PyCodeObject *code = frame->f_code;
        visit(PyString_AsString(code->co_filename), PyFrame_GetLineNumber(frame), PyString_AsString(code->co_name));
    }
}

void LogScriptStack(PyThreadState *thread) {
    VisitFrames(thread, [](const char *file, int line, const char *function) {
        common::LogPrint<kScriptChannel>(40, "\tFile '%s', line %i ,in '%s'", file, line, function);
    });
}

std::string FormatScriptStack() {
    std::string text;
    VisitFrames(_PyThreadState_Current, [&](const char *file, int line, const char *function) {
        text += "File '" + std::string(file) + "', line " + std::to_string(line) + " ,in '" + function + "'\n";
    });
    return text;
}

} // namespace kivo::python
