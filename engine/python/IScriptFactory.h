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
    // `arguments` is a tuple, or null for none. Ignores the result, and logs an exception.
    virtual void Call(_object *arguments) = 0;
    virtual void Release() = 0;

protected:
    virtual ~ICallableScriptObject() = default;
};

// Creates script values, events and callables for modules that do not use the interpreter themselves. The caller owns
// the result, except for an event that is registered with the game: the game owns that. Main thread only.
class IScriptFactory {
public:
    virtual ~IScriptFactory() = default;

    // New references.
    virtual _object *MakeInt(int value) = 0;
    virtual _object *MakeLong(int64_t value) = 0;
    virtual _object *MakeBool(bool value) = 0;
    virtual _object *MakeFloat(float value) = 0;
    virtual _object *MakeString(const char *text) = 0;
    virtual _object *MakeSequence(int count, bool isList) = 0;             // a list or a tuple with unset items
    virtual void SetItem(_object *sequence, int index, _object *item) = 0; // takes ownership of the item
    virtual int Append(_object *list, _object *item) = 0;                  // 0, or -1
    // Sets a ValueError, with which the running binding then fails.
    virtual void RaiseError(const char *text) = 0;

    // Times are in milliseconds. A scaled delay depends on the speed of the game.
    virtual kivo::common::IEvent *NewDelayEvent(double delay, bool isScaled, _object *callable, _object *arguments) = 0;
    virtual kivo::common::IEvent *NewTimerEvent(double interval, _object *callable) = 0; // SetTimerRunning starts it
    virtual kivo::common::IEvent *NewAudioEndEvent(kivo::audio::ISound *sound) = 0;      // owns the sound
    virtual kivo::common::IEvent *NewGestureEvent(int gesture, _object *callable) = 0;
    virtual ICallableScriptObject *NewCallable(_object *callable) = 0;

    // False with a ValueError set if the library cannot be loaded.
    virtual bool LoadPlugin(const char *name) = 0;
    virtual void SetTimerRunning(kivo::common::IEvent *timer, bool run) = 0;
    virtual int ToInt(_object *object) = 0;
    virtual float ToFloat(_object *object) = 0;
    // Takes effect in the next frame.
    virtual void SetProfiling(bool on) = 0;
};

} // namespace script

namespace kivo::python {

// Set by the script host's module.
inline script::IScriptFactory *ScriptFactory = nullptr;

} // namespace kivo::python
