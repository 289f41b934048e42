#include "engine/python/PythonApi.h"

#include "engine/python/Python.h"
#include "engine/script/Type.h"

#include <string_view>

namespace kivo {

int python_api::MethodCheck(PyObject *object) { return PyMethod_Check(object); }
int python_api::TypeCheck(PyObject *object, PyTypeObject *type) { return PyObject_TypeCheck(object, type); }
int python_api::EnterRecursiveCall(const char *where) { return Py_EnterRecursiveCall(where); }
void python_api::LeaveRecursiveCall() { Py_LeaveRecursiveCall(); }
IInterfaceMgr *python_api::GetInterfaceMgr() { return python::Python::Instance().GetDirectory(); }

PyObject *python_api::New(const char *type) { return python::NewObject(type); }

bool python_api::Is(PyObject *object, const char *name) {
    PyTypeObject *type = python::FindType(name);
    return object && type && PyObject_TypeCheck(object, type);
}

const python_api_2_1 *FindPythonApi(const char *version) {
    static const python_api_2_1 table; // created while the interpreter runs, because it contains exceptions
    std::string_view name = version;
    return name == "PythonApi2.0" || name == "PythonApi2.1" ? &table : nullptr;
}

} // namespace kivo
