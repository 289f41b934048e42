#pragma once

#include "engine/script/Ref.h"

// The script type voice.recognizer. The recognizers of its objects belong to the voice service.
namespace kivo::voice {

class IVoiceRecognizer;

bool RegisterRecognizerType(PyObject *module);
python::Ref WrapRecognizer(IVoiceRecognizer &recognizer);
void DetachRecognizer(PyObject *object);

} // namespace kivo::voice
