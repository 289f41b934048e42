#pragma once

#include <cstdint>

namespace kivo::audio {

class IAudioEvent;

// A loaded event project (.fev). Owned by the audio service. Main thread only.
class IEventProject {
public:
    // Does nothing: the project stays loaded.
    virtual void Release() = 0;
    virtual const char *GetName() const = 0; // the project's own, with which the paths of its events begin
    virtual const char *GetPath() const = 0; // its file
    // By the path inside the project, "group/event".
    virtual IAudioEvent *CreateAudioEvent(const char *name, bool oneShot) = 0;
    // Whether any that CreateAudioEvent made is alive.
    virtual bool HasEvents() const = 0;
    // The events that the project defines, in the order of its file. A name that does not fit is false.
    virtual int GetEventCount() const = 0;
    virtual bool GetEventName(int index, char *buffer, uint32_t size) const = 0;
    virtual bool HasParameter(const char *name) const = 0; // any of those events

protected:
    virtual ~IEventProject() = default;
};

} // namespace kivo::audio
