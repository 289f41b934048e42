#pragma once

namespace kivo::audio {

// A piece of music of a loaded project, shared by all who asked for its name. Main thread only.
class ICueMusic {
public:
    // Gives one reference back, and ends the music, also for the other holders.
    virtual void Release() = 0;
    virtual void SetActive(bool active) = 0;
    virtual bool IsActive() const = 0;
    virtual const char *GetName() const = 0;

protected:
    virtual ~ICueMusic() = default;
};

} // namespace kivo::audio
