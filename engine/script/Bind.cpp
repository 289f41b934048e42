#include "engine/script/Bind.h"

#include <cstdarg>

namespace kivo::python {

void Arguments::Parse(const char *format, ...) const {
    va_list outputs;
    va_start(outputs, format);
    int isParsed = PyArg_VaParse(tuple, const_cast<char *>(format), outputs);
    va_end(outputs);
    if (!isParsed) RaisePending();
}

bool Arguments::TryParse(const char *format, ...) const {
    va_list outputs;
    va_start(outputs, format);
    int isParsed = PyArg_VaParse(tuple, const_cast<char *>(format), outputs);
    va_end(outputs);
    if (!isParsed) PyErr_Clear();
    return isParsed;
}

void detail::ParseArguments(PyObject *arguments, const char *format, void *const *o) {
    // The parser takes as many as the format has letters for.
    static_assert(kMaxOutputs == 16);
    if (!PyArg_ParseTuple(arguments, format, o[0], o[1], o[2], o[3], o[4], o[5], o[6], o[7], o[8], o[9], o[10], o[11],
                          o[12], o[13], o[14], o[15]))
        RaisePending();
}

} // namespace kivo::python
