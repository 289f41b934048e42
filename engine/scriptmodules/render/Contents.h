#pragma once

#include "engine/script/Interpreter.h"

#include <span>

// The parts of the module render. Each file of this folder has a table of functions, or a type with its constants.
namespace kivo::python::render_module {

using FunctionTable = std::span<const PyMethodDef>;

FunctionTable ShadingFunctions();
FunctionTable TargetFunctions();
FunctionTable CaptureFunctions();
FunctionTable PostProcessFunctions();
FunctionTable ResourceFunctions();
FunctionTable FontFunctions();
FunctionTable DiagnosticFunctions();

void AddTextureType(PyObject *module);
void AddTextureGroupType(PyObject *module);
void AddTextureShaderType(PyObject *module);
void AddMaterialTypes(PyObject *module);
void AddTechniqueType(PyObject *module);
void AddTextTypes(PyObject *module);

} // namespace kivo::python::render_module
