#pragma once

#include "engine/script/Interpreter.h"

// A table of the interpreter's functions. Plug-in libraries get it from the script host by the name of its version, and
// so do not need to link the interpreter:
//
//     auto *api = static_cast<const python_api_2_1 *>(find("PythonApi2.1"));
//     PyObject *number = api->PyInt_FromLong(5);
//
// Plug-ins depend on the order: never move an entry, and only append in a new version. If a name is a macro in the
// interpreter's header, call it in parentheses: (api->PyDict_Check)(object).

namespace kivo {

class IInterfaceMgr;

// Functions that the interpreter itself does not have.
namespace python_api {
int MethodCheck(PyObject *object);
int TypeCheck(PyObject *object, PyTypeObject *type);
int EnterRecursiveCall(const char *where); // non-zero, with a RuntimeError, when calls go too deep
void LeaveRecursiveCall();
IInterfaceMgr *GetInterfaceMgr();
// For the engine's script types, by name. New creates an object with the type's default values, or returns null with an
// error set if the type's module does not exist yet.
PyObject *New(const char *type);
bool Is(PyObject *object, const char *type);
} // namespace python_api

// clang-format off
#define KIVO_FUNCTION(name) decltype(&::name) name = &::name;
#define KIVO_TYPE(name) PyTypeObject *name = &::name;
#define KIVO_OBJECT(name, object) PyObject *name = object;
#define KIVO_CHECK(name) int (*name)(PyObject *) = [](PyObject *object) -> int { return name(object); };
#define KIVO_NEW(name, type) PyObject *(*name)() = [] { return python_api::New(type); };
#define KIVO_IS(name, type) bool (*name)(PyObject *) = [](PyObject *object) { return python_api::Is(object, type); };

struct python_api_2_0 {
    KIVO_FUNCTION(Py_BuildValue)
    KIVO_FUNCTION(Py_InitModule4)
    KIVO_OBJECT(None, Py_None)
    KIVO_FUNCTION(PyArg_ParseTuple)
    KIVO_FUNCTION(PyArg_ParseTupleAndKeywords)
    KIVO_TYPE(PyInt_Type)
    KIVO_FUNCTION(PyInt_AsLong)
    KIVO_FUNCTION(PyInt_FromLong)
    KIVO_TYPE(PyLong_Type)
    KIVO_FUNCTION(PyLong_AsDouble)
    KIVO_FUNCTION(PyLong_AsLong)
    KIVO_FUNCTION(PyLong_AsUnsignedLong)
    KIVO_FUNCTION(PyLong_FromUnsignedLong)
    KIVO_FUNCTION(PyInt_FromSize_t)
    KIVO_TYPE(PyFloat_Type)
    KIVO_FUNCTION(PyFloat_AsDouble)
    KIVO_FUNCTION(PyFloat_FromDouble)
    KIVO_FUNCTION(PyBool_FromLong)
    KIVO_OBJECT(True, Py_True)
    KIVO_OBJECT(False, Py_False)
    KIVO_TYPE(PyDict_Type)
    KIVO_FUNCTION(PyDict_Clear)
    KIVO_FUNCTION(PyDict_DelItem)
    KIVO_FUNCTION(PyDict_GetItem)
    KIVO_FUNCTION(PyDict_GetItemString)
    KIVO_FUNCTION(PyDict_Keys)
    KIVO_FUNCTION(PyDict_New)
    KIVO_FUNCTION(PyDict_SetItem)
    KIVO_FUNCTION(PyDict_SetItemString)
    KIVO_FUNCTION(PyDict_Values)
    KIVO_FUNCTION(PyDict_Size)
    KIVO_CHECK(PyDict_Check)
    KIVO_FUNCTION(PyDict_Next)
    KIVO_TYPE(PyList_Type)
    KIVO_FUNCTION(PyList_Append)
    KIVO_FUNCTION(PyList_GetItem)
    KIVO_FUNCTION(PyList_New)
    KIVO_FUNCTION(PyList_SetItem)
    KIVO_FUNCTION(PyList_Size)
    KIVO_FUNCTION(PyList_Insert)
    KIVO_CHECK(PyList_Check)
    KIVO_TYPE(PyTuple_Type)
    KIVO_CHECK(PyTuple_Check)
    KIVO_FUNCTION(PyTuple_Size)
    KIVO_FUNCTION(PyTuple_GetItem)
    KIVO_FUNCTION(PyTuple_SetItem)
    KIVO_FUNCTION(PyTuple_New)
    KIVO_FUNCTION(PySequence_Check)
    KIVO_FUNCTION(PySequence_GetItem)
    KIVO_FUNCTION(PySequence_DelItem)
    KIVO_FUNCTION(PyObject_Size)
    KIVO_TYPE(PyString_Type)
    KIVO_CHECK(PyString_Check)
    KIVO_FUNCTION(PyString_AsString)
    KIVO_FUNCTION(PyString_ConcatAndDel)
    KIVO_FUNCTION(PyString_Format)
    KIVO_FUNCTION(PyString_FromFormat)
    KIVO_FUNCTION(PyString_FromString)
    KIVO_FUNCTION(PyString_FromStringAndSize)
    KIVO_FUNCTION(PyErr_Occurred)
    KIVO_FUNCTION(PyErr_SetString)
    KIVO_FUNCTION(PyErr_Clear)
    KIVO_FUNCTION(PyErr_Fetch)
    KIVO_FUNCTION(PyErr_Format)
    KIVO_FUNCTION(PyErr_NormalizeException)
    KIVO_FUNCTION(PyErr_Print)
    KIVO_FUNCTION(PyErr_Restore)
    KIVO_FUNCTION(PyErr_SetNone)
    KIVO_FUNCTION(PyErr_SetObject)
    KIVO_OBJECT(PyExc_AttributeError, ::PyExc_AttributeError)
    KIVO_OBJECT(PyExc_IOError, ::PyExc_IOError)
    KIVO_OBJECT(PyExc_IndexError, ::PyExc_IndexError)
    KIVO_OBJECT(PyExc_MemoryError, ::PyExc_MemoryError)
    KIVO_OBJECT(PyExc_NameError, ::PyExc_NameError)
    KIVO_OBJECT(PyExc_NotImplementedError, ::PyExc_NotImplementedError)
    KIVO_OBJECT(PyExc_OverflowError, ::PyExc_OverflowError)
    KIVO_OBJECT(PyExc_RuntimeError, ::PyExc_RuntimeError)
    KIVO_OBJECT(PyExc_StopIteration, ::PyExc_StopIteration)
    KIVO_OBJECT(PyExc_SyntaxError, ::PyExc_SyntaxError)
    KIVO_OBJECT(PyExc_SystemError, ::PyExc_SystemError)
    KIVO_OBJECT(PyExc_TypeError, ::PyExc_TypeError)
    KIVO_OBJECT(PyExc_ValueError, ::PyExc_ValueError)
    KIVO_OBJECT(PyExc_ZeroDivisionError, ::PyExc_ZeroDivisionError)
    KIVO_OBJECT(None2, Py_None)
    KIVO_OBJECT(NotImplemented, Py_NotImplemented)
    KIVO_TYPE(PyCFunction_Type)
    KIVO_TYPE(PyClass_Type)
    KIVO_FUNCTION(PyCallable_Check)
    KIVO_TYPE(PyInstance_Type)
    KIVO_FUNCTION(PyInstance_NewRaw)
    KIVO_FUNCTION(_PyInstance_Lookup)
    KIVO_FUNCTION(PyCObject_AsVoidPtr)
    KIVO_FUNCTION(PyCObject_FromVoidPtr)
    KIVO_FUNCTION(PyCObject_Import)
    KIVO_TYPE(PyType_Type)
    KIVO_FUNCTION(PyType_GenericNew)
    KIVO_FUNCTION(PyType_IsSubtype)
    KIVO_FUNCTION(PyType_Ready)
    KIVO_FUNCTION(PyObject_Call)
    KIVO_FUNCTION(PyObject_CallFunctionObjArgs)
    KIVO_FUNCTION(PyObject_CallObject)
    KIVO_FUNCTION(PyObject_GenericGetAttr)
    KIVO_FUNCTION(PyObject_GetAttr)
    KIVO_FUNCTION(PyObject_GetAttrString)
    KIVO_FUNCTION(PyObject_HasAttrString)
    KIVO_FUNCTION(PyObject_Init)
    KIVO_FUNCTION(PyObject_IsTrue)
    KIVO_FUNCTION(PyObject_SetAttrString)
    KIVO_FUNCTION(PyObject_Str)
    int (*PyObject_TypeCheck)(PyObject *, PyTypeObject *) = python_api::TypeCheck;
    KIVO_FUNCTION(_PyObject_GetDictPtr)
    KIVO_FUNCTION(PyObject_Malloc)
    KIVO_FUNCTION(PyObject_Free)
    KIVO_FUNCTION(PyModule_AddObject)
    KIVO_FUNCTION(PyModule_AddIntConstant)
    KIVO_FUNCTION(PyModule_GetDict)
    KIVO_FUNCTION(PyRun_StringFlags)
    KIVO_FUNCTION(Py_CompileStringFlags)
    KIVO_TYPE(_PyWeakref_CallableProxyType)
    KIVO_TYPE(_PyWeakref_ProxyType)
    KIVO_FUNCTION(Py_AtExit)
    KIVO_FUNCTION(PyImport_AddModule)
    KIVO_FUNCTION(PyImport_ImportModule)
    KIVO_FUNCTION(PyImport_ExecCodeModule)
    KIVO_FUNCTION(PyTraceBack_Print)
    KIVO_FUNCTION(PyEval_EvalCode)
    KIVO_NEW(NewVector, "math3d.vector")
    KIVO_IS(IsVector, "math3d.vector")
    KIVO_NEW(NewTexture, "render.texture")
    KIVO_IS(IsTexture, "render.texture")
    KIVO_IS(IsTextureGroup, "render.texture_group")
    IInterfaceMgr *(*GetInterfaceMgr)() = python_api::GetInterfaceMgr;
    KIVO_FUNCTION(PyString_AsStringAndSize)
    KIVO_TYPE(PyFunction_Type)
    KIVO_FUNCTION(Py_FlushLine)
    KIVO_OBJECT(PyExc_Exception, ::PyExc_Exception)
    KIVO_FUNCTION(PyType_GenericAlloc)
    decltype(&::PyObject_Free) PyObject_Free2 = &::PyObject_Free;
    KIVO_FUNCTION(PyObject_SelfIter)
    KIVO_FUNCTION(_PyObject_New)
    KIVO_FUNCTION(PyObject_DelItem)
    KIVO_FUNCTION(PyObject_SetItem)
    KIVO_FUNCTION(PyObject_GetItem)
    KIVO_FUNCTION(PyEval_GetBuiltins)
    KIVO_FUNCTION(PyEval_GetGlobals)
    KIVO_FUNCTION(PyEval_GetLocals)
    KIVO_NEW(NewMatrix, "math3d.matrix")
    KIVO_IS(IsMatrix, "math3d.matrix")
    KIVO_NEW(NewRotation, "math3d.rotation")
    KIVO_IS(IsRotation, "math3d.rotation")
    KIVO_TYPE(PyBool_Type)
    KIVO_TYPE(PyMethod_Type)
    int (*PyMethod_Check)(PyObject *) = python_api::MethodCheck;
    KIVO_FUNCTION(PyMethod_Class)
    KIVO_FUNCTION(PyMethod_Function)
    KIVO_FUNCTION(PyMethod_Self)
    KIVO_TYPE(PyUnicode_Type)
    KIVO_CHECK(PyUnicode_Check)
    KIVO_FUNCTION(PyUnicode_GetSize)
    KIVO_FUNCTION(PyUnicode_FromUnicode)
    KIVO_FUNCTION(PyUnicode_AsWideChar)
    KIVO_FUNCTION(Py_VaBuildValue)
    KIVO_CHECK(PyLong_Check)
    KIVO_FUNCTION(PyLong_AsLongLong)
    KIVO_FUNCTION(PyLong_AsUnsignedLongLong)
    KIVO_NEW(NewVector2, "math3d.vector2")
    KIVO_IS(IsVector2, "math3d.vector2")
    KIVO_FUNCTION(PyString_Size)
    KIVO_FUNCTION(_PyObject_GC_New)
    KIVO_FUNCTION(PyObject_GC_Del)
    KIVO_NEW(NewMaterialGroup, "render.material_group")
    KIVO_IS(IsMaterialGroupData, "render.material_group_data")
    KIVO_NEW(NewMaterial, "render.material")
    KIVO_IS(IsMaterial, "render.material")
    KIVO_IS(IsTechnique, "render.technique")
    KIVO_NEW(NewSharedObject, "game3d.shared_object")
    KIVO_IS(IsSharedObject, "game3d.shared_object")
};

struct python_api_2_1 : python_api_2_0 {
    KIVO_NEW(NewAsyncTask, "game3d.async_task")
    KIVO_TYPE(PyCObject_Type)
    KIVO_FUNCTION(PyObject_ClearWeakRefs)
    KIVO_FUNCTION(PyUnicode_FromEncodedObject)
    KIVO_FUNCTION(PyObject_Compare)
    KIVO_FUNCTION(PyObject_AsReadBuffer)
    KIVO_OBJECT(PyExc_KeyError, ::PyExc_KeyError)
    KIVO_TYPE(PySlice_Type)
    KIVO_FUNCTION(PyIter_Next)
    KIVO_FUNCTION(PyLong_FromLongLong)
    KIVO_FUNCTION(PyErr_WriteUnraisable)
    KIVO_FUNCTION(PySlice_GetIndicesEx)
    KIVO_FUNCTION(PyObject_Repr)
    KIVO_FUNCTION(PyObject_GetIter)
    KIVO_FUNCTION(PyUnicode_AsEncodedObject)
    KIVO_FUNCTION(PyLong_FromLong)
    KIVO_FUNCTION(PyObject_Type)
    KIVO_FUNCTION(PySlice_GetIndices)
    KIVO_FUNCTION(PyLong_FromUnsignedLongLong)
    KIVO_FUNCTION(PyString_AsEncodedObject)
    KIVO_FUNCTION(PyUnicode_DecodeUTF8)
    int (*Py_EnterRecursiveCall)(const char *where) = python_api::EnterRecursiveCall;
    KIVO_FUNCTION(PyDict_DelItemString)
    void (*Py_LeaveRecursiveCall)() = python_api::LeaveRecursiveCall;
    KIVO_FUNCTION(PyErr_NoMemory)
    KIVO_FUNCTION(PyThreadState_Get)
    KIVO_FUNCTION(PyErr_GivenExceptionMatches)
    KIVO_FUNCTION(PyNumber_Subtract)
    KIVO_FUNCTION(PyInterpreterState_Head)
    KIVO_FUNCTION(PyUnicode_AsUTF8String)
    KIVO_FUNCTION(PyObject_IsInstance)
    KIVO_FUNCTION(PyThreadState_Next)
    KIVO_FUNCTION(PyCapsule_Import)
    KIVO_OBJECT(PyExc_RuntimeWarning, ::PyExc_RuntimeWarning)
    KIVO_FUNCTION(PyErr_WarnEx)
};

#undef KIVO_FUNCTION
#undef KIVO_TYPE
#undef KIVO_OBJECT
#undef KIVO_CHECK
#undef KIVO_NEW
#undef KIVO_IS
// clang-format on

// Returns null for an unknown version. The table exists as long as the interpreter.
const python_api_2_1 *FindPythonApi(const char *version);

} // namespace kivo
