#include "engine/script/Host.h"

namespace kivo::python {

bool detail::RaiseOtherThread() {
    PyErr_SetString(PyExc_RuntimeError, "only the main thread may do this: use game3d.delay_exec(0, function) to "
                                        "call a function there");
    return true;
}

} // namespace kivo::python
