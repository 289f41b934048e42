#pragma once

#include "engine/python/IScriptFactory.h"

namespace kivo::python {

class PythonFactory final : public script::IScriptFactory {
public:
    static PythonFactory &Instance();

    _object *MakeInt(int value) override;
    _object *MakeLong(int64_t value) override;
    _object *MakeBool(bool value) override;
    _object *MakeFloat(float value) override;
    _object *MakeString(const char *text) override;
    _object *MakeSequence(int count, bool isList) override;
    void SetItem(_object *sequence, int index, _object *item) override;
    int Append(_object *list, _object *item) override;
    void RaiseError(const char *text) override;

    common::IEvent *NewDelayEvent(double delay, bool isScaled, _object *callable, _object *arguments) override;
    common::IEvent *NewTimerEvent(double interval, _object *callable) override;
    common::IEvent *NewAudioEndEvent(audio::ISound *sound) override;
    common::IEvent *NewGestureEvent(int gesture, _object *callable) override;
    script::ICallableScriptObject *NewCallable(_object *callable) override;

    bool LoadPlugin(const char *name) override;
    void SetTimerRunning(common::IEvent *timer, bool run) override;
    int ToInt(_object *object) override;
    float ToFloat(_object *object) override;
    void SetProfiling(bool on) override;
};

} // namespace kivo::python
