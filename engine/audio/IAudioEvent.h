#pragma once

#include "engine/audio/SoundTypes.h"
#include "engine/math3d/Forward.h"

namespace kivo::python {
class ScriptLink;
}

namespace kivo::audio {

class IEventProject;

// One use of an event of a project, which may be played again and again. Made by the audio service. Main thread only.
class IAudioEvent {
public:
    // Stops and destroys the event.
    virtual void Release() = 0;
    // The event is released in the first update in which it does not play: its holder must forget it. Refused for a
    // loop.
    virtual void SetAutoRelease() = 0;
    // Stops the event while the listener is beyond its max distance, and keeps a loop playing within it.
    virtual void SetDistanceCull(bool cull) = 0;
    virtual bool IsDistanceCull() const = 0;

    // From the start; a paused event goes on. Priorities run from 0, the highest, to 256. False when there is no room
    // for it.
    virtual bool Play(int priority = kOwnPriority) = 0;
    virtual bool Stop() = 0;
    virtual bool IsPlaying() = 0;
    virtual void Pause() = 0;
    virtual void Resume() = 0;
    // The volume belongs to one playing: set it after Play.
    virtual void SetVolume(float volume) = 0;
    virtual float GetVolume() = 0;
    // False outside the parameter's range.
    virtual bool SetParameter(const char *parameter, float value) = 0;
    // Lets a loop end with its round.
    virtual void KeyOff(const char *parameter) = 0;

    virtual bool Is3D() const = 0;
    virtual bool Set3DAttributes(const math3d::Vector3 &position, const math3d::Vector3 &velocity) = 0;
    // False for an event without a place. The distances are the project's: setting them changes every later playing.
    virtual bool Get3DMinMaxDistance(float &min, float &max) const = 0;
    virtual bool Set3DMinMaxDistance(float min, float max) = 0;

    virtual bool IsLooped() const = 0;
    virtual float GetLength() const = 0;         // seconds; -1 for a loop
    virtual const char *GetFullName() const = 0; // "project/group/event"
    virtual IEventProject *GetProject() const = 0;
    virtual python::ScriptLink &GetScriptLink() = 0;

protected:
    virtual ~IAudioEvent() = default;
};

} // namespace kivo::audio
