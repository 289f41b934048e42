#pragma once

#include "engine/script/Type.h"

// Script modules that are made of C++. A module is one function, which the script host calls while it starts, or the
// library's plug-in entry when scripts load the library:
//
//     void CreateMath3dModule() {
//         PyObject *module = CreateModule({.name = "math3d", .functions = kFunctions, .constants = kConstants});
//         AddType<Vector3>(module, {.name = "math3d.vector", ...});
//     }
//
// Those that every game can import stand in one table: engine/python/BuiltinModules.cpp.
namespace kivo::python {

struct Constant {
    template <class Number> // an integer or an enumerator
    constexpr Constant(const char *name, Number value) : name(name), value(long(value)) {}

    const char *name;
    long value;
};

struct ModuleSpec {
    const char *name;
    const char *doc = nullptr;
    std::span<const PyMethodDef> functions{};
    std::span<const Constant> constants{};
};

// The module lives as long as the interpreter; the caller borrows it. Null, with the interpreter's error set, when the
// interpreter refuses it.
PyObject *CreateModule(const ModuleSpec &spec);

// For a module that is made in several files. False, with the interpreter's error set, when the interpreter refuses.
bool AddConstants(PyObject *module, std::span<const Constant> constants);
bool AddFunctions(PyObject *module, std::span<const PyMethodDef> functions);

// Registers the type and puts it into the module under the last part of its name. False, and the module goes without,
// when the interpreter refuses it.
bool AddType(PyObject *module, PyTypeObject *type);
template <class T, class Base = void>
bool AddType(PyObject *module, const TypeSpec<T> &spec) {
    return AddType(module, RegisterType<T, Base>(spec));
}

} // namespace kivo::python
