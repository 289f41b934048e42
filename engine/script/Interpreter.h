#pragma once

// Includes the interpreter's API, for files that bind types and functions to scripts. All lengths are Py_ssize_t. Other
// files include only engine/python/IPython.h.
#define PY_SSIZE_T_CLEAN
#include <Python.h>
