#include "engine/script/Host.h"

namespace kivo::python {

bool detail::RaiseOtherThread() {
    PyErr_SetString(PyExc_RuntimeError, "only the main thread may do this: game3d.delay_exec(0, function) calls a "
                                        "function there");
    return true;
}

} // namespace kivo::python
