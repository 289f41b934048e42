#pragma once

namespace kivo::audio {

// One holder's say in a piece of music, which plays for as long as anybody has it on. Main thread only.
class ICueMusic {
public:
    // Switches it off, too.
    virtual void Release() = 0;
    virtual void SetActive(bool active) = 0;
    virtual bool IsActive() const = 0;
    virtual const char *GetName() const = 0;

protected:
    virtual ~ICueMusic() = default;
};

} // namespace kivo::audio
