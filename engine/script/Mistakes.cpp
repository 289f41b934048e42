#include "engine/script/Mistakes.h"

#include "engine/common/log/LogPrint.h"
#include "engine/framework/Format.h"
#include "engine/script/Errors.h"

#include <cstdarg>
#include <frameobject.h>
#include <set>

namespace kivo::python {

std::string GetScriptLocation() {
    const PyThreadState *own = PyGILState_GetThisThreadState();
    PyFrameObject *frame = own && own == _PyThreadState_Current ? own->frame : nullptr;
    if (!frame) return "";
    return PyString_AS_STRING(frame->f_code->co_filename) + sys::Format(", line %d: ", PyFrame_GetLineNumber(frame));
}

void WarnAuthor(const char *format, ...) {
    va_list arguments;
    va_start(arguments, format);
    std::string line = GetScriptLocation() + sys::FormatList(format, arguments);
    va_end(arguments);
    constexpr size_t most = 1000; // limit for games that generate names
    static auto &logged = *new std::set<std::string>;
    if (logged.size() > most || !logged.insert(line).second) return;
    if (logged.size() > most) line = "too many different script warnings: no more will be logged";
    common::LogWarning<kScriptChannel>("%s", line.c_str());
}

} // namespace kivo::python
