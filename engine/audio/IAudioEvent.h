#pragma once

#include "engine/audio/SoundTypes.h"
#include "engine/math3d/Forward.h"

namespace kivo::python {
class ScriptLink;
}

namespace kivo::audio {

class IEventProject;

// An event of a project. Can be played any number of times. Created by the audio service. Main thread only.
class IAudioEvent {
public:
    // Stops and deletes the event.
    virtual void Release() = 0;
    // Releases the event in the first update in which it is not playing. Do not use the pointer afterwards. Not
    // supported for loops, unless they are one-shot.
    virtual void SetAutoRelease() = 0;
    // Stops the event while the listener is farther away than the event's maximum distance. Within that distance, a
    // loop is started whenever it is not playing, even if it was never played or has been stopped.
    virtual void SetDistanceCull(bool cull) = 0;
    virtual bool IsDistanceCull() const = 0;

    // Starts the event from the beginning, or continues it if it is paused. Priorities are 0 (highest) to 256. Returns
    // false if there is no free channel for this priority.
    virtual bool Play(int priority = kOwnPriority) = 0;
    virtual bool Stop() = 0;
    virtual bool IsPlaying() = 0;
    virtual void Pause() = 0;
    virtual void Resume() = 0;
    // The volume only applies to the current playback, so set it after Play.
    virtual void SetVolume(float volume) = 0;
    virtual float GetVolume() = 0;
    // Returns false if the value is out of the parameter's range.
    virtual bool SetParameter(const char *parameter, float value) = 0;
    // Lets a loop end after the current pass.
    virtual void KeyOff(const char *parameter) = 0;

    virtual bool Is3D() const = 0;
    virtual bool Set3DAttributes(const math3d::Vector3 &position, const math3d::Vector3 &velocity) = 0;
    // These return false if the event is not 3D. The distances belong to the project, so a change affects all later
    // playbacks of this event.
    virtual bool Get3DMinMaxDistance(float &min, float &max) const = 0;
    virtual bool Set3DMinMaxDistance(float min, float max) = 0;

    virtual bool IsLooped() const = 0;
    virtual float GetLength() const = 0;         // in seconds; -1 for loops
    virtual const char *GetFullName() const = 0; // "project/group/event"
    virtual IEventProject *GetProject() const = 0;
    virtual python::ScriptLink &GetScriptLink() = 0;

protected:
    virtual ~IAudioEvent() = default;
};

} // namespace kivo::audio
