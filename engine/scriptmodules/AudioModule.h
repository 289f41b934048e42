#pragma once

#include "engine/script/Interpreter.h"

namespace kivo::python {

void CreateAudioModule();
void AddAudioTypes(PyObject *module); // audio.sound and audio.event
void WarnOfSilentFile(const char *file);

} // namespace kivo::python
