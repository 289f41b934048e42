#pragma once

#include "engine/script/Bind.h"

#include <span>

// The functions of game3d, a table for each file of this folder.
namespace kivo::python::game3d {

using FunctionTable = std::span<const PyMethodDef>;

FunctionTable FrameFunctions();
FunctionTable TimerFunctions();
FunctionTable ResourceFunctions();
FunctionTable ProcessFunctions();
FunctionTable WindowFunctions();
FunctionTable InputFunctions();
FunctionTable GestureFunctions();
FunctionTable DialogFunctions();
FunctionTable PlatformFunctions();

// Reads from kivo.xml what get_doc_dir appends to the root folder. Called while the module is created.
void ReadDocumentSuffix();

} // namespace kivo::python::game3d
