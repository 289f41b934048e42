#include "engine/python/PythonFactory.h"

#include "engine/audio/AudioEndEvent.h"
#include "engine/game/loop/CallbackEvents.h"
#include "engine/python/Python.h"
#include "engine/script/Errors.h"
#include "engine/script/PyCallback.h"
#include "engine/script/ScriptCall.h"

namespace kivo::python {

namespace {

using TimerEvent = utils::TimerEvent<PyCallback>;

// Locks the interpreter itself, so that any thread may hold it.
class PyCallable final : public script::ICallableScriptObject {
public:
    explicit PyCallable(PyObject *callable) {
        ScopedGIL lock(Python::Instance());
        callable_ = Ref::Share(callable);
    }
    ~PyCallable() override {
        ScopedGIL lock(Python::Instance());
        callable_ = {};
    }
    void Call(PyObject *arguments) override {
        ScopedGIL lock(Python::Instance());
        if (!CallScript(callable_, arguments)) CheckScriptError();
    }
    void Release() override { delete this; }

private:
    Ref callable_;
};

} // namespace

PythonFactory &PythonFactory::Instance() {
    static PythonFactory factory;
    return factory;
}

PyObject *PythonFactory::MakeInt(int value) { return PyInt_FromLong(value); }
PyObject *PythonFactory::MakeLong(int64_t value) { return PyLong_FromLongLong(value); }
PyObject *PythonFactory::MakeBool(bool value) { return PyBool_FromLong(value); }
PyObject *PythonFactory::MakeFloat(float value) { return PyFloat_FromDouble(value); }
PyObject *PythonFactory::MakeString(const char *text) { return PyString_FromString(text); }
PyObject *PythonFactory::MakeSequence(int count, bool isList) {
    return isList ? PyList_New(count) : PyTuple_New(count);
}

void PythonFactory::SetItem(PyObject *sequence, int index, PyObject *item) {
    if (PyList_Check(sequence))
        PyList_SetItem(sequence, index, item);
    else
        PyTuple_SetItem(sequence, index, item);
}

int PythonFactory::Append(PyObject *list, PyObject *item) { return PyList_Append(list, item); }
void PythonFactory::RaiseError(const char *text) { PyErr_SetString(PyExc_ValueError, text); }

common::IEvent *PythonFactory::NewDelayEvent(double delay, bool isScaled, PyObject *callable, PyObject *arguments) {
    return new utils::DelayEvent<PyCallback>(delay, isScaled, PyCallback(callable, arguments));
}

common::IEvent *PythonFactory::NewTimerEvent(double interval, PyObject *callable) {
    return new TimerEvent(interval, PyCallback(callable, nullptr));
}

common::IEvent *PythonFactory::NewAudioEndEvent(audio::ISound *sound) { return new audio::AudioEndEvent(sound); }

common::IEvent *PythonFactory::NewGestureEvent(int gesture, PyObject *callable) {
    return new game::GestureEvent<PyCallback>(gesture, PyCallback(callable, nullptr));
}

script::ICallableScriptObject *PythonFactory::NewCallable(PyObject *callable) { return new PyCallable(callable); }

bool PythonFactory::LoadPlugin(const char *name) {
    if (Python::Instance().LoadPlugin(name)) return true;
    PyErr_Format(PyExc_ValueError, "Load plugin failed: %.235s", name);
    return false;
}

void PythonFactory::SetTimerRunning(common::IEvent *timer, bool run) {
    static_cast<TimerEvent *>(timer)->SetRunning(run);
}

int PythonFactory::ToInt(PyObject *object) { return int(PyInt_AsLong(object)); }
float PythonFactory::ToFloat(PyObject *object) { return float(PyFloat_AsDouble(object)); }

void PythonFactory::SetProfiling(bool on) {
    on ? Python::Instance().StartProfiler(false) : Python::Instance().StopProfiler(false);
}

} // namespace kivo::python
