#pragma once

#include "engine/script/Type.h"

// Creates script modules in C++. Each module has one function that creates it. The script host calls it when it starts.
// If scripts load the module's library, the function is the library's plug-in entry:
//
//     void CreateMath3dModule() {
//         PyObject *module = CreateModule({.name = "math3d", .functions = kFunctions, .constants = kConstants});
//         AddType<Vector3>(module, {.name = "math3d.vector", ...});
//     }
//
// The modules that every game can import are listed in engine/python/BuiltinModules.cpp.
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

// Returns a borrowed reference to the new module, which exists as long as the interpreter. Null with the interpreter's
// error set if that fails.
PyObject *CreateModule(const ModuleSpec &spec);

// For modules that are created by several files. False with the interpreter's error set if that fails.
bool AddConstants(PyObject *module, std::span<const Constant> constants);
bool AddFunctions(PyObject *module, std::span<const PyMethodDef> functions);

// Registers the type and adds it to the module under the last part of its name. False if that fails; then the module
// does not have the type.
bool AddType(PyObject *module, PyTypeObject *type);
template <class T, class Base = void>
bool AddType(PyObject *module, const TypeSpec<T> &spec) {
    return AddType(module, RegisterType<T, Base>(spec));
}

} // namespace kivo::python
