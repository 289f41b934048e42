#pragma once

// The interpreter's interface, for files that bind types and functions to scripts. All lengths are Py_ssize_t.
// Other files see engine/python/IPython.h only.
#define PY_SSIZE_T_CLEAN
#include <Python.h>
