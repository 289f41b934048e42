#pragma once

#include <cstdint>

namespace kivo::audio {

class IAudioEvent;

// A loaded event project (.fev). Owned by the audio service. Main thread only.
class IEventProject {
public:
    // Does nothing. The project stays loaded.
    virtual void Release() = 0;
    virtual const char *GetName() const = 0; // the project's name, which is the start of its events' paths
    virtual const char *GetPath() const = 0; // path of the file
    // `name` is the path inside the project, such as "group/event".
    virtual IAudioEvent *CreateAudioEvent(const char *name, bool oneShot) = 0;
    // Returns whether any event from CreateAudioEvent still exists.
    virtual bool HasEvents() const = 0;
    // The events that the project defines, in the order of the file. GetEventName returns false if the name does not
    // fit into `buffer`.
    virtual int GetEventCount() const = 0;
    virtual bool GetEventName(int index, char *buffer, uint32_t size) const = 0;
    virtual bool HasParameter(const char *name) const = 0; // whether any of these events has the parameter

protected:
    virtual ~IEventProject() = default;
};

} // namespace kivo::audio
