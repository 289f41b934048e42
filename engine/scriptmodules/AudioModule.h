#pragma once

#include "engine/script/Interpreter.h"

namespace kivo::python {

// The log level at which the module tells of what it does not find.
inline constexpr int kAudioMissLevel = 20;

void CreateAudioModule();
void AddAudioTypes(PyObject *module); // audio.sound and audio.event

} // namespace kivo::python
