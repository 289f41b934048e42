#pragma once

#include <cstdint>

struct _object;

namespace kivo::audio {
class ISound;
}
namespace kivo::common {
class IEvent;
}

namespace script {

// A script callable that any thread may hold and call.
class ICallableScriptObject {
public:
    // Takes a tuple, or null for no arguments. The result is dropped, an exception reported.
    virtual void Call(_object *arguments) = 0;
    virtual void Release() = 0;

protected:
    virtual ~ICallableScriptObject() = default;
};

// Makes script values, events and callables for modules that do not know the interpreter. What it makes belongs to the
// caller; an event that is registered with the game belongs to the game. Main thread.
class IScriptFactory {
public:
    virtual ~IScriptFactory() = default;

    // New references.
    virtual _object *MakeInt(int value) = 0;
    virtual _object *MakeLong(int64_t value) = 0;
    virtual _object *MakeBool(bool value) = 0;
    virtual _object *MakeFloat(float value) = 0;
    virtual _object *MakeString(const char *text) = 0;
    virtual _object *MakeSequence(int count, bool isList) = 0;             // a list or a tuple of empty places
    virtual void SetItem(_object *sequence, int index, _object *item) = 0; // takes the item over
    virtual int Append(_object *list, _object *item) = 0;                  // 0, or -1
    // The ValueError that the running binding then fails with.
    virtual void RaiseError(const char *text) = 0;

    // Times are in milliseconds; a scaled delay passes with the game's speed.
    virtual kivo::common::IEvent *NewDelayEvent(double delay, bool isScaled, _object *callable, _object *arguments) = 0;
    virtual kivo::common::IEvent *NewTimerEvent(double interval, _object *callable) = 0; // SetTimerRunning starts it
    virtual kivo::common::IEvent *NewAudioEndEvent(kivo::audio::ISound *sound) = 0;      // owns the sound
    virtual kivo::common::IEvent *NewGestureEvent(int gesture, _object *callable) = 0;
    virtual ICallableScriptObject *NewCallable(_object *callable) = 0;

    // False with a ValueError.
    virtual bool LoadPlugin(const char *name) = 0;
    virtual void SetTimerRunning(kivo::common::IEvent *timer, bool run) = 0;
    virtual int ToInt(_object *object) = 0;
    virtual float ToFloat(_object *object) = 0;
    // From the next frame on.
    virtual void SetProfiling(bool on) = 0;
};

} // namespace script

namespace kivo::python {

// Set by the script host's module.
inline script::IScriptFactory *ScriptFactory = nullptr;

} // namespace kivo::python
